// tests/render/drawing/drawlist_test.cpp
#include "render/drawing/drawlist.h"

#include <gmock/gmock.h>

#include "code/dcb.h"
#include "core/math/math_float.h"
#include "core/random.h"
#include "glib/textures/texture.h"
#include "picture/scene/player_view.h"
#include "picture/scene/scene_lights.h"
#include "render/context.h"
#include "render/drawing/effect_library.h"
#include "render/drawing/material_binding.h"
#include "render/lights/projectors.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "render/models/sub_objects.h"
#include "terrain/ground/tile_cache.h"
#include "terrain/sky/env_def.h"
#include "tests/support/drawn_ground.h"
#include "tests/support/model_scene.h"
#include "tools/archive_writer.h"

namespace {

using gfx::RS;
using testing::ElementsAre;
using testing::IsEmpty;

// Each pass leaves its number in the texture factor.
constexpr std::string_view kLightPassesEffect = R"(
    #include "scene.fxh"
    string EffectInfo < string EffectTag = "PASSES"; >;
    float4 PointLightCoord;
    float4 SkinModelLightArray[16];
    technique Normal < int ttype = 0; > {
        pass < int passrules = 8; bool light_setdir = true; > {
            TextureFactor = 0; VertexShaderConstant[1] = <SkinModelLightArray>;
        }
        pass < bool light_opp = true; > {
            TextureFactor = 1; VertexShaderConstant[0] = <PointLightCoord>; VertexShaderConstant[1] = <SkinModelLightArray>;
        }
        pass < bool light_ops = true; > { TextureFactor = 2; Texture[0] = <TexCurProj>; }
        pass < int passrules = 16; > { TextureFactor = 3; }
        pass { TextureFactor = 4; }
    }
)";

class DrawLists : public testing::Test, public ModelScene {
protected:
    DrawLists() { Begin(); }

    // One batch for each part.
    GpmModel& Boxes(const std::string& name, models::Finish finish = models::Finish::kLit, int parts = 1,
                    bool skinned = false) {
        models::ModelPlan plan(name, "gnrc");
        plan.skinned = skinned;
        models::Level& level = plan.AddLevels({0}).front();
        for (int part = 0; part < parts; ++part) {
            if (part > 0) plan.AddPart({});
            level.Add({"planks.tga", finish, 1}, models::Box({-1, -1, -1}, {1, 1, 1}), part);
        }
        GpmModel& model = Load(ModelFile(plan), name);
        modelgpm_RebindModelTextures(model);
        return model;
    }

    void UsePassesEffect(GpmModel& model) {
        folder.Put("passes.fx", EncodeScrambledText({reinterpret_cast<const uint8_t*>(kLightPassesEffect.data()),
                                                     kLightPassesEffect.size()}));
        ASSERT_TRUE(fx_Compile({}, "passes.fx", FxVariant::kPlain));
        model.materials[0].effect_index = fx_FindByName("PASSES");
    }

    static LightHandle Lamp(Vec3 at) { return light_Create(9 * kFixOne, Metres(at), -1, 0xFFFFFF, LightMode::kSteady); }

    // What `read` finds in the device's state at each draw of the flush.
    template <class Read>
    auto Flushed(Read read, FlushKind kind = FlushKind::kAllButGlow) {
        glib.calls.Clear();
        drawlist_Flush(kind, list);
        std::vector<decltype(read(gfx::DeviceState()))> values;
        for (const gfx::RecordedDraw& draw : glib.calls.draws) values.push_back(read(draw.state));
        return values;
    }
    auto Flushed(RS state) {
        return Flushed([state](const gfx::DeviceState& device) { return device.Get(state); });
    }
    static float Depth(const gfx::DeviceState& device) { return device.world.m[3][2]; }

    DrawList& list = SceneDrawList;
};

TEST_F(DrawLists, OpaqueBatchesComeFromTheFrontAndBlendedOnesFromTheBack) {
    GpmModel &solid = Boxes("solid"), &leaves = Boxes("leaves", models::Finish::kCutOut);
    GpmModel& glass = Boxes("glass", models::Finish::kSkyGlow);
    for (const float depth : {21, 23, 22}) Add(&glass, {depth, 0, 0});
    Add(&leaves, {5, 0, 0});
    for (const float depth : {300, 50, 10}) Add(&solid, {depth, 0, 0});
    EXPECT_THAT(Flushed(Depth), ElementsAre(10, 50, 300, 5, 23, 22, 21));
    EXPECT_EQ(list.counters.primitives, 7u * 12);
}

TEST_F(DrawLists, LikeBatchesShareOneBeginOfTheirEffectAndOneBinding) {
    GpmModel* kinds[] = {&Boxes("lit"), &Boxes("bright", models::Finish::kSelfLit)};
    for (int i = 0; i < 20; ++i) Add(kinds[i % 2], {10.0f + 10 * i, 0, 0});
    EXPECT_EQ(Flushed(Depth).size(), 20u);
    EXPECT_EQ(list.counters.effect_begins, 2u);
    EXPECT_EQ(glib.calls.Of(gfx::CallKind::SetStream).size(), 1u);
}

TEST_F(DrawLists, EachFlushEmptiesOnlyItsOwnLists) {
    GpmModel &lamp = Boxes("lamp", models::Finish::kSelfLit), &glass = Boxes("glass", models::Finish::kSkyGlow);
    list.far_distance = 20;
    Add(&lamp, {5, 0, 0});
    Add(&lamp, {6, 0, 0}, 0, kDrawNoGlow);
    Add(&lamp, {7, 0, 0}, 0, kDrawShadow);
    Add(&glass, {19, 0, 0});
    Add(&glass, {20, 0, 0});
    Add(&glass, {30, 0, 0}, 0, kDrawOpaqueShadow);

    EXPECT_THAT(Flushed(Depth, FlushKind{5}), IsEmpty());
    EXPECT_THAT(Flushed(Depth, FlushKind::kBlendedFar), ElementsAre(20));
    EXPECT_THAT(Flushed(Depth), ElementsAre(5, 6, 7, 19));
    EXPECT_THAT(Flushed(Depth, FlushKind::kGlow), ElementsAre(20, 19, 5));
    EXPECT_THAT(Flushed(Depth, FlushKind::kGlow), IsEmpty());
    EXPECT_EQ(list.counters.flushes, 5u);
}

TEST_F(DrawLists, WhatCannotOrMustNotBeDrawnIsPassedOver) {
    GpmModel &model = Boxes("parts", models::Finish::kLit, 3),
             &skinned = Boxes("skinned", models::Finish::kLit, 1, true);
    Mat4 parts[] = {mat4_Translation({0, 0, 5}), mat4_Translation({0, 0, 6}), mat4_Translation({0, 0, 7})};
    HidePart(parts[1]);
    drawlist_DrawModel(model.levels[0].get(), 0, list, parts, nullptr, 0);
    drawlist_DrawModel(nullptr, 0, list, parts, nullptr, 0);
    Add(&skinned, {8, 0, 0}, 0, kDrawClipped);
    EXPECT_THAT(Flushed(Depth), ElementsAre(5, 7));

    Add(&model, {5, 0, 0});
    vbpool_FlushAll();
    EXPECT_THAT(Flushed(Depth), IsEmpty());

    Add(&model, {5, 0, 0});
    fx_ReleaseAll();
    Add(&model, {6, 0, 0});
    EXPECT_THAT(Flushed(Depth), IsEmpty());
}

TEST_F(DrawLists, TheStateOnTopChoosesTheTechniqueBeforeTheCallDoes) {
    GpmModel& model = Boxes("box");
    const struct {
        uint32_t state, call;
        FxType type;
    } cases[] = {
        {0, 0, FxType::kNormal},
        {0, kDrawLikeTerrain, FxType::kTerrain},
        {0, kDrawShadow | kDrawOpaqueShadow, FxType::kOpaqueShadow},
        {kDrawShadow | kDrawOpaqueShadow, kDrawClipped, FxType::kShadow},
        {kDrawClipped, kDrawShadow, FxType::kClipped},
    };
    for (int i = 0; i < 40; ++i) drawlist_PushTop(list);
    for (const auto& c : cases) {
        drawlist_PushTop(list).flags |= c.state;
        Add(&model, {5, 0, 0}, 0, c.call);
        drawlist_Pop(list);
        EXPECT_EQ(FxType{list.opaque.back().technique}, c.type) << &c - cases;
    }
}

TEST_F(DrawLists, CullingDepthAndAlphaTestFollowMaterialListAndCall) {
    GpmModel &solid = Boxes("solid"), &leaves = Boxes("leaves", models::Finish::kCutOut);
    leaves.materials[0].alpha_reference = 90;
    leaves.materials[0].alpha_test_inverted = true;
    const auto states = [](const gfx::DeviceState& device) {
        return std::tuple(gfx::Cull{device.Get(RS::CullMode)}, gfx::Compare{device.Get(RS::ZFunc)},
                          device.Get(RS::AlphaTestEnable) ? device.Get(RS::AlphaRef) : 0);
    };
    using enum gfx::Compare;
    Add(&solid, {5, 0, 0});
    Add(&solid, {50, 0, 0}, 0, kDrawDepthAlways);
    Add(&leaves, {5, 0, 0});
    EXPECT_THAT(Flushed(states),
                ElementsAre(std::tuple(gfx::Cull::Ccw, LessEqual, 0), std::tuple(gfx::Cull::Ccw, Always, 0),
                            std::tuple(gfx::Cull::None, LessEqual, 90)));
    EXPECT_EQ(gfx::Compare{glib.Device().GetRenderState(RS::AlphaFunc)}, LessEqual);

    list.mirrored = true;
    Add(&solid, {5, 0, 0});
    EXPECT_THAT(Flushed(states), ElementsAre(std::tuple(gfx::Cull::Cw, LessEqual, 0)));
}

// Two soldiers of one model wear their own teams' colours and their own faces.
TEST_F(DrawLists, EachInstanceKeepsTheRegistersAndTheTextureItWasAddedWith) {
    GpmModel& model = Boxes("box");
    GpmMaterial& material = model.materials[0];
    constexpr uint8_t kRegister = ControlDriver("UPL_INTENSITY");
    material.scalar = {kGpmSourceRegister, kRegister, 0, 0, 255};
    material.registers = {kRegister};
    material.stages[0].takes_override = true;

    for (const int32_t value : {kFixOne / 4, kFixOne / 2}) {
        ControlRegisters[kRegister].value = value;
        Add(&model, {5, 0, 0});
    }
    list.Top().override_texture = RenderContext.gray_texture.Get();
    Add(&model, {5, 0, 0});
    ControlRegisters[kRegister].value = 0;

    gfx::Texture *own = material.stages[0].texture->Native(), *given = RenderContext.gray_texture.Get()->Native();
    EXPECT_THAT(Flushed([](const gfx::DeviceState& d) { return std::pair(d.material.diffuse.a, d.textures[0]); }),
                ElementsAre(std::pair(0.25f, own), std::pair(0.5f, own), std::pair(0.5f, given)));
}

TEST_F(DrawLists, RoomsGetIndoorLightAndOnlyTheirOwnLamps) {
    light = {true, {0.5f}, {0, -1, 0}, {0.75f}, {0.25f}, {0.125f}, {0.375f}};
    Begin();
    DCB house = {};
    light_SetOwner(Lamp({5, 0, 0}), &house, 1);
    light_SetFlags({}, Lamp({5, 0, 1}), LightFlag::kSparesModels);
    for (const float height : {5, 4, 3, 2}) Lamp({5, 0, height});
    light_SetInteriorContext(&house, 0);
    list.Top() = {.brightness = 0.5f, .blend = 0.25f};
    Add(&Boxes("house", models::Finish::kLit, 2), {5, 0, 0}, 0, kDrawRoomsIndoors);

    const auto draws = Flushed([](const gfx::DeviceState& device) { return device; });
    ASSERT_EQ(draws.size(), 2u);
    const auto reds = [](const gfx::DeviceState& d) {
        return std::array{d.lights.at(0).light.diffuse.r, d.material.emissive.r, d.lights.at(2).light.diffuse.r,
                          d.lights.at(3).light.diffuse.r};
    };
    EXPECT_THAT(reds(draws[0]), ElementsAre(0.25f, 0.5f, 0.25f, -0.25f));
    EXPECT_THAT(reds(draws[1]), ElementsAre(0.0625f, 0.3125f, 0.15625f, -0.15625f));
    EXPECT_THAT(draws[0].enabled_lights, ElementsAre(0, 2, 3, 9, 10, 11));
    EXPECT_THAT(draws[1].enabled_lights, ElementsAre(0, 2, 3, 6, 10, 11));
    EXPECT_THAT(glib.Device().State().enabled_lights, IsEmpty());
}

TEST_F(DrawLists, PassesAreRepeatedOrSkippedByTheItemsLights) {
    GpmModel& model = Boxes("box");
    UsePassesEffect(model);
    const auto passes = [&](uint32_t flags = 0) {
        light_FrameUpdate();
        Add(&model, {5, 0, 0}, 0, flags);
        return Flushed(RS::TextureFactor);
    };
    EXPECT_THAT(passes(), ElementsAre(0));
    list.pass_limit = 8;
    EXPECT_THAT(passes(), ElementsAre(0, 4));
    EXPECT_THAT(passes(kDrawFirstPassOnly), ElementsAre(0));

    Lamp({5, 0, 2});
    Lamp({5, 0, 3});
    EXPECT_THAT(passes(), ElementsAre(0, 1, 1, 4));
    EXPECT_EQ(glib.calls.draws[1].state.vertex_constants[0][1], 2);
    EXPECT_EQ(glib.calls.draws[2].state.vertex_constants[0][1], 3);

    light_CreateProjectorTargets();
    const LightHandle projector =
        light_CreateProjector({}, kFixOne, 9 * kFixOne, kMat4Identity, {0, 0, 1}, 0xFFFFFF, LightMode::kSteady, -1);
    EXPECT_THAT(passes(), ElementsAre(1, 1, 2, 3, 4));
    EXPECT_EQ(glib.calls.draws[2].state.textures[0], light_GetProjectorParams(projector)->map->Native());
}

TEST_F(DrawLists, SkinnedPassesMayHaveTheirLightInEachBonesFrame) {
    GpmModel& model = Boxes("skinned", models::Finish::kLit, 1, true);
    UsePassesEffect(model);
    list.light_env = {.sun_on = true, .sun_direction = {0, 0, 1}};
    Lamp({5, 2, 3});
    Add(&model, {5, 0, 0}, kQuarterTurn);
    const auto in_bone = Flushed([](const gfx::DeviceState& d) { return std::bit_cast<Vec4>(d.vertex_constants[1]); });
    ASSERT_EQ(in_bone.size(), 2u);
    const auto off = [](Vec4 found, Vec3 expected) { return vec_Length(Vec3{found.x, found.y, found.z} - expected); };
    EXPECT_LT(off(in_bone[0], {-1, 0, 0}), 0.001f);
    EXPECT_LT(off(in_bone[1], {0, 3, 2}), 0.001f);
}

// A soldier who lies in the grass far away takes the colour of the ground under him.
TEST(DrawListsOnTheGround, AModelDrawnLikeTheTerrainGetsTheTileUnderIt) {
    DrawnGround ground;
    ground.LoadPlain();
    ground.LookDownOn(100, -300, 60);
    ground.DrawFrame();
    const GroundTile tile = polytrn_GetTileTexMatrix(300, 100);
    ASSERT_NE(tile.texture, nullptr);

    const Mat4 world = math_D3DMatFromPlacement({Metres(100.5, -300.5, DrawnGround::kPlainHeight)});
    DrawList list;
    list.ground_tile = polytrn_GetTileTexMatrix;
    ground.glib.BeginFrame();
    drawlist_DrawModel(modelgpm_LoadByName("crate")->levels[2].get(), 0, list, {&world, 1}, nullptr, kDrawLikeTerrain);
    ground.glib.calls.Clear();
    drawlist_Flush(FlushKind::kAllButGlow, list);
    ASSERT_EQ(ground.glib.calls.draws.size(), 1u);
    const gfx::DeviceState& device = ground.glib.calls.draws[0].state;
    EXPECT_EQ(device.textures[0], tile.texture->Native());
    EXPECT_EQ(std::bit_cast<Vec4>(device.vertex_constants[11]), (Vec4{0, 0, tile.matrix.m[2][0], tile.matrix.m[3][0]}));
}

TEST(DrawListOrder, IsByUnsignedKeyThenByGroupThenAsAdded) {
    DrawItems items(3000);
    uint32_t random = 1;
    for (uint32_t i = 0; i < items.size(); ++i) {
        const uint32_t key = math_RandStep(random) % 5 * 0x3F010101u;
        items[i] = {.key = key, .group = math_RandStep(random) % 300u, .matrix_index = i};
    }
    const auto order = [](const DrawItem& item) { return std::tuple(item.key, item.group, item.matrix_index); };
    DrawItems expected = items;
    std::ranges::sort(expected, {}, order);
    drawlist_SortByDepth(items);
    EXPECT_TRUE(std::ranges::equal(items, expected, {}, order, order));
}

TEST(SceneLights, AreTheEnvironmentsUnlessGogglesOrHeatChangeThem) {
    EnvDef.light.output = 0xFF0000;
    EnvDef.sky.output = 0x33FF00;
    EnvDef.ambient.output = 0x660000;
    EnvDef.floor.output = 0x990000;
    EnvDef.ceiling.output = 0xCC0000;
    EnvDef.gain.output = 0x402000;
    const LightEnv& env = SceneDrawList.light_env;
    const auto reds = [&](SceneLighting lighting) {
        render_SetSceneLights(lighting);
        return std::array{env.sun_color.x, env.upper.x, env.lower.x, env.indoor_lower.x, env.indoor_upper.x};
    };
    const auto are = [](std::array<float, 5> values) { return testing::Pointwise(testing::FloatEq(), values); };
    EXPECT_THAT(reds(SceneLighting::kHeat), are({0, 0.25f, 0.25f, 0.25f, 0.25f}));

    SceneView.night_vision = true;
    EXPECT_THAT(reds(SceneLighting::kNormal), are({1, 0.03f, 0.04f, 0.05f, 0.06f}));
    EXPECT_FLOAT_EQ(env.upper.y, 0.06f);
    EXPECT_FLOAT_EQ(env.indoor_upper.y, 0.02f);

    SceneView = {};
    EXPECT_THAT(reds(SceneLighting::kNormal), are({1, 0.2f, 0.4f, 0.6f, 0.8f}));
}

}  // namespace
