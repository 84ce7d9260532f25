// tests/glib/device/frame_test.cpp
//
// When these fail, the HUD and the menus are drawn in the wrong place or not at all, or the fog is wrong.
#include <gmock/gmock.h>

#include <cmath>

#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "platform/files.h"
#include "platform/gfx/pictures/picture_codec.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"
#include "tests/support/test_device.h"

namespace {

using gfx::CallKind;
using gfx::Prim;
using gfx::RS;
using test::Drawing;
using test::GLibSession;
using testing::ElementsAre;
using testing::IsEmpty;

uint32_t Word(gfx::StateValue value) { return value.word; }

// The x of a vertex is its number, so one that is lost, doubled or out of place shows up in a
// comparison.
std::vector<GVertex2D> NumberedVertices(int count) {
    std::vector<GVertex2D> vertices(count);
    for (int i = 0; i < count; ++i) vertices[i].x = static_cast<float>(i);
    return vertices;
}

void FillRect(const GRectF& area, Argb color) {
    GLib::SetDrawColor(color);
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Solid), kMatNoDepth);
    GLib::DrawRect(kWholeTexture, area);
}

TEST(GLibFrame, ScenesDoNotNest) {
    GLibSession glib;
    EXPECT_EQ(GLib::BeginScene(), GERR_OK);
    EXPECT_EQ(GLib::BeginScene(), GERR_IN_SCENE);
    EXPECT_EQ(glib.calls.Of(CallKind::BeginScene).size(), 1u);
    EXPECT_EQ(GLib::EndScene(), GERR_OK);
    EXPECT_EQ(GLib::BeginScene(), GERR_OK);
}

TEST(GLibFrame, TheStencilIsClearedWithTheDepth) {
    GLibSession glib;
    for (const GClear what : {GClear::Color, GClear::Depth, GClear::ColorAndDepth}) GLib::ClearRect(nullptr, what);
    std::vector<uint32_t> flags;
    for (const gfx::Call& call : glib.calls.Of(CallKind::Clear)) flags.push_back(call.args[0]);
    // Depth alone sends 6, which is two bits, because the stencil goes with it; 7 adds the colour
    // bit 1.
    EXPECT_THAT(flags, ElementsAre(1, 6, 7));
}

TEST(GLibDraw, VerticesArriveWhetherOrNotTheyFitTheRing) {
    const struct {
        Prim prim;
        // A triangle list makes a third as many primitives as it has vertices, a strip or fan two
        // fewer, a line strip one fewer: 1599 / 3 = 533, 1600 - 2 = 1598, 4 - 1 = 3.
        int vertices, primitives;
    } cases[] = {
        {Prim::LineList, 4, 2},        {Prim::LineStrip, 4, 3},         {Prim::TriangleList, 1599, 533},
        {Prim::TriangleStrip, 58, 56}, {Prim::TriangleFan, 1600, 1598}, {Prim::TriangleList, 3000, 1000},
    };
    GLibSession glib;
    // All draws share one scene, so the ring is not started over by a new frame between them.
    GLib::BeginScene();
    for (const auto& c : cases) {
        const std::vector<GVertex2D> vertices = NumberedVertices(c.vertices);
        ASSERT_EQ(GLib::DrawPrimitive(c.prim, vertices), GERR_OK);
        const gfx::RecordedDraw& draw = glib.calls.draws.back();
        EXPECT_EQ(draw.prim_count, c.primitives);
        EXPECT_EQ(draw.state.vertex_format, 0x2C4u);
        EXPECT_EQ(draw.Vertices<GVertex2D>(), vertices);
    }

    glib.calls.Clear();
    // One vertex would give a strip of -1 triangles, and 9 is none of the types drawn above. Both
    // calls report success but must send nothing.
    EXPECT_EQ(GLib::DrawPrimitive(Prim::TriangleStrip, NumberedVertices(1)), GERR_OK);
    EXPECT_EQ(GLib::DrawPrimitive(Prim{9}, NumberedVertices(6)), GERR_OK);
    EXPECT_THAT(glib.calls.draws, IsEmpty());
}

TEST(GLibDraw, IndicesCountFromTheirOwnVertices) {
    GLibSession glib;
    GLib::BeginScene();
    // One scene holds all these draws, so a run of vertices need not begin at the start of its
    // buffer, and the indices must be offset by where it lies.
    for (const auto& [vertex_count, index_count] : {std::pair{5, 3}, {7, 6}, {2000, 3}, {5, 9000}}) {
        const std::vector<GVertex2D> vertices = NumberedVertices(vertex_count);
        std::vector<uint16_t> indices;
        std::vector<GVertex2D> expected;
        for (int i = 0; i < index_count; ++i) {
            // The indices run backwards and wrap, so they differ from the order of the vertices: 5
            // vertices give 4, 3, 2, 1, 0, 4 and so on.
            indices.push_back(static_cast<uint16_t>(vertex_count - 1 - i % vertex_count));
            expected.push_back(vertices[indices.back()]);
        }
        ASSERT_EQ(GLib::DrawIndexedPrimitive(Prim::TriangleList, vertices, indices), GERR_OK);
        EXPECT_EQ(glib.calls.draws.back().Vertices<GVertex2D>(), expected) << vertex_count << " " << index_count;
    }
}

TEST(GLibDraw, RectanglesAndLinesTakeTheDrawColourAndDepth) {
    GLibSession glib;
    GLib::SetDrawColor(0x11223344);
    GLib::SetDrawDepth(0.25f);
    const auto vertex = [](float x, float y, float u0, float v0, float u1, float v1) {
        return GVertex2D{x, y, 0.25f, 1, 0x11223344, 0xFF000000, u0, v0, u1, v1};
    };

    // The upper two corners come first, as a triangle strip needs them, and both sets of texture
    // coordinates get the same values.
    GLib::DrawRect({0, 0.5f, 1, 2}, {10, 20, 110, 70});
    EXPECT_THAT(glib.calls.draws.back().Vertices<GVertex2D>(),
                ElementsAre(vertex(10, 20, 0, 0.5f, 0, 0.5f), vertex(110, 20, 1, 0.5f, 1, 0.5f),
                            vertex(10, 70, 0, 2, 0, 2), vertex(110, 70, 1, 2, 1, 2)));

    GLib::DrawLine(1, 2, 3, 4);
    // Starts where the last line ended, at (3, 4).
    GLib::LineTo(5, 6);
    EXPECT_THAT(glib.calls.draws.back().Vertices<GVertex2D>(),
                ElementsAre(vertex(3, 4, 0, 0, 0, 0), vertex(5, 6, 1, 0, 0, 0)));
}

TEST(GLibDraw, LinesUseTheLineMaterialForAsLongAsItLives) {
    GLibSession glib;
    GMaterial* blended = GLib::CreateMaterial(nullptr, kMatColorDiffuse | kMatBlendAlpha);
    EXPECT_EQ(GLib::SetLineMaterial(blended), nullptr);
    GLib::DrawLine(0, 0, 9, 9);
    // Freeing the material must also take it out of the line setting. The second line then falls
    // back to a material without blending or depth writes instead of using freed memory.
    GLib::FreeMaterial(blended);
    GLib::DrawLine(0, 0, 9, 9);

    ASSERT_EQ(glib.calls.draws.size(), 2u);
    for (const RS state : {RS::AlphaBlendEnable, RS::ZWriteEnable}) {
        EXPECT_TRUE(glib.calls.draws[0].state.Get(state));
        EXPECT_FALSE(glib.calls.draws[1].state.Get(state));
    }
}

TEST(GLibFog, ARangeIsSentOnlyWhenTheModeEntersIt) {
    GLibSession glib;
    GLib::SetFogRange(100, 500, GFogCurve::Linear);
    GLib::SetFogMode(kFogNear);
    // The new range is only stored while the mode is in use. Adding kFogBlack changes the colour,
    // not the range, so 50 is sent only after the mode has been left and entered again.
    GLib::SetFogRange(10, 50, GFogCurve::Linear);
    GLib::SetFogMode(kFogNear + kFogBlack);
    EXPECT_THAT(glib.calls.Sent(RS::FogEnd), ElementsAre(Word(500.0f)));

    GLib::SetFogMode(kFogUnset);
    GLib::SetFogMode(kFogNear);
    EXPECT_THAT(glib.calls.Sent(RS::FogEnd), ElementsAre(Word(500.0f), Word(50.0f)));
}

// The rows fit a mode made of four times the range plus the colour: 5 is 4 + 1, three times the
// distance (500 becomes 1500) and grey; 7 is 4 + 3, three times 200 and white; 10 is 8 + 2, no fog
// and black. A start equal to the end turns into linear fog that ends at 1001.
TEST(GLibFog, EachModeHasItsRangeAndColour) {
    using enum gfx::Fog;
    // At a density of ln 64 / end, exponential fog leaves 1/64 of an object's colour at the end
    // distance.
    const float opacity = std::log(64.0f);
    const struct {
        float start, end;
        GFogCurve curve;
        int mode;
        gfx::Fog fog;
        RS measure;
        float value;
        Argb color;
    } cases[] = {
        {100, 500, GFogCurve::Linear, 0, Linear, RS::FogStart, 100, 0xFF123456},
        {100, 500, GFogCurve::Linear, 5, Linear, RS::FogEnd, 1500, 0xFF7F7F7F},
        {0, 200, GFogCurve::Exponential, 2, Exp, RS::FogDensity, opacity / 200, 0xFF000000},
        {0, 200, GFogCurve::Exponential, 7, Exp, RS::FogDensity, opacity / 600, 0xFFFFFFFF},
        {70, 70, GFogCurve::Exponential, 0, Linear, RS::FogEnd, 1001, 0xFF123456},
        {100, 500, GFogCurve::Linear, 10, None, RS::FogEnd, 1001, 0xFF000000},
        {100, 500, GFogCurve::Linear, 13, None, RS::FogEnd, 1001, 0xFF000000},  // no such mode: nothing changes
    };
    // The rows depend on their order. Each mode up to 10 uses another range than the one before,
    // otherwise the new range would not be sent, and the last two rows find the 1001 that the
    // fifth left.
    GLibSession glib;
    GLib::SetFogColor(0xFF123456);
    for (const auto& c : cases) {
        GLib::SetFogRange(c.start, c.end, c.curve);
        GLib::SetFogMode(c.mode);
        const gfx::DeviceState& state = glib.Device().State();
        EXPECT_EQ(state.Get(RS::FogVertexMode), Word(c.fog)) << c.mode;
        EXPECT_FLOAT_EQ(state.GetFloat(c.measure), c.value) << c.mode;
        EXPECT_EQ(state.Get(RS::FogColor), c.color) << c.mode;
    }
}

TEST(GLibPixels, ATextureDrawnToItsOwnSizeComesBackTexelForTexel) {
    GLibSession glib(Drawing::OpenGL, {8, 8});
    std::array<Argb, 16> texels;
    // Even 16 times the step carries nothing from one channel into the next (0x0F becomes 0xF0),
    // so all texels differ.
    for (size_t i = 0; i < texels.size(); ++i) texels[i] = 0xFF000000 | 0x0F0B07 * (i + 1);
    GTexture* texture = GLib::CreateTextureFromMemory("ramp", texels, GFormatIndex::Argb, 4, 4, kTexClamp);

    glib.BeginFrame(0xFF0000FF);
    GLib::SelectMaterial(GLib::CreateMaterial(texture, kMatColorTexture), kMatNoDepth);
    // Pixel centres lie on whole coordinates, so the texture is shifted by half a texel, 0.5 / 4 =
    // 0.125. Pixel 2 then samples u = 0.125, the middle of texel 0, and pixel 5 samples 0.875, the
    // middle of texel 3.
    GLib::DrawRect({0.125f, 0.125f, 1.125f, 1.125f}, {2, 3, 6, 7});

    std::vector<uint32_t> expected(64, 0x0000FF);
    for (size_t i = 0; i < texels.size(); ++i) expected[(3 + i / 4) * 8 + 2 + i % 4] = texels[i] & 0xFFFFFF;
    EXPECT_EQ(glib.Pixels(), expected);
}

// A tint doubles the product of texel and diffuse: 100 * 64 * 2 / 255 is 50 (0x32), and 200
// doubled is cut off at 255. Alphas multiply without doubling, so 0x80 twice puts about a quarter
// of white over 0x40: 64 + 48 = 112 (0x70). Adding gives 0x40 + 0x10 = 0x50, multiplying 128 * 64
// / 255 = 32 (0x20). The alpha test passes 0x81 but not 0x80.
TEST(GLibPixels, MaterialsMixColoursAsTheirFlagsSay) {
    const struct {
        const char* what;
        uint32_t flags;
        Argb texel, diffuse, expected;
    } cases[] = {
        {"neutral tint", kMatTinted, 0xFF646464, 0xFF7F7F7F, 0x646464},
        {"half tint", kMatTinted, 0xFF646464, 0xFF404040, 0x323232},
        {"overbright", kMatTinted, 0xFFC8C8C8, 0xFFFFFFFF, 0xFFFFFF},
        {"both alphas", kMatTintedBlended, 0x80FFFFFF, 0x80808080, 0x707070},
        {"added", kMatColorDiffuse | kMatBlendAdd, 0, 0xFF102030, 0x506070},
        {"multiplied", kMatColorTexture | kMatBlendMultiply, 0xFF8000FF, 0, 0x200040},
        {"factor", kMatColorFactor, 0, 0, 0xA0B0C0},
        {"cut out", kMatTinted | kMatAlphaTexture | kMatAlphaTest, 0x80FFFFFF, 0xFFFFFFFF, 0x404040},
        {"not cut out", kMatTinted | kMatAlphaTexture | kMatAlphaTest, 0x81FFFFFF, 0xFFFFFFFF, 0xFFFFFF},
    };
    GLibSession glib(Drawing::OpenGL, {4, 4});
    GLib::SetMaterialParam(0xFFA0B0C0);
    for (const auto& c : cases) {
        GTexture* texture = GLib::CreateTextureFromMemory(c.what, std::array{c.texel}, GFormatIndex::Argb, 1, 1, 0);
        glib.BeginFrame(0xFF404040);
        GLib::SelectMaterial(GLib::CreateMaterial(texture, c.flags));
        GLib::SetDrawColor(c.diffuse);
        GLib::DrawRect(kWholeTexture, {0, 0, 4, 4});
        GLib::EndScene();
        EXPECT_LE(test::ColorDistance(glib.Pixel(1, 1), c.expected), 1)
            << c.what << std::hex << " " << glib.Pixel(1, 1);
    }
}

TEST(GLibPixels, VerticesOnTheScreenBringTheirOwnFog) {
    GLibSession glib(Drawing::OpenGL, {4, 4});
    glib.BeginFrame();
    GLib::SetFogRange(100, 500, GFogCurve::Linear);
    GLib::SetFogMode(kFogNear + kFogBlack);
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Solid), kMatFog);
    // The triangle reaches past the screen and so covers all of it. The top byte of the last
    // colour is the share that the vertex colour keeps: 0x80 of white over black fog gives 0x80,
    // whatever the fog range.
    const auto corner = [](float x, float y) { return GVertex2D{x, y, 0.5f, 1, 0xFFFFFFFF, 0x80000000}; };
    GLib::DrawPrimitive(Prim::TriangleList, std::array{corner(0, 0), corner(9, 0), corner(0, 9)});
    EXPECT_EQ(glib.Pixel(1, 1), 0x808080u);
}

TEST(GLibSnapshot, CapturesAnAreaThroughTheGammaRampUntilTheBufferIsFull) {
    GLibSession glib(Drawing::OpenGL, {8, 8});
    glib.BeginFrame(0xFF000000);
    const gfx::Rect cleared = {3, 2, 5, 8};
    GLib::SetClearColor(0xFFFF8000);
    GLib::ClearRect(&cleared, GClear::Color);

    const gfx::Rect area = {2, 1, 5, 3};
    // The area has 3 * 2 pixels, one more than fits. Only the fifth, at (3, 2), lies in the
    // cleared part. Gamma 2 squares its green: (128 / 255)^2 * 255 is about 64, or 0x40.
    std::array<uint32_t, 5> pixels;
    GLib::SetGamma(2);
    EXPECT_EQ(GLib::CaptureBackBuffer(&area, pixels), GERR_OK);
    GLib::SetGamma(1);
    EXPECT_THAT(pixels, ElementsAre(0, 0, 0, 0, testing::AnyOf(0xFF4000, 0xFE4000)));

    // One element more than the 64 pixels, to show that nothing is written behind them.
    std::vector<uint32_t> all(65, 7);
    EXPECT_EQ(GLib::CaptureBackBuffer(nullptr, all), GERR_OK);
    EXPECT_EQ(all[7 * 8 + 4], 0xFF8000u);
    EXPECT_EQ(all.back(), 7u);

    EXPECT_EQ(GLib::CaptureBackBuffer(nullptr, {}), GERR_FAIL);
    // Past the left, the right and the lower edge, and one whose left lies beyond its right.
    for (const gfx::Rect outside : {gfx::Rect{-1, 0, 2, 2}, {0, 0, 9, 2}, {0, 7, 2, 9}, {5, 0, 2, 2}})
        EXPECT_EQ(GLib::CaptureBackBuffer(&outside, pixels), GERR_FAIL);
}

TEST(GLibSnapshot, SavesTheScreenAsAPictureFileAlsoWhenMultisampled) {
    const ScratchFolder folder;
    GLibSession glib(Drawing::OpenGL);
    ASSERT_EQ(GLib::ChangeMode({.width = 32, .height = 32, .antialias = 1}), GERR_OK);
    // The colours have alpha 0, yet the saved pictures must be opaque.
    glib.BeginFrame(0x002040C0);
    FillRect({0, 0, 32, 16}, 0x00E0A020);
    GLib::EndScene();

    for (const GPictureFile type : {GPictureFile::Jpeg, GPictureFile::Png}) {
        ASSERT_EQ(GLib::TakeSnapshot("shot", type), GERR_OK);
        const auto file = pl_ReadFile("shot").value();
        const gfx::Picture picture = (type == GPictureFile::Png ? gfx::DecodePng(file) : gfx::DecodeJpeg(file)).value();
        // The margin of 4 leaves room for what JPEG loses.
        EXPECT_LE(test::ColorDistance(picture.At(8, 4), 0xFFE0A020), 4);
        EXPECT_LE(test::ColorDistance(picture.At(8, 28), 0xFF2040C0), 4);
    }
    EXPECT_EQ(GLib::TakeSnapshot("no folder/shot", GPictureFile::Jpeg), GERR_FAIL);
}

}  // namespace
