// tests/core/text/text_test.cpp
#include "core/text/text.h"

#include <gmock/gmock.h>

#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tools/string_table_writer.h"

namespace {

const std::vector<StringGroup> kGroups = {
    {"Menu", {{"Start", "Go"}, {"Quit", "Leave"}}},
    {"Empty", {}},
    {"Hud", {{"Ammo", ""}, {"Start", "Ready"}}},
    {"menu", {{"Hidden", "Second group"}}},
};

class StringTable : public testing::Test {
protected:
    std::unique_ptr<TextTable> Load(const Bytes& file) {
        folder.Put("test.bin", file);
        return text_LoadResource("test.bin", 4096);
    }

    const ScratchFolder folder;
};

TEST_F(StringTable, TextsAreFoundByGroupByItemAloneAndByNumber) {
    const auto table = Load(EncodeStringTable(kGroups));
    EXPECT_STREQ(text_Find(table.get(), "MENU", "quit"), "Leave");
    EXPECT_STREQ(text_Find(table.get(), "Hud", "Start"), "Ready");
    EXPECT_STREQ(text_Find(table.get(), "Hud", "Ammo"), "");
    EXPECT_EQ(text_Find(table.get(), "Menu", "Hidden"), nullptr);
    EXPECT_EQ(text_Find(table.get(), "Empty", "Ammo"), nullptr);
    EXPECT_EQ(text_Find(table.get(), "None", "Start"), nullptr);

    EXPECT_STREQ(text_FindItem(table.get(), "start"), "Go");
    EXPECT_STREQ(text_FindItem(table.get(), "Hidden"), "Second group");
    EXPECT_STREQ(text_GetEntry(table.get(), 3), "Ready");
    EXPECT_EQ(text_GetEntry(table.get(), 5), nullptr);
    EXPECT_EQ(text_LoadResourceKeep("none.bin"), nullptr);
}

TEST_F(StringTable, TheOverrideAnswersFirstEvenWithoutATable) {
    const auto table = Load(EncodeStringTable(kGroups));
    folder.Put("over.bin", EncodeStringTable("[Menu]\nStart=Deploy"));
    ASSERT_TRUE(text_LoadOverride("over.bin"));
    EXPECT_STREQ(text_Find(table.get(), "Menu", "Start"), "Deploy");
    EXPECT_STREQ(text_Find(nullptr, "Menu", "Start"), "Deploy");
    EXPECT_STREQ(text_FindItem(nullptr, "Start"), "Deploy");
    EXPECT_STREQ(text_Find(table.get(), "Menu", "Quit"), "Leave");
    EXPECT_STREQ(text_GetEntry(table.get(), 0), "Go");

    EXPECT_FALSE(text_LoadOverride("none.bin"));
    EXPECT_EQ(text_Find(nullptr, "Menu", "Start"), nullptr);
}

TEST_F(StringTable, AnItemBeyondTheLastEntryHasNoText) {
    Bytes file = EncodeStringTable(kGroups);
    file[12] = 4;
    const auto table = Load(file);
    EXPECT_NE(text_Find(table.get(), "Hud", "Start"), nullptr);
    EXPECT_EQ(text_FindItem(table.get(), "Hidden"), nullptr);
}

TEST_F(StringTable, ADamagedTableIsRefusedOrLiesWhollyInItsFile) {
    const Bytes file = EncodeStringTable(kGroups);
    ForEachDamage(file, [&](const Bytes& damaged) {
        const auto table = Load(damaged);
        if (!table) return;
        EXPECT_EQ(damaged.size(), file.size());
        for (size_t i = 0; const char* text = text_GetEntry(table.get(), i); ++i) EXPECT_LT(strlen(text), file.size());
        text_FindItem(table.get(), "Hidden");
        text_Find(table.get(), "Hud", "Start");
    });
    EXPECT_THAT(ErrorsOf([&] { Load({}); }), testing::StartsWith("test.bin is refused"));
}

// An expansion's text must not be able to read or write the game's memory.
TEST(TextFormat, FillsWhatSuitsItsArgumentsAndPrintsTheRestAsItStands) {
    const std::pair<std::string, std::string> cases[] = {
        {text_Format("Page %i of %ld", {2, size_t{4}}), "Page 2 of 4"},
        {text_Format("%-4s|%03d|%.1f|%X|%u|%c", {"ab", 7, 0.25f, 255, -1, 'x'}), "ab  |007|0.2|FF|4294967295|x"},
        {text_Format("100%% of %s", {std::string("%d")}), "100% of %d"},
        {text_Format("%s %n %p %*d %1$d %d", {5}), "%s %n %p %*d %1$d 5"},
        {text_Format("%d %d 50% done %", {1}), "1 %d 50% done %"},
        {text_Format("%999999999d %.", {1}), "%999999999d %."},
        {text_Format("[%s]", {static_cast<const char*>(nullptr)}), "[]"},
    };
    for (const auto& [filled, expected] : cases) EXPECT_EQ(filled, expected);
}

}  // namespace
