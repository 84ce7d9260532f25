// The sample game's effect files, drawn with as the draw lists do it, on a real device.
#include <gtest/gtest.h>

#include "core/math/math_float.h"
#include "glib/textures/texture.h"
#include "render/context.h"
#include "render/drawing/effect_library.h"
#include "render/models/gpm_vertex.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"
#include "tests/support/test_device.h"

namespace {

using gfx::DeclType;
using gfx::DeclUsage;

constexpr int kSide = 32;
constexpr Argb kBackground = 0x204060;
constexpr Argb kSkin = 0xFFC86432;  // 200, 100, 50

class SampleEffects : public testing::Test {
protected:
    SampleEffects() {
        EXPECT_EQ(ErrorsOf([] { fx_BuildLibrary("", "."); }), "");
        render_ResetTransforms(1000);
        render_LoadGsys();
        render_SetViewport(0, 0, kSide, kSide);
        render_SetViewProj(mat4_Translation({0, 0, -5}), 2, 1, 1);  // narrow, so that all is equally far away
        render_SetFog(1, 500, 1000, 0);
        GLib::SetFogColor(0xFF0000FF);
        skin = Texture({kSkin});
        even = Texture({0xFF8080FF});
    }
    ~SampleEffects() override { fx_ReleaseAll(); }

    gfx::Texture* Texture(std::vector<Argb> row) {
        const std::string name = std::to_string(++textures_made);
        return GLib::CreateTextureFromMemory(name, row, GFormatIndex::Argb, row.size(), 1, kTexOneLevel)->Native();
    }

    // A sun from behind the camera, and a sky lighter than the ground. The model stands 100 m before the camera.
    const FxEffect& Prepare(std::string_view name) {
        glib.BeginFrame(kBackground);
        const FxEffect& fx = fx_Effects()[fx_FindByName(name)];
        fx.Set(FxParam::kMatViewProj, RenderContext.view_projection);
        fx.Set(FxParam::kCameraPos, Vec4{0, 0, 5, 1});
        fx.Set(FxParam::kFogStart, RenderContext.fog_start);
        fx.Set(FxParam::kFogRangeRecip, 1 / (RenderContext.fog_end - RenderContext.fog_start));
        fx.Set(FxParam::kFogDensity, RenderContext.fog_density);
        fx.Set(FxParam::kDirLightVector, Vec4{0, 0, -1, 0.8f});
        fx.Set(FxParam::kDirLightColor, Vec4{0.25f, 0.25f, 0.25f, 0});
        fx.Set(FxParam::kHemiSkyColor, Vec4{0.25f, 0.25f, 0.25f, 0});
        fx.Set(FxParam::kAmbientColor, Vec4{0.125f, 0.125f, 0.125f, 0});
        fx.Set(FxParam::kTexDiffuse1, skin);
        fx.Set(FxParam::kTexNormal1, even);
        fx.Set(FxParam::kMatWorld, kPlace);
        bones.fill(kPlace);
        fx.Set(FxParam::kSkinWorldMatrixArray, bones);

        SetLight(0, {.diffuse = {0.25f, 0.25f, 0.25f}, .direction = {0, 0, 1}});
        SetLight(2, {.diffuse = {0.125f, 0.125f, 0.125f}, .direction = {0, -1, 0}});
        SetLight(3, {.diffuse = {-0.125f, -0.125f, -0.125f}, .direction = {0, 1, 0}});
        return fx;
    }

    void SetLight(int slot, const gfx::Light& light) {
        glib.Device().SetLight(slot, light);
        glib.Device().EnableLight(slot, true);
    }

    // A square of 2 m that faces the camera and fills the middle of the picture. Answers the pixel at the centre.
    Argb Draw(const FxEffect& fx, FxType type = FxType::kNormal, Vec3 normal = {0, 0, -1}) {
        struct Vertex {
            GpmSkinVertex vertex;
            GpmTangentFrame frame = {{1, 0, 0}, {0, -1, 0}};
        };
        std::vector<Vertex> square;
        for (const auto& [u, v] : {std::pair{0.0f, 0.0f}, {1, 0}, {0, 1}, {1, 1}}) {
            square.push_back(
                {{{2 * u - 1, 1 - 2 * v, 0}, {0.5f, 0.25f, 0.125f}, {1, 5, 9, 15}, normal, {{u, v}, {0.75f, 0}}}});
        }
        constexpr gfx::VertexElement kLayout[] = {
            {0, DeclType::Float3, DeclUsage::Position},     {12, DeclType::Float3, DeclUsage::BlendWeight},
            {24, DeclType::Color, DeclUsage::BlendIndices}, {28, DeclType::Float3, DeclUsage::Normal},
            {40, DeclType::Float2, DeclUsage::TexCoord},    {48, DeclType::Float2, DeclUsage::TexCoord, 1},
            {56, DeclType::Float3, DeclUsage::Tangent},     {68, DeclType::Float3, DeclUsage::Binormal},
        };
        gfx::Device& device = glib.Device();
        const auto declaration = device.CreateDeclaration(kLayout);
        device.SetDeclaration(declaration.get());

        const FxTechnique& technique = fx.Technique(type);
        GLib::SetFogMode(technique.passes[0].fog_mode);
        GLib::SetAlphaTest(0);
        device.SetRenderState(gfx::RS::AlphaTestEnable, (technique.passes[0].flags & kFxPassAlphaTestZero) != 0);
        fx.effect->Begin(*technique.technique);
        fx.effect->BeginPass(0);
        EXPECT_TRUE(device.DrawUp(gfx::Prim::TriangleStrip, 2, square.data(), sizeof square[0]));
        fx.effect->End();
        GLib::EndScene();
        return glib.Pixel(kSide / 2, kSide / 2);
    }

    const Mat4 kPlace = mat4_Translation({0, 0, 105});
    SampleGame game;
    test::GLibSession glib{test::Drawing::OpenGL, {kSide, kSide}};
    std::array<Mat4, kGpmPaletteBones> bones;
    gfx::Texture *skin = nullptr, *even = nullptr;  // the second is a relief without any
    int textures_made = 0;
};

testing::AssertionResult IsColor(Argb found, Argb expected) {
    if (test::ColorDistance(found, expected) <= 2) return testing::AssertionSuccess();
    return testing::AssertionFailure() << (testing::Message() << std::hex << found << " in place of " << expected);
}

// A soldier must not stand out from the house behind him.
TEST_F(SampleEffects, RigidAndSkinnedModelsAreLitFoggedAndShadowedAlike) {
    EXPECT_EQ(fx_Effects()[0].name, "FF_ST_OP");
    for (const char* name : {"FF_ST_OP", "SKIN_ST_OP", "RELIEF_OP", "SKIN_RELIEF_OP", "MIRROR_OP"}) {
        SCOPED_TRACE(name);
        render_SetFog(1, 500, 1000, 0);
        glib.Device().EnableLight(6, false);
        EXPECT_TRUE(IsColor(Draw(Prepare(name)), 0x964B26));                               // sun and mean: 0.375
        EXPECT_TRUE(IsColor(Draw(Prepare(name), FxType::kNormal, {0, 2, 0}), 0x643219));   // the sky: 0.25
        EXPECT_TRUE(IsColor(Draw(Prepare(name), FxType::kNormal, {0, -1, 0}), 0x000000));  // the black ground

        render_SetFog(kFogExponential, 0, 600, 0);  // 1/64 is left at the end, so half at a sixth of the way
        EXPECT_TRUE(IsColor(Draw(Prepare(name)), 0x4B2692));
        render_SetFog(1, 50, 150, 0);
        EXPECT_TRUE(IsColor(Draw(Prepare(name)), 0x4B2692));
        EXPECT_TRUE(IsColor(Draw(Prepare(name), FxType::kShadow), 0x000000));
        EXPECT_TRUE(IsColor(Draw(Prepare(name), FxType::kOpaqueShadow), 0x000000));

        // A green lamp 50 m below, which reaches the underside with a quarter of its 1.5.
        render_SetFog(1, 500, 1000, 0);
        const FxEffect& fx = Prepare(name);
        SetLight(6, {gfx::LightType::Point, {0, 1.5f, 0}, {}, {0, -50, 105}, {}, 100, {1, 0, 3 / 2500.0f}});
        fx.Set(FxParam::kPointLightCoordArray, std::array{Vec4{0, -50, 105}, Vec4{0, -50, 105}});
        fx.Set(FxParam::kPointLightColorArray, std::array{Vec4{0, 1, 0}, Vec4{1, 0, 0}});  // the second is stale
        fx.Set(FxParam::kPointLightAttenArray, std::array{Vec4{1, 0, 3 / 2500.0f}, Vec4{1, 0, 0}});
        fx.Set(FxParam::kCurNumPointLights, 1.0f);
        EXPECT_TRUE(IsColor(Draw(fx, FxType::kNormal, {0, -1, 0}), 0x004B00));

        Mat4 to_tile = {};
        to_tile.m[2][0] = 0.75f / 105;
        Prepare(name).Set(FxParam::kTexProjMatrix1, to_tile);
        fx.Set(FxParam::kTexCurProj, Texture({0xFFFF0000, 0x00008000}));
        EXPECT_TRUE(IsColor(Draw(fx, FxType::kTerrain), 0x006000));
    }
}

TEST_F(SampleEffects, EachWeightMovesAVertexByItsOwnBone) {
    for (const auto& [bone, weight] : {std::pair{1, 0.5f}, {5, 0.25f}, {9, 0.125f}, {15, 0.125f}}) {
        const FxEffect& fx = Prepare("SKIN_ST_OP");
        bones[bone].m[3][0] = 1.2f / weight;  // takes the square's left edge to 0.2 m, two pixels right of the centre
        fx.Set(FxParam::kSkinWorldMatrixArray, bones);
        Draw(fx);
        EXPECT_EQ(glib.Pixel(kSide / 2 + 1, kSide / 2), kBackground) << bone;
        EXPECT_TRUE(IsColor(glib.Pixel(kSide / 2 + 2, kSide / 2), 0x964B26)) << bone;
    }
}

TEST_F(SampleEffects, TheTemplatesOptionsBlendGlowAndLayerTextures) {
    gfx::Texture* detail = Texture({0xFF000000, 0xFF4080FF});
    const struct {
        const char* name;
        float fog_start;
        Argb pixel;
    } cases[] = {
        {"FF_ST_AB", 500, 0x5B4643},                                      // half of 150, 75, 38 over the background
        {"FF_ST_OP_LUM", 500, 0xC83200},                                  // the texture times its own colour
        {"FF_ST_AD_LUM", 500, 0x845960}, {"FF_ST_AD_LUM", 50, 0x524D60},  // fog takes light away and adds no blue
        {"FF_MT_OP", 500, 0x4B4B4B},
    };
    for (const auto& c : cases) {
        render_SetFog(1, c.fog_start, c.fog_start + 100, 0);
        const FxEffect& fx = Prepare(c.name);
        fx.Set(FxParam::kAlphaGenValue, 0.5f);
        fx.Set(FxParam::kSelfLumColor, Vec4{1, 0.5f, 0, 1});
        fx.Set(FxParam::kTexDiffuse2, detail);
        EXPECT_TRUE(IsColor(Draw(fx), c.pixel)) << c.name;
    }

    const FxEffect& scrolling = Prepare("FF_ST_OP#UV");
    Mat4 shift = kMat4Identity;
    shift.m[2][0] = 0.25f;
    scrolling.Set(FxParam::kMatTexCoord1, shift);
    scrolling.Set(FxParam::kTexDiffuse1, Texture({0xFF000000, kSkin}));
    EXPECT_TRUE(IsColor(Draw(scrolling), 0x964B26));
}

TEST_F(SampleEffects, TheReflectionShowsOnlyWhatIsAboveTheWater) {
    for (const char* name : {"FF_ST_OP", "FF_MT_AB_LUM"}) {
        const FxEffect& fx = Prepare(name);
        const Mat4 water_at_zero = {{{0, 0, 0, 0}, {1, 0, 0, 0}, {0, 0, 0, 0}, {0.5f, 0, 0, 1}}};
        fx.Set(FxParam::kMatTexClipPlane, math_Mat4MulF(RenderContext.inverse_view, water_at_zero));
        fx.Set(FxParam::kTexClip1D, RenderContext.clip_texture.Get()->Native());
        Draw(fx, FxType::kClipped);
        EXPECT_NE(glib.Pixel(kSide / 2, kSide / 2 - 2), kBackground) << name;
        EXPECT_EQ(glib.Pixel(kSide / 2, kSide / 2 + 2), kBackground) << name;
    }
}

}  // namespace
