// hud/instruments/bars.cpp
#include <algorithm>

#include "code/dcb.h"
#include "code/weapons/inventory.h"
#include "code/weapons/weapondef.h"
#include "core/text/text.h"
#include "glib/shapes/shapes.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/instruments/instruments.h"
#include "hud/layout.h"
#include "session/game_text.h"
#include "session/screens/game_fonts.h"
#include "session/session.h"
#include "weapons/local_player.h"
#include "weapons/player/trigger.h"

namespace {

constexpr int32_t kHeightUnit = 21501;  // a foot as scripts count it, 8 percent too long on purpose
constexpr int32_t kGaugeTop = 500, kGaugeStep = 100;

// The gauge's scale is finest near the ground: how far below its top a height lies, in pixels.
int32_t BelowGaugeTop(int32_t units_below, int32_t length) {
    const int64_t share = int64_t{units_below} * units_below * kFixOne / (kGaugeTop * kGaugeTop);
    return math_MulFixRound(length, static_cast<int32_t>(share));
}

void DrawHeightValue(int32_t height, GPoint index_middle, int32_t left) {
    const Argb color = HudPos.height_color;
    const GSize size = font_Measure(GameFonts.bold, "0000");
    const int32_t top = index_middle.y - size.height / 2, bottom = top + size.height;
    font_DrawRightOpaque(GameFonts.bold, {left + size.width - 5, top + 1}, color, text_Format("%3d", {height}));
    hud_DrawClippedFrame({left - 1, top - 2, left + size.width, bottom + 1}, color);

    const std::string_view label = text_Get("hud", "altitude");
    font_DrawLeftOpaque(GameFonts.bold, {left - 3, bottom + 3}, color, label.empty() ? "altitude" : label);
    hud_DrawClippedLine({index_middle, {left - 1, top - 1}}, color);
    hud_DrawClippedLine({index_middle, {left - 1, bottom}}, color);
}

}  // namespace

void hud_DrawHealthBar() {
    const gfx::Rect& place = HudPos.health;
    if ((place.left | place.top | place.right | place.bottom) == 0) return;
    const gfx::Rect bar = hud_ScaleRect(place);
    const int32_t length = math_MulFixRound(HudContext.health, bar.right - bar.left);
    hud_DrawClippedFrame(bar, HudPos.health_border);
    hud_FillRect({bar.left + 1, bar.top + 1, bar.left + length, bar.bottom}, hud_HealthColor(*HudContext.object));
}

Argb hud_HealthColor(const DCB& object) {
    return HudPos.health_colors[static_cast<size_t>(hud_ClassifyFraction(hud_HealthFraction(object)))];
}

void hud_DrawHeatBar() {
    if (HudContext.heat == 0) return;
    const gfx::Rect bar = hud_ScaleRect(HudPos.heat);
    const int32_t width = bar.right - bar.left, height = bar.bottom - bar.top;
    gfx::Rect fill = {bar.left + 1, bar.top + 1, bar.right - 1, bar.bottom - 1};
    if (height > width)
        fill.top = bar.bottom - math_MulFixRound(HudContext.heat, height) + 1;
    else
        fill.right = bar.left + math_MulFixRound(HudContext.heat, width) - 1;
    hud_DrawClippedFrame(bar, HudPos.heat_border);
    hud_FillRect(fill, HudPos.health_colors[static_cast<size_t>(HealthClass::kBad)]);
}

void hud_DrawPowerBar() {
    if (!player_IsLocal(*HudContext.object) || LocalPlayer.fire_hold_tick == 0) return;
    if (!HudContext.weapon || !HudContext.weapon->Has(WeaponFlag::kPowerThrow)) return;
    if (!inv_CanUse(*HudContext.slot, *HudContext.object)) return;

    const float strength = player_ThrowStrength(static_cast<int32_t>(gameTick) - LocalPlayer.fire_hold_tick);
    const GPoint at = hud_ScaleXY({HudPos.power.x, HudPos.power.y});
    const GPoint size = hud_ScaleXY({HudPos.power.width, HudPos.power.height});
    const int32_t length = math_MulFixRound(size.x, math_FloatToFix(strength));
    hud_DrawClippedFrame({at.x, at.y, at.x + size.x, at.y + size.y}, HudPos.text_color);
    hud_FillRect({at.x + 1, at.y + 1, at.x + length, at.y + size.y - 1}, HudPos.text_color);

    // Larger fonts would reach into the bar.
    const int32_t above = std::max(15, font_CharHeight(GameFonts.bold, '0'));
    font_DrawLeftOpaque(GameFonts.bold, {at.x, at.y - above}, HudPos.text_color,
                        text_Format("%d%%", {math_Trunc(strength * 100)}));
}

void hud_DrawHeightGauge() {
    if (hud_TimerHides(HudTimer::kHeightGauge)) return;
    const Argb color = HudPos.height_color;
    const int32_t left = hud_ScaleX(HudPos.height_left), right = hud_ScaleX(HudPos.height_right);
    const int32_t index_y = hud_ScaleY(HudPos.height_top), length = hud_ScaleY(HudPos.height_length);
    const int32_t height = HudContext.height_above_ground / kHeightUnit;

    const int32_t top = index_y - BelowGaugeTop(kGaugeTop - std::min(height, kGaugeTop), length);
    hud_FillRect({left, top, right, top + length}, color);
    for (int32_t below = 0; below <= kGaugeTop; below += kGaugeStep) {
        const int32_t y = top + BelowGaugeTop(below, length);
        hud_DrawClippedLine({{right, y}, {right + 4, y}}, color);
    }

    const int32_t radius = hud_ScaleX(HudPos.height_radius), index_x = right + 2;
    hud_DrawClippedLine({{index_x, index_y}, {index_x + 2 * radius, index_y}}, color);
    DrawHeightValue(height, {index_x + radius, index_y}, index_x + 2 * radius);
}
