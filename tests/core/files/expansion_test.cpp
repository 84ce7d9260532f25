// tests/core/files/expansion_test.cpp
#include "core/files/expansion.h"

#include <gmock/gmock.h>

#include "core/files/file.h"
#include "core/text/text.h"
#include "tests/support/scratch_folder.h"
#include "tools/archive_writer.h"
#include "tools/string_table_writer.h"

using testing::ElementsAre;
using testing::FieldsAre;

namespace {

// Lays out expansion folders in a scratch folder and checks how they are listed, how their
// archives and texts take precedence over the game's, and how everything reverts. PutArchive fills
// each entry with its archive's path, so SourceOf, by loading a name, tells which archive supplied
// it. SwitchTo runs the calls in the order they need: the old archives are unmounted, the folder
// name is set and checked, and only then are the new ones mounted. The folder name, the mounted
// archives and the expansion list are global state that outlives a single call.
class Expansions : public testing::Test {
protected:
    // Each of its entries holds the archive's own path.
    void PutArchive(const std::string& path, std::initializer_list<const char*> names) {
        std::map<std::string, Bytes> entries;
        for (const char* name : names) entries[name] = ToBytes(path);
        folder.Put(path, EncodeArchive(entries));
    }

    static void SwitchTo(const char* name) {
        sys_UnmountArchives();
        sys_ExpansionFolder = name;
        // The check may clear the name, so it has to come before mounting, which depends on it.
        sys_CheckExpansion();
        EXPECT_TRUE(sys_MountArchives());
    }

    static std::string SourceOf(const char* name) { return std::string(AsText(file_Load(name))); }

    const ScratchFolder folder;
};

TEST_F(Expansions, TheListTakesNamesFromEachExpansionsOwnTable) {
    const Bytes packed = EncodeStringTable("[exp_info]\nEXP_NAME=" + std::string(100, 'n'));
    folder.Put("expansion/dune/dune.bin", EncodeStringTable("[exp_info]\nEXP_NAME=Dune Sea\nEXP_DESC=Sand."));
    PutArchive("expansion/dune/dune.pff", {});
    // This fjord.bin holds just a path and is no string table. The name can only come from the one
    // in fjordL.pff, which therefore has to win.
    PutArchive("expansion/fjord/fjord.pff", {"fjord.bin"});
    folder.Put("expansion/fjord/fjordL.pff", EncodeArchive({{"fjord.bin", packed}}));
    PutArchive("expansion/bare/bare.pff", {});
    // None of these may be listed: a folder without its archive, a hidden folder and a plain file.
    for (const char* other : {"expansion/taken_away/x", "expansion/.hidden/.hidden.pff", "expansion/a_file"})
        folder.Put(other, {});
    // A folder name of 32 characters is left out of the list as well.
    const std::string long_name(32, 'a');
    PutArchive("expansion/" + long_name + '/' + long_name + ".pff", {});
    SwitchTo("dune");

    const size_t heap_before = HeapBytesInUse();
    sys_ScanExpansions();
    constexpr char kNoDescription[] = "This expansion lacks a description.";
    // The entries are ordered by folder, not by displayed name, and the 100-character name is cut
    // to 63.
    EXPECT_THAT(sys_ModList, ElementsAre(FieldsAre("Unnamed Expansion", "bare", kNoDescription),
                                         FieldsAre("Dune Sea", "dune", "Sand."),
                                         FieldsAre(std::string(63, 'n'), "fjord", kNoDescription)));
    EXPECT_EQ(HeapBytesInUse(), heap_before);
    // Scanning looks into other expansions' files, so the lookup settings have to be back as they
    // were afterwards.
    EXPECT_FALSE(file_IsFoldersFirst());
    EXPECT_EQ(file_GetPrimaryArchive(), nullptr);

    // With the three from above this makes 17 expansions, one more than the list takes.
    for (int i = 0; i < 14; ++i) {
        const std::string name = 'z' + std::to_string(i);
        PutArchive("expansion/" + name + '/' + name + ".pff", {});
    }
    sys_ScanExpansions();
    EXPECT_EQ(sys_ModList.size(), 16u);
}

TEST_F(Expansions, AnExpansionsFilesWinUntilTheGameSwitchesBack) {
    // Each letter is missing from the archives above its expected source: "a" is in three of them
    // and must come from the topmost, "e" only in the lowest.
    PutArchive("expansion/dune/duneL.pff", {"a"});
    PutArchive("expansion/dune/dune.pff", {"a", "b"});
    PutArchive("language.pff", {"a", "b", "c"});
    PutArchive("localres.pff", {"c", "d"});
    PutArchive("resource.pff", {"d", "e"});
    folder.Put("expansion/dune/version.txt", AsBytes("123456789"));
    folder.Put("expansion/dune/Gdune.sbf", {});  // it has no music for the menus
    folder.Put("expansion/dune/dune.bin", EncodeStringTable("[Menu]\nStart=Deploy"));

    SwitchTo("dune");
    EXPECT_THAT((std::vector{SourceOf("a"), SourceOf("b"), SourceOf("c"), SourceOf("d"), SourceOf("e")}),
                ElementsAre("expansion/dune/duneL.pff", "expansion/dune/dune.pff", "language.pff", "localres.pff",
                            "resource.pff"));
    // The version is derived from the text in version.txt and is not the number written there;
    // 123456789 would be 0x075BCD15.
    EXPECT_THAT(sys_ExpansionFiles(), FieldsAre(0x0376E6E7, "MENUMUS.SBF", "MENUMUS.BIN", "expansion\\dune\\Gdune.sbf",
                                                "Gdune.bin", "duneL.lwf", "dune.lwf"));
    EXPECT_STREQ(text_Find(nullptr, "Menu", "Start"), "Deploy");

    SwitchTo("unknown");
    // An expansion without a folder is dropped by clearing its name, and files, music and texts
    // fall back to the game's own.
    EXPECT_EQ(sys_ExpansionFolder, "");
    EXPECT_EQ(SourceOf("a"), "language.pff");
    EXPECT_THAT(sys_ExpansionFiles(), FieldsAre(0, "MENUMUS.SBF", "MENUMUS.BIN", "GAMEMUS.SBF", "GAMEMUS.BIN", "", ""));
    EXPECT_EQ(text_Find(nullptr, "Menu", "Start"), nullptr);
}

TEST_F(Expansions, OneArchiveIsEnoughToMount) {
    EXPECT_FALSE(sys_MountArchives());
    // The texts of a mission that is called like its expansion.
    folder.Put("expansion/dune/dune.pff", EncodeArchive({{"dune.bin", EncodeStringTable("[Info]\nTITLE=Dunes")}}));
    SwitchTo("DUNE");
    // The folder is found regardless of case, and the name stays as it was given.
    EXPECT_EQ(sys_ExpansionFolder, "DUNE");
    EXPECT_EQ(sys_ExpansionFiles().version, 0u);
    EXPECT_NE(file_GetArchive(1), nullptr);
    // Only a loose dune.bin, as in the test above, supplies texts for the whole expansion.
    EXPECT_EQ(text_Find(nullptr, "Info", "TITLE"), nullptr) << "every other mission would have them too";
    sys_UnmountArchives();
    EXPECT_EQ(file_ArchiveCount(), 0);
}

}  // namespace
