#include "program/command_line.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "core/sys.h"
#include "effects/particle_system.h"
#include "hud/hud_mode.h"
#include "netgame/online/gate.h"
#include "platform/program.h"
#include "server/server_setup.h"
#include "tests/support/scratch_folder.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class CommandLine : public testing::Test {
protected:
    CommandLine() { setenv("XDG_RUNTIME_DIR", folder.Path().c_str(), 1); }  // no other copy of the game counts

    // Takes the words as a shell would hand them over.
    static bool Parse(std::vector<const char*> words) {
        sys_StartSwitches = {};
        VhuGate = {};
        SysBlock.dump_stack_trace = true;
        words.insert(words.begin(), "galesworn");
        return sys_ParseCommandLine(pl_JoinCommandLine(words));
    }

    const ScratchFolder folder;
    const StartSwitches& got = sys_StartSwitches;
};

TEST_F(CommandLine, SwitchesReachTheirRoomsInAnyLetterCase) {
    ASSERT_TRUE(Parse({"/serveonly", "nonsense", "/TD", "/NoHud", "/nostat", "/noparticles", "/2", "/AA", "4",
                       "/usejunction", "7", "/nosysdump", "/connectlog", "/LANX"}));
    EXPECT_TRUE(got.serve_only && got.windowed && got.allow_many && got.connect_log);
    EXPECT_FALSE(got.lan_only || got.save_scores);  // a switch is a whole word
    EXPECT_EQ(got.adapter, 1);
    EXPECT_EQ(got.antialias_level, 4);
    EXPECT_EQ(HudLevel, 0);
    EXPECT_TRUE(ParticlesOff && !StatsEnabled && !SysBlock.dump_enabled);
    EXPECT_EQ(VhuGate.use_junction, 7);
    EXPECT_EQ(VhuGate.clear_junction, std::nullopt);
    EXPECT_GE(SysBlock.physical_memory_mb, 255u);  // a large machine must not wrap round to a small one
}

TEST_F(CommandLine, AnArgumentActsAsALaterSwitchButNeverAsAnEarlierOne) {
    Parse({"/HOST"});
    EXPECT_FALSE(got.allow_many);
    Parse({"/HOST", "/w"});
    EXPECT_TRUE(got.allow_many && !got.windowed);
    Parse({"/exp", "/w"});
    EXPECT_TRUE(got.expansion == "/w" && got.windowed);
}

TEST_F(CommandLine, AStartPageArrivesWholeInEitherForm) {
    for (const std::string page : {"http://host/page.mnu", "my page, with; marks", "plain.mnu"}) {
        Parse({"/URL", page.c_str(), "/w"});
        EXPECT_EQ(got.start_page, page);
        Parse({("/startupurl=" + page).c_str(), "/w"});
        EXPECT_EQ(got.start_page, page);
        EXPECT_TRUE(got.windowed);
    }
}

TEST_F(CommandLine, LongArgumentsAreCutAndSurplusGatewaysDropped) {
    const std::string long_text(600, 'x');
    Parse({"/URL", long_text.c_str(), "/mod", long_text.c_str()});
    EXPECT_EQ(got.start_page.size(), 511u);
    EXPECT_EQ(got.expansion.size(), 31u);

    std::vector<const char*> words;
    for (const char* address : {"a", "b", "c", "d", "e", "f", "g"})
        words.insert(words.end(), {"/UDPVESTRAHUB", address});
    Parse(words);
    EXPECT_THAT(VhuGate.gateway_addresses, ElementsAre("a", "b", "c", "d", "e", "f"));
}

TEST_F(CommandLine, HelpAndTheSystemReportEndTheProgramAtOnce) {
    EXPECT_THAT(ErrorsOf([] { EXPECT_FALSE(Parse({"/?", "/w"})); }), HasSubstr("Show this list."));
    EXPECT_FALSE(got.windowed);
    EXPECT_THAT(ErrorsOf([] { EXPECT_FALSE(Parse({"/SYS"})); }), HasSubstr("System Information: OS: Linux"));
}

TEST_F(CommandLine, MarkerFilesComeAfterTheSwitches) {
    Parse({"/STACKTRACE"});
    EXPECT_TRUE(SysBlock.dump_stack_trace);
    EXPECT_EQ(got.dev_gate_port, 0);

    folder.PutText("_nostacktrace.txt", "");
    folder.PutText("_devthar.txt", "");
    Parse({"/STACKTRACE"});
    EXPECT_FALSE(SysBlock.dump_stack_trace);
    EXPECT_EQ(got.dev_gate_port, 7597);
}

}  // namespace
