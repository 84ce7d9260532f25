// cine/editor/screen.cpp
#include "cine/editor/screen.h"

#include <optional>
#include <string>
#include <utility>

#include "cine/cinematics.h"
#include "cine/editor/edit_mode.h"
#include "cine/editor/event_types.h"
#include "cine/editor/paint.h"
#include "cine/events/fades.h"
#include "cine/player.h"
#include "cine/views.h"
#include "core/text/text.h"
#include "picture/scene/world_scene.h"
#include "render/context.h"

namespace {

constexpr int kStripHeight = 16, kTimeLineHeight = 96;
constexpr double kSmallViewShare = 5 / 11.0;  // of the width
constexpr int kLineHeight = 12;
constexpr int32_t kLineTicks = 310;

constexpr Argb kFadeInColor = 0x8077FFFF, kFadeOutColor = 0x807777FF, kOutputGround = 0xFF202020;

struct Layout {
    gfx::Rect strip, large, time_line;
};

Layout LayoutOf(const gfx::Rect& screen) {
    const auto [left, top, right, bottom] = screen;
    return {{left, top, right, top + kStripHeight},
            {left, top + kStripHeight, right, bottom - kTimeLineHeight},
            {left, bottom - kTimeLineHeight, right, bottom}};
}

const gfx::Rect& Screen() { return CinePlayer.screen.view; }

ViewParams ViewOf(const Placement& eye, const gfx::Rect& area, int32_t fov) {
    ViewParams view = view_WholeScreen(eye, HudScreen.width, HudScreen.height, fov);
    view.viewport = {area.left, area.top, area.right - 1, area.bottom - 1};
    return view;
}

// The ground is got ready between two scenes.
void Prepare(const ViewParams& view) {
    GLib::EndScene();
    cine_PrepareView(view);
    GLib::BeginScene();
}

void BackToWholeScreen() {
    render_DisableLighting();
    render_SetViewport(0, 0, HudScreen.width, HudScreen.height);
}

void DrawWorldFrom(const Placement& eye, const gfx::Rect& area, int32_t fov) {
    Prepare(ViewOf(eye, area, fov));
    cine_DrawWorld();
    BackToWholeScreen();
}

// Views

void WritePlace(const gfx::Rect& area) {
    const FixVec3 at = CineEditor.camera.pos;
    cine_Write({area.right - 188, area.top + 2},
               text_Format("X:%.2d Y:%.2d Z:%.2d", {at.x >> 16, at.y >> 16, at.z >> 16}));
}

void WriteClock(const gfx::Rect& area) {
    const float time = static_cast<float>(CineEditor.tick) * 0.016f;
    const auto seconds = static_cast<int32_t>(time);
    const auto hundredths = static_cast<int32_t>((time - seconds) * 100);
    cine_Write({area.left + 2, area.top + 2},
               text_Format("%02d:%02d:%02d    (%d)", {seconds / 60, seconds % 60, hundredths, CineEditor.tick}));
}

void WriteMode(const gfx::Rect& area) {
    const bool selected = cine_SelectedEvent() != nullptr;
    if (!CineEditor.new_type && !selected) return;
    cine_Write({area.right - 188, area.top + 14}, CineEditor.new_type ? "New Event Mode" : "Select/Edit Mode");
    if (selected && CineEditor.shows_fields) cine_Write({area.right - 188, area.top + 26}, "[Properties]");
}

// The one that is being picked, or the selected event's among its properties.
std::optional<CineFade> ShownFade() {
    if (CineEditor.pick == CinePick::kFade) return static_cast<CineFade>(CineEditor.picked_fade);
    const CineEvent* event = CineEditor.shows_fields ? cine_SelectedEvent() : nullptr;
    if (!event) return std::nullopt;
    if (event->GetType() == CineEventType::kImageFade) return static_cast<const CineImageFade*>(event)->fade;
    if (event->GetType() == CineEventType::kLetterbox) return static_cast<const CineLetterbox*>(event)->fade;
    return std::nullopt;
}

void DrawFades(const gfx::Rect& area, CineFade picked) {
    const int middle = (area.top + area.bottom) / 2;
    const auto name = [&](const char* text, CineFade fade) {
        return std::string(text) + (picked == fade ? "              SELECTED" : "");
    };
    cine_Fill({area.left, area.top, area.right, middle - 5}, kFadeInColor);
    cine_Fill({area.left, middle + 5, area.right, area.bottom}, kFadeOutColor);
    cine_Write({area.left + 36, area.top + 36}, name("Fade-in", CineFade::kIn));
    cine_Write({area.left + 36, middle + 46}, name("Fadeout", CineFade::kOut));
}

void DrawEditorView(const gfx::Rect& area) {
    DrawWorldFrom(CineEditor.camera, area, CinePlayer.fov);
    const gfx::Rect clip = std::exchange(HudScreen.clip, {area.left, area.top, area.right - 1, area.bottom - 1});
    for (const auto& event : CinePlayer.events) event->EditGizmo();
    HudScreen.clip = clip;

    WriteClock(area);
    WritePlace(area);
    WriteMode(area);
    if (const std::optional<CineFade> fade = ShownFade()) DrawFades(area, *fade);
}

void DrawCameraView(int camera, const gfx::Rect& area) {
    if (CinePlayer.updated[camera])
        DrawWorldFrom(CinePlayer.views[camera], area, kCineFov);
    else
        cine_Fill(area, 0xFF000000);
    cine_DrawFrame(area, 0xFF000000);
    cine_Write({area.left + 2, area.top + 2}, text_Format("Camera %d", {camera}));
}

// The cinematic as it plays, within that part of the screen.
void DrawOutput(const gfx::Rect& area) {
    const CineScreen whole = std::exchange(CinePlayer.screen, cine_ScreenOf(area));
    if (CinePlayer.views_off) {
        cine_Fill(area, kOutputGround);
    } else {
        GLib::EndScene();
        cine_PrepareOutput(ViewOf({}, area, 0));
        GLib::BeginScene();
        cine_DrawWorld();
        BackToWholeScreen();
    }
    cine_DrawOverlays();
    CinePlayer.screen = whole;

    cine_DrawFrame(area, 0xFFFFFFFF);
    cine_Write({area.left + 2, area.top + 2}, "Output");
    WritePlace(area);
}

void DrawAllCameras(const gfx::Rect& area) {
    // On a wide screen the height is what is short: two rows of 16:9 must find room.
    const int width =
        std::min(static_cast<int>((area.right - area.left) * kSmallViewShare), (area.bottom - area.top) / 2 * 16 / 9);
    const int left = area.left, middle = left + width, right = middle + width;
    const int second_row = area.top + width * 9 / 16;
    const int bottom = std::min(second_row + width * 3 / 4, area.bottom);
    cine_Fill(area, 0xFF000000);
    DrawCameraView(1, {left, area.top, middle, second_row});
    DrawCameraView(2, {middle, area.top, right, second_row});
    DrawCameraView(3, {left, second_row, middle, bottom});
    DrawOutput({middle, second_row, right, bottom});
}

// Each stays for five seconds after the one before has gone. They end above the time line, where no view has a text.
void cine_DrawEditorMessages(const gfx::Rect& time_line) {
    auto& lines = CineEditor.lines;
    if (CineEditor.line_timer <= 0) {
        CineEditor.line_timer = kLineTicks;
        std::ranges::rotate(lines, lines.begin() + 1);
        lines.back().clear();
    }
    const int top = time_line.top - kLineHeight * static_cast<int>(lines.size());
    for (int i = 0; i < std::ssize(lines); ++i) cine_Write({2, top + kLineHeight * i}, lines[i]);
}

}  // namespace

void cine_CreateScreenFonts() {
    CineFonts = {GLib::CreateFont(), GLib::CreateFont()};
    if (CineFonts.plain) CineFonts.plain->InitFromGdi("Arial", 14, kFontBold);
    if (CineFonts.small) CineFonts.small->InitFromGdi("Arial", 10, kFontBold);
}

void cine_FreeScreenFonts() {
    for (GFont* font : {CineFonts.plain, CineFonts.small}) GLib::FreeFont(font);
    CineFonts = {};
}

bool cine_IsInLowerHalf(GPoint pixel) {
    const gfx::Rect large = LayoutOf(Screen()).large;
    return pixel.y >= (large.top + large.bottom) / 2;
}

void cine_EditModeDraw() {
    const auto [strip, large, time_line] = LayoutOf(Screen());
    const float aspect_scale = std::exchange(RenderContext.aspect_scale, 1.0f);  // the views have shapes of their own
    if (CineEditor.all_cameras)
        DrawAllCameras(large);
    else if (CineEditor.shows_output)
        DrawOutput(large);
    else
        DrawEditorView(large);
    RenderContext.aspect_scale = aspect_scale;

    cine_DrawStrip(strip);
    cine_DrawTimeLine(time_line);
    cine_DrawEditorMessages(time_line);
}
