// Where things land on the screen, and in what order. When these fail, text is blurred, menus are cut in the wrong
// place, and the world is inside out.
#include <SDL.h>
#include <epoxy/gl.h>

#include <algorithm>
#include <cstring>
#include <regex>

#include "core/math/math_float.h"
#include "tests/platform/gfx/opengl/gl_fixture.h"
#include "tests/support/scratch_folder.h"

namespace {

using namespace gfx;
using namespace test;

// Draws small figures through an OpenGL device and compares pixels read back with a picture built
// by hand. Screen vertices come from the fixture's Fill and DrawStrip, vertices in clip space from
// FillWorld, and ExpectOnly demands black wherever nothing should be drawn. Render states stay set
// on the device, so the order of calls within a test matters and Wipe separates its rounds. The
// later tests count draw calls and check that buffers and textures are not mixed up.
struct WorldVertex {
    // Position first, then colour: the fields below must keep this order.
    static constexpr uint32_t kFormat = kVertexXyz | kVertexDiffuse;
    float x, y, z;
    Argb diffuse;
};

class GlDrawing : public GlTest {
protected:
    // Without lighting and with the diffuse colour alone, pixels take the very colour given to the
    // vertices.
    GlDrawing() {
        device->SetRenderState(RS::Lighting, false);
        Show(kArgDiffuse);
    }

    // In clip space, clockwise.
    void FillWorld(float left, float top, float right, float bottom, float z, Argb color) {
        const WorldVertex strip[] = {
            {left, top, z, color}, {right, top, z, color}, {left, bottom, z, color}, {right, bottom, z, color}};
        device->SetVertexFormat(WorldVertex::kFormat);
        EXPECT_TRUE(device->DrawUp(Prim::TriangleStrip, 2, strip, sizeof(WorldVertex)));
    }

    // The right and bottom edges are exclusive. The whole picture is compared, so a stray pixel
    // outside the rectangle fails too.
    void ExpectOnly(const Rect& rect, Argb color) {
        Picture expected(kSide, kSide, kBlack);
        for (int y = rect.top; y < rect.bottom; ++y)
            for (int x = rect.left; x < rect.right; ++x) expected.At(x, y) = color;
        EXPECT_EQ(Screenshot(*device).pixels, expected.pixels);
    }

    // Draws kModels small squares and expects the device to count this many draw calls for them.
    void ExpectModelsInTheirPlaces(uint64_t calls);
};

// While it lives, the driver reads other words where a program asks which draw of a call it works for.
class DriverWithDrawNumber {
public:
    explicit DriverWithDrawNumber(const char* words) {
        // Static, because a lambda that captures nothing is needed for a plain function pointer.
        // One such object can therefore live at a time, and the words must outlive it.
        words_ = words;
        epoxy_glShaderSource = [](GLuint shader, GLsizei, const GLchar* const* texts, const GLint*) {
            // Asked of SDL and not taken from before_: epoxy's pointer may still be a stub that
            // overwrites itself with the driver's function at its first call, which would undo the
            // replacement.
            static const auto real = reinterpret_cast<PFNGLSHADERSOURCEPROC>(SDL_GL_GetProcAddress("glShaderSource"));
            // Takes the first text alone and ignores the lengths, so it relies on the device
            // passing one text that ends in a zero.
            const std::string text = std::regex_replace(*texts, std::regex("gl_DrawIDARB"), words_);
            const char* const source = text.c_str();
            real(shader, 1, &source, nullptr);
        };
    }
    ~DriverWithDrawNumber() { epoxy_glShaderSource = before_; }

private:
    // Initialised before the constructor's body runs, so it holds the pointer from before the
    // replacement.
    const PFNGLSHADERSOURCEPROC before_ = epoxy_glShaderSource;
    static inline const char* words_;
};

TEST_F(GlDrawing, PictureDrawnToItsOwnSizeComesBackTexelForTexel) {
    std::vector<Argb> texels;
    // The factor is odd, so the sixteen products stay distinct even where they overflow, and a
    // swapped or blended texel shows.
    for (uint32_t i = 0; i < 16; ++i) texels.push_back(0x9E3779B9 * (i + 1));
    const auto texture = MakeTexture(4, 4, texels);
    device->SetTexture(0, texture.get());
    // Linear filtering makes the test strict: a shift by a fraction of a texel would mix
    // neighbours.
    for (const SS filter : {SS::MinFilter, SS::MagFilter}) device->SetSampler(0, filter, Filter::Linear);
    Show(kArgTexture);
    Fill({10, 20, 14, 24});

    Picture expected(kSide, kSide, kBlack);
    // Texel 5 belongs at 11, 21.
    for (int i = 0; i < 16; ++i) expected.At(10 + i % 4, 20 + i / 4) = texels[i];
    EXPECT_EQ(Screenshot(*device).pixels, expected.pixels);
}

TEST_F(GlDrawing, EdgesThroughPixelCentresKeepTheirTopAndLeft) {
    // The corners are pixel centres. Column 3 and row 5 are filled, column 9 and row 7 are left to
    // a neighbour, so figures that share an edge neither overlap nor leave a gap.
    DrawStrip({{{3, 5}, {9, 5}, {3, 7}, {9, 7}}});
    ExpectOnly({3, 5, 9, 7}, kWhite);
}

TEST_F(GlDrawing, ClipSpaceHasYUpAndPixelCentresAtWholeNumbers) {
    // The right edge lies at pixel 16.25 and the lower one at 8.25: they pass the centres of column 16 and row 8.
    FillWorld(-1, 1, 0.25f / 16, 0.5f - 0.25f / 16, 0.5f, kRed);
    ExpectOnly({0, 0, 17, 9}, kRed);
}

TEST_F(GlDrawing, ViewportPlacesTheWorldButOnlyCutsScreenVertices) {
    device->SetViewport({8, 4, 16, 8});
    // The viewport's middle is at 16, 8, so the strip starts there, and the 3 and -3 reach far
    // past the edge to be cut at 24 and 12.
    FillWorld(0, 0, 3, -3, 0.5f, kRed);
    ExpectOnly({16, 8, 24, 12}, kRed);
    Wipe();
    // Screen vertices are not moved by the viewport's corner: columns 0 to 7 are cut away and 8 to
    // 11 remain.
    Fill({0, 6, 12, 30}, kGreen);
    ExpectOnly({8, 6, 12, 12}, kGreen);
}

// Else the water's mirror image is drawn behind hills, or missing where water is seen.
TEST_F(GlDrawing, SightQueryTellsWhatIsHiddenFromWhatIsSeen) {
    const auto query = device->CreateSightQuery();
    const auto is_seen = [&](const Rect& rect, float z) {
        query->Begin();
        Fill(rect, kGreen, z);
        query->End();
        // The card may still be at work when the query ends; no answer means not yet, so the loop
        // asks again.
        std::optional<bool> answer;
        while (!answer) answer = query->WasSeen();
        return *answer;
    };
    Fill({0, 0, 16, 16}, kRed, 0.5f);
    EXPECT_FALSE(is_seen({4, 4, 16, 16}, 0.6f));
    // Column 16 and row 16 stick out from behind the red square, 25 pixels in all.
    EXPECT_TRUE(is_seen({4, 4, 17, 17}, 0.6f)) << "a little of it looks out";
    EXPECT_TRUE(is_seen({4, 4, 8, 8}, 0.4f));
}

TEST_F(GlDrawing, DepthRangeSqueezesTheWorldButNotScreenVertices) {
    // A world depth of 0.5 becomes 0.8 + 0.5 * 0.1 = 0.85.
    device->SetViewport({0, 0, kSide, kSide, 0.8f, 0.9f});
    FillWorld(-2, 2, 2, -2, 0.5f, kRed);  // at 0.85
    Fill(kWhole, kGreen, 0.86f);
    EXPECT_EQ(Pixel(), kRed);
    // This is the telling case: squeezed like the world, 0.84 would land at 0.884 and be hidden.
    Fill(kWhole, kBlue, 0.84f);
    EXPECT_EQ(Pixel(), kBlue);
}

TEST_F(GlDrawing, WorldIsCutAtDepthZeroAndOne) {
    // OpenGL's own depth runs from -1 to 1 in clip space and would let -0.01 through.
    for (const float z : {-0.01f, 1.01f}) FillWorld(-2, 2, 2, -2, z, kRed);
    EXPECT_EQ(Pixel(), kBlack);
}

TEST_F(GlDrawing, DepthAlwaysStillWritesAndWriteOffStillTests) {
    Fill(kWhole, kRed, 0.2f);
    device->SetRenderState(RS::ZFunc, Compare::Always);
    // Passes although 0.2 is nearer, and must leave 0.6 behind as the new depth.
    Fill(kWhole, kGreen, 0.6f);
    device->SetRenderState(RS::ZFunc, Compare::Less);
    device->SetRenderState(RS::ZWriteEnable, false);
    // Equal depth fails under Less, so green stays.
    Fill(kWhole, kRed, 0.6f);
    EXPECT_EQ(Pixel(), kGreen);
    // Passes because the stored depth is 0.6, not 0.2. As it writes no depth itself, white at 0.5
    // passes after it.
    Fill(kWhole, kBlue, 0.4f);
    Fill(kWhole, kWhite, 0.5f);
    EXPECT_EQ(Pixel(), kWhite);
}

TEST_F(GlDrawing, CullingDropsTheTurnThatItNames) {
    const struct {
        Cull mode;
        bool clockwise_shows, other_shows;
    } cases[] = {{Cull::Ccw, true, false}, {Cull::Cw, false, true}, {Cull::None, true, true}};
    for (const auto& c : cases) {
        Wipe();
        device->SetRenderState(RS::CullMode, c.mode);
        Fill({0, 0, 4, 4});
        // Left and right are swapped, so this covers columns 4 to 7 and turns the other way.
        Fill({8, 0, 4, 4});
        // The lower left quarter, clockwise on the screen. It must be culled like the clockwise
        // screen square, though its y axis points the other way.
        FillWorld(-1, 0, 0, -1, 0.5f, kWhite);
        EXPECT_EQ(Pixel(1, 1) == kWhite, c.clockwise_shows);
        EXPECT_EQ(Pixel(5, 1) == kWhite, c.other_shows);
        EXPECT_EQ(Pixel(5, 25) == kWhite, c.clockwise_shows);
    }
}

TEST_F(GlDrawing, LinesHoldBothEndPixelsAndNoOthers) {
    // The cases run in both directions along rows, columns and diagonals. The last two are a line
    // of no length, which still lights its pixel, and one that fills the top row to its edge.
    const struct {
        int x, y, step_x, step_y, steps;
    } cases[] = {{3, 4, 1, 0, 9},   {12, 4, -1, 0, 9}, {5, 2, 0, 1, 6},  {5, 8, 0, -1, 6}, {2, 2, 1, 1, 7},
                 {9, 9, -1, -1, 7}, {2, 9, 1, -1, 7},  {9, 2, -1, 1, 7}, {7, 7, 0, 0, 0},  {0, 0, 1, 0, 31}};
    device->SetVertexFormat(ScreenVertex::kFormat);
    for (const auto& c : cases) {
        Wipe();
        const ScreenVertex line[] = {{float(c.x), float(c.y)},
                                     {float(c.x + c.step_x * c.steps), float(c.y + c.step_y * c.steps)}};
        device->DrawUp(Prim::LineList, 1, line, sizeof(ScreenVertex));
        Picture expected(kSide, kSide, kBlack);
        // Nine steps make ten pixels, hence the inclusive bound.
        for (int i = 0; i <= c.steps; ++i) expected.At(c.x + c.step_x * i, c.y + c.step_y * i) = kWhite;
        EXPECT_TRUE(Screenshot(*device) == expected) << "from " << c.x << ", " << c.y;
    }

    Wipe();
    const ScreenVertex corners[] = {{2, 2}, {6, 3}, {6, 2}};
    const uint16_t there_and_down[] = {0, 2, 1};
    device->DrawIndexedUp(Prim::LineStrip, 3, 2, there_and_down, corners, sizeof(ScreenVertex));
    // Five pixels along row 2 and one below the corner; the pixel where the two lines meet counts
    // once.
    EXPECT_EQ(std::ranges::count(Screenshot(*device).pixels, kWhite), 6);
    EXPECT_EQ(Pixel(6, 3), kWhite);
}

TEST_F(GlDrawing, ClearObeysViewportAndRectanglesButNoWriteMask) {
    Fill(kWhole, kBlack, 0.1f);
    device->SetRenderState(RS::ColorWriteEnable, kWriteBlue);
    device->SetRenderState(RS::ZWriteEnable, false);
    // Drawn with the masks set, so that they are in force when the clear comes.
    Fill(kWhole, kBlack, 0.1f);
    device->SetViewport({4, 4, 8, 8});
    const Rect rect = {0, 6, 10, 30};
    // The viewport spans 4 to 12 both ways, the rectangle 0 to 10 and 6 to 30. Their overlap is 4,
    // 6 to 10, 12, and it turns red even though drawing may write blue alone.
    device->Clear(kClearTarget | kClearDepth, kRed, 1, 0, {&rect, 1});
    ExpectOnly({4, 6, 10, 12}, kRed);

    // The masks hold again afterwards, and only the cleared depth lets this through.
    device->SetViewport({0, 0, kSide, kSide});
    Fill(kWhole, kWhite, 0.9f);
    // Outside, the depth of 0.1 hides the white. Inside, blue alone is added to red, which makes
    // magenta.
    ExpectOnly({4, 6, 10, 12}, 0xFFFF00FF);
}

TEST_F(GlDrawing, BlendsWithTheFactorsThatAreSet) {
    // The new colour is 0x40C08020 over 0x80406080. With SrcAlpha and InvSrcAlpha, red is 192 *
    // 64/255 + 64 * 191/255 = 96, or 0x60. With One and One it overflows and stays at 0xFF. Alpha
    // is blended by the same factors.
    const struct {
        Blend source, dest;
        Argb expected;
    } cases[] = {{Blend::One, Blend::Zero, 0x40C08020},
                 {Blend::One, Blend::One, 0xC0FFE0A0},
                 {Blend::SrcAlpha, Blend::InvSrcAlpha, 0x70606868},
                 {Blend::One, Blend::SrcAlpha, 0x60D09840},
                 {Blend::DestColor, Blend::Zero, 0x20303010},
                 {Blend::DestColor, Blend::SrcColor, 0x40606020},
                 {Blend::Zero, Blend::InvSrcColor, 0x60103070},
                 {Blend::DestAlpha, Blend::Zero, 0x20604010}};
    device->SetRenderState(RS::AlphaBlendEnable, true);
    for (const auto& c : cases) {
        Wipe(0x80406080);
        device->SetRenderState(RS::SrcBlend, c.source);
        device->SetRenderState(RS::DestBlend, c.dest);
        Fill(kWhole, 0x40C08020);
        // Compared with a tolerance, as the rounding of the products may differ by a little.
        EXPECT_TRUE(IsNear(Pixel(), c.expected)) << int(c.source) << ", " << int(c.dest);
    }
}

TEST_F(GlDrawing, AlphaTestComparesWholeBytes) {
    const struct {
        Compare function;
        bool below, equal, above;
    } cases[] = {{Compare::Never, false, false, false},      {Compare::Less, true, false, false},
                 {Compare::Equal, false, true, false},       {Compare::LessEqual, true, true, false},
                 {Compare::Greater, false, false, true},     {Compare::NotEqual, true, false, true},
                 {Compare::GreaterEqual, false, true, true}, {Compare::Always, true, true, true}};
    device->SetRenderState(RS::AlphaTestEnable, true);
    device->SetRenderState(RS::AlphaRef, 128);
    for (const auto& c : cases) {
        Wipe();
        device->SetRenderState(RS::AlphaFunc, c.function);
        // Three pixels side by side with alpha 127, 128 and 129: just below, at and just above the
        // reference.
        for (int x = 0; x < 3; ++x) Fill({x, 0, x + 1, 1}, Argb(127 + x) << 24 | 0xFF);
        EXPECT_EQ((std::array{Pixel(0, 0) != kBlack, Pixel(1, 0) != kBlack, Pixel(2, 0) != kBlack}),
                  (std::array{c.below, c.equal, c.above}))
            << int(c.function);
    }
}

TEST_F(GlDrawing, StencilMasksWhatWasMarked) {
    device->SetRenderState(RS::StencilEnable, true);
    device->SetRenderState(RS::StencilRef, 3);
    device->SetRenderState(RS::StencilPass, StencilOp::Replace);
    // Black on black: it leaves no trace in the picture but writes 3 into the stencil of the upper
    // 20 rows.
    Fill({0, 0, kSide, 20}, kBlack);
    device->SetRenderState(RS::StencilFunc, Compare::NotEqual);
    // Passes where the stencil is not 3, which is below row 20.
    Fill(kWhole, kRed);
    ExpectOnly({0, 20, kSide, kSide}, kRed);
}

TEST_F(GlDrawing, BuffersDrawTheRangeThatIsNamedAndKeepWhatIsNotRewritten) {
    // The offset is not a multiple of the stride, so it cannot be turned into a whole number of
    // vertices to skip.
    constexpr uint32_t kStride = sizeof(ScreenVertex), kOffset = kStride + 8, kQuadBytes = 4 * kStride;
    const auto vertices = device->CreateVertexBuffer(kOffset + 2 * kQuadBytes, kUsageDynamic, Pool::Default);
    const auto put = [&](int slot, const std::array<ScreenVertex, 4>& quad, uint32_t flags) {
        std::memcpy(vertices->Lock(kOffset + slot * kQuadBytes, kQuadBytes, flags), &quad, kQuadBytes);
        vertices->Unlock();
    };
    put(0, QuadOver({1, 1, 3, 3}, kRed), kLockDiscard);
    // With both flags set, the first quad must survive: it is drawn at the end.
    put(1, QuadOver({5, 6, 7, 8}, kGreen), kLockDiscard | kLockNoOverwrite);
    // The three nines must be skipped by the start index. They name no vertex of this buffer,
    // which holds eight.
    const uint16_t list[] = {9, 9, 9, 0, 1, 2, 2, 1, 3};
    const auto indices = device->CreateIndexBuffer(sizeof list, 0, Pool::Managed);
    std::memcpy(indices->Lock(0, 0), list, sizeof list);
    indices->Unlock();

    device->SetVertexFormat(ScreenVertex::kFormat);
    device->SetStream(vertices.get(), kOffset, kStride);
    device->SetIndices(indices.get());
    // Base vertex 4 turns indices 0 to 3 into the second quad, and start index 3 passes over the
    // nines.
    EXPECT_TRUE(device->DrawIndexed(Prim::TriangleList, 4, 0, 4, 3, 2));
    ExpectOnly({5, 6, 7, 8}, kGreen);
    Fill(kWhole, kBlack);  // from memory: the stream must stay
    // Starts at vertex 0 again: the base of the indexed draw must not linger.
    EXPECT_TRUE(device->Draw(Prim::TriangleStrip, 0, 2));
    ExpectOnly({1, 1, 3, 3}, kRed);
}

constexpr int kModels = 40;

// Places the squares by world matrix first, then by shader constant. A square is 0.25 wide in clip
// space, which is 4 of 32 pixels, so 40 of them fill five rows of eight.
void GlDrawing::ExpectModelsInTheirPlaces(uint64_t calls) {
    constexpr int kInARow = 8;
    struct Corner {
        Vec3 position, normal = {0, 0, -1};
    };
    const Corner corners[] = {{{0, 0, 0.5f}}, {{0.25f, 0, 0.5f}}, {{0, -0.25f, 0.5f}}, {{0.25f, -0.25f, 0.5f}}};
    const auto vertices = device->CreateVertexBuffer(sizeof corners, 0, Pool::Managed);
    std::memcpy(vertices->Lock(0, 0), corners, sizeof corners);
    vertices->Unlock();
    const uint16_t list[] = {0, 1, 2, 2, 1, 3};
    const auto indices = device->CreateIndexBuffer(sizeof list, 0, Pool::Managed);
    std::memcpy(indices->Lock(0, 0), list, sizeof list);
    indices->Unlock();

    Show(kArgDiffuse);
    device->SetRenderState(RS::CullMode, Cull::None);
    device->SetRenderState(RS::Lighting, true);
    device->EnableLight(0, true);
    // The diffuse colour is black, so the emissive one decides what is seen.
    device->SetMaterial({.diffuse = {0, 0, 0, 1}, .emissive = {1, 1, 1, 1}});
    device->SetVertexFormat(kVertexXyz | kVertexNormal);
    device->SetStream(vertices.get(), 0, sizeof(Corner));
    device->SetIndices(indices.get());
    const auto draw_all = [&] {
        const uint64_t calls_before = device->Stats().draws;
        for (int n = 0; n < kModels; ++n) {
            // Model 39 is in column 7 of row 4, at 0.75, 0. The last value is 0 because the shader
            // below adds the whole constant to the position, whose w must stay 1.
            const float place[] = {-1 + n % kInARow * 0.25f, 1 - n / kInARow * 0.25f, 0, 0};
            device->SetTransform(Xf::World, mat4_Translation({place[0], place[1], 0}));
            // Set in both rounds, though only the vertex shader reads it.
            device->SetVertexConstants(1, place, 1);
            device->DrawIndexed(Prim::TriangleList, 0, 0, 4, 0, 2);
        }
        EXPECT_EQ(device->Stats().draws - calls_before, calls);
    };
    draw_all();

    // In the place of the last one.
    device->SetMaterial({.diffuse = {0, 0, 0, 1}, .emissive = {1, 0, 0, 1}});
    // The changed material must colour this draw alone and not reach back to models drawn before
    // it.
    device->DrawIndexed(Prim::TriangleList, 0, 0, 4, 0, 2);
    // Looks near the middle of the 4 by 4 pixels of a model; for the last one that is 30, 18.
    for (int n = 0; n < kModels; ++n)
        EXPECT_EQ(Pixel(n % kInARow * 4 + 2, n / kInARow * 4 + 2), n == kModels - 1 ? kRed : kWhite) << n;
    // Lies below the five rows, where a misplaced model would show.
    EXPECT_EQ(Pixel(2, kSide - 2), kBlack);

    // A vertex shader has it among its constants.
    const auto shader = device->CreateShader("vs_1_1\ndcl_position v0\nadd oPos, v0, c1\nmov oD0, c0");
    const float white[] = {1, 1, 1, 1};
    device->SetVertexShader(shader.get());
    // Constant 0 is the colour that the shader gives out; constant 1 is set per model in draw_all.
    device->SetVertexConstants(0, white, 1);
    Wipe();
    draw_all();
    for (int n = 0; n < kModels; ++n) EXPECT_EQ(Pixel(n % kInARow * 4 + 2, n / kInARow * 4 + 2), kWhite) << n;
    EXPECT_EQ(Pixel(2, kSide - 2), kBlack);
}

// Forty draws with different matrices or constants must be counted as two calls.
TEST_F(GlDrawing, ModelsInARowGoToTheCardTogetherAndEachToItsOwnPlace) { ExpectModelsInTheirPlaces(2); }

// Else nothing is seen there of ground, houses and people.
TEST_F(GlDrawing, ModelsGoOneByOneWhereTheDriverRefusesOrMiscountsTheDrawsOfACall) {
    // The first name is unknown to the compiler, so the program is refused. The second compiles
    // but gives 0 for whichever draw it is.
    for (const char* number : {"gl_NobodyKnowsThis", "(gl_DrawIDARB * 0)"}) {
        SCOPED_TRACE(number);
        // The null backend takes the place of the OpenGL device, and a new one is asked for once
        // the words are replaced.
        device = TestDevice(BackendChoice::Null);
        const DriverWithDrawNumber driver(number);
        device = TestDevice(BackendChoice::OpenGL, kParams);
        Wipe();
        // Falling back must be silent: one call per model, and no error reported for the refused
        // program.
        EXPECT_EQ(ErrorsOf([&] { ExpectModelsInTheirPlaces(kModels); }), "");
    }
}

TEST_F(GlDrawing, NewObjectsAreNotMistakenForDeadOnesOfTheSameName) {
    Show(kArgTexture);
    device->SetVertexFormat(ScreenVertex::kFormat);
    // Texture and buffer die at the end of a round, and the driver may give their names to the
    // next ones. If the device took an equal name for an equal object, the old colour or place
    // would show.
    for (int round = 0; round < 3; ++round) {
        // Blue, then green, then red.
        const Argb color = kBlack | 0xFF << 8 * round;
        const Rect rect = {round, round, round + 2, round + 2};
        const auto texture = MakeTexture(1, 1, {color});
        const auto quad = QuadOver(rect, kWhite);
        const auto vertices = device->CreateVertexBuffer(sizeof quad, 0, Pool::Managed);
        std::memcpy(vertices->Lock(0, 0), &quad, sizeof quad);
        vertices->Unlock();
        Wipe();
        device->SetTexture(0, texture.get());
        device->SetStream(vertices.get(), 0, sizeof(ScreenVertex));
        device->Draw(Prim::TriangleStrip, 0, 2);
        ExpectOnly(rect, color);
    }
}

TEST_F(GlDrawing, DrawsFromMemoryGoOnPastTheEndOfTheirRing) {
    // With 4000 more vertices a time, the draws pass 24000 to 44000 vertices, 204000 together,
    // though four are used in a draw.
    std::vector<ScreenVertex> fan(20000, {0, 0});
    device->SetVertexFormat(ScreenVertex::kFormat);
    for (int x = 0; x < 6; ++x) {
        const auto quad = QuadOver({x, 0, x + 1, 1}, kRed);
        fan.resize(fan.size() + 4000);
        // A fan goes round the rim, while QuadOver gives the corners in strip order, hence the
        // swap of the last two.
        std::ranges::copy(std::array{quad[0], quad[1], quad[3], quad[2]}, fan.begin());
        const uint16_t indices[] = {0, 1, 2, 3};
        device->DrawIndexedUp(Prim::TriangleFan, fan.size(), 2, indices, fan.data(), sizeof(ScreenVertex));
    }
    // One pixel per draw: a missing one means that a draw read vertices other than its own.
    ExpectOnly({0, 0, 6, 1}, kRed);
}

}  // namespace
