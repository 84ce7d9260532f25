// menus/in_game_menu.cpp
#include "menus/in_game_menu.h"

#include <utility>

#include "core/state.h"
#include "core/sys.h"
#include "glib/glib.h"
#include "glib/screen.h"
#include "menus/menu.h"
#include "menus/menu_input.h"
#include "menus/options/control_mapping.h"
#include "menus/options/options.h"
#include "menus/pages/death_page.h"
#include "netgame/net_game.h"
#include "session/input/input_frame.h"
#include "session/input/mouse.h"
#include "session/overlays.h"

void menu_OpenInGame(const InGamePage& page, void (*prepare)()) {
    if (Menu.in_game_open || !Menu.browser) return;
    // Nothing is changed before the page is there: without one nobody could close it.
    Menu.browser->SetResolution(HudScreen.width, HudScreen.height);
    if (!Menu.browser->LoadPage(page.file, page.screen)) return menu_ResetFlags();
    Menu.redraw = false;
    if (prepare) prepare();
    if (!Menu.browser->SetScreen(page.screen, true)) return menu_ResetFlags();
    Menu.in_game_open = true;
    Menu.close_requested = false;
    menu_TakeInput();
    Mouse_Unclip();
    Mouse_CenterCursor();
}

void menu_CloseInGame() {
    if (!Menu.in_game_open) return;
    Menu.browser->LeaveScreen();  // the page may hold the mouse, and gives it back to the menu
    menu_ReleaseInput();
    Menu.in_game_open = Menu.close_requested = Menu.redraw = false;
    mnu_UpdateCaches();
    Menu.browser->PopToHistoryMark(false);
    OverlayState.pages = {};
    Mouse_ClipToWindow();
    input_Reset();
}

void menu_PrepareLeaveQuestion(const char* screen) {
    menu_Show(screen, "CONFIRM", false);
    menu_Show(screen, "ASK_ALONE", NetGame.IsSinglePlayer());
    menu_Show(screen, "ASK_GUEST", NetGame.IsClient());
    menu_Show(screen, "ASK_HOST", NetGame.IsNetworkHost());
}

bool menu_IsOpenInGame() { return Menu.in_game_open; }

void menu_InGameToggle() {
    if (Menu.close_requested) menu_CloseInGame();
    if (!Menu.in_game_open) return;
    Menu.browser->Update();
    Menu.redraw = true;
    options_Tick();
    death_Update();
    if (Menu.keys_in_menu) key_Frame();
}

void menu_DrawInGame() {
    if (!Menu.in_game_open || GLib::CheckDevice() != GERR_OK) return;
    GLib::SetClearDepth(0.999f);
    GLib::ClearRect(nullptr, GClear::Depth);
    Menu.browser->Draw();
    Menu.redraw = false;
}

void menu_ResetFlags() {
    ctlmap_GiveUp();  // nobody can be made to press a key first
    if (options_State() != OptionsState::kNone) return;
    Menu.close_requested = true;
    OverlayState.pages = {};
}

bool menu_CoversScreen() { return false; }

void menu_UpdateCaches() { mnu_UpdateCaches(); }
