// tests/core/files/small_formats_test.cpp
//
// When these fail, a player loses remembered logins, a character's values or particle effects.
#include <gmock/gmock.h>

#include "core/files/file.h"
#include "core/files/key_tree.h"
#include "core/files/scramble.h"
#include "core/text/settings_list.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"

namespace {

using testing::ElementsAre;
using testing::FieldsAre;

TEST(Scramble, OnlyTheSameKeyBringsTheBytesBack) {
    // Among these keys are some that reverse the bytes and some that don't.
    for (const char* key : {"", "a", "b", "admin", "\xE4\xF6"}) {
        for (const Bytes& plain : {ToBytes("x"), ToBytes("name=someone")}) {
            Bytes bytes = plain;
            scramble_Encode(bytes, key);
            Bytes other = bytes;
            scramble_Decode(other, "another key");
            EXPECT_NE(other, plain);
            scramble_Decode(bytes, key);
            EXPECT_EQ(bytes, plain);
        }
    }
}

TEST(Scramble, StoredBytesStayReadable) {
    Bytes stored = {0x6F, 0x41, 0x09, 0x23, 0x21, 0xD3};
    scramble_Decode(stored, "ab");
    EXPECT_EQ(AsText(stored), "cookie");
}

constexpr char kParticles[] =
    "junk [ Smoke ] junk {\r\n rate = 1;\r\n rate = 10, 2.5 ,.5;\r\n colour = \"grey, pale\", -3\r\n lost; "
    "}\r\n[Smoke]{}";

TEST(KeyTree, ReadsSectionsKeysAndValues) {
    const std::vector<KvSection> sections = kvtree_Parse(kParticles);
    ASSERT_EQ(sections.size(), 2u);
    EXPECT_EQ(sections[0].name, "Smoke");
    EXPECT_EQ(sections[0].keys.size(), 2u);
    EXPECT_THAT(sections[0].keys.at("rate"),
                ElementsAre(FieldsAre("10", 10, 10), FieldsAre("2.5", 2, 2.5), FieldsAre("5", 5, 5)));
    EXPECT_THAT(sections[0].keys.at("colour"), ElementsAre(FieldsAre("\"grey, pale\"", 0, 0), FieldsAre("-3", -3, -3)));
    EXPECT_THAT(kvtree_Parse("[A]{k=infantry,nano}")[0].keys.at("k"),
                ElementsAre(FieldsAre("infantry", 0, 0), FieldsAre("nano", 0, 0)));
    EXPECT_TRUE(kvtree_Parse("no = section;").empty());
    ForEachDamage(ToBytes(kParticles), [](const Bytes& bytes) { EXPECT_LE(kvtree_Parse(AsText(bytes)).size(), 3u); });
}

TEST(SettingsList, ReadsAndWritesBack) {
    struct {
        const char* text;
        bool ok;
        const char* written;
    } cases[] = {
        {"[A:B]X=12,Y=3", true, "[A:B]X=12,Y=3"},
        {" [ a ] x = -5 [B]Y=0", true, "[A]X=-5,[B]Y"},
        {"[A]X=none,", true, "[A]X"},
        {"[A]X=1.5,Y=2nd,Z=3", true, "[A]X=1,Y=2,Z=3"},
        {nullptr, true, ""},
        {"[A X", false, ""},
        {"X=1;Y=2", false, "[]X=1"},
        {"[A]W,X,Y,Z", false, "[A]W,X,Y"},  // room for three
    };
    for (const auto& c : cases) {
        SettingsEntry room[3];
        SettingsList list{room};
        char text[64];
        EXPECT_EQ(settings_Read(list, c.text), c.ok) << c.written;
        EXPECT_TRUE(settings_Write(list, text));
        EXPECT_STREQ(text, c.written);
    }
}

TEST(SettingsList, AFieldTooSmallHoldsWholeEntriesOnly) {
    SettingsEntry room[2];
    SettingsList list{room};
    settings_Read(list, "[A]X=1,Y=22");
    char text[11];
    EXPECT_FALSE(settings_Write(list, text));
    EXPECT_STREQ(text, "[A]X=1,");
}

TEST(PlainFiles, LinesEndWithCrLfAndOnlyALoneFileIsSingle) {
    const ScratchFolder folder;
    PlFile file = pl_Open("score.ini", PlMode::kCreate);
    EXPECT_TRUE(file_WriteLine(file, "[Rules]"));
    file.Close();
    EXPECT_FALSE(file_WriteLine(file, "lost"));
    EXPECT_EQ(folder.Read("score.ini"), "[Rules]\r\n");

    folder.PutText("saves/one.bmx", "");
    EXPECT_TRUE(file_IsSingleFile("SCORE.*"));
    for (const char* pattern : {"s*", "saves", "none"}) EXPECT_FALSE(file_IsSingleFile(pattern)) << pattern;
}

}  // namespace
