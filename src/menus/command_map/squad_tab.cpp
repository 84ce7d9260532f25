// menus/command_map/squad_tab.cpp
//
// The player's side: whom he may take into his squad, whose squad he may join, and the fire teams of his own.
#include "code/dcb.h"
#include "hud/draw.h"
#include "hud/hud_colors.h"
#include "hud/marks/name_tags.h"
#include "menus/command_map/command_map.h"
#include "menus/command_map/tabs.h"
#include "netgame/client_requests.h"
#include "platform/time.h"

namespace {

constexpr const char* kScreen = kCommandMapScreen;
constexpr uint32_t kShownAsAskedMs = 1000;
constexpr uint8_t kColors = 14;
constexpr int kColorMargin = 2;  // pixels

enum Column { kRecruit, kJoin, kName, kClass, kColor, kLeader, kFireTeam };

// What a click in his row may do; kept with the cell kJoin. With kName goes the time until which he shows as recruited.
constexpr intptr_t kMayRecruit = 0x1, kMayJoin = 0x2;

DrawnTable g_table("TEAMLIST");

bool IsListed(const ClientPlayerEntry& entry) { return cmap_IsTeamMate(entry) && !entry.spectator && entry.soldier; }

int FindRow(const _TableWnd& table, uint8_t number) {
    for (int row = 0; row < table.GetRowCount(); ++row) {
        if (table.GetRowValue(row) == number) return row;
    }
    return -1;
}

uint8_t PlayerOf(const _TableWnd& table, int row) { return static_cast<uint8_t>(table.GetRowValue(row)); }

const char* RecruitMark(intptr_t offers) { return offers & kMayRecruit ? "0" : "-"; }

void WriteRow(_TableWnd& table, int row, uint8_t number) {
    const ClientPlayerEntry& entry = client_PlayerList[number];
    const uint8_t own = NetGame.local_player_no, own_leader = cmap_OwnEntry().leader;
    const bool leads_him = number == own_leader;
    const bool recruitable = entry.leader == kNoLeader && number != own && !leads_him;
    const bool joinable = number == own ? own_leader != kNoLeader : entry.leader != own;
    const intptr_t offers = (recruitable ? kMayRecruit : 0) | (joinable && !leads_him ? kMayJoin : 0);
    const ClientPlayerEntry* leader = client_EntryAt(entry.leader);

    table.SetCellText(row, RecruitMark(offers), kRecruit);
    table.SetCellText(row, !joinable ? "-" : leads_him ? "1" : "0", kJoin);
    table.SetCellText(row, entry.name.view(), kName);
    table.SetCellText(row, menu_ClassName(entry.soldier->char_class), kClass);
    table.SetCellText(row, leader && entry.leader != kNoLeader ? leader->name.view() : "", kLeader);
    table.SetCellText(row, squadtab_FireTeamName(entry.fire_team), kFireTeam);
    table.SetCellValue(row, kJoin, offers);
}

void EnableTabs() {
    const auto follows = [](const ClientPlayerEntry& entry) {
        return IsListed(entry) && entry.leader == NetGame.local_player_no;
    };
    const bool plays = NetGame.networked && !cmap_OwnEntry().spectator;
    menu_Enable(kScreen, "RADIO_TAB_ORDERS", plays && std::ranges::any_of(client_PlayerList, follows));
    menu_Enable(kScreen, "RADIO_TAB_PLAYERS", NetGame.networked);
    menu_Enable(kScreen, "RADIO_TAB_TEAM", plays && NetGame.IsTeamGame());
    menu_Enable(kScreen, "RADIO_TAB_RULES", plays);
}

// What he does

void Press(_TableWnd& table, const CellMsg& cell) {
    const uint8_t number = PlayerOf(table, cell.row);
    const intptr_t offers = table.GetCell(cell.row, kJoin)->value.number;
    if (cell.column == kRecruit && offers & kMayRecruit) {
        client_SendRecruit(number);
        table.SetCellText(cell.row, "1", kRecruit);
        table.SetCellValue(cell.row, kName, pl_Ticks() + kShownAsAskedMs);
    }
    if (cell.column == kJoin && offers & kMayJoin) client_SendJoinFireteam(number);
    if (cell.column == kColor) {
        uint8_t& color = client_PlayerList[number].color;
        color = (color + 1) % kColors;
    }
}

void DrawExtras(_TableWnd& table, const CellMsg& cell) {
    const auto asked_until = static_cast<uint32_t>(table.GetCell(cell.row, kName)->value.number);
    if (cell.column == kRecruit && asked_until != 0 && static_cast<int32_t>(pl_Ticks() - asked_until) >= 0) {
        table.SetCellText(cell.row, RecruitMark(table.GetCell(cell.row, kJoin)->value.number), kRecruit);
        table.SetCellValue(cell.row, kName, 0);
    }
    if (cell.column != kColor) return;
    const ClientPlayerEntry& entry = client_PlayerList[PlayerOf(table, cell.row)];
    const WndRect& box = cell.pixels;
    cmap_FillPixels(
        hud_SquadColor(entry.color).value_or(hud_TeamColor(entry.team)) | kOpaque,
        {box.left + kColorMargin, box.top + kColorMargin, box.right - kColorMargin, box.bottom - kColorMargin});
}

void OnCell(WndCode code, const WndMsg& message, intptr_t) {
    _TableWnd* table = g_table.Find();
    if (!table) return;
    if (code == kWndDrawCell) return g_table.Draw(static_cast<const CellMsg&>(message), DrawExtras);
    if (const CellMsg* cell = g_table.Pressed(code, message)) Press(*table, *cell);
}

void OnAddToFireTeam(WndCode code, const WndMsg&, intptr_t fire_team) {
    const _TableWnd* table = g_table.Find();
    if (code != kWndActivate || !table) return;
    ClientSetFireteams request = {.fire_team = static_cast<uint8_t>(fire_team)};
    for (int row = table->GetSelectedRow(); row >= 0; row = table->GetNextSelectedRow(row)) {
        const ClientPlayerEntry* entry = client_EntryAt(PlayerOf(*table, row));
        if (entry && entry->leader == NetGame.local_player_no) request.members.Add(PlayerOf(*table, row));
    }
    if (request.members.count > 0) net_SendToHost(request);
}

void OnTab(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    maptab_Use(nullptr);
    cmap_TeamList();
}

}  // namespace

std::string squadtab_FireTeamName(int fire_team) {
    constexpr const char* kKeys[] = {"STR_CMAP_FIRETEAMA", "STR_CMAP_FIRETEAMB", "STR_CMAP_FIRETEAMC"};
    return fire_team >= 1 && fire_team <= std::ssize(kKeys) ? cmap_Text(kKeys[fire_team - 1]) : "";
}

void squadtab_Load() {
    menu_Listen(kScreen, {{"TEAMLIST", kWndCellEvent, OnCell},
                          {"ADDTO_NO_FIRETEAM", kWndActivate, OnAddToFireTeam, 0},
                          {"ADDTO_FIRETEAM_A", kWndActivate, OnAddToFireTeam, 1},
                          {"ADDTO_FIRETEAM_B", kWndActivate, OnAddToFireTeam, 2},
                          {"ADDTO_FIRETEAM_C", kWndActivate, OnAddToFireTeam, 3},
                          {"RADIO_TAB_TEAM", kWndActivate, OnTab}});
}

void squadtab_Show() {
    if (_TableWnd* table = g_table.Find()) table->DeleteRow(-1);
    cmap_TeamList();
}

void cmap_TeamList() {
    _TableWnd* table = g_table.Find();
    if (!table) return;
    for (int number = 0; number < std::ssize(client_PlayerList); ++number) {
        if (!IsListed(client_PlayerList[number])) continue;
        const int row = FindRow(*table, static_cast<uint8_t>(number));
        WriteRow(*table, row >= 0 ? row : table->AddRow("0", number), static_cast<uint8_t>(number));
    }
    for (int row = table->GetRowCount() - 1; row >= 0; --row) {
        if (!IsListed(client_PlayerList[PlayerOf(*table, row)])) table->DeleteRow(row);
    }
    EnableTabs();
}
