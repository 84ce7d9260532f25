// menus/command_map/orders_tab.cpp
//
// A leader puts an order together from five lists, and keeps those that hold before his eyes. A player or a fire team
// has one order at a time.
#include <algorithm>
#include <array>
#include <vector>

#include "browser/controls/list.h"
#include "code/dcb_pool.h"
#include "code/objects/objectives.h"
#include "hud/instruments/status_texts.h"
#include "hud/marks/objective_panels.h"
#include "menus/command_map/tabs.h"
#include "menus/command_map/waypoints.h"
#include "menus/go_codes.h"
#include "netgame/client_requests.h"
#include "weapons/local_player.h"

namespace {

constexpr const char* kScreen = kCommandMapScreen;

enum List { kWho, kWhat, kWhere, kHow, kUntil };
constexpr std::array kLists = {"GROUP", "COMMAND_ORDER", "LOCATION", "DIRECTIONAL", "WAITFOR"};
constexpr bool IsOptional(int list) { return list >= kHow; }  // its first item says nothing

// Values of the items. Below these, a number stands for a player.
constexpr intptr_t kFireTeams = 0x10000000;
// Those of places. Below these, a number stands for a goal of the mission.
constexpr intptr_t kObjectives = 0x10000000, kWaypoints = 0x20000000, kMembers = 0x40000000;
constexpr intptr_t kOwnPlace = kWaypoints + kNoHandle;

enum Column { kTakeBack, kText };

struct Order {
    intptr_t target;                              // the value of its item in kWho
    std::array<intptr_t, kLists.size()> choices;  // values: who and where are listed anew at each visit
};
std::vector<Order> g_orders;  // each with a row, whose value is its target

_ListWnd* ListOf(int list) { return menu_ListOf(kScreen, kLists[list]); }
_TableWnd* Table() { return menu_Find<_TableWnd>(kScreen, "CURRENT_ORDERS"); }

bool IsMember(const ClientPlayerEntry& entry) {
    return cmap_IsTeamMate(entry) && entry.leader == NetGame.local_player_no;
}

void ForEachMember(auto visit) {
    for (int number = 0; number < std::ssize(client_PlayerList); ++number) {
        if (IsMember(client_PlayerList[number])) visit(client_PlayerList[number], static_cast<uint8_t>(number));
    }
}

OrderRecipients RecipientsOf(intptr_t target) {
    OrderRecipients to = {.kind = target >= kFireTeams ? OrderKind::kToFireteam : OrderKind::kToPlayer};
    ForEachMember([&](const ClientPlayerEntry& member, uint8_t number) {
        if (to.kind == OrderKind::kToPlayer ? number == target : member.fire_team == target - kFireTeams)
            to.members.Add(number);
    });
    return to;
}

// The lists

void FillWho(_ListWnd& list) {
    std::array<bool, 4> listed = {true};  // by fire team; 0 is none
    ForEachMember([&](const ClientPlayerEntry& member, uint8_t number) {
        if (member.fire_team < listed.size() && !std::exchange(listed[member.fire_team], true))
            list.AddItem(squadtab_FireTeamName(member.fire_team), kFireTeams + member.fire_team);
        list.AddItem(member.name.view(), number);
    });
}

void FillWhere(_ListWnd& list) {
    list.AddItem(cmap_Text("MYPOSITION"), kOwnPlace);
    for (const DCB* waypoint : waypoints_Own())
        list.AddItem(waypoint->name.view(), kWaypoints + dcb_GetHandle(waypoint));
    for (const DCB* point : dcb_Objectives()) {
        if (point->flags.Has(DcbFlag::kDead)) continue;
        list.AddItem(hud_ObjectiveName(*point), kObjectives + dcb_ObjectiveIndex(point));
    }
    for (int goal = 0; goal < LocalPlayer.goal_count; ++goal) {
        const DCB* place = LocalPlayer.goal_list[goal];
        const std::string name = place ? hud_GetWaypointName(*place) : "";
        if (!name.empty()) list.AddItem(name, goal);
    }
    ForEachMember(
        [&](const ClientPlayerEntry& member, uint8_t number) { list.AddItem(member.name.view(), kMembers + number); });
}

// A list without a choice shows its first item, and must mean it.
void ChooseFirstWhereNone() {
    for (int number = 0; number < std::ssize(kLists); ++number) {
        _ListWnd* list = ListOf(number);
        if (list && list->GetSelectedCount() == 0) list->SelectItem(0);
    }
}

void FillLists() {
    constexpr std::pair<int, void (*)(_ListWnd&)> kFilled[] = {{kWho, FillWho}, {kWhere, FillWhere}};
    for (const auto& [number, fill] : kFilled) {
        _ListWnd* list = ListOf(number);
        if (!list) continue;
        list->DeleteItem(-1);
        fill(*list);
    }
    ChooseFirstWhereNone();
}

// Orders

std::string ChosenText() {
    std::string text;
    for (int number = 0; number < std::ssize(kLists); ++number) {
        const _ListWnd* list = ListOf(number);
        if (!list || (IsOptional(number) && list->GetSelectedIndex() == 0)) continue;
        text += (text.empty() ? "" : "-") + std::string(list->GetItemText(list->GetSelectedIndex()));
    }
    return text;
}

int RowOf(const _TableWnd& table, intptr_t target) {
    for (int row = 0; row < table.GetRowCount(); ++row) {
        if (table.GetRowValue(row) == target) return row;
    }
    return -1;
}

void OnNewOrder(WndCode code, const WndMsg&, intptr_t) {
    const _ListWnd* who = ListOf(kWho);
    _TableWnd* table = Table();
    if (code != kWndActivate || !table || !who || who->GetSelectedCount() == 0) return;
    Order order = {.target = who->GetSelectedValue()};
    for (int number = 0; number < std::ssize(kLists); ++number) {
        if (const _ListWnd* list = ListOf(number)) order.choices[number] = list->GetSelectedValue();
    }

    std::erase_if(g_orders, [&](const Order& earlier) { return earlier.target == order.target; });
    g_orders.push_back(order);
    const int known = RowOf(*table, order.target), row = known >= 0 ? known : table->AddRow("", order.target);
    const std::string text = ChosenText();
    table->SetCellText(row, "0", kTakeBack);
    table->SetCellText(row, text, kText);
    client_SendOrder(text, RecipientsOf(order.target));
}

void TakeBack(_TableWnd& table, int row) {
    const intptr_t target = table.GetRowValue(row);
    client_SendOrder("", RecipientsOf(target));
    std::erase_if(g_orders, [&](const Order& order) { return order.target == target; });
    table.DeleteRow(row);
}

void ShowChoices(const Order& order) {
    for (int number = 0; number < std::ssize(kLists); ++number) {
        if (_ListWnd* list = ListOf(number)) list->SelectByValue(order.choices[number]);
    }
    ChooseFirstWhereNone();  // the man has left the squad, or the waypoint has gone
}

void OnOrder(WndCode code, const WndMsg& message, intptr_t) {
    _TableWnd* table = Table();
    if (code != kWndCellEvent || !table) return;
    const auto& cell = static_cast<const CellMsg&>(message);
    const bool pressed = cell.mouse == kWndLeftDown || cell.mouse == kWndLeftDouble;
    if (!pressed || cell.row < 0) return;
    const auto order = std::ranges::find(g_orders, table->GetRowValue(cell.row), &Order::target);
    if (cell.column == kText && order != g_orders.end()) ShowChoices(*order);
    if (cell.column == kTakeBack) TakeBack(*table, cell.row);
}

void OnGoCode(WndCode code, const WndMsg&, intptr_t go_code) {
    if (code != kWndActivate) return;
    net_SendToHost(ClientGoCode{.player_no = NetGame.local_player_no, .code = static_cast<uint8_t>(go_code)});
    cmap_AnnounceGoCode(LocalPlayer.dcb, {}, static_cast<int>(go_code));
}

void OnTab(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    maptab_Use("ORDERS_MAP");
    FillLists();
}

}  // namespace

void orderstab_Load() {
    orderstab_Forget();
    menu_Listen(kScreen, {{"RADIO_TAB_ORDERS", kWndActivate, OnTab},
                          {"NEW_ORDER", kWndActivate, OnNewOrder},
                          {"CURRENT_ORDERS", kWndCellEvent, OnOrder},
                          {"GOCODE_UNIFORM", kWndActivate, OnGoCode, 0},
                          {"GOCODE_VICTOR", kWndActivate, OnGoCode, 1},
                          {"GOCODE_WHISKEY", kWndActivate, OnGoCode, 2},
                          {"GOCODE_XRAY", kWndActivate, OnGoCode, 3},
                          {"GOCODE_YANKEE", kWndActivate, OnGoCode, 4},
                          {"GOCODE_ZULU", kWndActivate, OnGoCode, 5}});
    // Players name their waypoints.
    for (const char* window : {kLists[kWhere], "CURRENT_ORDERS"}) {
        if (auto* places = menu_Find<_StaticWnd>(kScreen, window)) places->ShowTags();
    }
}

void orderstab_Forget() {
    g_orders.clear();
    if (_TableWnd* table = Table()) table->DeleteRow(-1);
}
