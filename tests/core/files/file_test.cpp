// tests/core/files/file_test.cpp
#include "core/files/file.h"

#include <gmock/gmock.h>

#include "core/files/pff.h"
#include "core/memory/mem_block.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tools/archive_writer.h"

namespace {

// Checks where the file layer looks for a name, how its current file, log and search settings
// behave, and how compressed blocks are expanded. Tests put loose files into the scratch folder
// and archives into slots, each archive holding an "a.txt" that says which archive it is, so that
// Loaded shows who won. The layer keeps its folders, slots and switches in global state. The
// fixture owns the archives, and TearDown resets the layer before closing them, so that it never
// holds a closed one.
class FileLayer : public testing::Test {
protected:
    void TearDown() override {
        file_Init();
        for (PffArchive* archive : archives) pff_Close(archive);
    }

    // With the one entry "a.txt".
    PffArchive* ArchiveSaying(const std::string& text) {
        folder.Put(text + ".pff", EncodeArchive({{"a.txt", ToBytes(text)}}));
        return archives.emplace_back(pff_Open(text + ".pff"));
    }

    const ScratchFolder folder;
    std::vector<PffArchive*> archives;
};

std::string Loaded(std::string_view name) {
    const MemBytes block = file_Load(name);
    // An empty file still yields a block, which tells "" apart from "missing".
    return block ? std::string(AsText(block)) : "missing";
}

// The expanding functions take over the block they are given, so each call needs one of its own.
MemBytes BlockOf(const Bytes& bytes) {
    MemBytes block = mem_AllocBytes(bytes.size(), "test");
    std::ranges::copy(bytes, block.begin());
    return block;
}

TEST_F(FileLayer, FoldersComeBeforeTheBareNameAndThePrimaryArchiveBeforeTheSlots) {
    folder.Put("a.txt", AsBytes("bare"));
    folder.Put("second/a.txt", AsBytes("second"));
    folder.Put("third/a.txt", AsBytes("third"));
    EXPECT_EQ(Loaded("A.TXT"), "bare");
    // "first" has no a.txt, so the search has to go on to the next folder.
    for (const char* path : {"first", "second", "third"}) file_AddSearchFolder(path);
    EXPECT_EQ(Loaded("a.txt"), "second");

    file_SetArchive(5, ArchiveSaying("five"));
    EXPECT_EQ(Loaded("a.txt"), "five");
    file_SetArchive(2, ArchiveSaying("two"));
    // The slot number is one past the last and must be ignored, which the count of 2 confirms.
    file_SetArchive(kArchiveSlots, archives[0]);
    EXPECT_EQ(Loaded("a.txt"), "two");
    EXPECT_EQ(file_ArchiveCount(), 2);
    file_SetPrimaryArchive(ArchiveSaying("primary"));
    EXPECT_EQ(Loaded("a.txt"), "primary");
    {
        // The scope ends with its block, and the archives come first again for the loop below.
        const FoldersFirstScope folders_first;
        EXPECT_EQ(Loaded("a.txt"), "second");
    }
    // The loose name is compared up to its dot, without case: "A.bms" and "a.b" bring a.txt out of
    // the folders, "ab" does not. The empty name comes last and so switches this off for the check
    // that follows.
    for (const auto& [name, source] :
         {std::pair("A.bms", "second"), {"a.b", "second"}, {"ab", "primary"}, {"", "primary"}}) {
        file_SetLooseName(name);
        EXPECT_EQ(Loaded("a.txt"), source) << name;
    }
    // This empties the slots but leaves the primary archive in place.
    file_ClearArchives();
    EXPECT_EQ(Loaded("a.txt"), "primary");
}

TEST_F(FileLayer, AnArchiveHidesLooseFilesFromEveryOperationUnlessFoldersComeFirst) {
    folder.Put("loose.txt", AsBytes("1234"));
    file_SetArchive(0, ArchiveSaying("packed"));
    uint8_t buffer[8];
    for (const bool visible : {false, true}) {
        file_SetFoldersFirst(visible);
        EXPECT_EQ(file_Exists("loose.txt"), visible);
        EXPECT_EQ(file_Open("loose.txt"), visible);
        EXPECT_EQ(file_GetSize("loose.txt").value_or(0), visible ? 4u : 0u);
        EXPECT_EQ(file_ReadAll("loose.txt", buffer).value_or(0), visible ? 4u : 0u);
        // Reading from offset 1 leaves 3 of the 4 bytes.
        EXPECT_EQ(file_ReadRange("loose.txt", buffer, 1).value_or(0), visible ? 3u : 0u);
        EXPECT_EQ(Loaded("loose.txt"), visible ? "1234" : "missing");
        // Folders first is only an order: a name no folder has is still found in the archive.
        EXPECT_EQ(Loaded("a.txt"), "packed");
        EXPECT_TRUE(file_ExistsPlain("loose.txt"));
    }
    // A buffer too small for the whole file gets a refusal, not a part of it.
    EXPECT_EQ(file_ReadAll("loose.txt", std::span(buffer).first(3)), std::nullopt);
    EXPECT_FALSE(file_ExistsPlain("a.txt"));
}

TEST_F(FileLayer, OnlySixteenSearchFoldersCountAndAnEmptyFileIsAFile) {
    folder.Put("f15/in.txt", {});
    folder.Put("f16/out.txt", {});
    // An empty folder must not use up a place, or f15 would be the seventeenth and fall out.
    file_AddSearchFolder("");
    for (int i = 0; i <= kMaxSearchFolders; ++i) file_AddSearchFolder("f" + std::to_string(i));
    EXPECT_EQ(Loaded("in.txt"), "");
    EXPECT_EQ(Loaded("out.txt"), "missing");
}

TEST_F(FileLayer, TheCurrentFileReadsAndSeeksAlikeLooseOrPacked) {
    ASSERT_TRUE(file_CreatePlain("b.txt"));
    EXPECT_EQ(file_WritePlain(AsBytes("abcdef")), 6u);
    EXPECT_TRUE(file_ClosePlain());
    file_SetArchive(0, ArchiveSaying("abcdef"));
    // Without this the archive in the slot would hide b.txt.
    file_SetFoldersFirst(true);

    uint8_t two[2];
    for (const char* name : {"b.txt", "a.txt"}) {
        ASSERT_TRUE(file_Open(name));
        // The position goes from 0 to 2, skips to 3 and reaches 5 after "de"; the end is at 6.
        EXPECT_EQ(file_Read(two), 2u);
        EXPECT_EQ(file_Seek(1, SeekOrigin::kCurrent), 3);
        EXPECT_EQ(file_Read(two), 2u);
        EXPECT_EQ(AsText(two), "de");
        EXPECT_EQ(file_Seek(0, SeekOrigin::kEnd), 6);
        EXPECT_EQ(file_Seek(0, SeekOrigin::kStart), 0);
        EXPECT_TRUE(file_Close());
    }

    // An entry stays current after closing, but not after its archive has been taken out.
    EXPECT_EQ(file_Read(two), 2u);
    file_SetArchive(0, nullptr);
    EXPECT_EQ(file_Read(two), 0u);
}

TEST_F(FileLayer, TheLogListsWhatWasOpenedInThisRun) {
    // Its absence from the expected text shows that the log starts anew.
    folder.Put("_filelog.txt", AsBytes("an earlier run\n"));
    folder.Put("extra/b.txt", {});
    file_AddSearchFolder("extra");
    file_SetFoldersFirst(true);

    file_EnableLog(true);
    // The archive is opened after the log was switched on and so is listed itself.
    file_SetArchive(0, ArchiveSaying("data"));
    // Asking whether a file exists and failing to load one leave no line, whereas asking for
    // b.txt's size does.
    file_Exists("a.txt");
    file_Load("none.txt");
    file_Load("a.txt");
    file_GetSize("b.txt");
    file_EnableLog(false);
    file_Load("a.txt");
    EXPECT_EQ(folder.Read("_filelog.txt"),
              "LOADED FILE: data.pff\nPFF LOADED FILE: a.txt\nLOADED FILE: extra\\b.txt\n");
}

TEST(Compression, ABlockIsExpandedIntoItsHeapAndOthersPassUntouched) {
    const Bytes plain(1000, 'x');
    const size_t temp_before = mem_TempHeap().used_bytes;
    const MemBytes in_main = DeCompressBFC(BlockOf(EncodeCompressed(plain)));
    EXPECT_EQ(mem_TempHeap().used_bytes, temp_before);
    const MemBytes in_temp = DeCompressBFCTemp(BlockOf(EncodeCompressed(plain)));
    EXPECT_GT(mem_TempHeap().used_bytes, temp_before);
    EXPECT_EQ(AsText(in_main), AsText(plain));
    EXPECT_EQ(AsText(in_temp), AsText(plain));

    // Three bytes are too few for the "BFC1" mark. The same address coming back proves that the
    // block was handed on, not copied.
    MemBytes other = BlockOf(ToBytes("BFC"));
    const uint8_t* address = other.data();
    EXPECT_EQ(DeCompressBFC(std::move(other)).data(), address);
    EXPECT_FALSE(DeCompressBFC({}));
}

TEST(Compression, ADamagedBlockNeverPassesForAGoodOne) {
    const std::string plain = "the quick brown fox, the quick brown fox";
    const size_t heap_before = HeapBytesInUse();
    ForEachDamage(EncodeCompressed(AsBytes(plain)), [&](const Bytes& damaged) {
        const MemBytes result = DeCompressBFC(BlockOf(damaged));
        const bool marked = AsText(damaged).starts_with("BFC1");
        // With the mark intact the result must be the exact text or nothing. Without it the block
        // counts as uncompressed and must come back unchanged; coming back empty would be an
        // error.
        EXPECT_TRUE(result ? AsText(result) == (marked ? plain : AsText(damaged)) : marked);
    });
    EXPECT_EQ(HeapBytesInUse(), heap_before);
}

}  // namespace
