// What the terrain asks of the device and of its neighbours. How that looks is in ground_picture_test.cpp.
#include "characters/chase_camera.h"
#include "code/dcb.h"
#include "glib/textures/env_cube.h"
#include "picture/scene/player_view.h"
#include "render/context.h"
#include "render/lights/lights.h"
#include "terrain/draw.h"
#include "terrain/ground/ground_graphics.h"
#include "terrain/ground/terrain_textures.h"
#include "terrain/patches/patch_cache.h"
#include "terrain/sky/env_def.h"
#include "tests/support/drawn_ground.h"
#include "weapons/local_player.h"

namespace {

// Draws of one pass follow one another: a light's takes several when what it reaches is not in one piece.
bool IsOfTheSamePass(const gfx::DeviceState& a, const gfx::DeviceState& b) {
    return a.pixel_shader == b.pixel_shader && a.texture_transforms == b.texture_transforms &&
           a.Get(gfx::RS::AlphaBlendEnable) == b.Get(gfx::RS::AlphaBlendEnable);
}

// Of the patch whose north-west corner is at (64, -64).
std::vector<gfx::DeviceState> PassesOfThePatch(const DrawnGround& ground) {
    std::vector<gfx::DeviceState> passes;
    for (const gfx::RecordedDraw& draw : ground.glib.calls.draws) {
        const std::vector vertices = draw.Vertices<PatchVertex>();
        const Vec3 at = vertices.at(std::min<size_t>(100, vertices.size() / 2)).position;
        const bool on_patch = at.x > 64 - 1 && at.x < 128 && at.z > 64 - 1 && at.z < 128;
        if (on_patch && (passes.empty() || !IsOfTheSamePass(passes.back(), draw.state))) passes.push_back(draw.state);
    }
    return passes;
}

TEST(GroundDraw, EachWorldLightOnAPatchIsAPassAndTwoMoreFinishIt) {
    DrawnGround ground;
    ground.LoadPlain();
    ground.LookDownOn(96, -96, 20);
    const auto lamp = [](double x) {
        return light_Create(4 * kFixOne, Metres(x, -96, 11), kLightForever, 0xFFFFFF, LightMode::kSteady);
    };
    const DCB owner = {};
    light_SetOwner(lamp(96), &owner, 0);
    light_SetFlags({}, lamp(96), LightFlag::kSparesTerrain);
    lamp(200);
    ground.DrawFrame();
    EXPECT_EQ(PassesOfThePatch(ground).size(), 1u);

    lamp(90);
    lamp(100);
    ground.DrawFrame();
    std::vector<bool> blended;
    for (const gfx::DeviceState& pass : PassesOfThePatch(ground))
        blended.push_back(pass.Get(gfx::RS::AlphaBlendEnable));
    EXPECT_EQ(blended, (std::vector{false, true, true, true}));
    EXPECT_EQ(ground.glib.Device().State().pixel_shader, nullptr) << "whoever draws next would be shaded like ground";
}

TEST(GroundDraw, UnderWaterTheWavesTakeThePlaceOfTheSecondDetail) {
    DrawnGround ground({.shader_level = 1});
    ground.LoadPlain("polytrn_detailmap2 turf.tga\npolytrn_detaildensity2 32\n");
    ground.LookDownOn(96, -96, 20);
    ground.DrawFrame();
    const gfx::DeviceState above = PassesOfThePatch(ground).at(0);
    EXPECT_EQ(above.textures[3], Ground.textures.second_detail->Native());
    EXPECT_EQ(above.texture_transforms[3].m[0][0], 32.0f / 128);

    EnvDef.water_level = 25 * kFixOne;
    ground.DrawFrame();
    const gfx::DeviceState below = PassesOfThePatch(ground).at(0);
    EXPECT_NE(below.textures[3], above.textures[3]);
    EXPECT_EQ(below.texture_transforms[3].m[0][0], 8.0f / 128);
    EXPECT_NE(below.pixel_shader, above.pixel_shader);
}

TEST(GroundDraw, NightVisionBrightensTheGroundOnlyThroughThePlayersOwnEyes) {
    EnvDef.sky.output = 0x102030;
    EnvDef.gain.output = 0x404040;
    const struct {
        bool nvg;
        int gain, camera_mode;
        Argb ambient;
    } cases[] = {{false, 4, 0, 0x102030}, {true, 4, 0, 0x1D2125}, {true, 0, 0, 0x050607}, {true, 4, 1, 0x102030}};
    PersonDcb soldier = {};
    LocalPlayer.dcb = ChaseCamera.target = &soldier;
    for (const auto& c : cases) {
        LocalPlayer.nvg = c.nvg;
        LocalPlayer.nvg_gain = c.gain;
        ChaseCamera.mode = c.camera_mode;
        SceneView = render_FindPlayerView();
        polytrn_FrameBegin();
        EXPECT_EQ(Ground.light.ambient, gfx::ToColorF(c.ambient));
    }
    LocalPlayer = {};
    ChaseCamera = {};
    SceneView = {};
}

TEST(GroundDraw, TheEnvironmentCubeIsDrawnAtTheStartAndThenNowAndThen) {
    DrawnGround ground;
    ground.LoadPlain();
    ground.LookFrom(Metres(100, -100, 11), {});
    std::vector<int> drawn_in;
    for (int frame = 0; frame < 260; ++frame) {
        TerrainFrame.env_cube_position = {};
        RenderContext.reflection_cube->was_mirrored = true;
        polytrn_UpdateEnvCube();
        if (TerrainFrame.env_cube_position == Metres(100, -100, DrawnGround::kPlainHeight + 10))
            drawn_in.push_back(frame);
    }
    ASSERT_GE(drawn_in.size(), 3u);
    EXPECT_EQ(drawn_in[0], 0);
    EXPECT_EQ(drawn_in[2] - drawn_in[1], 128);
    EXPECT_FALSE(light_IsSuppressed());
}

}  // namespace
