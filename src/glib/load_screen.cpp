// glib/load_screen.cpp
#include "glib/load_screen.h"

#include <algorithm>

#include "core/sys.h"
#include "glib/images/image.h"
#include "glib/images/image_import.h"
#include "glib/materials/material_flags.h"
#include "glib/shapes/shapes.h"
#include "glib/textures/texture.h"
#include "platform/time.h"

namespace {

// Shows a loading picture with a gauge, and digits if asked for, in whole frames of its own.
// vid_CreateLoadScreen uploads the picture to a shared image; vid_DrawLoadProgress then pumps
// messages, decides whether a frame is due and moves the gauge by a step. The image, the last tick
// and two percentages are kept between calls. vid_ShowReloadScreen uses none of these: it loads,
// shows and destroys a picture of its own.
constexpr uint32_t kIdleRedrawMs = 100;
constexpr int kMostCreep = 10;  // percent that the gauge may run ahead of the truth

// On the virtual screen.
constexpr GPoint kGaugeAt = {368, 732};
constexpr GSize kGaugeSize = {286, 15};
constexpr GSize kDigitSize = {6, 12};
constexpr Argb kGaugeColor = 0xFFEB0000;

GHeld<GImage> g_image;
uint32_t g_last_draw_tick = 0;
// The last percentage that got a frame; the gauge itself shows g_shown_progress, which may lag
// behind it or run ahead.
int g_progress = 0;
int g_shown_progress = 0;

GSize ToPixels(GSize size) { return {hud_ScaleX(size.width), hud_ScaleY(size.height)}; }

GImage* MakeImage(const PffImage& picture, uint32_t material_flags, std::string_view label) {
    GImage* image = GImage::Create();
    image->UploadPixels(picture.pixels, {picture.width, picture.height}, {material_flags, kTexOneLevel});
    image->SetLabel(label);
    return image;
}

void CoverScreen(const GImage& image) { image.Draw({0, 0, HudScreen.width, HudScreen.height}, kNeutralTint); }

void BeginFrame() {
    GLib::BeginScene();
    GLib::SetClearColor(0);  // the gauge leaves its own
    GLib::ClearRect(nullptr, GClear::ColorAndDepth);
}

void ShowFrame() {
    GLib::EndScene();
    GLib::Present();
}

void DrawProgressDigits() {
    const GPoint at = hud_ScaleXY(kGaugeAt);
    const GSize gauge = ToPixels(kGaugeSize);
    // If scaling were one to one, the digits would start at x = 368 + 143 - 12 = 499 and y = 732 +
    // 7 - 6 + 2 = 735.
    hud_DrawSevenSegment({at.x + gauge.width / 2 - hud_ScaleX(2 * kDigitSize.width),
                          at.y + gauge.height / 2 - hud_ScaleY(kDigitSize.height / 2) + 2},
                         ToPixels(kDigitSize), g_progress);
}

}  // namespace

void vid_CreateLoadScreen(const PffImage& picture) {
    vid_ReleaseLoadScreen();
    g_image = MakeImage(picture, kMatTinted, "Loadscrn");
}

void vid_ReleaseLoadScreen() {
    GImage::Destroy(g_image.Get());
    g_image = {};
}

void vid_DrawLoadScreenImage() {
    if (g_image.Get()) CoverScreen(*g_image.Get());
}

void vid_DrawLoadGauge(int percent) {
    hud_DrawGauge({.at = hud_ScaleXY(kGaugeAt), .size = ToPixels(kGaugeSize), .color = kGaugeColor}, percent);
}

void vid_DrawLoadProgress(int percent) {
    // Comes before the early returns, so that the window stays responsive even when nothing is
    // drawn.
    sys_PumpMessages();
    // Leaves before the progress is stored, so such a call does not change what
    // vid_RedrawLoadProgress repeats.
    if (GLib::CheckDevice() != GERR_OK || !g_image.Get()) return;

    const uint32_t now = pl_Ticks();
    // A frame is skipped only if all three hold. A gauge that lags behind is therefore drawn on
    // each call until it has caught up. The unsigned difference stays right when the tick counter
    // wraps.
    if (now - g_last_draw_tick < kIdleRedrawMs && percent == g_progress && g_shown_progress >= percent) return;
    if (percent < g_progress) g_shown_progress = std::min(g_shown_progress, percent);  // another load has begun
    g_last_draw_tick = now;
    g_progress = percent;
    // At 40 percent repeated calls take the gauge up to 50; at 95 it stops at 100.
    if (g_shown_progress < std::min(percent + kMostCreep, 100)) ++g_shown_progress;

    BeginFrame();
    vid_DrawLoadScreenImage();
    vid_DrawLoadGauge(g_shown_progress);
    if (sys_StartSwitches.load_bar_digits) DrawProgressDigits();
    ShowFrame();
}

void vid_RedrawLoadProgress() { vid_DrawLoadProgress(g_progress); }

void vid_ShowReloadScreen() {
    constexpr std::string_view kFile = "mnurelod.pcx";
    PffImage picture;
    ImportPCXFromPff32(picture, kFile);  // without it the screen goes black
    GImage* image = MakeImage(picture, kMatTinted | kMatNoDepth, kFile);
    // Two presented frames, so that with two buffers neither still holds an older picture.
    for (int buffer = 0; buffer < 2; ++buffer) {
        BeginFrame();
        CoverScreen(*image);
        ShowFrame();
    }
    GImage::Destroy(image);
}
