#include "tarn/tarn_system.h"

#include <gmock/gmock.h>

#include "platform/sockets.h"
#include "tarn/tarn_log.h"
#include "tests/support/scratch_folder.h"

namespace {

TEST(TarnSystem, OnlyAWholeDottedQuadIsAnAddress) {
    EXPECT_EQ(tarn_ParseIp("10.0.200.7"), 0x0A00C807u);
    EXPECT_EQ(tarn_IpToText(0x0A00C807), "10.0.200.7");
    for (const char* text : {"", "1.2.3", "1.2.3.4.5", "1.2.3.256", "1..3.4", "1.2.3.4 ", "-1.2.3.4", "a.b.c.d"}) {
        EXPECT_EQ(tarn_ParseIp(text), std::nullopt) << text;
    }
    EXPECT_EQ(tarn_ResolveHost("Broadcast", false), kPlBroadcast);
    EXPECT_EQ(tarn_ResolveHost("localhost", false), 0u);
    EXPECT_EQ(tarn_ResolveHost("localhost", true), 0x7F000001u);
}

TEST(TarnSystem, AHostsDomainIsItsLastTwoLabels) {
    const std::pair<const char*, const char*> cases[] = {
        {"a.b.example.org", "example.org"}, {"example.org", "example.org"}, {"host", "host"}, {"1.2.3.4", "1.2.3.4"}};
    for (const auto& [host, domain] : cases) EXPECT_EQ(tarn_HostDomain(host), domain);
}

TEST(TarnSystem, APairComesBackOnlyWhole) {
    const std::string text = tarn_EncodePair({"name", "secret word"}, "key");
    const std::optional<TarnPair> pair = tarn_DecodePair(text, "key");
    ASSERT_TRUE(pair);
    EXPECT_EQ(std::pair(pair->first, pair->second), std::pair(std::string("name"), std::string("secret word")));
    EXPECT_FALSE(tarn_DecodePair(text.substr(1), "key"));
    EXPECT_FALSE(tarn_DecodePair("zz", "key"));
}

TEST(TarnSystem, ALogWritesDatedLinesOnlyWhileItIsOn) {
    const ScratchFolder folder;
    {
        TarnLog log;
        log.SetFileName("net.txt");
        log.Line("unheard");
        log.Enable(true);
        log.Line("heard");
    }
    EXPECT_THAT(folder.Read("net.txt"), testing::MatchesRegex("[0-9]{4}-[0-9]{2}-[0-9]{2} [0-9:]{8}: heard\r\n"));
}

}  // namespace
