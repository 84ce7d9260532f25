// menus/in_game_menu.h
//
// The menu pages that open over a running game. While one is open it has the keys and the mouse.
#pragma once

struct InGamePage {
    const char* screen;
    const char* file;
};
inline constexpr InGamePage kInGameMenuPage = {"INGAME", "game.mnu"};
inline constexpr InGamePage kWeaponPage = {"WEAPON", "weapon.mnu"};
inline constexpr InGamePage kVehiclePage = {"VEHICLE", "vehicle.mnu"};
inline constexpr InGamePage kCommandMapPage = {"CMAP", "cmap.mnu"};
inline constexpr InGamePage kDeathPage = {"DEATH", "death.mnu"};

// Does nothing while one is open. `prepare` runs when the page is loaded, before it is shown.
void menu_OpenInGame(const InGamePage& page, void (*prepare)() = nullptr);
void menu_CloseInGame();

bool menu_IsOpenInGame();

// The open page hides all of the world, which then need not be drawn.
bool menu_CoversScreen();

// Takes the place of the input frame in every tick while a page is open.
void menu_InGameToggle();

// Call once a tick.
void menu_VehicleListTick();

void menu_DrawInGame();

// The mission's menu has room beside it for the roster of one's side; its options need all of the screen.
bool menu_HasRoomForRoster();

// The question whether to leave, which several pages have: hidden, and with the words for who would leave what.
void menu_PrepareLeaveQuestion(const char* screen);

// Asks the open page to close, and forgets which were opened.
void menu_ResetFlags();

// Gives the weapon page the loadouts of the local player's side to work on.
void profile_SelectSideLoadout();

// A mission has started: the command map is loaded ahead, and the menu will open with its first page.
void menu_PrepareInGame();

// A mission has ended: the browser's caches let go of what is no longer used.
void menu_UpdateCaches();
