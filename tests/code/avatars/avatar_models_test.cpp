// tests/code/avatars/avatar_models_test.cpp
#include <gtest/gtest.h>

#include "code/avatars/avatars.h"
#include "code/classtables.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "tests/support/scratch_folder.h"

namespace {

void DrawBones(GpmRModel&, uint32_t, DCB&, int) {}

// Otherwise soldiers wear the wrong camouflage, or stand frozen while their bones move.
TEST(AvatarModels, FollowTheCamouflageAndAreDrawnWithBones) {
    const SampleGame game;
    game.PutText("Avatars.def",
                 "define head H\n{\ngraphic crate\n}\ndefine body B\n{\ngraphic soldier\ngraphic_j soldierb\n}\n"
                 "nationality 0 N\n{\ndivision 0 D\n{\ncombo 0 H B\n}\n}\n");
    ASSERT_TRUE(combo_LoadDefs());
    objdraw_Register(MakeRenderTag("bone"), {.draw = DrawBones});

    EXPECT_TRUE(combo_CreateModel(0));
    EXPECT_FALSE(combo_CreateModel(0));
    EXPECT_EQ(combo_Resolve(1, 0)->body, modelgpm_LoadByName("soldier"));

    combo_SetupModel(CamoKind::kJungle);
    const ResolvedCombo& combo = *combo_Resolve(1, 0);
    EXPECT_EQ(combo.body, modelgpm_LoadByName("soldierb"));
    EXPECT_EQ(combo.head, modelgpm_LoadByName("crate"));
    EXPECT_EQ(combo.arms, nullptr);
    ASSERT_NE(combo.head, nullptr);
    EXPECT_EQ(combo.head->draw_routines[0], DrawBones);

    // The mission ends, and the menus show the soldier again.
    modelgpm_UnloadAll();
    combo_ForgetModels();
    EXPECT_EQ(combo.body, nullptr);
    EXPECT_TRUE(combo_CreateModel(0));
    modelgpm_UnloadAll();
    combo_ForgetModels();
}

}  // namespace
