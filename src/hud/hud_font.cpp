// hud/hud_font.cpp
#include "hud/hud_font.h"

#include "core/math/math.h"
#include "hud/hud.h"
#include "hud/layout.h"
#include "session/screens/game_fonts.h"

namespace {

constexpr int kLowResolution = 640;

// In virtual units. The panel of past messages shows both lists side by side.
constexpr int32_t kMessageLeft = 24, kMessageRight = 496;

}  // namespace

void hud_LoadFont(int screen_width) {
    const std::string& file = screen_width <= kLowResolution ? HudPos.font_low : HudPos.font_high;
    HudFont = file.empty() ? FontRef{} : font_Create(file);
    if (!HudFont.font) HudFont = GameFonts.bold;

    // Messages are drawn in the game's own font, and wrapped by its unscaled widths.
    const float scale = GameFonts.bold.scale_x;
    if (!GameFonts.bold.font || scale <= 0) return;
    HudChatBox =
        HudConsoleBox = {math_Trunc(hud_ScaleX(kMessageLeft) / scale), math_Trunc(hud_ScaleX(kMessageRight) / scale)};
}

void hud_FreeFont() {
    if (HudFont.font != GameFonts.bold.font) font_Release(HudFont);
    HudFont = {};
}
