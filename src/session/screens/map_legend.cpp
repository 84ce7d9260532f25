// session/screens/map_legend.cpp
//
// The help map: what the symbols on the map stand for.
#include "hud/draw.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "session/game_text.h"
#include "session/screens/game_fonts.h"
#include "session/screens/key_help.h"
#include "session/session.h"

namespace {

// On the virtual screen.
constexpr gfx::Rect kLegendArea = {128, 96, 896, 672};
constexpr int kColumns[] = {192, 512};
constexpr int kFirstRowY = 144, kRowHeight = 40;
constexpr GPoint kCaptionOffset = {32, -8};
constexpr int kIconSize = 16;

constexpr Argb kGrey = 0x7F7F7F, kBlue = 0x2F3F7F, kAmber = 0x7F6200, kGreen = 0x207F20;

enum class Look { kSteady, kBlinks, kBlinksTurned, kPulses, kRedCross };

struct MapLegendEntry {
    const char* name;  // null: the cell stays empty
    int frame;
    Argb color = kGrey;
    float scale = 1;
    Look look = Look::kSteady;
};

constexpr MapLegendEntry kMapLegendIcons[] = {
    {"hud_icon_person", 3},
    {"hud_icon_medic", 0, kHudWhite, 3, Look::kRedCross},
    {"hud_icon_persondead", 8, kBlue},
    {"hud_icon_personmedicable", 14, kBlue},
    {"hud_icon_waypoint", 1, kGrey, 1, Look::kBlinks},
    {"hud_icon_psp", 0, kGrey, 1, Look::kBlinks},
    {"hud_icon_lfp_attack", 26},
    {"hud_icon_lfp_defend", 27},
    {"hud_icon_emplaced", 4, kAmber, 0.8f},
    {"hud_icon_emplaced2", 12, kAmber, 0.8f},
    {"hud_icon_vehicle", 10},
    {"hud_icon_watervehicle", 15},
    {"hud_icon_helo", 11},
    {"hud_icon_motorcycle", 25},
    {"hud_icon_farp", 5, kAmber},
    {"hud_icon_armoury", 13, kGreen, 0.8f},
    {"hud_icon_bldg", 0},
    {"hud_icon_bridge", 9, kGreen},
    {"hud_icon_ridewanted", 23},
    {"hud_icon_enemyloc", 24},
    {"hud_icon_recentspeaker", 28, kGrey, 0.8f, Look::kBlinksTurned},
    {nullptr, 0},
    {"hud_icon_flag", 2},
    {"hud_icon_flagbay", 6},
    {"hud_icon_pwrmed", 16, kGrey, 1, Look::kPulses},
    {"hud_icon_pwrammo", 17, kGrey, 1, Look::kPulses},
};

// Up to half the period, and down again.
uint32_t Wave(uint32_t period) {
    const uint32_t phase = (SessionClock.running_ticks - 8) % period;
    return phase > period / 2 ? period - 1 - phase : phase;
}

Argb ColorNow(const MapLegendEntry& entry) {
    if (entry.look == Look::kSteady) return entry.color;
    if (entry.look == Look::kPulses) return (Wave(128) + 63) * 0x010101;
    return (Wave(64) * (entry.color & 0xFF) >> 5) * 0x010101;
}

void key_DrawLegendIcon(const MapLegendEntry& entry, GPointF centre, float half_size) {
    const float turns = entry.look == Look::kBlinksTurned ? 0.25f : 0;
    hud_DrawSymbolRotated(ColorNow(entry), centre, half_size, turns, entry.frame);
}

// On any screen they are as high as they are wide, like those on the map.
void DrawSymbol(const MapLegendEntry& entry, GPoint at) {
    const auto x = static_cast<float>(hud_ScaleX(at.x)), y = static_cast<float>(hud_ScaleY(at.y));
    const int half_size = hud_ScaleY(static_cast<int>(entry.scale * kIconSize));
    if (entry.look != Look::kRedCross) return key_DrawLegendIcon(entry, {x, y}, static_cast<float>(half_size));

    const auto half = static_cast<float>(half_size / 4);
    hud_DrawBoxShape({x + 0.5f - half, y + 0.5f - half, x + 0.5f + half, y + 0.5f + half}, 0xFF);
}

}  // namespace

void key_MapLegendDraw() {
    ui_DrawStdBox(HudScreen, kLegendArea, text_Get("Hud", "hud_map_legend"), kHudWhite);
    for (int cell = 0; cell < std::ssize(kMapLegendIcons); ++cell) {
        const MapLegendEntry& entry = kMapLegendIcons[cell];
        if (!entry.name) continue;
        const GPoint at = {kColumns[cell % 2], kFirstRowY + cell / 2 * kRowHeight};
        DrawSymbol(entry, at);
        font_DrawLeftScaled(GameFonts.bold, {at.x + kCaptionOffset.x, at.y + kCaptionOffset.y}, kHudPlainGreen,
                            text_Get("Hud", entry.name));
    }
}
