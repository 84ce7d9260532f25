// session/screens/game_fonts.cpp
#include "session/screens/game_fonts.h"

#include <algorithm>

#include "glib/shapes/panel_box.h"
#include "hud/hud.h"
#include "session/game_loop.h"

namespace {

constexpr char kStdBox[] = "stdbox";
constexpr int kTitleDesignWidth = 800;
constexpr float kBoxDesignWidth = 1600;
constexpr GPoint kTitleInset = {15, 2};

struct SmallFonts {
    const char* bold;
    const char* plain;
    int design_width;
};

SmallFonts SmallFontsFor(int screen_width) {
    if (screen_width <= 640) return {"Arial12b.fnt", "Arial14n.fnt", 640};
    if (screen_width >= 1024) return {"Arial16b.fnt", "Arial16n.fnt", 1024};
    return {"Arial14b.fnt", "Arial14n.fnt", screen_width >= 800 ? 800 : 640};
}

bool InGame() { return state_Current == &kGameLoopState; }

}  // namespace

void game_LoadFonts() {
    // By the width alone, lines would overlap on a wide screen.
    const int screen_width = std::min(HudScreen.width, HudScreen.height * 4 / 3);
    game_ReleaseFonts();
    const auto load = [&](const char* file, int design_width) {
        return font_Create(file, static_cast<uint32_t>(screen_width * kFixOne / design_width));
    };
    const SmallFonts small = SmallFontsFor(screen_width);
    GameFonts = {.plain = load(small.plain, small.design_width),
                 .bold = load(small.bold, small.design_width),
                 .title = load("Impac22b.fnt", kTitleDesignWidth),
                 .large = load("Impac38b.fnt", kTitleDesignWidth)};
    if (InGame()) hud_LoadFont(screen_width);
}

void game_ReleaseFonts() {
    if (InGame()) hud_FreeFont();
    for (FontRef* font : {&GameFonts.plain, &GameFonts.bold, &GameFonts.title, &GameFonts.large}) font_Release(*font);
    GameFonts = {};
}

void ui_CreateStdBox() {
    box_Create(box_Add(kStdBox), {"border.tga", "boxtile.tga", "monogram.tga"}, BoxCentre::kTiled);
}

void ui_DrawStdBox(const ScreenRecord& screen, const gfx::Rect& area, std::string_view title, Argb color) {
    BoxLook look = {.alpha = static_cast<uint8_t>(color >> 24), .scale = screen.width / kBoxDesignWidth};
    if (!title.empty()) {
        const int overlap = static_cast<int>(look.scale * 12);  // of the title bar's ends
        look.title_width = font_MeasureScaled(GameFonts.bold, title) + 2;
        if (look.title_width > overlap) look.title_width -= overlap;
    }
    box_Draw(box_Find(kStdBox), hud_ScaleRect(area, screen), look);
    const GPoint title_at = hud_ScaleXY({area.left + kTitleInset.x, area.top + kTitleInset.y}, screen);
    if (!title.empty()) font_DrawLeftOpaque(GameFonts.bold, title_at, color, title);
}
