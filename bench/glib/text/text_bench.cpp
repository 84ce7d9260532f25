// bench/glib/text/text_bench.cpp
//
// A screen of 1024 x 768 full of text: 48 lines of 150 characters. With the null device it is the game's own work;
// with OpenGL the time includes waiting for the pixels. The yardstick draws the same vertices, made beforehand.
#include <benchmark/benchmark.h>

#include "glib/materials/material.h"
#include "glib/text/font.h"
#include "glib/text/text_wrap.h"
#include "platform/gfx/device.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"

namespace {

constexpr GSize kScreen = {1024, 768};
// 48 lines of 16 pixels fill the 768 rows exactly.
constexpr int kLines = 48, kLineHeight = 16, kLineLength = 150;

// Repeats the sentence until it is long enough, then cuts it to the exact length, if need be
// within a word.
std::string Prose(size_t length) {
    std::string text;
    while (text.size() < length) text += "Alpha team holds the radar hill; boats wait at the east pier. ";
    return text.substr(0, length);
}

void DrawScreen(const FontRef& font, const std::string& line) {
    for (int i = 0; i < kLines; ++i) font_DrawLeft(font, {0, i * kLineHeight}, 0xFFFFFFFF, line);
}

// Calls draw(font) as one frame of each iteration.
template <class Drawer>
void MeasureFrames(benchmark::State& state, test::Drawing drawing, Drawer draw) {
    const SampleGame game;
    test::GLibSession glib(drawing, kScreen);
    glib.Device().Record(nullptr);
    FontRef font = font_Create("Arial16n.fnt");
    for (auto _ : state) {
        GLib::BeginScene();
        draw(font);
        GLib::EndScene();
        // Asks for a signal after the frame and spins until it comes. Without the wait, frames
        // could queue up and the loop would measure only their submission.
        Ghw::IssueFrameQuery();
        while (!Ghw::IsFrameQueryDone()) continue;
    }
    state.SetItemsProcessed(state.iterations() * kLines * kLineLength);
    // Must come before the session goes out of scope at the end of this function.
    font_Release(font);
}

void FullScreenOfText(benchmark::State& state, test::Drawing drawing) {
    const std::string line = Prose(kLineLength);
    MeasureFrames(state, drawing, [&](const FontRef& font) { DrawScreen(font, line); });
}
BENCHMARK_CAPTURE(FullScreenOfText, null_device, test::Drawing::Recorded);
// Wall-clock time, because the drawing may happen outside this thread.
BENCHMARK_CAPTURE(FullScreenOfText, opengl, test::Drawing::OpenGL)->UseRealTime();

// The first frame draws the text as usual while a log records it, and keeps the vertices of each
// draw. Later frames only send these batches again, which leaves out the layout of the text. The
// replay selects no material itself, so it relies on the one the text left behind.
void FullScreenOfTextFromReadyVertices(benchmark::State& state) {
    std::vector<std::vector<GVertex2D>> batches;
    MeasureFrames(state, test::Drawing::OpenGL, [&](const FontRef& font) {
        if (!batches.empty()) {
            for (const auto& batch : batches) GLib::DrawPrimitive(gfx::Prim::TriangleList, batch);
            return;
        }
        gfx::CallLog log;
        GLib::GetDevice()->Record(&log);
        DrawScreen(font, Prose(kLineLength));
        // The log is local to this call, so the device must let go of it before it is destroyed.
        GLib::GetDevice()->Record(nullptr);
        for (const gfx::RecordedDraw& draw : log.draws) batches.push_back(draw.Vertices<GVertex2D>());
    });
}
BENCHMARK(FullScreenOfTextFromReadyVertices)->UseRealTime();

// The same 48 * 150 = 7,200 characters as one text, so that finding the line breaks is part of the
// work.
void FullScreenOfWrappedText(benchmark::State& state) {
    const std::string text = Prose(kLines * kLineLength);
    MeasureFrames(state, test::Drawing::Recorded, [&](const FontRef& font) {
        font_DrawWrappedScaled(font, {{0, 0, kScreen.width, 0}}, text);
    });
}
BENCHMARK(FullScreenOfWrappedText);

}  // namespace
