// The real program, from its start to its end.
#include <gmock/gmock.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <memory>

#include "platform/time.h"
#include "tests/support/game_process.h"
#include "tests/support/scratch_folder.h"
#include "tools/archive_writer.h"
#include "tools/string_table_writer.h"

namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

// The least that the program starts with, but for one file.
void PutGameWithout(const ScratchFolder& folder, const std::string& missing) {
    std::map<std::string, Bytes> entries;
    for (const char* table : {"gameerr.bin", "gametext.bin", "vmacros.bin", "keyhelp.bin"}) {
        entries[table] = EncodeStringTable("[Menu]\nSTART=Go\n");
    }
    entries["items.def"] = {'\r', '\n'};
    entries.erase(missing);
    if (missing != "resource.pff") folder.Put("resource.pff", EncodeArchive(entries));
    folder.PutText("earlyerr.txt", "no mmx\n\nno heap\nno archive\nno error strings\n");
}

TEST(Program, TicksAndDrawsWithoutADisplayAndEndsCleanlyWhenClosed) {
    const SampleGame folder;
    folder.PutText("activesrvr.txt", "left by a server\n");

    // The first frame comes when the island is loaded, and how long that takes depends on the machine's other work.
    const auto has_drawn = ContainsRegex("\n[1-9][0-9]* ticks and [1-9][0-9]* frames");
    std::string output;
    for (uint32_t wait_ms = 2000; wait_ms <= 32'000 && !testing::Value(output, has_drawn); wait_ms *= 2) {
        GameProcess game;
        ASSERT_TRUE(game.WaitUntilRunning()) << game.Output();
        pl_Sleep(wait_ms);
        EXPECT_EQ(game.End(SIGTERM), 0) << game.Output();
        output = game.Output();
    }
    EXPECT_THAT(output, has_drawn);
    EXPECT_FALSE(folder.Has("activesrvr.txt"));
    EXPECT_FALSE(folder.Has("SYSDUMP.TXT"));
}

TEST(Program, ASecondStartIsRefusedUnlessManyAreAllowed) {
    const ScratchFolder folder;
    PutGameWithout(folder, "");
    GameProcess first;
    ASSERT_TRUE(first.WaitUntilRunning()) << first.Output();

    GameProcess refused;
    EXPECT_EQ(refused.WaitForEnd(), 0);
    EXPECT_THAT(refused.Output(), HasSubstr("running already"));
    EXPECT_TRUE(GameProcess({"/many"}).WaitUntilRunning());

    // A copy that was killed must not lock the player out.
    first.End(SIGKILL);
    EXPECT_TRUE(GameProcess().WaitUntilRunning());
}

// He would play a campaign that is gone tomorrow.
TEST(Program, TellsWhoCannotWriteToItsFolder) {
    namespace fs = std::filesystem;
    const ScratchFolder folder;
    PutGameWithout(folder, "");
    fs::permissions(folder.Path(), fs::perms::owner_write, fs::perm_options::remove);
    const std::unique_ptr<GameProcess> game =
        geteuid() == 0 ? std::make_unique<GameProcess>(GameProcess::WithoutRights()) : std::make_unique<GameProcess>();
    EXPECT_TRUE(game->WaitUntilRunning());
    EXPECT_EQ(game->End(SIGTERM), 0);
    EXPECT_THAT(game->Output(), HasSubstr("The game cannot write to its folder"));
    fs::permissions(folder.Path(), fs::perms::owner_write, fs::perm_options::add);
}

TEST(Program, AnUnknownExpansionIsNone) {
    const ScratchFolder folder;
    PutGameWithout(folder, "");
    folder.Put("expansion/north/north.pff", EncodeArchive({{"north.txt", {'n'}}}));

    GameProcess known({"/MANY", "/exp", "north"}), unknown({"/MANY", "/exp", "south"});
    ASSERT_TRUE(known.WaitUntilRunning()) << known.Output();
    ASSERT_TRUE(unknown.WaitUntilRunning()) << unknown.Output();
    EXPECT_THAT(known.Output(), HasSubstr("is running with the expansion \"north\"."));
    EXPECT_THAT(unknown.Output(), HasSubstr("is running."));
    EXPECT_EQ(unknown.End(SIGTERM), 0);
}

TEST(Program, SaysWhichDataIsMissingAndEndsWithAnError) {
    const std::pair<const char*, const char*> cases[] = {
        {"resource.pff", "no archive\n"},
        {"gametext.bin", "Program Error: Unable to load game strings"},
        {"vmacros.bin", "Program Error: Unable to load voice macro strings"},
        {"keyhelp.bin", "Program Error: Unable to load keyboard map strings"},
        {"items.def", "Program Error: Unable to load items.def"},
    };
    for (const auto& [missing, complaint] : cases) {
        const ScratchFolder folder;
        PutGameWithout(folder, missing);
        GameProcess game;
        EXPECT_EQ(game.WaitForEnd(), 255) << missing << ": " << game.Output();
        EXPECT_THAT(game.Output(), HasSubstr(complaint));
    }
}

TEST(Program, StartsWithoutItsErrorStringsAndFindsLooseFilesOnlyWhenAsked) {
    const ScratchFolder folder;
    PutGameWithout(folder, "gameerr.bin");
    folder.Put("gameerr.bin", EncodeStringTable("[Errors]\nONE=Wrong\n"));

    GameProcess packed({"/MANY"}), loose({"/MANY", "/D"});
    ASSERT_TRUE(packed.WaitUntilRunning() && loose.WaitUntilRunning());
    EXPECT_THAT(packed.Output(), HasSubstr("no error strings\n"));
    EXPECT_THAT(loose.Output(), Not(HasSubstr("no error strings")));
}

TEST(Program, ACrashLeavesADumpThatNamesTheFunctionsUnlessThatIsSwitchedOff) {
    const ScratchFolder folder;
    PutGameWithout(folder, "");
    const auto crash = [](const std::vector<std::string>& arguments, uint32_t after_ms = 0) {
        GameProcess game(arguments);
        EXPECT_TRUE(game.WaitUntilRunning());
        pl_Sleep(after_ms);
        EXPECT_EQ(game.End(SIGSEGV), -SIGSEGV);
        return game.Output();
    };

    EXPECT_THAT(crash({"/NOSYSDUMP"}), Not(HasSubstr("SYSDUMP.TXT saved")));
    EXPECT_FALSE(folder.Has("SYSDUMP.TXT"));

    // How soon it comes to its menu depends on the machine's other work.
    std::string dump;
    for (uint32_t wait_ms = 200; wait_ms <= 25'600 && dump.find("In menu state") == std::string::npos; wait_ms *= 2) {
        EXPECT_THAT(crash({}, wait_ms), HasSubstr("Program Error: SYSDUMP.TXT saved"));
        dump = folder.Read("SYSDUMP.TXT");
    }
    for (const char* part : {"Context dump of Ironmere: Galesworn (V1.6.9.2)", "Allocated:08800000h",
                             "In menu state...\r\n", "Last Network Packet", "an access violation",
                             "EIP: ", " state_Run(GameState const&", " sys_GameMain() (galesworn)"}) {
        EXPECT_THAT(dump, HasSubstr(part));
    }
}

}  // namespace
