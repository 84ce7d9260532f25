// menus/options/options_page.cpp
#include "menus/options/options_page.h"

#include "audio/music.h"
#include "browser/controls/list.h"
#include "core/files/expansion.h"
#include "core/text/strings.h"
#include "menus/movies.h"
#include "menus/options/control_mapping.h"
#include "menus/options/options.h"
#include "menus/options/settings_rows.h"
#include "menus/updater.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"

namespace {

constexpr char kScreen[] = "OPTIONS";
constexpr intptr_t kNoMod = -1;

const ExpansionInfo* ModOf(intptr_t value) {
    return value >= 0 && value < std::ssize(sys_ModList) ? &sys_ModList[value] : nullptr;
}

void FillMods() {
    auto* list = menu_Find<_ListWnd>(kScreen, "AVAIL_LIST");
    if (!list) return;
    list->DeleteItem(-1);
    list->AddItem(menu_PageText("NONE", list), kNoMod);
    list->SelectItem(0);
    menu_SetText(kScreen, "MOD_DESC", "");
    for (int i = 0; i < std::ssize(sys_ModList); ++i) {
        const int item = list->AddItem(sys_ModList[i].display_name, i);
        if (!str_EqualNoCase(sys_ModList[i].folder, sys_ExpansionFolder)) continue;
        list->SelectItem(item);
        menu_SetText(kScreen, "MOD_DESC", sys_ModList[i].description);
    }
}

void OnMod(WndCode code, const WndMsg& message, intptr_t) {
    if (code != kWndItemPressed) return;
    const ExpansionInfo* mod = ModOf(static_cast<const ItemMsg&>(message).value);
    menu_SetText(kScreen, "MOD_DESC", mod ? mod->description : "");
}

// The main menu reads all data anew with its next tick.
void ChooseMod() {
    const auto* list = menu_Find<_ListWnd>(kScreen, "AVAIL_LIST");
    if (!list) return;
    const ExpansionInfo* mod = ModOf(list->GetSelectedValue());
    const std::string folder = mod ? mod->folder : "";
    Menu.reload_requested = !str_EqualNoCase(folder, sys_ExpansionFolder);
    if (!Menu.reload_requested) return;
    profile_Save();
    Menu.next_expansion = folder;
}

void OnPreset(WndCode code, const WndMsg&, intptr_t context) {
    if (code != kWndActivate) return;
    const auto bias = static_cast<QualityBias>(context);
    const QualitySettings preset = vid_DetectPresets(bias);
    options_FillQuality(preset);
    options_ProposeMode(vid_RecommendedMode(bias), preset.antialias_mode);
}

void OnAccept(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    options_Store();
    ChooseMod();
}

void OnBack(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) options_UndoLiveChanges();
}

void OnUpdate(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) menu_LaunchUpdater();
}

// Over a mission both wait until they are accepted.

void OnMusicVolume(WndCode code, const WndMsg& message, intptr_t) {
    if (code == kWndScrolled) music_SetVolume(static_cast<int32_t>(static_cast<const ItemMsg&>(message).value));
}

void OnEffectsVolume(WndCode code, const WndMsg& message, intptr_t) {
    if (code == kWndScrolled)
        Menu.browser->SetSoundLevel(static_cast<uint8_t>(static_cast<const ItemMsg&>(message).value));
}

constexpr intptr_t Bias(QualityBias bias) { return static_cast<intptr_t>(bias); }

void Load() {
    menu_Listen(kScreen, {{"ACCEPT", kWndActivate, OnAccept},
                          {"BACK", kWndActivate, OnBack},
                          {"UPDATE", kWndActivate, OnUpdate},
                          {"AVAIL_LIST", kWndItemPressed, OnMod},
                          {"MUSICVOLUME", kWndScrolled, OnMusicVolume},
                          {"SOUNDFXVOLUME", kWndScrolled, OnEffectsVolume},
                          {"VIDEODEFAULT", kWndActivate, OnPreset, Bias(QualityBias::kDefault)},
                          {"VIDEOPERFORMANCE", kWndActivate, OnPreset, Bias(QualityBias::kPerformance)},
                          {"VIDEOQUALITY", kWndActivate, OnPreset, Bias(QualityBias::kQuality)}});
    options_Listen(kScreen);
}

void Show() {
    FillMods();
    menu_Enable(kScreen, "RADIO_TAB_MODS", !sys_ModList.empty());
    options_Fill();
    menu_ShowBackgroundMovies(false, true);
}

}  // namespace

const MenuPage kOptionsPage = {.screen = kScreen, .load = Load, .show = Show, .hide = ctlmap_GiveUp};
