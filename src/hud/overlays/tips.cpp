// hud/overlays/tips.cpp
#include "hud/tips.h"

#include "core/text/strings.h"
#include "glib/shapes/panel_box.h"
#include "hud/draw.h"
#include "hud/overlays/overlay.h"
#include "hud/textures.h"
#include "session/input/key_names.h"
#include "settings/game_cfg.h"

namespace {

constexpr char kBoxName[] = "MrClippy";
constexpr int32_t kKeyColumn = 192;
constexpr Argb kTitleColor = 0xEEA400, kIconColor = 0x808080;
constexpr float kBoxDesignWidth = kVirtualWidth;

// By number.
constexpr const char* kTipItems[] = {
    nullptr,
    nullptr,
    "KB_GROUND",
    "KB_GROUNDH",
    "KB_HELO",
    "KB_BOAT",
    "KB_EMPLACED",
    "KB_NVG",
    "KB_SCOPEELEVATION",
    "KB_SPECTATORBEGIN",
    nullptr,
    nullptr,
    "GP_AAS_BEGIN",
    "GP_AAS_LOSTOURCAMP",
    "GP_AAS_GAINEDOURCAMP",
    "GP_SCOPE_USEBINOC",
    "GP_BINOC_RANGE",
    "GP_MORTAR_USEDESIGNATOR",
    "GP_DESIGNATOR_HELPMORTAR",
};

bool IsAboutKeys(Tip tip) { return tip <= Tip::kSpectator; }

GPoint SizeOf(std::string_view text) {
    const GSize pixels = font_Measure(GameFonts.title, text);
    return hud_UnscaleXY({pixels.width, pixels.height});
}

}  // namespace

void hud_LoadTipTextures() {
    PanelBox* box = box_Find(kBoxName);
    box_Create(box ? box : box_Add(kBoxName), {"border3.tga"}, BoxCentre::kTiled);
    hud_LoadTexture(HudPictures.keyboard_tip, "k_tip.tga", false);
    hud_LoadTexture(HudPictures.gameplay_tip, "g_tip.tga", false);
}

void hud_ShowTip(Tip tip) {
    if (!(IsAboutKeys(tip) ? GameCfg.enable_keyboardtips : GameCfg.enable_gameplaytips)) return;
    TipPanel.tip = tip;
    TipPanel.ticks = IsAboutKeys(tip) ? kKeyboardTipTicks : kGameplayTipTicks;
}

void hud_DrawTips(bool map_shown) {
    const auto number = static_cast<size_t>(TipPanel.tip);
    if (TipPanel.ticks <= 0 || number >= std::size(kTipItems) || !kTipItems[number]) return;
    const std::string text = hud_ExpandTipText(text_Get("Tips", kTipItems[number]));
    if (text.empty()) return;
    const bool about_keys = IsAboutKeys(TipPanel.tip);
    const char* title_item = about_keys ? "StrKBTip" : "StrGPTip";
    const char* title = text_GetAlt("Tips", title_item, title_item);

    font_SetTabWidth(GameFonts.title, hud_ScaleX(kKeyColumn));
    const auto [x, y, margin_x, margin_y] = map_shown ? HudPos.tip_over_map : HudPos.tip;
    const GPoint content = {std::max(SizeOf(text).x, SizeOf(title).x + 52), std::max(SizeOf(text).y, 32)};
    const auto alpha = static_cast<uint8_t>(std::min(4 * TipPanel.ticks, 255));
    box_Draw(box_Find(kBoxName), hud_ScaleRect({x, y, x + margin_x + content.x, y + margin_y + content.y}),
             {.alpha = alpha, .scale = HudScreen.width / kBoxDesignWidth});
    hud_DrawSprite(about_keys ? HudPictures.keyboard_tip : HudPictures.gameplay_tip, hud_WithAlpha(kIconColor, alpha),
                   {x + 28, y + 32}, {48, 48});
    font_DrawLeft(GameFonts.title, hud_ScaleXY({x + 80, y + 42}), hud_WithAlpha(kTitleColor, alpha), title);
    font_DrawLeft(GameFonts.title, hud_ScaleXY({x + 28, y + 92}), hud_WithAlpha(kHudWhite, alpha), text);
}

std::string hud_ExpandTipText(std::string_view text) {
    std::string lines(text);
    str_Replace(lines, "\\t", "\t");
    str_Replace(lines, "\\n", "\n");
    return key_FillIn(lines);
}
