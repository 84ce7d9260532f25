// tests/code/sample_definitions_test.cpp
//
// The sample game's own definition files, as the builder packs them.
#include <gtest/gtest.h>

#include <set>

#include "code/avatars.h"
#include "code/charattr.h"
#include "code/itemdef.h"
#include "core/seeds.h"
#include "tests/support/scratch_folder.h"

namespace {

class SampleDefinitions : public testing::Test {
protected:
    ~SampleDefinitions() override { item_FreeAll(); }

    const SampleGame game_;
    const std::string errors_ = ErrorsOf([] {
        EXPECT_TRUE(item_LoadAll("items.def", kTextSeed));
        EXPECT_TRUE(combo_LoadDefs());
        charattr_Load();
    });
};

TEST_F(SampleDefinitions, LoadWithoutAMessageAndGiveNoIdTwice) {
    EXPECT_EQ(errors_, "");
    std::set<int32_t> ids;
    for (const ItemDefS& item : ItemDef) EXPECT_TRUE(ids.insert(item.type_id).second) << item.name.c_str();
}

// Otherwise a player of that class or side joins without a body.
TEST_F(SampleDefinitions, EveryClassHasItsSoldierAndEverySideItsLooks) {
    for (int char_class = 1; char_class <= kClassEngineer; ++char_class) {
        for (const CharAttr camo : {CharAttr::kJungleItem, CharAttr::kDesertItem, CharAttr::kArcticItem}) {
            const ItemDefS& soldier = ItemDef[item_IndexById(charattr_GetItemType(char_class, camo))];
            EXPECT_EQ(soldier.type_id, 4999 + char_class);
            EXPECT_EQ(soldier.ai_function.view(), "plyr");
        }
    }
    EXPECT_NE(combo_FirstForSide(Alignment::kGood), nullptr);
    EXPECT_NE(combo_FirstForSide(Alignment::kEvil), nullptr);
}

}  // namespace
