// tests/glib/textures/env_cube_test.cpp
//
// When these fail, highlights and reflections on models lie on the wrong side, or show seams.
#include "glib/textures/env_cube.h"

#include <gmock/gmock.h>

#include "core/math/math_float.h"
#include "glib/materials/material.h"
#include "tests/support/damage.h"
#include "tests/support/dds_file.h"
#include "tests/support/glib_session.h"
#include "tests/support/test_device.h"

namespace {

using test::Drawing;
using test::GLibSession;
using testing::Each;

// Cubes outlast the device, so a test frees its own.
struct FreeCube {
    void operator()(GEnvCube* cube) const { GLib::FreeTexture(cube); }
};
using Cube = std::unique_ptr<GEnvCube, FreeCube>;

Cube MakeCube(int edge, GDepth depth = GDepth::None) {
    Cube cube(GLib::NewEnvCube(edge, GFormatIndex::BackBuffer, depth));
    EXPECT_EQ(cube->Create(), GERR_OK);
    return cube;
}

gfx::Picture FaceOf(const Cube& cube, int face) { return test::PictureOf(*cube->Native()->Level(0, face)); }

// Face n is all blue n.
Bytes NumberedCubeFile() {
    Bytes data;
    for (uint8_t face = 0; face < 6; ++face)
        for (int pixel = 0; pixel < 2 * 2 + 1; ++pixel) data.insert(data.end(), {face, 0, 0, 0xFF});
    return DdsFile({.width = 2, .height = 2, .levels = 2, .cube = true}, data);
}

// What the card finds in the cube in a direction.
uint32_t LookUp(GLibSession& glib, const Cube& cube, Vec3 direction) {
    struct Vertex {
        Vec4 place;
        Vec3 direction;
    };
    const Vertex corners[] = {{{0, 0, 0, 1}, direction}, {{9, 0, 0, 1}, direction}, {{0, 9, 0, 1}, direction}};
    GLib::SelectMaterial(GLib::CreateMaterialStaged(cube.get(), kMatColorTexture | kMatNoDepth));
    glib.Device().SetVertexFormat(gfx::kVertexXyzRhw | gfx::VertexSets(1) | gfx::VertexSetOf3(0));
    glib.Device().DrawUp(gfx::Prim::TriangleList, 1, corners, sizeof(Vertex));
    return glib.Pixel(1, 1);
}

// On every face, and off its centre.
constexpr Vec3 kDirections[] = {{1, 0.5f, -0.25f}, {-1, 0.25f, 0.5f}, {0.5f, 1, -0.25f},
                                {0.25f, -1, 0.5f}, {-0.5f, 0.25f, 1}, {0.25f, -0.5f, -1}};

TEST(EnvCube, TheNormalisingCubeGivesEveryDirectionAsItsColour) {
    GLibSession glib(Drawing::OpenGL, {4, 4});
    const Cube cube = MakeCube(64);
    cube->FillNormalize();
    EXPECT_EQ(FaceOf(cube, 0).At(32, 32), 0xFFFF8080);
    EXPECT_EQ(FaceOf(cube, 0).At(0, 0), 0xFFC9C9C9);

    for (const Vec3& direction : kDirections) {
        const Vec3 bytes = vec_Normalize(direction) * 127.5f + Vec3{128, 128, 128};
        const Argb expected = int(bytes.x) << 16 | int(bytes.y) << 8 | int(bytes.z);
        EXPECT_LE(test::ColorDistance(LookUp(glib, cube, direction), expected), 3) << &direction - kDirections;
    }
}

TEST(EnvCube, HighlightsFaceTheirLightsAndAddUp) {
    GLibSession glib;
    const Cube cube = MakeCube(64);
    cube->FillFromLights({{{{0, 0, -1}, 0xFFFFFFFF, 1.4f, 800}}});
    EXPECT_EQ(FaceOf(cube, 4).At(31, 32), 0xFFFFFFFF);
    EXPECT_EQ(FaceOf(cube, 4).At(20, 32), 0xFF000000);
    EXPECT_THAT(FaceOf(cube, 5).pixels, Each(0xFF000000));

    const EnvCubeLight from_above[] = {{{0, -1, 0}, 0x00640000, 1, 1}, {{0, -1, 0}, 0x0064C800, 0.5f, 2}};
    cube->FillFromLights(from_above);
    EXPECT_EQ(FaceOf(cube, 2).At(32, 32), 0xFF956300);  // a hair under 100 + 50, and 100
    EXPECT_THAT(FaceOf(cube, 3).pixels, Each(0xFF000000));
}

TEST(EnvCube, SixCallsRenderWhatSurroundsTheEye) {
    static constexpr Vec3 kEye = {100, 20, -300};
    static constexpr auto ColorOf = [](size_t marker) { return static_cast<Argb>(0x204060 + 0x10 * marker); };
    const auto draw_markers = [](const Mat4&, int, int) {
        struct Vertex {
            Vec3 place;
            Argb color;
        };
        GLib::SetClearColor(0);
        GLib::ClearRect(nullptr, GClear::ColorAndDepth);
        GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Solid), kMatNoCull);
        GLib::GetDevice()->SetVertexFormat(gfx::kVertexXyz | gfx::kVertexDiffuse);
        for (size_t i = 0; i < std::size(kDirections); ++i) {
            const Vec3 centre = kEye + kDirections[i] * 10;
            const Vec3 across = vec_Normalize(vec_Cross(kDirections[i], {0, 1, 0})) * 2;
            const Vec3 up = vec_Normalize(vec_Cross(kDirections[i], across)) * 2;
            const Vertex corners[] = {{centre + up * 2, ColorOf(i)},
                                      {centre - up + across * 2, ColorOf(i)},
                                      {centre - up - across * 2, ColorOf(i)}};
            GLib::GetDevice()->DrawUp(gfx::Prim::TriangleList, 1, corners, sizeof(Vertex));
        }
    };

    GLibSession glib(Drawing::OpenGL, {4, 4});
    const Cube cube = MakeCube(32, GDepth::Own);
    for (int call = 0; call < 6; ++call) cube->RenderFaces(kEye, draw_markers);
    for (size_t i = 0; i < std::size(kDirections); ++i) EXPECT_EQ(LookUp(glib, cube, kDirections[i]), ColorOf(i));
    EXPECT_EQ(LookUp(glib, cube, {1, -0.8f, 0.8f}), 0u);
}

TEST(EnvCube, RenderingGoesRoundTheFacesAndPutsEverythingBack) {
    GLibSession glib;
    gfx::Device& device = glib.Device();
    const Cube cube = MakeCube(16, GDepth::Own);
    EXPECT_EQ(GLib::GetMemoryUsage(GMemoryQuery::EnvCubes), 7 * 16 * 16 * 4);
    device.SetViewport({10, 20, 300, 200, 0, 0.5f});
    for (const gfx::Xf which : {gfx::Xf::World, gfx::Xf::View, gfx::Xf::Projection})
        device.SetTransform(which, mat4_RotationX(static_cast<float>(which)));
    const gfx::DeviceState before = device.State();

    static std::vector<int> faces;
    faces.clear();
    for (int call = 0; call < 7; ++call) {
        cube->RenderFaces({}, [](const Mat4&, int face, int edge) {
            faces.push_back(face);
            EXPECT_EQ(GLib::GetDevice()->GetViewport(), (gfx::Viewport{0, 0, edge, edge, 0, 0.5f}));
            GLib::ClearRect(nullptr, GClear::Depth);
        });
    }
    EXPECT_THAT(faces, testing::ElementsAre(0, 1, 2, 3, 4, 5, 0));
    EXPECT_EQ(glib.calls.Of(gfx::CallKind::Clear).back().args[0], gfx::kClearDepth);

    const auto parts = [](const gfx::DeviceState& s) {
        return std::tie(s.target, s.depth, s.viewport, s.world, s.view, s.projection);
    };
    EXPECT_TRUE(parts(device.State()) == parts(before));
    GLib::ClearRect(nullptr, GClear::Depth);
    EXPECT_EQ(glib.calls.Of(gfx::CallKind::Clear).back().args[0], gfx::kClearDepth | gfx::kClearStencil);
}

TEST(EnvCube, ALoadedCubeKeepsItsPixelsThroughFillsAndResets) {
    GLibSession glib;
    const Cube cube = MakeCube(16, GDepth::Own);
    ASSERT_EQ(cube->LoadFromMemory(NumberedCubeFile()), GERR_OK);
    cube->FillNormalize();
    cube->RenderFaces({}, [](const Mat4&, int, int) { FAIL(); });
    glib.LoseAndRecoverDevice();

    EXPECT_EQ(cube->Native()->LevelCount(), 2);
    for (int face = 0; face < 6; ++face) EXPECT_THAT(FaceOf(cube, face).pixels, Each(0xFF000000 | face));
}

TEST(EnvCube, ADamagedFileLeavesACubeThatIsLoadedAndMayBeEmpty) {
    GLibSession glib;
    const Bytes whole = NumberedCubeFile();
    ForEachDamage(whole, [&](const Bytes& file) {
        const Cube cube = MakeCube(1);
        const GResult result = cube->LoadFromMemory(file);
        EXPECT_TRUE(cube->IsLoaded());
        EXPECT_EQ(result == GERR_OK, cube->Native() != nullptr);
        EXPECT_TRUE(file.size() == whole.size() || result == GERR_FAIL);
    });
}

}  // namespace
