// tests/code/avatars/charattr_test.cpp
#include "code/avatars/charattr.h"

#include <gmock/gmock.h>

#include "core/files/crc32.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tools/game_files.h"

namespace {

// The keys stand in another order than they are asked for.
constexpr char kOneClass[] =
    "[CHARACTER1]\nRUN_MODIFIER=3\nATTRIBUTES=Medic, AutoScope\nDESERT_CAMMO = 5004\nRELOAD_MUTE=0.5\nSTEALTH=2\n";

class CharAttrs : public testing::Test {
protected:
    ~CharAttrs() override { charattr_UnpackOptions(0); }

    std::string Load(const std::string& text) {
        folder_.PutText("charattr.def", text);
        return ErrorsOf(charattr_Load);
    }

    const ScratchFolder folder_;
};

TEST_F(CharAttrs, EachReaderAnswersForItsOwnAttributes) {
    EXPECT_EQ(Load(kOneClass), "");
    EXPECT_EQ(charattr_GetValue(1, CharAttr::kStealth), 2.0f);
    EXPECT_EQ(charattr_GetValue(1, CharAttr::kReloadMute), 0.5f);
    EXPECT_EQ(charattr_GetValue(1, CharAttr::kScopeMute), 0.0f);
    EXPECT_EQ(charattr_GetValue(1, CharAttr::kDesertItem), 5004.0f);
    EXPECT_EQ(charattr_GetValue(1, CharAttr::kRunModifier), std::nullopt);
    EXPECT_EQ(charattr_GetIntAttribute(1, CharAttr::kRunModifier), 3);
    EXPECT_EQ(charattr_GetIntAttribute(1, CharAttr::kStealth), std::nullopt);
    EXPECT_EQ(charattr_GetItemType(1, CharAttr::kDesertItem), 5004);
    EXPECT_EQ(charattr_GetItemType(1, CharAttr::kRunModifier), 0);
    EXPECT_TRUE(charattr_HasFlag(1, Ability::kAutoScope));
    EXPECT_FALSE(charattr_HasFlag(1, Ability::kKnifeBonus));

    EXPECT_TRUE(charattr_SetValue(1, CharAttr::kAbilities, 4.9f));
    EXPECT_TRUE(charattr_HasFlag(1, Ability::kKnifeBonus));
    EXPECT_FALSE(charattr_SetValue(1, static_cast<CharAttr>(1), 1));
    EXPECT_FALSE(charattr_SetValue(1, CharAttr::kDesertItem, 1));
}

// The numbers come from other players' profiles.
TEST_F(CharAttrs, AnyOtherNumberIsAnUnusedClass) {
    EXPECT_THAT(Load(kOneClass + std::string("[CHARACTER3]\nSTEALTH=1\n")),
                testing::HasSubstr("line 7, \"[CHARACTER3]\""));
    for (const int unused : {INT32_MIN, -1, 0, 2, 3, 17, 255}) {
        EXPECT_EQ(charattr_GetValue(unused, CharAttr::kStealth), std::nullopt);
        EXPECT_EQ(charattr_GetItemType(unused, CharAttr::kDesertItem), 0);
        EXPECT_FALSE(charattr_SetValue(unused, CharAttr::kStealth, 1));
        EXPECT_FALSE(charattr_HasFlag(unused, Ability::kMedic));
        EXPECT_EQ(charattr_RecordCrc(unused, 77), 0u);
        EXPECT_THAT(charattr_DebugLines(unused)[0], testing::EndsWith("Invalid Character Type"));
    }
}

TEST_F(CharAttrs, WhatTheServerForbidsIsRefused) {
    Load(kOneClass);
    charattr_SetForbidden(CharAttr::kHitPointBonus, true);
    EXPECT_EQ(charattr_PackOptions(), 0x1000);
    charattr_UnpackOptions(0xFFFF);
    EXPECT_EQ(charattr_PackOptions(), 0x303F);

    charattr_UnpackOptions(0x22);
    EXPECT_FALSE(charattr_HasFlag(1, Ability::kMedic));
    EXPECT_EQ(charattr_GetValue(1, CharAttr::kReloadMute), std::nullopt);
    EXPECT_FALSE(charattr_SetValue(1, CharAttr::kReloadMute, 1));
    EXPECT_EQ(charattr_GetIntAttribute(1, CharAttr::kRunModifier), 3);
    EXPECT_EQ(charattr_DebugLines(1)[2 + 9], "009 -  Not Allowed Value: 0.50");
}

// A client whose classes differ from the server's is sent away.
TEST_F(CharAttrs, TheCheckValueCoversTheMembersInTheirOrder) {
    Load(kOneClass);
    ByteWriter record;
    record.U32(1);
    record.U8(1);
    for (const float value : {2.0f, 0.0f, 0.0f, 0.0f, 0.5f, 0.0f, 0.0f, 0.0f}) record.Write(value);
    for (const uint32_t value : {9, 0, 5004, 0, 3}) record.U32(value);
    EXPECT_EQ(charattr_RecordCrc(1, 0x1234), sys_Crc32(record.bytes) ^ 0x1234);
}

TEST_F(CharAttrs, WrongLinesAreReportedAndTheRestIsKept) {
    EXPECT_EQ(Load("[CHARACTER1]\nSTELTH=1\nHPBONUS=much\nATTRIBUTES=Flying, Medic\nMANABONUS 3\nSCOPE_MUTE=0.25\n"),
              "charattr.def, line 2, \"STELTH\": unknown keyword\n"
              "charattr.def, line 3, \"much\": not a number\n"
              "charattr.def, line 4, \"Flying\": unknown ability\n"
              "charattr.def, line 5, \"MANABONUS\": needs \"=\" and a value\n");
    EXPECT_TRUE(charattr_HasFlag(1, Ability::kMedic));
    EXPECT_EQ(charattr_GetValue(1, CharAttr::kScopeMute), 0.25f);
}

TEST_F(CharAttrs, DamagedFilesDoNoHarm) {
    ErrorsOf([&] {
        ForEachDamage(WithCrLf(kOneClass), [&](const Bytes& damaged) {
            folder_.Put("charattr.def", damaged);
            charattr_Load();
            charattr_RecordCrc(1, 0);
        });
    });
}

}  // namespace
