// tests/platform/files_test.cpp
#include "platform/files.h"

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <csignal>
#include <filesystem>

#include "tests/support/scratch_folder.h"

using testing::ElementsAre;

namespace {

std::vector<std::string> Names(std::string_view pattern) {
    std::vector<std::string> names;
    // Folders get a slash, so one comparison checks both the name and the kind.
    for (const PlFound& found : pl_Find(pattern)) names.push_back(found.name + (found.folder ? "/" : ""));
    return names;
}

TEST(PlatformFiles, PathsAreFoundWithBackslashesAndInAnyCase) {
    const ScratchFolder folder;
    // twin and TWIN are two files here, so the test needs a file system that tells case apart.
    for (const char* name : {"Expansion/Dune/DUNE.pff", "twin", "TWIN", "K\xC3\xB6ln"}) folder.Put(name, {});
    const std::pair<std::string, std::string> cases[] = {
        {"expansion\\dune\\dune.PFF", "Expansion/Dune/DUNE.pff"},
        {"EXPANSION\\New.txt", "Expansion/New.txt"},
        {folder.Path() + "/expansion\\dune\\", folder.Path() + "/Expansion/Dune/"},
        {"twin", "twin"},            // an exact match comes first
        {"k\xF6ln", "K\xC3\xB6ln"},  // as a text names it
        {"\xFC.sav", "\xC3\xBC.sav"},
        {"", ""},
    };
    // Where the last name does not exist, as with New.txt, the folders before it are still
    // corrected and the name itself keeps its case.
    for (const auto& [written, resolved] : cases) EXPECT_EQ(pl_ResolvePath(written), resolved);

    EXPECT_FALSE(pl_Open("expansion", PlMode::kRead));
    EXPECT_TRUE(pl_IsSameFile("expansion\\dune\\dune.pff", "Expansion/Dune/DUNE.pff"));
    // Both files exist, so names that differ only in case are not enough to call them the same.
    EXPECT_FALSE(pl_IsSameFile("twin", "TWIN"));
    EXPECT_TRUE(pl_Delete("expansion\\dune\\dune.pff"));
    EXPECT_FALSE(folder.Has("Expansion/Dune/DUNE.pff"));
}

// The names in a folder are kept until its time changes.
TEST(PlatformFiles, WhatIsPutIntoAFolderLaterIsFound) {
    const ScratchFolder folder;
    folder.Put("maps/one", {});
    constexpr int64_t kLongAgo = 1'000'000'001;
    // The folder gets an old time, so the next file surely changes it. Otherwise both changes
    // could fall into one tick of the file system's clock and the kept names would look current.
    ASSERT_TRUE(pl_SetFileTimes("maps", {.read = kLongAgo, .written = kLongAgo}));
    // This miss makes the names be read and kept, which is what the later lookup must see through.
    EXPECT_FALSE(pl_FileInfo("maps\\TWO"));
    folder.Put("maps/two", {});
    EXPECT_TRUE(pl_FileInfo("maps\\TWO"));
}

TEST(PlatformFiles, PatternsListWhatMatchesInOrder) {
    const ScratchFolder folder;
    for (const char* name : {"maps/b.bms", "maps/A.BMS", "maps/C.bms.bak", "maps/old/x", "maps/c", "towns/K\xC3\xB6ln"})
        folder.Put(name, {});
    EXPECT_THAT(Names("towns\\k\xF6*"), ElementsAre("K\xF6ln"));
    // As under Windows, *.* also matches names without a dot, and sorting ignores case. In the
    // same way c.* finds plain c further down.
    EXPECT_THAT(Names("MAPS\\*.*"), ElementsAre("A.BMS", "b.bms", "c", "C.bms.bak", "old/"));
    EXPECT_THAT(Names("maps\\*.bms"), ElementsAre("A.BMS", "b.bms"));
    EXPECT_THAT(Names("maps\\?.b*k"), ElementsAre("C.bms.bak"));
    EXPECT_THAT(Names("maps\\c.*"), ElementsAre("c", "C.bms.bak"));
    EXPECT_THAT(Names("maps"), ElementsAre("maps/"));
    EXPECT_THAT(Names("none\\*"), ElementsAre());
}

TEST(PlatformFiles, TextsHaveCrLfOnDiskAndLfInTheGame) {
    const ScratchFolder folder;
    // The line end that is already CR LF is not doubled. A CR on its own, as in the text appended
    // next, is left alone in both directions.
    EXPECT_TRUE(pl_WriteTextFile("log.txt", "a\nb\r\n"));
    EXPECT_TRUE(pl_AppendTextFile("LOG.TXT", "c\rd\n"));
    EXPECT_EQ(folder.Read("log.txt"), "a\r\nb\r\nc\rd\r\n");
    EXPECT_EQ(pl_ReadTextFile("log.txt"), "a\nb\nc\rd\n");
    EXPECT_EQ(pl_ReadTextFile("none.txt"), std::nullopt);
    EXPECT_FALSE(pl_AppendTextFile("none\\log.txt", "a"));
}

// A full disk must not cost the player the settings that were there.
TEST(PlatformFiles, AWriteThatFailsLeavesTheOldFileAndNothingElse) {
    const ScratchFolder folder;
    folder.Put("game.cfg", AsBytes("old"));
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // The hard limit stays as it was, because an ordinary process could not raise it again
    // afterwards.
    const rlimit tight = {16, before.rlim_max};
    // SIGXFSZ would end the whole test program. Ignored, it lets the write past 16 bytes fail with
    // an error instead.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &tight);
    const bool written = pl_WriteFile("game.cfg", Bytes(100));
    // The limit is lifted before the checks, which may write to files themselves.
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);

    EXPECT_FALSE(written);
    EXPECT_EQ(folder.Read("game.cfg"), "old");
    // A temporary file left by the failed write would show up here.
    EXPECT_THAT(Names("*"), ElementsAre("game.cfg"));
}

// A host may keep his settings and logs elsewhere, and lay the links before the server first starts.
TEST(PlatformFiles, ALinkStaysOne) {
    const ScratchFolder folder;
    folder.Put("etc/other", {});
    // The target does not exist yet, so the first write creates it through the link. The second
    // must replace its contents without putting a plain file in the link's place.
    std::filesystem::create_symlink("etc/galesworn.cfg", "game.cfg");
    for (const char* text : {"first", "second"}) {
        EXPECT_TRUE(pl_WriteFile("game.cfg", AsBytes(text)));
        EXPECT_EQ(folder.Read("etc/galesworn.cfg"), text);
    }
    pl_EmptyFile("game.cfg");
    // Reading back "third" alone shows that the file was emptied, and emptied through the link.
    EXPECT_TRUE(pl_AppendTextFile("game.cfg", "third"));
    EXPECT_EQ(folder.Read("etc/galesworn.cfg"), "third");

    pl_EmptyFile("missing");
    EXPECT_THAT(Names("*"), ElementsAre("etc/", "game.cfg"));

    // The program that reads his log has ended. A server that waited for it would stand still.
    ASSERT_EQ(mkfifo("log.txt", 0600), 0);
    // Opening a pipe for writing normally waits for a reader. Here both calls must come back at
    // once, and the append reports failure.
    pl_EmptyFile("log.txt");
    EXPECT_FALSE(pl_AppendTextFile("log.txt", "unread"));
}

TEST(PlatformFiles, PrivateFilesStayPrivateAndExclusiveOnesHaveOneWriter) {
    using std::filesystem::perms;
    const ScratchFolder folder;
    // The file exists beforehand with ordinary rights, so opening it as private has to tighten
    // them, and the later rewrite must not loosen them.
    folder.Put("logins", {});
    EXPECT_TRUE(pl_Open("logins", PlMode::kCreatePrivate));
    EXPECT_TRUE(pl_WriteFile("logins", AsBytes("again")));
    EXPECT_EQ(std::filesystem::status("logins").permissions(), perms::owner_read | perms::owner_write);

    PlFile first = pl_Open("log", PlMode::kAppendExclusive);
    // Refused while first is still open. Closing it frees the name for the next writer.
    EXPECT_FALSE(pl_Open("log", PlMode::kAppendExclusive));
    EXPECT_TRUE(first.Close());
    EXPECT_TRUE(pl_Open("log", PlMode::kAppendExclusive));
}

TEST(PlatformFiles, TimesAreKeptToTheNanosecond) {
    const ScratchFolder folder;
    folder.Put("b", AsBytes("123"));
    // The two times differ in seconds and in nanoseconds, so neither a swap nor a rounding goes
    // unnoticed.
    ASSERT_TRUE(pl_SetFileTimes("B", {.read = 1'000'000'000'123, .written = 2'000'000'000'456}));
    EXPECT_THAT(pl_FileInfo("B").value(),
                testing::FieldsAre("b", false, 3, testing::FieldsAre(1'000'000'000'123, 2'000'000'000'456)));
}

}  // namespace
