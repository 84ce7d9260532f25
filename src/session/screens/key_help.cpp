// session/screens/key_help.cpp
#include "session/screens/key_help.h"

#include <algorithm>

#include "hud/hud_colors.h"
#include "session/game_text.h"
#include "session/input/key_actions.h"
#include "session/input/key_names.h"
#include "session/overlays.h"
#include "session/screens/game_fonts.h"

namespace {

constexpr size_t kRowsOnAPage = 23;
constexpr size_t kMostPages = 32;

// On the virtual screen.
constexpr int kMargin = 16;
constexpr int kKeysRight = 472, kLabelsLeft = 512;
constexpr int kTitleY = 40, kFirstRowY = 90, kRowHeight = 25, kPageLineY = 675, kHintY = 700;

struct CategoryTitle {
    ActCategory category;
    const char* item;
    const char* fallback;
};

constexpr CategoryTitle kTitles[] = {
    {ActCategory::kMovement, "MOVEMENT", "!Movement"},
    {ActCategory::kWeapons, "WEAPONS", "!Weapons"},
    {ActCategory::kCamera, "CAMERA", "!Camera"},
    {ActCategory::kMap, "MAP", "!Map"},
    {ActCategory::kCommunications, "COMMUNICATIONS", "!Communications"},
    {ActCategory::kServer, "SERVER", "!Server"},
    {ActCategory::kTharbonic, "THARBONIC", "!Tharbonic"},
    {ActCategory::kSystem, "SYSTEM", "!System"},
    {ActCategory::kTeammateMenu, "teammatemenu", "!teammatemenu"},
    {ActCategory::kSpectator, "SPECTATOR", "!Spectator"},
};

std::vector<std::vector<KeyAction>> g_pages;
int g_page = 0;
HelpPageText g_text;

bool IsListed(const KeyAction& action) {
    using enum ActCategory;
    if (action.category == kNone || action.category == kCheat || action.category == kDebug) return false;
    return action.key1 != 0 || action.key2 != 0 || action.mouse != 0;
}

const char* TitleOf(ActCategory category) {
    const auto row = std::ranges::find(kTitles, category, &CategoryTitle::category);
    return row == std::end(kTitles) ? text_GetAlt2("Text", "UNKNOWN", "!Unknown Type")
                                    : text_GetAlt2("Text", row->item, row->fallback);
}

void key_HelpTitle() {
    const char* category = g_pages.empty() ? "" : TitleOf(g_pages[g_page][0].category);
    g_text = {.title = text_Format(text_GetAlt2("Text", "HELPTITLE", "!Help - %s"), {category})};
    if (g_pages.empty()) return;
    g_text.page_line = text_Format(text_GetAlt2("Text", "PAGE", "!Page %i of %i"), {g_page + 1, g_pages.size()});
    for (const KeyAction& action : g_pages[g_page])
        g_text.rows.push_back(
            {key_BindingText(action), text_GetAlt2("Text", action.config_name, action.label.c_str())});
}

}  // namespace

void key_HelpOpen() {
    std::vector<KeyAction> listed;
    std::ranges::copy_if(KeyActions, std::back_inserter(listed), IsListed);
    std::ranges::stable_sort(listed, {}, [](const KeyAction& action) {
        return std::pair(action.category, action.help_order != 0 ? action.help_order : 999'999);
    });

    g_pages.clear();
    for (const KeyAction& action : listed) {
        if (g_pages.empty() || g_pages.back().size() == kRowsOnAPage || g_pages.back()[0].category != action.category) {
            if (g_pages.size() == kMostPages) break;
            g_pages.emplace_back();
        }
        g_pages.back().push_back(action);
    }
    g_page = 0;
    key_HelpTitle();
}

int key_HelpPageCount() { return static_cast<int>(g_pages.size()); }

void key_HelpStepPage(bool forward) {
    if (g_pages.empty()) return;
    g_page = (g_page + (forward ? 1 : key_HelpPageCount() - 1)) % key_HelpPageCount();
    key_HelpTitle();
}

const HelpPageText& key_HelpPage() { return g_text; }

void key_HelpDraw() {
    if (OverlayState.help_map) return key_MapLegendDraw();
    if (!OverlayState.help) return;

    const gfx::Rect area = {kMargin, HudLayoutValues.hud_top + kMargin, kVirtualWidth - kMargin,
                            HudLayoutValues.hud_bottom - kMargin};
    ui_DrawStdBox(HudScreen, area, g_text.title, kHudWhite);
    const FontRef& font = GameFonts.bold;
    font_DrawCentreScaled(font, {kVirtualWidth / 2, kTitleY}, kHudPlainGreen, g_text.title);
    if (g_pages.empty()) return;

    for (int y = kFirstRowY; const HelpRow& row : g_text.rows) {
        font_DrawRightScaled(font, {kKeysRight, y}, kHudPlainGreen, row.keys);
        font_DrawLeftScaled(font, {kLabelsLeft, y}, kHudPlainGreen, row.label);
        y += kRowHeight;
    }
    font_DrawCentreScaled(font, {kKeysRight, kPageLineY}, kHudPlainGreen, g_text.page_line);
    font_DrawCentreScaled(font, {kKeysRight, kHintY}, kHudPlainGreen,
                          text_GetAlt2("Text", "CHANGE_SCREEN", "!PgUp and PgDn to change pages"));
}
