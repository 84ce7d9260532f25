// What world lights draw by themselves: their textures, the passes over the ground, projectors' maps.
#include <gmock/gmock.h>

#include "core/math/math_float.h"
#include "glib/materials/material.h"
#include "glib/textures/render_target.h"
#include "picture/scene/coronas.h"
#include "platform/gfx/matrix.h"
#include "render/context.h"
#include "render/lights/light_passes.h"
#include "render/lights/light_textures.h"
#include "render/lights/projectors.h"
#include "tests/support/model_scene.h"
#include "tests/support/test_device.h"

namespace {

using testing::ElementsAre;
using testing::FloatNear;

LightHandle Lamp(Vec3 at, int radius, Argb color = 0xFFFFFF) {
    return light_Create(radius * kFixOne, Metres(at), kLightForever, color, LightMode::kSteady);
}

Argb Texel(const GTex2D& texture, int row, int column) {
    std::vector<Argb> pixels(texture.Width() * texture.Height());
    EXPECT_EQ(texture.ReadPixels(pixels), GERR_OK);
    return pixels[row * texture.Width() + column];
}

TEST(LightTextures, HaveTheirShapes) {
    ModelScene scene;
    const struct {
        const char* name;
        int row, column;
        Argb color;
    } cases[] = {
        {"texlight2d", 0, 32, 0},
        {"texlight2d", 32, 32, 0xFFFEFEFE},
        {"texlight2d", 32, 47, 0xFF5D5D5D},
        {"texlightspot2d", 63, 32, 0},
        {"texlightspot2d", 32, 47, 0xBFBFBFBF},
        {"texlightspot1d", 7, 62, 0xFFF8F8F8},
        {"texlightspot1d", 3, 0, ~0u},
        {"texdepthgradw", 2, 10, 0x28000000},
        {"texdepthgradt", 2, 0, 0},
        {"texdepthgradt", 2, 10, 0x28D6D6D6},
        {"texdepthgradt", 2, 63, 0xFC000000},
        {"texlightcrn", 64, 64, 0xFF666666},
        {"texlightcrn", 64, 121, 0xFF000000},
    };
    for (const auto& c : cases) EXPECT_EQ(Texel(*GLib::FindTexture(c.name), c.row, c.column), c.color) << &c - cases;
}

TEST(LightTextures, LeaveNothingBehindFromLevelToLevel) {
    ModelScene scene;
    const int objects = scene.glib.Device().LiveObjectCount();
    light_InitTextures();
    EXPECT_EQ(scene.glib.Device().LiveObjectCount(), objects);

    Ghw::DestroyAllObjects();
    const LightHandle lamp = Lamp({5, 0, 0}, 2);
    EXPECT_FALSE(light_SetTerrainFixedPass(lamp, true) || light_SetTerrainShaderPass(lamp, true));
    light_DrawCoronasAll();
    EXPECT_TRUE(scene.glib.calls.draws.empty());
}

// A flat floor from straight above, away from the origin: one pixel is half a metre, and +x is up.
class GroundLight : public testing::Test {
protected:
    GroundLight() {
        render_CreateCubeMaps();
        render_InitCubeLighting();
        light_SetTerrainCompensation(0x808040);
        scene.Look({100, 50, 26}, {100, 50, 10}, 90);
    }
    ~GroundLight() override { render_ReleaseCubeMaps(); }

    void Draw(bool (*set_pass)(LightHandle, bool), std::initializer_list<LightHandle> lights,
              Argb normal = 0xFF8080FF) {
        GTex2D* normals =
            GLib::CreateTextureFromMemory(std::to_string(normal), std::array{normal}, GFormatIndex::Argb, 1, 1, 0);
        struct Vertex {
            Vec3 position, normal;
        };
        const Vertex floor[] = {{{-80, 10, 130}}, {{-20, 10, 130}}, {{-80, 10, 70}}, {{-20, 10, 70}}};
        scene.Begin();
        render_DefaultStates();
        render_SetWorldMatrix(kMat4Identity);
        for (const LightHandle& light : lights) {
            GlobalTextures[kSlotBump] = normals;
            ASSERT_TRUE(set_pass(light, &light == lights.begin()));
            scene.glib.Device().SetVertexFormat(gfx::kVertexXyz | gfx::kVertexNormal);
            scene.glib.Device().DrawUp(gfx::Prim::TriangleStrip, 2, floor, sizeof(Vertex));
        }
        GLib::EndScene();
    }

    int Off(int x, int y, Argb expected) const { return test::ColorDistance(scene.glib.Pixel(x, y), expected); }

    ModelScene scene{test::Drawing::OpenGL, {64, 48}};
};

TEST_F(GroundLight, TheFixedPassLaysAPoolUnderEachLamp) {
    const LightHandle low = Lamp({104, 58, 10}, 4, 0x008080), high = Lamp({96, 42, 12}, 4, 0x800000);
    Draw(light_SetTerrainFixedPass, {low, high});
    EXPECT_LE(Off(16, 16, 0x00A753), 3);  // 2 x 0.66 x its colour, and the blue compensated
    EXPECT_LE(Off(20, 16, 0x003B1D), 4);  // half a radius aside: 1 / e of that
    EXPECT_LE(Off(48, 32, 0x3B0000), 4);  // half a radius beneath the other
    EXPECT_EQ(scene.glib.Pixel(48, 8), 0u);
}

TEST_F(GroundLight, TheShaderPassAlsoKnowsTheSlope) {
    const LightHandle lamp = Lamp({100, 50, 12}, 8);
    Draw(light_SetTerrainShaderPass, {lamp});
    EXPECT_LE(Off(32, 24, 0xD6D66B), 4);
    EXPECT_LE(Off(32, 20, scene.glib.Pixel(36, 24)), 4);

    Draw(light_SetTerrainShaderPass, {lamp}, 0xFFFF8080);  // walls that face +x
    EXPECT_EQ(scene.glib.Pixel(32, 20), 0u);
    EXPECT_LE(Off(32, 28, 0x808040), 6);
}

TEST(Projectors, TheFirstFourHaveAMapMaskedToTheirCone) {
    ModelScene scene(test::Drawing::OpenGL, {32, 24});
    light_CreateProjectorTargets();
    const LightHandle plain = Lamp({}, 1);
    std::vector<LightHandle> projectors;
    for (int i = 0; i < 5; ++i) {
        projectors.push_back(light_CreateProjector(Metres({10, 0, 0}), 2 * kFixOne, 22 * kFixOne, kMat4Identity,
                                                   {0, 0, 3}, 0xFFFFFF, LightMode::kSteady, kLightForever));
    }
    scene.Begin();
    light_RenderProjectorMaps([](const Vec4&) { GLib::GetDevice()->Clear(gfx::kClearTarget, 0xFFFFFFFF); });
    EXPECT_EQ(scene.glib.Device().GetTarget(), scene.glib.Device().BackBuffer());
    EXPECT_FALSE(light_GetProjectorParams(plain) || light_GetProjectorParams(projectors[4]));

    const ProjectorParams params = *light_GetProjectorParams(projectors[3]);
    EXPECT_THAT((std::array{params.depth_plane.z, params.depth_plane.w}),
                ElementsAre(FloatNear(0.05f, 1e-6f), FloatNear(-0.6f, 1e-6f)));
    EXPECT_EQ(mtx_TransformCoord(params.texture_matrix, {1, 1, 0}), (Vec3{1.0009765625f, -0.0009765625f, 0}));

    light_DrawProjectorTargets(0, 0, 8);
    EXPECT_LE(test::ColorDistance(scene.glib.Pixel(28, 4), 0xFEFEFE), 2);
    EXPECT_EQ(scene.glib.Pixel(24, 0), 0u);
}

}  // namespace
