// The administrators' tool, against the real server.
#include <gmock/gmock.h>

#include <cstdlib>

#include "platform/time.h"
#include "tests/support/build_folder.h"
#include "tests/support/game_process.h"
#include "tests/support/own_address.h"
#include "tests/support/scratch_folder.h"

namespace {

using testing::HasSubstr;

TEST(ServerAdmin, MakesAnAdministratorWhomTheServerLetsInAndAnswers) {
    const SampleGame folder;
    const std::string address = tarn_IpToText(OwnLoopback());
    // Without a terminal it takes the password from its input too.
    const auto answer_to = [&](const std::string& typed, const std::string& words) {
        folder.Put("typed.txt", AsBytes(typed));
        std::ignore = std::system(
            ("setsid -w " + BuildFolder() + "/server_admin " + words + " < typed.txt > answer.txt 2> errors.txt")
                .c_str());
        return folder.Read("answer.txt") + folder.Read("errors.txt");
    };
    std::string line = answer_to("heron\n", "user wren");
    line = line.substr(0, line.find('\n'));
    ASSERT_THAT(line, testing::StartsWith("wren "));
    folder.PutText("admin.cfg", "[USER]\n" + line + "\n[IP]\n127.*.*.*\n");
    folder.PutText("game.cfg",
                   folder.Read("game.cfg") + "remote_admin_port = 7600\nmpipaddressstring = \"" + address + "\"\n");

    GameProcess server({"/SERVEONLY", "/MANY"});
    ASSERT_TRUE(server.WaitUntilRunning()) << server.Output();
    std::string answer;
    for (int tries = 0; tries < 60 && answer.find("Logged in.") == std::string::npos; ++tries) {
        pl_Sleep(500);  // its mission loads
        answer = answer_to("heron\nCMD version\n", address + " 7600 wren");
    }
    EXPECT_THAT(answer, testing::AllOf(HasSubstr("Logged in."), HasSubstr("- Version"), HasSubstr("OK")));
    EXPECT_THAT(answer_to("stork\n", address + " 7600 wren"), HasSubstr("the server does not let you in"));
    EXPECT_EQ(server.End(SIGTERM), 0) << server.Output();
}

}  // namespace
