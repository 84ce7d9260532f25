// tests/core/files/pff_test.cpp
#include "core/files/pff.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "core/files/file_scramble.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tools/archive_writer.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using Archive = std::unique_ptr<PffArchive, decltype(&pff_Close)>;

// Written by hand, as another packer might: the table first and unsorted, names in any case, one of them not ended.
Bytes ForeignArchive() {
    ByteWriter out;
    // The header is 20 bytes long and announces 3 entries of 36 bytes each, so the data begins at
    // 20 + 3 * 36 = 128.
    for (const uint32_t word : {20, 0, 3, 36, 20}) out.U32(word);
    const auto entry = [&](uint32_t offset, uint32_t size, const char* name) {
        // Four words and a 20-byte name make up the 36 bytes. The last name fills its field
        // completely, leaving no room for a terminating zero.
        for (const uint32_t word : {0u, 128 + offset, size, 1u}) out.U32(word);
        out.Text(name, 20);
    };
    entry(0, 3, "zulu.def");
    entry(3, 5, "Items.Def");
    entry(8, 4, "twenty_characters.xy");
    out.Text("zzzitemslong");
    return out.bytes;
}

class Pff : public testing::Test {
protected:
    Archive Open(const Bytes& file) {
        folder.Put("test.pff", file);
        // The pointer is null if the archive was refused, and then the deleter is not called.
        return {pff_Open("test.pff"), pff_Close};
    }

    const ScratchFolder folder;
};

TEST_F(Pff, NamesMatchWithoutCaseAndTrailingBlanks) {
    const Archive archive = Open(ForeignArchive());
    ASSERT_TRUE(archive);
    // Only the first 31 characters of a requested name count: "zulu.def" and 23 blanks are exactly
    // 31. Of the stored 20-character name 19 are used, so the full name finds nothing. A folder in
    // front of the name is not stripped.
    const std::pair<std::string, std::string> cases[] = {
        {"items.def", "items"},
        {"ZULU.DEF  ", "zzz"},
        {"zulu.def" + std::string(23, ' ') + "beyond the 31st", "zzz"},
        {"twenty_characters.x", "long"},
        {"twenty_characters.xy", ""},
        {"data\\items.def", ""},
        {"items", ""},
        {"", ""},
    };
    for (const auto& [name, content] : cases) {
        EXPECT_EQ(AsText(pff_LoadEntry(name, *archive)), content) << name;
        EXPECT_EQ(archive->error, content.empty()) << name;
    }
    EXPECT_FALSE(pff_Contains("items.def", *Open(EncodeArchive({}))));

    // Failures set the error flag regardless, but a message is only shown once this is on.
    archive->show_errors = true;
    EXPECT_THAT(ErrorsOf([&] { pff_OpenEntry("x", *archive); }), HasSubstr("Error reading x in PFF file test.pff."));
}

TEST_F(Pff, OnlyWholeReadsUnscramble) {
    Bytes zeros(5);
    scramble_ApplyRotatingKey(zeros, 0x12345678);
    // Fixed bytes are needed here: a round trip would still succeed if the sequence changed for
    // writer and reader alike.
    EXPECT_THAT(zeros, ElementsAre(0x09, 0x8D, 0x8A, 0x67, 0xC0));

    const Bytes secret = ToBytes("secret");
    // The second list names the entries to be scrambled; "plain" has the same content and must
    // come through untouched.
    const Archive archive = Open(EncodeArchive({{"a", secret}, {"plain", secret}, {"twin", secret}}, {"a", "twin"}));
    uint8_t buffer[6];
    for (const char* name : {"a", "plain", "twin"}) EXPECT_EQ(AsText(pff_LoadEntry(name, *archive)), "secret");
    EXPECT_EQ(pff_ReadEntry("a", buffer, *archive), 6u);
    EXPECT_EQ(AsText(buffer), "secret");
    EXPECT_EQ(pff_ReadEntry("a", std::span(buffer).first(5), *archive), std::nullopt);

    // A range is handed over as stored, even one that covers the whole entry, and the caller has
    // to unscramble it.
    pff_ReadEntryRange("a", buffer, 0, *archive);
    EXPECT_NE(AsText(buffer), "secret");
    pff_Unscramble(buffer);
    EXPECT_EQ(AsText(buffer), "secret");
}

TEST_F(Pff, ARangeRunsOnPastItsEntryAndIsZerosPastTheArchive) {
    const Archive archive = Open(ForeignArchive());
    // The 0xFF filling makes sure that the zeros at the end were really written.
    Bytes buffer(8, 0xFF);
    // From offset 3 the entry has just "ms" left. The next entry's "long" follows, then the
    // archive ends, yet all 8 bytes count as read.
    EXPECT_EQ(pff_ReadEntryRange("items.def", buffer, 3, *archive), 8u);
    EXPECT_EQ(buffer, ToBytes({"mslong\0\0", 8}));
}

TEST_F(Pff, WhatLiesOutsideTheFileIsRefusedWithAReason) {
    Bytes file = ForeignArchive();
    // The last entry ends at byte 140 and the file now at 139, so only this entry is dropped.
    file.pop_back();
    EXPECT_THAT(ErrorsOf([&] { EXPECT_EQ(Open(file)->entries.size(), 2u); }), HasSubstr("test.pff: 1 entries"));
    // The table needs 128 bytes, and without a whole table nothing can be opened.
    file.resize(127);
    EXPECT_THAT(ErrorsOf([&] { EXPECT_FALSE(Open(file)); }), HasSubstr("its table lies outside the file"));
    file = ForeignArchive();
    // Byte 12 begins the entry size, which is 36 in a known header.
    file[12] = 32;
    EXPECT_THAT(ErrorsOf([&] { EXPECT_FALSE(Open(file)); }), HasSubstr("its header is unknown"));

    const Archive archive = Open(ForeignArchive());
    // The entry spans bytes 131 to 136. It was valid when the archive was opened, so the load
    // itself has to notice the short read.
    std::filesystem::resize_file("test.pff", 133);  // while the game runs
    EXPECT_FALSE(pff_LoadEntry("items.def", *archive));
}

TEST_F(Pff, EveryEntryThatADamagedArchiveListsCanBeLoaded) {
    const size_t heap_before = HeapBytesInUse();
    ForEachDamage(ForeignArchive(), [&](const Bytes& damaged) {
        // Each archive is closed at the end of its round, before the next file replaces it and
        // before the heap is compared.
        const Archive archive = Open(damaged);
        if (!archive) return;
        for (const PffEntry& entry : archive->entries) {
            const MemBytes block = pff_LoadEntry(entry.name, *archive);
            // Opening has to weed out entries that cannot be read, so whatever is still listed
            // must load.
            EXPECT_TRUE(block) << entry.name;
            EXPECT_LE(block.size(), damaged.size());
        }
    });
    EXPECT_EQ(HeapBytesInUse(), heap_before);
}

}  // namespace
