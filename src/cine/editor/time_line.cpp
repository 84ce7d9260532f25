// cine/editor/time_line.cpp
//
// The events as coloured bars over a ruler. It scrolls by itself to keep the clock in view.
#include <algorithm>
#include <string>

#include "cine/editor/edit_mode.h"
#include "cine/editor/event_types.h"
#include "cine/editor/paint.h"
#include "cine/editor/screen.h"
#include "cine/events/cameras.h"
#include "cine/player.h"
#include "core/math/math.h"

namespace {

constexpr float kTicksPerSecondExact = 62.5f, kPixelsPerTick = 2.048f;
constexpr int kBarHeight = 10;
constexpr Argb kGround = 0xFF404040, kMarkColor = 0xFF606060, kWhite = 0xFFFFFFFF;
constexpr Argb kSelectedColor = 0xFFFFFF;

float PixelOf(float tick) { return (tick - CineEditor.origin) * CineEditor.zoom * kPixelsPerTick; }

// The clock stays a second inside both ends. How fast it comes back from the right depends on the zoom, on purpose:
// close up over several frames, from afar in one that goes too far.
void ScrollToClock(float visible_ticks) {
    const int32_t margin = math_Trunc(kTicksPerSecondExact / CineEditor.zoom);
    int32_t& origin = CineEditor.origin;
    origin = std::min(origin, CineEditor.tick - margin);
    const int32_t end = math_Trunc(visible_ticks + origin);
    if (end < CineEditor.tick + margin) origin += math_Trunc((CineEditor.tick + margin - end) / CineEditor.zoom);
}

void DrawRuler(const gfx::Rect& area, float visible_ticks) {
    const int32_t first = std::max(math_Trunc(CineEditor.origin / kTicksPerSecondExact), 0);
    const int32_t last = math_Trunc((visible_ticks + CineEditor.origin) / kTicksPerSecondExact);
    for (int32_t second = first; second <= last; ++second) {
        const int x = area.left + math_Trunc(PixelOf(second * kTicksPerSecondExact));
        cine_Fill({x, area.top, x + 1, area.bottom}, kMarkColor);
        cine_Write({x + 3, area.top}, std::to_string(second));
        const int half = area.left + math_Trunc(PixelOf((second + 0.5f) * kTicksPerSecondExact));
        cine_Fill({half, area.top, half + 1, area.top + 6}, kMarkColor);
    }
}

int RowOf(const CineEvent& event) {
    const int row = cine_TypeRow(event.GetType()).row;
    if (event.GetType() != CineEventType::kMoveCamera) return row;
    return row + kBarHeight * static_cast<const CineMoveCamera&>(event).path.camera;
}

std::string LabelOf(const CineEvent& event) {
    const std::string name = cine_TypeRow(event.GetType()).short_name;
    if (event.generated) return "[" + name + "]";
    return event.GetType() == CineEventType::kTeletype ? "Teletype" : name;  // spelt so on its bar alone, on purpose
}

void DrawBar(const CineEvent& event, const gfx::Rect& area) {
    const float from = area.left + PixelOf(static_cast<float>(event.span.start));
    const float to = area.left + PixelOf(static_cast<float>(event.span.End()));
    if (to < area.left || from > area.right) return;
    const int top = area.top + RowOf(event);
    const CineBar bar = {math_Trunc(std::max<float>(from, area.left)), top, math_Trunc(std::min<float>(to, area.right)),
                         top + kBarHeight, event.id};
    CineEditor.bars.push_back(bar);

    const Argb color = event.generated ? kGeneratedColor : cine_TypeRow(event.GetType()).color;
    cine_FillLabelled({bar.left, bar.top, bar.right, bar.bottom},
                      event.id == CineEditor.selected ? kSelectedColor : color, LabelOf(event));
}

}  // namespace

int32_t cine_TickAt(int x) {
    return CineEditor.origin +
           math_Trunc((x - CinePlayer.screen.view.left) / (CineEditor.zoom * double{kPixelsPerTick}));
}

void cine_DrawTimeLine(const gfx::Rect& area) {
    const float visible_ticks = (area.right - area.left) / (CineEditor.zoom * kPixelsPerTick);
    ScrollToClock(visible_ticks);
    cine_Fill(area, kGround);
    DrawRuler(area, visible_ticks);

    CineEditor.bars.clear();
    for (const auto& event : CinePlayer.events) DrawBar(*event, area);

    const int clock = area.left + math_Trunc(PixelOf(static_cast<float>(CineEditor.tick)));
    cine_Fill({clock, area.top, clock + 1, area.bottom}, kWhite);
}
