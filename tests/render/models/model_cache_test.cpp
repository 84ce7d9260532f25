// tests/render/models/model_cache_test.cpp
#include "render/models/model_cache.h"

#include <gmock/gmock.h>

#include "glib/textures/texture.h"
#include "render/drawing/effect_library.h"
#include "render/drawing/material_binding.h"
#include "render/models/gpm_model.h"
#include "render/models/model_buffers.h"
#include "tests/support/model_stage.h"

namespace {

using testing::ElementsAre;

// A new fixture is built for each test, so models and reports do not carry over from one to the
// next.
class ModelCache : public testing::Test, public ModelStage {};

TEST_F(ModelCache, SharesOneModelAmongAllSpellingsOfItsName) {
    // Measured before the first load. The barrel is still loaded at the end, so the figure is
    // reached again only if the shutdown frees it too.
    const size_t in_use = HeapBytesInUse();
    bool is_new = false;
    GpmModel* crate = modelgpm_LoadByName("crate", &is_new);
    ASSERT_NE(crate, nullptr);
    EXPECT_TRUE(is_new);
    EXPECT_EQ(crate->file_name, "crate.3DI");
    // The name counts up to its first dot and without regard to case: "Crate.v2.3di" is cut to
    // "Crate", and whatever follows is ignored.
    for (const char* name : {"CRATE.3di", "Crate.v2.3di", "crate.tga"}) {
        EXPECT_EQ(modelgpm_LoadByName(name, &is_new), crate) << name;
        EXPECT_FALSE(is_new);
    }

    GpmModel* barrel = modelgpm_LoadByName("barrel");
    modelgpm_Unload("nothing");
    // Loads are not counted: the crate was asked for four times, yet one unload removes it. An
    // unknown name, as in the line before, changes nothing.
    modelgpm_Unload("CRATE.x");
    ASSERT_EQ(modelgpm_LoadedModels().size(), 1u);
    EXPECT_EQ(modelgpm_LoadedModels()[0].get(), barrel);
    modelgpm_ShutdownReport();
    EXPECT_EQ(HeapBytesInUse(), in_use);
}

TEST_F(ModelCache, ReportsAModelThatFailsOnceAndTriesItAgain) {
    // With the extension this makes 128 characters, which is refused. The name at the end of the
    // test is one shorter, 127 in all, and loads.
    const std::string long_name(124, 'x');
    folder.Put(long_name + ".3di", WriteModel(BoxPlan()));
    folder.Put("bent.3di", ModelFile(BoxPlan()).Set("STRP", 8, 4).Encode());
    ModelLoadOptions = {0x40000, 0xFFCFFFF0};
    const std::string errors = ErrorsOf([&] {
        // "ghost" and "GHOST" are the same model, so the second failure adds no line to the log.
        for (const std::string& name : {std::string("ghost"), std::string("GHOST"), std::string("bent"), long_name}) {
            EXPECT_EQ(modelgpm_LoadByName(name), nullptr);
        }
    });
    EXPECT_EQ(errors, "model ghost.3DI: no such file\nmodel bent.3DI: STRP: material 4, of 1\nmodel " + long_name +
                          ".3DI: too long a name\n");
    EXPECT_TRUE(modelgpm_LoadedModels().empty());

    // The options wait for the first model that loads.
    EXPECT_EQ(Load(ModelFile(BoxPlan()), "ghost").load_mask, 0xFFCFFFF0);
    EXPECT_EQ(modelgpm_LoadByName("crate")->load_tag, 0u);
    EXPECT_NE(&Load(ModelFile(BoxPlan()), long_name.substr(1)), nullptr);
}

TEST_F(ModelCache, FindsUserpointsByName) {
    models::ModelPlan plan = BoxPlan();
    plan.points = {{"E1"}, {""}, {"sitex"}};
    // Points 3 to 17 are added, all spelled differently from point 2. The search returns the first
    // match, point 2.
    plan.points.resize(18, {"SiteX"});
    const GpmModel& model = Load(ModelFile(plan));
    EXPECT_EQ(modelgpm_FindUserpointByName(&model, "SITEX"), &model.userpoints[2]);
    // One bit for each matching point, in 16 bits: bits 2 to 15 make 0xFFFC, and points 16 and 17
    // have no bit.
    EXPECT_EQ(modelgpm_MatchUserpoints(&model, "sitex"), 0xFFFC);
    // An empty name finds nothing although point 1 has one, and the beginning of a name is not
    // enough.
    for (const char* name : {"", "site"}) {
        EXPECT_EQ(modelgpm_FindUserpointByName(&model, name), nullptr);
        EXPECT_EQ(modelgpm_MatchUserpoints(&model, name), 0);
    }
    EXPECT_EQ(modelgpm_FindUserpointByName(nullptr, "E1"), nullptr);
}

// Else a player who joins in mid-game is invisible.
TEST_F(ModelCache, AModelLoadedDuringPlayIsBoundAtOnce) {
    GpmModel& early = *modelgpm_LoadByName("crate");
    // Before the first binding pass a loaded model has no effect yet. The pass catches up on it,
    // while the barrel, loaded later, is bound by its own load.
    EXPECT_EQ(early.materials[0].effect_index, kGpmNoEffect);
    modelgpm_RebindAllTextures();
    modelgpm_BuildVidList();
    GpmModel& late = *modelgpm_LoadByName("barrel");
    for (const GpmModel* model : {&early, &late}) {
        EXPECT_NE(model->materials[0].effect_index, kGpmNoEffect);
        EXPECT_NE(model->materials[0].stages[0].texture, nullptr);
    }

    // Between levels the textures go. Whatever is drawn after that finds new ones.
    modelgpm_FreeVidList();
    GLib::FreeAllTextures();
    // The material's pointer is cleared along with the texture, so it does not dangle. Preparing
    // the buffers then looks the texture up again.
    EXPECT_EQ(late.materials[0].stages[0].texture, nullptr);
    modelgpm_PrepareBuffers(*late.levels[0], late);
    EXPECT_TRUE(GLib::IsTexture(late.materials[0].stages[0].texture));
}

TEST_F(ModelCache, ListsTheSizesOfModelsThatAreNotExcluded) {
    Load(ModelFile(BoxPlan()), "box").textures_word = 1;
    Load(ModelFile(CartPlan()), "cart").excluded_from_vid_list = true;
    modelgpm_BuildVidList();
    // 960 bytes of vertices, 72 of indices and the 1 set above give 1033 for the box. The cart is
    // left out of this list, but the totals below include its 6 vertices and 6 indices.
    EXPECT_THAT(modelgpm_VidList(), ElementsAre(24 * 40 + 36 * 2 + 1));
    EXPECT_EQ(modelgpm_GetBufferSizes().vertex_bytes, 30u * 40);
    EXPECT_EQ(modelgpm_GetBufferSizes().index_bytes, 42u * 2);
}

TEST_F(ModelCache, AMissingTextureOrEffectIsReplacedAndReportedOnce) {
    ModelFile file(BoxPlan());
    file.Set("MTRL", 8, std::to_array("Velvet"));
    // Both models lack the same texture and effect, yet each is reported a single time and both
    // models get the replacement.
    GpmModel &first = Load(file, "first"), &second = Load(file, "second");
    EXPECT_EQ(
        ErrorsOf(modelgpm_RebindAllTextures),
        "texture box.tga: missing or unreadable\neffect Velvet: unknown, drawn as " + fx_Effects()[0].name + "\n");
    EXPECT_EQ(first.materials[0].effect_index, 0);

    GTex2D* checker = GLib::FindTexture("S0W128H128");
    ASSERT_NE(checker, nullptr);
    EXPECT_EQ(second.materials[0].stages[0].texture, checker);
    std::vector<Argb> pixels(128 * 128);
    ASSERT_EQ(checker->ReadPixels(pixels), GERR_OK);
    // The pixel 4 to the right of the corner is the lighter shade, and the one 4 right and 4 down
    // is dark again, as on a checkerboard.
    EXPECT_THAT((std::array{pixels[0], pixels[4], pixels[4 * 128 + 4]}),
                ElementsAre(0xFF303030, 0xFF505050, 0xFF303030));
}

}  // namespace
