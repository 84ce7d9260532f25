// The ground on real OpenGL, with pixel shaders and without.
#include "code/items/itemdef.h"
#include "core/math/math_float.h"
#include "glib/materials/material.h"
#include "render/context.h"
#include "render/lights/lights.h"
#include "render/models/gpm_model.h"
#include "terrain/draw.h"
#include "terrain/ground/map_view.h"
#include "terrain/ground/scorches.h"
#include "terrain/patches/patch_cache.h"
#include "terrain/patches/patch_selection.h"
#include "terrain/plants/foliage.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/time_of_day.h"
#include "tests/support/drawn_ground.h"
#include "tests/support/test_device.h"

namespace {

constexpr double kLevel = DrawnGround::kPlainHeight;

Argb Times(Argb color, float factor) { return ToArgb(ToRgb(color) * factor, 0); }

// How the plain, which lies level, shows a colour: twice the light that falls on it.
float Daylight(bool in_the_sun = true) {
    return 2 * (ToRgb(DrawnGround::kAmbient).x + in_the_sun * ToRgb(DrawnGround::kSun).x * env_LightDirection().y) /
           255;
}

testing::AssertionResult Near(Argb seen, Argb expected, int tolerance = 4) {
    if (test::ColorDistance(seen, expected) <= tolerance) return testing::AssertionSuccess();
    return testing::AssertionFailure() << (testing::Message() << std::hex << seen << " instead of " << expected);
}

class GroundPicture : public testing::TestWithParam<int> {
protected:
    // Without pixel shaders the sun counts for 0.707 of itself, however high it stands.
    float Light(bool in_the_sun = true) const {
        const float ambient = Daylight(false);
        return GetParam() > 0 ? Daylight(in_the_sun) : ambient + (Daylight(in_the_sun) - ambient) * 0.707f;
    }

    DrawnGround ground{{.drawing = test::Drawing::OpenGL, .size = {160, 120}, .shader_level = GetParam()}};
};

TEST_P(GroundPicture, QuadrantsRoadsAndScorchesLieWhereTheyBelong) {
    // Cell 1 of the strip has a red and a blue quarter along its top, and is clear elsewhere.
    ground.folder.Put("strip.tga", EncodeTga(Picture(128, 64).Paint([](int x, int y) {
                          return x < 64 || y >= 32 ? 0 : x < 96 ? 0xFF800000 : 0xFF000080;
                      })));
    ground.folder.Put("qburn01.tga", EncodeTga(Picture(8, 8, 0xFF404040)));
    ground.LoadPlain("polytrn_tilestrip strip.tga\n");
    LayTiles({{464 * kFixOne, -480 * kFixOne, 1, 0, 0},
              {504 * kFixOne, -480 * kFixOne, 1, kTileQuarterTurn, 0},
              {544 * kFixOne, -480 * kFixOne, 1, kTileMirrorU | kTileMirrorV, 0}});
    ground.LookDownOn(512, -512, 90);
    ground.DrawFrame();
    polytrn_AddScorchByType(560 * kFixOne, 8, -550 * kFixOne);
    ground.DrawFrame();

    const auto& plain = DrawnGround::kPlainColors;
    const struct {
        double x, y;
        Argb color;
    } spots[] = {
        {490, -470, plain[0]},
        {490, -540, plain[1]},
        {534, -470, plain[2]},
        {534, -540, plain[3]},
        {468, -484, 0x800000},
        {476, -484, 0x000080},
        {468, -492, plain[0]},  // as in the strip
        {508, -484, 0x000080},
        {508, -492, 0x800000},
        {516, -484, plain[2]},  // turned to the left
        {556, -492, 0x800000},
        {548, -492, 0x000080},  // mirrored both ways
        {568, -534, Times(plain[3], 0.5f)},
        {576, -534, plain[3]},
    };
    for (const auto& spot : spots) {
        EXPECT_TRUE(Near(ground.ColorAt(Metres(spot.x, spot.y, kLevel)), Times(spot.color, Light())))
            << spot.x << ", " << spot.y;
    }

    // The level's reset routine asks for the same.
    const std::vector<uint32_t> before = ground.glib.Pixels();
    ground.glib.LoseAndRecoverDevice();
    patchcache_InvalidateAll();
    polytrn_InvalidateAllTiles();
    ground.DrawFrame();
    EXPECT_TRUE(ground.glib.Pixels() == before);
}

TEST_P(GroundPicture, AShadowFallsAwayFromTheSunAndALampLightsItsSurroundings) {
    ground.LoadPlain();
    ItemDefS item = {};
    item.scale = 2 * kFixOne;
    DCB& box = ground.pools.Add(PoolId::kStatics, &item);
    box.graphic = &ground.ModelStage::Load(ModelFile(BoxPlan()));
    box.loc.pos = Metres(126, -100, kLevel + 12);
    light_Create(8 * kFixOne, Metres(126, -120, kLevel + 2), kLightForever, 0xFF0000, LightMode::kSteady);
    ground.LookDownOn(126, -100, 60);
    ErrorsOf([&] { ground.DrawFrame(); });

    const Vec3 to_sun = env_LightDirection();
    const FixVec3 thrown = math_VecFromD3D(to_sun * (-12 / to_sun.y));
    ASSERT_GT(std::abs(thrown.x), 6 * kFixOne) << "the afternoon sun throws it into the next tile";
    const Argb plain = DrawnGround::kPlainColors[0];
    EXPECT_TRUE(Near(ground.ColorAt(box.loc.pos + thrown), Times(plain, Light(false))));
    EXPECT_TRUE(Near(ground.ColorAt(Metres(126, -100, kLevel)), Times(plain, Light()))) << "under the box";

    const Vec3 gain = ToRgb(ground.ColorAt(Metres(126, -120, kLevel))) - ToRgb(Times(plain, Light()));
    EXPECT_EQ(gain.x > 40, GetParam() > 0) << "only pixel shaders show lamps on the ground";
    EXPECT_NEAR(gain.y, 0, 4);
}

TEST_P(GroundPicture, TheMapShowsTheGroundAndTheWaterWhereMarkersArePlaced) {
    ground.LoadPlain();
    EnvDef.water_color = 0x0000FF;
    const struct {
        int32_t heading;
        int water_level;
    } cases[] = {{kMapNorthUp, 8}, {0, 8}, {0x12345678, 80}};
    for (const auto& c : cases) {
        EnvDef.water_level = c.water_level * kFixOne;
        ground.glib.BeginFrame(0xFFFF00FF);
        polytrn_DrawMapView(
            {.centre = Metres(512, -512, 0), .area = {30, 10, 130, 110}, .scale = 10, .heading = c.heading});
        GLib::EndScene();
        for (int quadrant = 0; quadrant < 4; ++quadrant) {
            const Vec3 at = polytrn_WorldToMapRotated(Metres(256 + quadrant / 2 * 512, -256 - quadrant % 2 * 512, 0));
            EXPECT_TRUE(Near(ground.glib.Pixel(int(at.x), int(at.y)),
                             c.water_level > kLevel ? 0x0000FF : DrawnGround::kPlainColors[quadrant]));
        }
        EXPECT_EQ(ground.glib.Pixel(28, 60), 0xFF00FFu) << "it keeps within its frame";
    }

    polytrn_DrawMapView({.centre = Metres(512, -512, 7), .area = {30, 10, 130, 110}, .scale = 10, .heading = 0});
    const Vec3 east = polytrn_WorldToMapRotated(Metres(612, -512, 30));
    EXPECT_LT(vec_Length(east - Vec3{80, 50, 3}), 0.01) << "looking east, east is up";
    EXPECT_EQ(polytrn_WorldToMap(Metres(612, -512, 0), {}), (Vec3{90, 60, 0}));
}

TEST_P(GroundPicture, TheColourMapsAlphaShadesTheMapButTheGroundOnlyWithoutPixelShaders) {
    constexpr Argb kColor = 0x806040;
    ground.folder.Put("plain_c.tga", EncodeTga(Picture(2, 2, 0x80000000 | kColor)));
    ground.LoadPlain();
    ground.LookDownOn(100, -100, 60);
    ground.DrawFrame();
    EXPECT_TRUE(Near(ground.ColorAt(Metres(100, -100, kLevel)), Times(kColor, GetParam() > 0 ? Light() : Light() / 2)));
    EXPECT_TRUE(Near(polytrn_GetLitColor(0, 0), 0x80000000 | kColor));

    ground.glib.BeginFrame(0);
    polytrn_DrawMapView({.centre = Metres(100, -100, 0), .area = {0, 0, 99, 99}, .scale = 1});
    GLib::EndScene();
    EXPECT_TRUE(Near(ground.glib.Pixel(50, 50), Times(kColor, 0.5f)));
}

INSTANTIATE_TEST_SUITE_P(ShaderLevel, GroundPicture, testing::Values(0, 2));

class GroundDetail : public GroundPicture {};

// Version 1.1 finds the three layers in the channels of one picture, 1.4 in three pictures.
TEST_P(GroundDetail, TheBlendMapChoosesAmongThreeLayers) {
    const Argb weights[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFF404000};
    ground.folder.Put("b.tga",
                      EncodeTga(Picture(64, 64).Paint([&](int x, int y) { return weights[x / 32 * 2 + y / 32]; })));
    ground.folder.Put("plain_d.tga", EncodeTga(Picture(8, 8, 0xFF8040A0)));
    for (const auto& [name, grey] : {std::pair{"c1.tga", 0x80}, {"c2.tga", 0x40}, {"c3.tga", 0xA0}, {"d2.tga", 0x60}})
        ground.folder.Put(name, EncodeTga(Picture(8, 8, 0xFF000000 | grey * 0x010101)));
    ground.LoadPlain(
        "polytrn_detailblendmap b.tga\npolytrn_detailmap2 d2.tga\n"
        "polytrn_detailmap_c1 c1.tga\npolytrn_detailmap_c2 c2.tga\npolytrn_detailmap_c3 c3.tga\n");
    ground.LookDownOn(512, -512, 90);
    ground.DrawFrame();

    // Grey 0x80 changes nothing; the second detail takes a quarter off everywhere.
    const float layers[] = {1, 0.5f, 1.25f, 0.75f};
    for (int quadrant = 0; quadrant < 4; ++quadrant) {
        const FixVec3 spot = Metres(quadrant / 2 ? 540 : 484, quadrant % 2 ? -540 : -484, kLevel);
        EXPECT_TRUE(
            Near(ground.ColorAt(spot), Times(DrawnGround::kPlainColors[quadrant], Light() * layers[quadrant] * 0.75f)));
    }
}

INSTANTIATE_TEST_SUITE_P(ShaderLevel, GroundDetail, testing::Values(1, 2));

TEST(GroundInAMirror, EndsAtTheClipHeight) {
    DrawnGround ground({.drawing = test::Drawing::OpenGL, .size = {64, 48}});
    ground.LoadPlain();
    ground.LookFrom(Metres(100, -100, 40), {20, -70});
    ground.DrawFrame();
    for (const float clip_height : {kLevel - 0.2, kLevel + 0.1}) {
        TerrainView view = polytrn_CameraView();
        view.clipped = true;
        view.clip_height = clip_height;
        ground.glib.BeginFrame(0xFFFF00FF);
        polytrn_DrawLit(view);
        GLib::EndScene();
        EXPECT_EQ(ground.glib.Pixel(32, 24) == 0xFF00FF, clip_height > kLevel);
    }
}

TEST(PlantsInThePicture, ShowNearTheEyeAndFarAwayOnlyHide) {
    DrawnGround ground({.drawing = test::Drawing::OpenGL, .size = {160, 120}});
    ground.folder.Put("f.pcx", EncodePcx(IndexedPicture(2, 2, 1), GreyPalette()));
    ground.LoadPlain("polytrn_foliagemap f.pcx\nfoliage\ngraphic bush\nmatch 1\nend\n");
    const auto count = [&](auto is_counted) { return std::ranges::count_if(ground.glib.Pixels(), is_counted); };

    // With the eye just above the ground, only plants reach into the sky.
    ground.LookFrom(Metres(100, -100, kLevel + 0.1), {0, 32});
    ground.DrawFrame();
    const Argb ground_color = Times(DrawnGround::kPlainColors[0], Daylight());
    EXPECT_GT(count([&](Argb pixel) { return test::ColorDistance(pixel, ground_color) < 50; }), 300);

    // A white sheet behind the cover shows where that has not taken the depth.
    ground.LookFrom(Metres(100, -100, kLevel + 0.5), {0, 0, 8});
    ground.DrawFrame();
    ground.glib.BeginFrame(0xFF00FF00);
    foliage_DrawType(0, Metres(160, -100, kLevel), 4 * kFixOne, 64);
    EXPECT_EQ(count([](Argb pixel) { return pixel != 0x00FF00; }), 0);
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Solid));
    GLib::SetDrawColor(0xFFFFFFFF);
    GLib::SetDrawDepth(0.9999f);
    GLib::DrawRect(kWholeTexture, {-1, -1, 161, 121});
    GLib::EndScene();
    const auto hidden = count([](Argb pixel) { return pixel == 0x00FF00; });
    EXPECT_GT(hidden, 300);
    EXPECT_LT(hidden, 160 * 120 / 4);
}

}  // namespace
