// stubs/in_game_menu.cpp
//
// Stands in for the pages over a running game until menus/ is built. None opens; the menu's only choice is to leave.
#include "menus/in_game_menu.h"

#include "core/text/strings.h"
#include "session/session.h"

void menu_OpenInGame(const InGamePage& page, void (*)()) {
    if (str_Equal(page.screen, kInGameMenuPage.screen)) MissionState = MissionCode::kLeft;
}
void menu_CloseInGame() {}
bool menu_IsOpenInGame() { return false; }
bool menu_CoversScreen() { return false; }
void menu_InGameToggle() {}
void menu_VehicleListTick() {}
void menu_DrawInGame() {}
void menu_ResetFlags() {}
void profile_SelectSideLoadout() {}
void menu_PrepareInGame() {}
void menu_UpdateCaches() {}
