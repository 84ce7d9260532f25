// menus/pages/in_game_page.cpp
#include "menus/pages/in_game_page.h"

#include <utility>

#include "audio/sound_system.h"
#include "menus/in_game_menu.h"
#include "menus/options/control_mapping.h"
#include "menus/options/options.h"
#include "netgame/net_game.h"
#include "session/input/input_frame.h"
#include "session/input/input_record.h"
#include "session/input/keyboard.h"
#include "session/overlays.h"
#include "session/session.h"

namespace {

constexpr char kScreen[] = "INGAME";

bool g_abort_asked = false;
bool g_opens_with_main = true;

void ShowMainTab() {
    menu_Show(kScreen, "OPTIONS_WRAPPER", false);
    menu_Show(kScreen, "MAIN_WRAPPER", true);
    menu_SetChecked(kScreen, "RADIO_TAB_VIDEO", true);
}

void Resume() {
    if (!NetGame.networked) SessionClock.paused = false;
}

void OnRestart(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate || NetGame.networked) return;
    menu_ResetFlags();
    Resume();
    MissionState = MissionCode::kRestart;
}

void OnAbort(WndCode code, const WndMsg&, intptr_t) { g_abort_asked |= code == kWndActivate; }

void OnConfirm(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate || !std::exchange(g_abort_asked, false)) return;
    menu_ResetFlags();
    Resume();  // or the action is refused
    key_DoAction({kActionExit});
}

void OnBack(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    menu_ResetFlags();
    Resume();
}

void OnAccept(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) options_Store();
}

void OnCancel(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    options_UndoLiveChanges();
    options_Fill();
}

void Load() {
    menu_Listen(kScreen, {{"RESTART", kWndActivate, OnRestart},
                          {"ABORT", kWndActivate, OnAbort},
                          {"CONFIRM_YES", kWndActivate, OnConfirm},
                          {"HIDDEN_BACK", kWndActivate, OnBack},
                          {"OPT_ACCEPT", kWndActivate, OnAccept},
                          {"OPT_CANCEL", kWndActivate, OnCancel}});
    options_Listen(kScreen);
    g_abort_asked = false;
}

void Show() {
    g_abort_asked = false;
    menu_PrepareLeaveQuestion(kScreen);
    if (std::exchange(g_opens_with_main, false) && options_State() == OptionsState::kNone) ShowMainTab();
    menu_Show(kScreen, "RESTART_QUESTION", false);
    for (const char* name : {"ASK_RESTART", "RESTART"}) menu_Enable(kScreen, name, !NetGame.networked);
    menu_SetText(kScreen, "SAVING", NetGame.networked ? "" : menu_PageText("SAVING"));
    options_Fill();
    if (NetGame.networked) return;
    SessionClock.paused = true;
    key_ClearEvents();
    snd_StopAll();  // on purpose also a sentence that is being spoken: it does not go on afterwards
    InputRecord = {};
}

void Hide() {
    ctlmap_GiveUp();
    options_UndoLiveChanges();
    OverlayState.pages.menu = false;
    Resume();
}

}  // namespace

const MenuPage kInGamePageCode = {.screen = kScreen, .load = Load, .show = Show, .hide = Hide};

bool menu_HasRoomForRoster() {
    const auto* choices = menu_Find<_Window>(kScreen, "MAIN_WRAPPER");
    return OverlayState.pages.menu && (!choices || choices->IsVisible());
}

void menu_PrepareInGame() {
    g_opens_with_main = true;
    if (Menu.browser) Menu.browser->LoadPage(kCommandMapPage.file, kCommandMapPage.screen);
}
