// glib/shapes/shapes.cpp
//
// The straight shapes; the round ones are in glib/shapes/round_shapes.cpp.
#include "glib/shapes/shapes.h"

#include <algorithm>
#include <array>

#include "glib/materials/material.h"
#include "platform/time.h"

namespace {

constexpr gfx::Rect kVirtualScreen = {0, 0, kVirtualWidth - 1, kVirtualHeight - 1};

constexpr Argb kBlack = 0x000000, kGaugeFrameColor = 0xC0C0C0, kGaugeMarkColor = 0xA0A0A0;
constexpr int kGaugeBorder = 3;

// Bit 0 is the top segment; on they go clockwise, and bit 6 is the middle one.
constexpr uint8_t kDigitSegments[] = {0x3F, 0x06, 0x5B, 0x4F, 0x66, 0x6D, 0x7D, 0x07, 0x7F, 0x6F};

// Cuts the line to low <= along <= high. False when it lies wholly to one side.
bool ClipAxis(GLine& line, int32_t GPoint::*along, int32_t GPoint::*across, int low, int high) {
    const auto [least, most] = std::minmax(line.from.*along, line.to.*along);
    if (most < low || least > high || low > high) return false;
    for (GPoint* end : {&line.from, &line.to}) {
        const int edge = std::clamp(end->*along, low, high);
        if (edge == end->*along) continue;
        const int64_t rise = int64_t{line.to.*across} - line.from.*across,
                      run = int64_t{line.to.*along} - line.from.*along;
        end->*across += static_cast<int32_t>((int64_t{edge} - end->*along) * rise / run);
        end->*along = edge;
    }
    return true;
}

GLine ToPixels(const GLine& line, const ScreenRecord& screen) {
    return {hud_ScaleXY(line.from, screen), hud_ScaleXY(line.to, screen)};
}

void DrawLineWith(GBuiltIn material, const GLine& line, Argb color, uint8_t alpha) {
    if (line.from == line.to) return;
    const auto vertex = [&](GPoint end) {
        return GVertex2D{float(end.x), float(end.y), kOverlayDepth, 1, Argb{alpha} << 24 | (color & 0xFFFFFF)};
    };
    GLib::SelectMaterial(GLib::GetDefaultMaterial(material), kMatNoDepth);
    GLib::DrawPrimitive(gfx::Prim::LineList, std::array{vertex(line.from), vertex(line.to)});
}

void DrawPlainLine(const GLine& line) { GLib::DrawLine(line.from.x, line.from.y, line.to.x, line.to.y); }

std::array<GLine, 4> Edges(const gfx::Rect& frame) {
    const auto [left, top, right, bottom] = frame;
    return {{{{left, top}, {right, top}},
             {{right, top}, {right, bottom}},
             {{right, bottom}, {left, bottom}},
             {{left, bottom}, {left, top}}}};
}

gfx::Rect InViewport(const gfx::Rect& area) {
    const gfx::Rect viewport = GLib::GetViewportRect();
    return {area.left + viewport.left, area.top + viewport.top, area.right + viewport.left, area.bottom + viewport.top};
}

gfx::Rect Inset(const gfx::Rect& area) { return {area.left + 1, area.top + 1, area.right - 1, area.bottom - 1}; }

void Fill(const gfx::Rect& area, Argb color) {
    GLib::SetClearColor(color);
    GLib::ClearRect(&area, GClear::Color);
}

Argb WarningColor(int percent) {
    if (percent <= 90) return 0x00FF00;
    if (percent <= 100) return 0xE0E000;
    if (percent <= 150) return 0xFF0000;
    return pl_Ticks() & 0x100 ? 0xFF4040 : 0xA02020;
}

void DrawDigit(GPoint at, GSize size, int digit) {
    if (digit < 0) return;
    const int left = at.x, right = at.x + size.width;
    const int top = at.y, middle = at.y + size.width, bottom = at.y + size.height;
    const GLine segments[] = {
        {{left + 1, top}, {right, top}},        {{right, top + 1}, {right, middle}},
        {{right, middle + 1}, {right, bottom}}, {{left + 1, bottom}, {right, bottom}},
        {{left, middle + 1}, {left, bottom}},   {{left, top + 1}, {left, middle}},
        {{left + 1, middle}, {right, middle}},
    };
    for (size_t i = 0; i < std::size(segments); ++i) {
        if (kDigitSegments[digit] >> i & 1) DrawPlainLine(segments[i]);
    }
}

}  // namespace

void hud_FillRect(const gfx::Rect& area, Argb color) { Fill(InViewport(area), color); }

void hud_FillRectScaled(const gfx::Rect& area, Argb color, const ScreenRecord& screen) {
    hud_FillRect(hud_ScaleRect(area, screen), color);
}

std::optional<GLine> hud_ClipLine(GLine line, const gfx::Rect& clip) {
    const bool visible = ClipAxis(line, &GPoint::x, &GPoint::y, clip.left, clip.right) &&
                         ClipAxis(line, &GPoint::y, &GPoint::x, clip.top, clip.bottom);
    return visible ? std::optional(line) : std::nullopt;
}

void hud_DrawClippedLine(const GLine& line, Argb color, const ScreenRecord& screen) {
    const std::optional<GLine> seen = hud_ClipLine(line, screen.clip);
    if (!seen || seen->from == seen->to) return;
    GLib::SetDrawColor(color);
    DrawPlainLine(*seen);
}

void hud_DrawClippedLineAlpha(const GLine& line, Argb color, uint8_t alpha, const ScreenRecord& screen) {
    if (const auto seen = hud_ClipLine(line, screen.clip)) DrawLineWith(GBuiltIn::Blended, *seen, color, alpha);
}

void hud_DrawClippedLineScaledAlpha(const GLine& line, Argb color, uint8_t alpha, const ScreenRecord& screen) {
    const std::optional<GLine> seen = hud_ClipLine(line, screen.clip);
    if (seen) DrawLineWith(GBuiltIn::Blended, ToPixels(*seen, screen), color, alpha);
}

void hud_DrawLineScaled(const GLine& line, Argb color, const ScreenRecord& screen) {
    const std::optional<GLine> seen = hud_ClipLine(line, kVirtualScreen);
    if (seen) DrawLineWith(GBuiltIn::Solid, ToPixels(*seen, screen), color, 0xFF);
}

std::optional<ScreenLineEnd> hud_ClipLineEnd(const GLine& line, const ScreenRecord& screen) {
    const std::optional<GLine> seen = hud_ClipLine(line, kVirtualScreen);
    if (!seen) return std::nullopt;
    return ScreenLineEnd{hud_ScaleXY(seen->to, screen), seen->to != line.to};
}

void hud_DrawClippedFrame(const gfx::Rect& frame, Argb color, const ScreenRecord& screen) {
    for (const GLine& edge : Edges(frame)) hud_DrawClippedLine(edge, color, screen);
}

void hud_DrawFrameScaled(const gfx::Rect& frame, Argb color, const ScreenRecord& screen) {
    for (const GLine& edge : Edges(frame)) hud_DrawLineScaled(edge, color, screen);
}

void hud_DrawFilledFrame(const gfx::Rect& frame, FrameColors colors, const ScreenRecord& screen) {
    const auto [left, top, right, bottom] = frame;
    if (right - left > bottom - top) {
        for (int y = top; y < bottom; ++y) hud_DrawClippedLine({{left, y}, {right, y}}, colors.fill, screen);
    } else {
        for (int x = left; x < right; ++x) hud_DrawClippedLine({{x, top}, {x, bottom}}, colors.fill, screen);
    }
    hud_DrawClippedFrame(frame, colors.edge, screen);
}

void hud_DrawGauge(const HudGauge& gauge, int percent) {
    percent = std::max(percent, 0);
    const auto [x, y] = gauge.at;
    const gfx::Rect outer =
        InViewport({x, y, x + gauge.size.width + 2 * kGaugeBorder, y + gauge.size.height + 2 * kGaugeBorder});
    gfx::Rect well = Inset(Inset(outer));
    Fill(outer, kBlack);
    Fill(Inset(outer), kGaugeFrameColor);
    Fill(well, kBlack);

    if (gauge.full_length != 0) {
        const int mark = well.left + gauge.full_length + 1;
        GLib::SetDrawColor(kGaugeMarkColor);
        GLib::DrawLine(mark, well.top, mark, well.bottom);
    }

    const int64_t length = gauge.full_length != 0 ? gauge.full_length : well.right - well.left;
    well.right = static_cast<int>(std::min<int64_t>(well.right, well.left + 2 + length * percent / 100));
    Fill(Inset(well), gauge.color != 0 ? gauge.color : WarningColor(percent));
}

void hud_DrawSevenSegment(GPoint at, GSize digit_size, int value) {
    GLib::SetDrawColor(0xFFFFFFFF);
    for (const int weight : {100, 10, 1}) {
        const int digit = value / weight % 10;
        if (digit != 0 || weight != 100) DrawDigit(at, digit_size, digit);
        at.x += digit_size.width + 2;
    }
}
