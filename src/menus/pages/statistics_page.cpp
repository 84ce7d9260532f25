// menus/pages/statistics_page.cpp
#include "menus/pages/statistics_page.h"

#include <algorithm>

#include "browser/controls/table.h"
#include "code/dcb.h"
#include "menus/in_game_menu.h"
#include "netgame/game_standing.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "session/input/input_frame.h"
#include "session/score/score_rules.h"
#include "session/score/score_texts.h"

namespace {

constexpr char kScreen[] = "STAT";
constexpr int kNameWidth = 150;
constexpr Argb kBlue = 0xFF00AFFF, kRed = 0xFFFF0000;
constexpr intptr_t kAllTeams = 0;

void FillColumns(_TableWnd& table) {
    const std::vector<int32_t>& fields = GameOverResult.fields;
    const int others = static_cast<int>(fields.size());
    const int room = table.RoomForColumns(static_cast<int>(GameOverResult.players.size())) - kNameWidth;
    table.ReserveColumns(others + 1);
    table.SetColumn(0, false, kNameWidth, menu_PageText("NAME", &table));
    for (int i = 0; i < others; ++i)
        table.SetColumn(i + 1, true, room / others, score_ColumnTitle(fields[i], TitleLength::kShort));
}

void SelectLocalPlayer(_TableWnd& table) {
    const std::string_view name = client_PlayerList[NetGame.local_player_no].name;
    for (int row = 0; row < table.GetRowCount(); ++row) {
        if (table.GetCell(row, 0)->text == name) table.SelectRow(row);
    }
}

void FillTable() {
    auto* table = menu_Find<_TableWnd>(kScreen, "RESULTLIST");
    if (!table) return;
    table->DeleteRow(-1);
    FillColumns(*table);
    for (const GameOverValues::PlayerRow& player : GameOverResult.players) {
        if (player.team == 0) continue;
        const int row = table->AddRow(player.name, player.team);
        table->SetRowColor(row, player.team == 1 ? kBlue : kRed);
        const int shown = static_cast<int>(std::min(player.values.size(), GameOverResult.fields.size()));
        for (int i = 0; i < shown; ++i) {
            const int32_t field = GameOverResult.fields[i], value = player.values[i];
            table->SetCellText(row, score_CellText(field, value), i + 1);
            if (ScoreField{field} == ScoreField::kSecondsInZone) table->SetCellNumber(row, i + 1, value);  // " 2:05"
        }
    }
    // By the host's first column also where another has decided the game, on purpose: the result has named the winner.
    if (!GameOverResult.fields.empty()) {
        table->SetColumnSortDir(1, false);
        table->SortByColumn(1);
    }
    SelectLocalPlayer(*table);
}

void OnTab(WndCode code, const WndMsg&, intptr_t team) {
    auto* table = menu_Find<_TableWnd>(kScreen, "RESULTLIST");
    if (code != kWndActivate || !table) return;
    for (int row = 0; row < table->GetRowCount(); ++row)
        table->ShowRow(row, team == kAllTeams || table->GetRowValue(row) == team);
}

void OnConfirm(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    menu_ResetFlags();
    key_DoAction({kActionExit});
}

void Load() {
    menu_Listen(kScreen, {{"RADIO_TAB_OVERALL", kWndActivate, OnTab, kAllTeams},
                          {"RADIO_TAB_REDTEAM", kWndActivate, OnTab, 2},
                          {"RADIO_TAB_BLUETEAM", kWndActivate, OnTab, 1},
                          {"CHAT_MSGS", kWndCustomDraw, menu_DrawChat},
                          {"CONFIRM_YES", kWndActivate, OnConfirm}});
}

void Show() {
    menu_PrepareLeaveQuestion(kScreen);
    FillTable();
    const bool teams = NetGame.IsTeamGame();
    for (const char* tab : {"RADIO_TAB_OVERALL", "RADIO_TAB_REDTEAM", "RADIO_TAB_BLUETEAM"})
        menu_Show(kScreen, tab, teams);
    menu_SetChecked(kScreen, "RADIO_TAB_OVERALL", teams);
    Menu.keys_in_menu = true;
}

void Hide() { Menu.keys_in_menu = false; }

}  // namespace

const MenuPage kStatisticsPageCode = {.screen = kScreen, .load = Load, .show = Show, .hide = Hide};
