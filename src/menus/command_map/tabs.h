// menus/command_map/tabs.h
//
// What the command map's tabs have in common, and their coming and going.
#pragma once

#include "browser/controls/table.h"
#include "menus/menu.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"

inline constexpr char kCommandMapScreen[] = "CMAP";

inline const ClientPlayerEntry& cmap_OwnEntry() { return client_PlayerList[NetGame.local_player_no]; }
// Where everybody fights for himself, the host still deals out two sides.
inline bool cmap_IsTeamMate(const ClientPlayerEntry& entry) {
    return entry.in_use && (NetGame.IsTeamGame() ? entry.team == cmap_OwnEntry().team : &entry == &cmap_OwnEntry());
}

// Of the group "menu" in "game.bin"; the key itself when there is none.
std::string cmap_Text(std::string_view key);

void cmap_FillPixels(Argb color, const WndRect& pixels);

// Each listens to its windows, once after the page was built.
void maptab_Load();
void squadtab_Load();
void orderstab_Load();
void playerstab_Load();

// The page has come up.
void maptab_Show();
void squadtab_Show();
void playerstab_Show();

// The map that the shown tab has, "MAP" or "ORDERS_MAP"; null for a tab without one.
void maptab_Use(const char* window);

void orderstab_Forget();

// A fire team's text; empty for 0.
std::string squadtab_FireTeamName(int fire_team);

// A table whose cells the page draws, with an outline round the one that the mouse is over.
class DrawnTable {
public:
    explicit DrawnTable(const char* name) : name_(name) {}

    _TableWnd* Find() const { return menu_Find<_TableWnd>(kCommandMapScreen, name_); }

    // The cell that was pressed; null for what else the mouse did.
    const CellMsg* Pressed(WndCode code, const WndMsg& message);

    // For kWndDrawCell. `between` comes after the row's look and before the cell's text.
    void Draw(const CellMsg& cell, void (*between)(_TableWnd&, const CellMsg&) = nullptr);

private:
    const char* name_;
    int row_ = -1, column_ = -1;  // under the mouse
};
