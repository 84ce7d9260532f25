#include <gmock/gmock.h>

#include "browser/http/server_page.h"
#include "browser/http/server_stream.h"
#include "tests/support/damage.h"
#include "tests/support/server_list_file.h"

namespace {

std::string Joined(const std::vector<NamedValue>& values) {
    std::string text;
    for (const NamedValue& value : values) text += value.name + "=" + value.value + ";";
    return text;
}

constexpr char kReply[] = R"(<html><head><title>  [HOSTKEY=1] &amp; more</title>
<META http-equiv="refresh" content="30; url='next.php?a=1'"></head>
<PW3_TEMPLATE FILE="t.mnx"><INPUT NAME=lost VALUE=0>
<PW3_FORM VALUE=1><FORM NAME="f" ACTION="/go"><P><I>x</I><INPUT TYPE=hidden NAME=a VALUE=1><input name=b value="2 >"></FORM></PW3_FORM>
junk<PW3_SUBST NAME=@X@>x &amp; y&#33;&Eacute;&unknown;&#8217;O&#x27;B</PW3_SUBST>
<PW3_DEFINE NAME=@GO@ SOURCE=F><PW3_DEFINE NAME=a><PW3_DEFINE NAME=none>
<PW3_COND NAME=@C@ IF="EXISTS @x@" THEN=yes ELSE=no><PW3_COND NAME=@D@ IF="EXISTS @Y@" THEN=yes ELSE=no>
<PW3_COND NAME=@E@ IF="EXISTS @Y@" THEN=old><PW3_COND NAME=@E@ IF="EXISTS @X@" THEN=new>
<PW3_GLOBAL NAME=KEY>value</PW3_GLOBAL></PW3_FORM></PW3_SUBST>)";

TEST(ServerPage, CarriesItsDataInTags) {
    const PageData page = page_Read(kReply);
    EXPECT_EQ(page.title, "  [HOSTKEY=1] & more");
    EXPECT_EQ(page.refresh_url, "next.php?a=1");
    EXPECT_EQ(page.refresh_seconds, 30);
    EXPECT_EQ(page.template_name, "t.mnx");
    EXPECT_EQ(Joined(page.substitutions), "@X@=x & y!\xC9&unknown;\x92O&#x27;B;@GO@=/go;a=1;@C@=yes;@D@=no;@E@=new;");
    EXPECT_EQ(Joined(page.globals), "KEY=value;");
    ASSERT_EQ(page.forms.size(), 1u);
    ASSERT_EQ(page.forms[0].inputs.size(), 2u);
    EXPECT_EQ(page.forms[0].inputs[0].name + page.forms[0].inputs[0].value, "b2 >");

    EXPECT_TRUE(page_Read("").substitutions.empty());
}

// What breaks without it: a page from the network stops or ends the game.
TEST(ServerPage, SurvivesDamageAndEndlessNesting) {
    ForEachDamage(ToBytes(kReply), [](const Bytes& bytes) { page_Read(AsText(bytes)); });
    std::string deep;
    for (int i = 0; i < 200'000; ++i) deep += "<P><PW3_COND NAME=a IF='EXISTS b' ELSE=c></BR>";
    EXPECT_FALSE(page_Read(deep).substitutions.empty());
}

const ServerList kTwoServers = {
    .fields = {"NAME", "MAP"},
    .records = {{7, 0x7F000001, {"Alpha", "isle1"}, {"Ann", "Bob"}}, {8, 0x7F000002, {"Beta", "isle2"}, {}}}};

std::string Read(ByteSpan bytes, size_t step, ServerList& list) {
    ServerStream stream;
    std::string events;
    for (size_t size = step; size < bytes.size() + step; size += step) {
        const ByteSpan received = bytes.first(std::min(size, bytes.size()));
        while (const auto event = stream.Next(received, list)) events += "CRE"[static_cast<int>(*event)];
    }
    return events;
}

TEST(ServerStream, GivesTheSameListHoweverItArrives) {
    const Bytes bytes = EncodeServerList(kTwoServers);
    for (const size_t step : {size_t{1}, bytes.size()}) {
        ServerList list;
        list.records.resize(3);
        EXPECT_EQ(Read(bytes, step, list), "CRE");
        ASSERT_EQ(list.records.size(), 2u);
        EXPECT_THAT(list.fields, testing::ElementsAre("NAME", "MAP"));
        EXPECT_THAT(list.records[0].values, testing::ElementsAre("Alpha", "isle1"));
        EXPECT_THAT(list.records[0].players, testing::ElementsAre("Ann", "Bob"));
        EXPECT_EQ(list.records[1].address, 0x7F000002u);
        EXPECT_THAT(list.pings, testing::ElementsAre(-1, -1));
        EXPECT_EQ(list.total_players, 2);
    }
    ForEachDamage(bytes, [](const Bytes& damaged) {
        ServerList list;
        Read(damaged, damaged.size() + 1, list);
    });
}

}  // namespace
