// bench/glib/draw_bench.cpp
//
// What the graphics library and the device cost above OpenGL itself: 10,000 small rectangles, each with another
// material than the one before, beside the same frame written by hand with the smallest shaders that draw it.
// The time is that of all the process's threads, so it includes a software renderer's.
#include <benchmark/benchmark.h>
#include <epoxy/gl.h>

#include <algorithm>

#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "tests/support/glib_session.h"
#include "tests/support/test_device.h"

namespace {

// The vertex shader in Link divides by half of this size, 320 x 240, so the two must change
// together.
constexpr GSize kScreen = {640, 480};
constexpr int kDraws = 10'000;
// A multiple of the number of styles, so that draw % kLooks and draw itself lead to the same
// style. HandWrittenFrame::Draw counts on this when it asks for StyleOf(draw - 1).
constexpr int kLooks = 16;
constexpr int kSide = 4;  // of rectangles and textures
// Room for 400 rectangles of 4 vertices. It must stay a multiple of 4, or a rectangle would run
// past the end and the offset might not come back to 0.
constexpr int kRingVertices = 1600;
constexpr Argb kBackground = 0xFF203040;

// One kind of material, told twice: the flags are for the library, the other fields for the
// hand-written frame. Both must describe the same picture, since SmallDrawsByHand compares the
// two.
struct Style {
    uint32_t flags;
    bool textured;
    GLenum source, dest;  // both 0 without blending
};

constexpr Style kStyles[] = {
    {kMatTinted | kMatAlphaTextureDiffuse, true, 0, 0},
    {kMatTintedBlended, true, GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA},
    {kMatColorDiffuse | kMatAlphaDiffuse | kMatBlendAlpha, false, GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA},
    {kMatTinted | kMatAlphaTextureDiffuse | kMatBlendAdd, true, GL_ONE, GL_ONE},
};

const Style& StyleOf(int look) { return kStyles[look % std::size(kStyles)]; }
// The step changes each color channel without a carry into the next: look 15 gives 0xC0D3A77B, so
// alpha stays 0xC0.
std::vector<Argb> TexelsOf(int look) { return std::vector<Argb>(kSide * kSide, 0xC0102030 + 0x0D0905 * look); }
Argb ColorOf(int draw) { return 0xE0404040 + (draw & 0x3F); }

// Fills rows of 640 / 5 = 128 rectangles with a gap of one pixel, so none overlap. Draw 130 is the
// third in the second row, from (10, 5) to (14, 9). All 10,000 take 79 rows, or 395 of the 480
// pixels.
GRectF PlaceOf(int draw) {
    constexpr int kPerRow = kScreen.width / (kSide + 1);
    const float left = draw % kPerRow * (kSide + 1), top = draw / kPerRow * (kSide + 1);
    return {left, top, left + kSide, top + kSide};
}

// Keeps a reference to the session, which must outlive it. Consecutive draws select different
// materials, so the library cannot merge them by material.
class LibraryFrame {
public:
    explicit LibraryFrame(test::GLibSession& glib) : glib_(glib) {
        for (int look = 0; look < kLooks; ++look) {
            GTex2D* texture = StyleOf(look).textured ? GLib::NewTexture("") : nullptr;
            if (texture) texture->InitFromPixels({TexelsOf(look), GFormatIndex::Argb, kSide, kSide});
            materials_[look] = GLib::CreateMaterial(texture, StyleOf(look).flags | kMatNoDepth);
        }
    }

    void Draw() const {
        glib_.BeginFrame(kBackground);
        for (int draw = 0; draw < kDraws; ++draw) {
            GLib::SelectMaterial(materials_[draw % kLooks]);
            GLib::SetDrawColor(ColorOf(draw));
            GLib::DrawRect(kWholeTexture, PlaceOf(draw));
        }
        GLib::EndScene();
        // Waits until the frame is really drawn, so that its cost falls into the measured time.
        // This is skipped for a device that draws nothing.
        if (GLib::GetD3D()->Draws()) glFinish();
    }

private:
    test::GLibSession& glib_;
    std::array<GMaterial*, kLooks> materials_;
};

// Draws into the target that the library left bound. Its objects go with the context.
class HandWrittenFrame {
public:
    // Sets up state that Draw relies on and does not set again: texture unit 0, the vertex array,
    // the ring buffer and the disabled depth test. Other OpenGL code must not change these between
    // frames.
    HandWrittenFrame() {
        textured_ = Link("vec4 texel = texture(picture, uv); result = vec4(2.0 * texel.rgb, texel.a) * color;");
        plain_ = Link("result = color;");
        MakeTextures();
        MakeRing();
        glDisable(GL_DEPTH_TEST);
    }

    void Draw() const {
        const gfx::ColorF background = gfx::ToColorF(kBackground);
        glClearColor(background.r, background.g, background.b, background.a);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
        for (int draw = 0; draw < kDraws; ++draw) {
            Select(draw % kLooks, draw == 0 ? nullptr : &StyleOf(draw - 1));
            DrawRect(PlaceOf(draw), ColorOf(draw), 4 * draw % kRingVertices);
        }
        glFinish();
    }

private:
    // Builds a program from the shared vertex shader and the given pixel code. The added half
    // pixel puts whole coordinates on pixel centers: x = 0 becomes 0.5 / 320 - 1, about -0.998.
    // The sampler is never set, so it keeps its default, unit 0.
    static GLuint Link(const std::string& pixel_code) {
        const std::pair<GLenum, std::string> sources[] = {
            {GL_VERTEX_SHADER,
             "layout(location = 0) in vec4 place; layout(location = 1) in vec4 diffuse;"
             "layout(location = 2) in vec2 set; out vec4 color; out vec2 uv; void main() {"
             "gl_Position = vec4((place.xy + 0.5) / vec2(320.0, 240.0) - 1.0, 0.0, 1.0); color = diffuse; uv = set; }"},
            {GL_FRAGMENT_SHADER,
             "uniform sampler2D picture; in vec4 color; in vec2 uv; out vec4 result; void main() {" + pixel_code + "}"},
        };
        const GLuint program = glCreateProgram();
        for (const auto& [kind, source] : sources) {
            const GLuint shader = glCreateShader(kind);
            // GLSL wants the version line before all other code, so it goes in as the first of two
            // strings. Without a length array both must end in a zero.
            const char* parts[] = {"#version 330 core\n", source.c_str()};
            glShaderSource(shader, 2, parts, nullptr);
            glCompileShader(shader);
            glAttachShader(program, shader);
        }
        glLinkProgram(program);
        return program;
    }

    void MakeTextures() {
        glActiveTexture(GL_TEXTURE0);
        // A bound sampler object would override the filter that is set on the textures below.
        glBindSampler(0, 0);
        glGenTextures(kLooks, textures_.data());
        for (int look = 0; look < kLooks; ++look) {
            glBindTexture(GL_TEXTURE_2D, textures_[look]);
            glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, kSide, kSide, 0, GL_BGRA, GL_UNSIGNED_BYTE, TexelsOf(look).data());
            // The default filter reads mip levels. With only level 0 uploaded, the texture would
            // be incomplete and not sample its picture.
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        }
    }

    static void MakeRing() {
        GLuint array, ring;
        glGenVertexArrays(1, &array);
        glBindVertexArray(array);
        glGenBuffers(1, &ring);
        glBindBuffer(GL_ARRAY_BUFFER, ring);
        const auto attribute = [](GLuint location, GLint size, GLenum type, size_t offset) {
            glEnableVertexAttribArray(location);
            // Everything but floats is normalized, which turns color bytes of 0 to 255 into 0 to
            // 1. OpenGL also demands this for the GL_BGRA order.
            glVertexAttribPointer(location, size, type, type != GL_FLOAT, sizeof(GVertex2D),
                                  reinterpret_cast<const void*>(offset));
        };
        attribute(0, 4, GL_FLOAT, offsetof(GVertex2D, x));
        attribute(1, GL_BGRA, GL_UNSIGNED_BYTE, offsetof(GVertex2D, diffuse));
        attribute(2, 2, GL_FLOAT, offsetof(GVertex2D, u0));
    }

    // Changes only what differs from the draw before. Without a draw before, as at the start of a
    // frame, it sets the program and the blending afresh, because the last frame ended with
    // another style.
    void Select(int look, const Style* before) const {
        const Style& style = StyleOf(look);
        if (!before || before->textured != style.textured) glUseProgram(style.textured ? textured_ : plain_);
        if (style.textured) glBindTexture(GL_TEXTURE_2D, textures_[look]);
        // The negations reduce both factors to blending or not. From the second style to the third
        // nothing changes here, while going from the fourth back to the first turns blending off.
        if (!before || !before->source != !style.source) style.source ? glEnable(GL_BLEND) : glDisable(GL_BLEND);
        // Comparing the source factor is enough, because in kStyles each source factor comes with
        // just one destination factor.
        if (style.source && (!before || before->source != style.source)) glBlendFunc(style.source, style.dest);
    }

    static void DrawRect(const GRectF& place, Argb color, int first) {
        const GVertex2D corners[] = {{place.left, place.top, 0, 1, color, 0, 0, 0},
                                     {place.right, place.top, 0, 1, color, 0, 1, 0},
                                     {place.left, place.bottom, 0, 1, color, 0, 0, 1},
                                     {place.right, place.bottom, 0, 1, color, 0, 1, 1}};
        // At the start of the ring, new storage replaces the old, so the driver need not wait for
        // draws that still read it. With 400 rectangles to a ring this happens 25 times a frame.
        if (first == 0) glBufferData(GL_ARRAY_BUFFER, kRingVertices * sizeof(GVertex2D), nullptr, GL_STREAM_DRAW);
        glBufferSubData(GL_ARRAY_BUFFER, first * sizeof(GVertex2D), sizeof corners, corners);
        glDrawArrays(GL_TRIANGLE_STRIP, first, 4);
    }

    GLuint textured_, plain_;
    std::array<GLuint, kLooks> textures_;
};

// Draws one frame untimed first, so that one-time work stays out of the result.
template <class Frame>
void Measure(benchmark::State& state, const Frame& frame) {
    frame.Draw();  // links the programs
    for (auto _ : state) frame.Draw();
    state.SetItemsProcessed(state.iterations() * kDraws);
}

void SmallDrawsThroughGLib(benchmark::State& state) {
    test::GLibSession glib(test::Drawing::OpenGL, kScreen);
    Measure(state, LibraryFrame(glib));
}

// Draws the library's frame once as the expected picture, which also leaves the target bound for
// the hand-written one. The yardstick counts only if its last frame matches that picture.
void SmallDrawsByHand(benchmark::State& state) {
    test::GLibSession glib(test::Drawing::OpenGL, kScreen);
    const LibraryFrame library(glib);
    library.Draw();
    const std::vector<uint32_t> expected = glib.Pixels();
    glib.BeginFrame();  // or the library's picture would still be there for the one that is written by hand
    GLib::EndScene();

    Measure(state, HandWrittenFrame());
    // Allows a distance of 1, as the two ways of drawing may round differently.
    const auto alike = [](Argb a, Argb b) { return test::ColorDistance(a, b) <= 1; };
    if (!std::ranges::equal(glib.Pixels(), expected, alike)) state.SkipWithError("the two frames differ");
}

// The library's and the device's own share, without a driver below them.
void SmallDrawsWithoutOpenGL(benchmark::State& state) {
    test::GLibSession glib(test::Drawing::Recorded, kScreen);
    // Stops the device from keeping a record of the draws, which would be measured too.
    glib.Device().Record(nullptr);
    Measure(state, LibraryFrame(glib));
}

BENCHMARK(SmallDrawsThroughGLib)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SmallDrawsByHand)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SmallDrawsWithoutOpenGL)->Unit(benchmark::kMillisecond);

}  // namespace
