// menus/menu.h
//
// The menus: pages of the browser (browser/menu.h) with the game's code behind them. The one browser is made when the
// main menu first runs, and lives on through the games; during a game its pages open over the world (in_game_menu.h).
//
// A page is a row of kMenuPages (menus/pages.cpp):
//     const MenuPage kPlayerPage = {.screen = "PLAYER_INFO", .load = Load, .show = Show};
// `load` registers what it wants to hear of its windows, `show` fills them. A page file may lack any window:
//     void Load() { menu_Listen("PLAYER_INFO", {{"ACCEPT", kWndActivate, OnAccept}}); }
//     void Show() { menu_SetText("PLAYER_INFO", "NAME", profile_Active().name); }
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "browser/menu.h"

struct TextTable;
class _ListWnd;

// Any routine may be null.
struct MenuPage {
    const char* screen;
    void (*load)() = nullptr;     // the screen was built: each time anew
    void (*release)() = nullptr;  // it goes away, with its windows
    void (*show)() = nullptr;     // it is the current one now
    void (*hide)() = nullptr;     // another will be
};

struct MenuGlobals {
    _GameMenu* browser = nullptr;  // null until the main menu has run

    bool destroy_on_leave = false;  // the program ends, or its data is read again
    bool reload_requested = false;  // the main menu reads all data again, for this expansion:
    std::string next_expansion;
    bool return_to_online = false;  // he left from the page of the online service
    bool play_intro = true;         // the films before the first title
    bool skip_intro = false;
    bool music_started = false;
    bool in_game_open = false;
    bool close_requested = false;
    bool keys_in_menu = false;  // the page over the game leaves the keys their actions
    bool redraw = false;

    std::string pending_error;  // what ended the last game; shown when the menu comes back
};
inline MenuGlobals Menu;

// Windows. These do nothing, or answer null, 0 or an empty text, when the page lacks the window or it is of another
// kind. Without a screen's name the current one is meant.
template <class Wnd>
Wnd* menu_Find(OptionalName screen, std::string_view window) {
    return Menu.browser ? Menu.browser->Find<Wnd>(screen, window) : nullptr;
}
_ListWnd* menu_ListOf(OptionalName screen, std::string_view window);  // a list, or that of a combo box
void menu_SetText(OptionalName screen, std::string_view window, std::string_view text);
std::string menu_GetText(OptionalName screen, std::string_view window);
void menu_Show(OptionalName screen, std::string_view window, bool shown = true);
void menu_Enable(OptionalName screen, std::string_view window, bool enabled = true);
void menu_SetChecked(OptionalName screen, std::string_view window, bool checked);  // of check boxes and radio buttons
bool menu_IsChecked(OptionalName screen, std::string_view window);

// Of the keyboard, in place of those that the page gives the window; 0 is none.
void menu_SetHotkeys(std::string_view screen, std::string_view window, std::initializer_list<int> keys);

struct MenuListener {
    std::string_view window;
    WndCode code;  // its whole class is heard
    WndHandler handler;
    intptr_t context = 0;
};
void menu_Listen(std::string_view screen, std::initializer_list<MenuListener> listeners);

// Listens to a window of the look CUSTOM, and fills it with the latest of the chat.
void menu_DrawChat(WndCode code, const WndMsg& message, intptr_t);

// Texts of the pages: of the table that the window's page names for it, or else of "menutxt.bin". The key itself when
// there is none.
std::string menu_PageText(std::string_view key, const _Window* window = nullptr);

// Texts of a string table; "??KEY??" when it has none.
std::string menu_Text(std::string_view group, const TextTable* table, std::string_view key);

// What the pages call a character class; empty for those of games for one player.
std::string menu_ClassName(int char_class);

// Shows a text on the page of the online service, which tells whatever ended a game, with the way back to this one.
void menu_ShowError(std::string_view text);

// Shows a frame of the main menu at once, before something that takes a while.
void menu_DrawNow();

// Ends the menus, and the program with them.
void menu_EndProgram();

// Starts a mission alone. The first call for one that has a film of its own plays the film.
void sp_StartGame(int mission);

// What the options of the title and of a mission share is in menus/options/.
