// menus/options/settings_rows.cpp
#include "menus/options/settings_rows.h"

#include "browser/controls/list.h"
#include "browser/controls/scroll_bar.h"
#include "browser/controls/spin_list.h"
#include "menus/menu.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"

namespace {

struct DetailRow {
    const char* window;
    int32_t QualitySettings::*level;
};
constexpr DetailRow kDetails[] = {
    {"TERRAINPOLY", &QualitySettings::terrain_polydetail}, {"TERRAINTEX", &QualitySettings::terrain_texdetail},
    {"OBJECTPOLY", &QualitySettings::object_polydetail},   {"OBJECTDETAIL", &QualitySettings::object_polydetail},
    {"OBJECTTEX", &QualitySettings::object_texdetail},     {"WATERQUALITY", &QualitySettings::water_quality},
    {"SHADOWQUALITY", &QualitySettings::shadow_quality},   {"PARTICLES", &QualitySettings::particle_density},
    {"FBEFFECTS", &QualitySettings::fbeffects_level},      {"TEXFILTER", &QualitySettings::texfilter_level},
    {"SHADERUSAGE", &QualitySettings::shader_usage_level}, {"TEXCOMPRESSION", &QualitySettings::texcompression_level},
};

using Setting = int32_t& (*)();
struct ValueRow {
    const char* window;
    Setting setting;
};
struct BarRow : ValueRow {
    int least, most;
};
struct BoxRow : ValueRow {
    bool inverted = false;  // ticked when the setting is 0
};

#define CFG(key) []() -> int32_t& { return GameCfg.key; }
#define PROFILE(key) []() -> int32_t& { return profile_Active().key; }

constexpr BarRow kBars[] = {
    {{"SOUNDFXVOLUME", CFG(SFXLevel)}, 0, 255},
    {{"DIALOGVOLUME", CFG(DialogueLevel)}, 0, 255},
    {{"MUSICVOLUME", CFG(music_volume)}, 0, 255},
    {{"MOUSE_SENSITIVITY", PROFILE(controls.mouse_sensitivity)}, 4, 511},
};

constexpr ValueRow kSpinLists[] = {
    {"16x9DISPLAY", CFG(quality.display_16x9)},
    {"XHAIR_APPEARANCE", CFG(xhair_appearance)},
    {"XHAIR_COLOR", CFG(xhair_color)},
};

constexpr BoxRow kBoxes[] = {
    {{"SLOT_MACHINE", CFG(enable_slotmachine)}},
    {{"XHAIR_SPREAD", CFG(xhair_spread)}},
    {{"MR_CLIPPY_KEYBOARD", CFG(enable_keyboardtips)}},
    {{"MR_CLIPPY_HINTS", CFG(enable_gameplaytips)}},
    {{"INVERT_MOUSE", PROFILE(controls.invert_mouse)}},
    {{"ENABLE_JOYSTICK", PROFILE(controls.joystick_enabled)}},
    {{"INVERT_JOYSTICK", PROFILE(controls.invert_joystick)}},
    {{"ENABLE_FORCE_FEEDBACK", PROFILE(controls.force_feedback)}},
    {{"OPTIONS_AUTORELOAD", PROFILE(auto_reload)}},
    {{"OPTIONS_AUTOMEDIC", PROFILE(auto_medic_off)}, true},
};

#undef CFG
#undef PROFILE

// By the window that is checked.
constexpr std::pair<const char*, int32_t> kSpeakers[] = {
    {"WDM_AUDIO_2", 2}, {"WDM_AUDIO_4", 4}, {"WDM_AUDIO_6", 6}, {"WDM_AUDIO_7", 7}, {"WDM_AUDIO_8", 8}};
constexpr int32_t kFullRate = 44100, kHalfRate = 22050;

bool IsThere(const char* window) { return menu_Find<_Window>({}, window) != nullptr; }

}  // namespace

void options_FillQuality(const QualitySettings& quality) {
    for (const DetailRow& row : kDetails) {
        _ListWnd* list = menu_ListOf({}, row.window);
        if (!list) continue;
        for (int item = 0; item < list->GetItemCount(); ++item)
            list->EnableItem(item, list->GetItemValue(item) <= GameCfg.quality_limits.*row.level);
        list->SelectByValue(quality.*row.level);
    }
    if (auto* shape = menu_Find<_SpinListWnd>({}, "16x9DISPLAY")) shape->SelectByValue(quality.display_16x9);
}

void options_ReadQuality(QualitySettings& quality) {
    for (const DetailRow& row : kDetails) {
        const _ListWnd* list = menu_ListOf({}, row.window);
        if (list && list->GetSelectedCount() != 0) quality.*row.level = static_cast<int32_t>(list->GetSelectedValue());
    }
}

void options_FillValues() {
    for (const BarRow& row : kBars) {
        auto* bar = menu_Find<_ScrollWnd>({}, row.window);
        if (!bar) continue;
        bar->SetPageSize((row.most - row.least) / 16);
        bar->SetRange(row.least, row.most);
        bar->SetPos(row.setting());
    }
    for (const ValueRow& row : kSpinLists) {
        if (auto* list = menu_Find<_SpinListWnd>({}, row.window)) list->SelectByValue(row.setting());
    }
    for (const BoxRow& row : kBoxes) menu_SetChecked({}, row.window, (row.setting() != 0) != row.inverted);

    const char* speakers = kSpeakers[0].first;
    for (const auto& [window, channels] : kSpeakers) {
        if (GameCfg.audio_channels == channels) speakers = window;
    }
    menu_SetChecked({}, speakers, true);
    menu_SetChecked({}, "WDM_RATE", GameCfg.audio_rate == kFullRate);
}

void options_ReadValues() {
    for (const BarRow& row : kBars) {
        if (const auto* bar = menu_Find<_ScrollWnd>({}, row.window)) row.setting() = bar->GetPos();
    }
    for (const ValueRow& row : kSpinLists) {
        const auto* list = menu_Find<_SpinListWnd>({}, row.window);
        if (list) row.setting() = static_cast<int32_t>(list->GetSelectedValue());
    }
    for (const BoxRow& row : kBoxes) {
        if (IsThere(row.window)) row.setting() = menu_IsChecked({}, row.window) != row.inverted;
    }
    for (const auto& [window, channels] : kSpeakers) {
        if (menu_IsChecked({}, window)) GameCfg.audio_channels = channels;
    }
    if (IsThere("WDM_RATE")) GameCfg.audio_rate = menu_IsChecked({}, "WDM_RATE") ? kFullRate : kHalfRate;
}
