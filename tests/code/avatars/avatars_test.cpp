// tests/code/avatars/avatars_test.cpp
#include "code/avatars/avatars.h"

#include <gmock/gmock.h>

#include "render/models/control_drivers.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tools/game_files.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// 15 lines.
const std::string kParts =
    "define head H\n{\nname Wren\nvoice 11\nsex f\n}\n"
    "define body B\n{\ngraphic soldier\ngraphic_j soldierb\n}\n"
    "define arms A\n{\ncamo 4 5 6\n}\n";

// The combos start in line 21 of a file that begins with kParts.
std::string EvilDivision(const std::string& combos) {
    return "nationality N03 Galesworn\n{\nalignment evil\ndivision É2 Raiders\n{\n" + combos + "\n}\n}\n";
}

class Avatars : public testing::Test {
protected:
    std::string Load(const std::string& text) {
        folder_.PutText("Avatars.def", text);
        return ErrorsOf([&] { read_to_end_ = combo_LoadDefs(); });
    }

    const ScratchFolder folder_;
    bool read_to_end_ = false;
};

TEST_F(Avatars, ACodeNamesNationalityDivisionNumberAndSide) {
    EXPECT_EQ(Load(kParts + EvilDivision("combo 5 H B A\ncombo 6 h b")), "");
    EXPECT_TRUE(read_to_end_);
    EXPECT_THAT(combo_ListCodes(3, 2), ElementsAre(0x8A43, 0x8C43));
    EXPECT_TRUE(combo_ListCodes(35, 2).empty());
    EXPECT_EQ(combo_Nationalities()[3].divisions[2].view(), "Raiders");

    const ComboObj* combo = combo_Find(0x8A43);
    ASSERT_NE(combo, nullptr);
    EXPECT_EQ(combo->head.display_name.view(), "Wren");
    EXPECT_EQ(combo->sex, Sex::kFemale);
    EXPECT_EQ(combo_FirstForSide(Alignment::kEvil), combo);
    EXPECT_EQ(combo_FirstForSide(Alignment::kGood), nullptr);
    EXPECT_EQ(combo_Find(0x0A43), nullptr);
}

TEST_F(Avatars, AComboTakesTheLastPartOfItsNameAndKind) {
    Load(kParts + "define head H\n{\nvoice 2\n}\ndefine body H\n{\nvoice 3\n}\n" + EvilDivision("combo 5 H B"));
    EXPECT_EQ(combo_Find(0x8A43)->voice, 2);
}

TEST_F(Avatars, AWrongLineIsReportedAndTheRestIsKept) {
    const struct {
        std::string text;
        const char* report;
        size_t codes;
    } cases[] = {
        {EvilDivision("combo 1 H Nobody\ncombo 5 H B"), "line 21, \"Nobody\": no such body", 1},
        {EvilDivision("combo 1 H B Nobody\ncombo 5 H B"), "line 21, \"Nobody\": no such arms", 2},
        {EvilDivision("combo 69 H B\ncombo 5 H B"), "line 21, \"69\": nobody can choose a combo outside 0 to 63", 1},
        {EvilDivision("kombo 1 H B\n{\ncombo 1 H B\n}\ncombo 5 H B"), "line 21, \"kombo\": unknown keyword", 1},
        {EvilDivision("combo 5 H B") + EvilDivision("combo 1 H B"), "line 24, \"N03\": already defined", 1},
        {"nationality 32 X\n{\n}\n" + EvilDivision("combo 5 H B"), "line 16, \"32\": must be from 0 to 31", 1},
        {"}\n" + EvilDivision("combo 5 H B"), "line 16, \"}\": closes nothing", 1},
        {EvilDivision("combo 5 H B") + "{\n", "line 24, \"{\": is never closed", 1},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Load(kParts + c.text), std::string("Avatars.def, ") + c.report + "\n");
        EXPECT_EQ(combo_ListCodes(3, 2).size(), c.codes);
        ASSERT_NE(combo_Find(0x8A43), nullptr);
        EXPECT_EQ(combo_Find(0x8A43)->number, 5);
    }
}

TEST_F(Avatars, ReadingKeepsToItsLimits) {
    std::string combos, parts;
    for (int i = 0; i < 129; ++i) combos += "combo 1 H B\n";
    for (int i = 0; i < 509; ++i) parts += "define head X\n";
    const std::string errors = Load(kParts + EvilDivision(combos) + parts + "nationality 4 Late\n");
    EXPECT_THAT(errors, testing::AllOf(HasSubstr("more than 128 combos"), HasSubstr("ComboObj Parse Error")));
    EXPECT_FALSE(read_to_end_);
    EXPECT_EQ(combo_ListCodes(3, 2).size(), 128u);
    EXPECT_TRUE(combo_Nationalities()[4].name.empty());
}

// Soldiers point at these records while others join.
TEST_F(Avatars, EachKeyKeepsOneRecordThatFollowsItsCode) {
    Load(kParts + EvilDivision("combo 5 H B A"));
    const ResolvedCombo* record = combo_Resolve(0, 0x8A43);
    for (int key = 1; key < 256; ++key) ASSERT_NE(combo_Resolve(key, 0), nullptr);
    EXPECT_EQ(combo_Resolve(256, 0x8A43), nullptr);

    combo_SetCamo(record->arms_camo);
    EXPECT_EQ(ControlRegisters[93].value, 4);
    EXPECT_EQ(ControlRegisters[95].value, 6);

    EXPECT_EQ(combo_Resolve(0, 0xFFFF), record);
    EXPECT_EQ(record->arms_camo, CamoValues{});
    EXPECT_THAT(record->arms_camo, testing::Each(0));
}

TEST_F(Avatars, DamagedFilesDoNoHarm) {
    ErrorsOf([&] {
        ForEachDamage(WithCrLf(kParts + EvilDivision("combo 5 H B A")), [&](const Bytes& damaged) {
            folder_.Put("Avatars.def", damaged);
            combo_LoadDefs();
            combo_Resolve(1, 0x8A43);
        });
    });
}

}  // namespace
