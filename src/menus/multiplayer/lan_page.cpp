// menus/multiplayer/lan_page.cpp
//
// The games on the local network: a search of half a minute lists them as they answer.
#include "browser/controls/list.h"
#include "browser/controls/spin_list.h"
#include "core/text/text.h"
#include "menus/movies.h"
#include "menus/multiplayer/pages.h"
#include "menus/multiplayer/pre_game.h"
#include "netgame/discovery.h"
#include "netgame/sessions.h"
#include "session/game_text.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"

namespace {

constexpr char kScreen[] = "LAN_MULTI_PLAYER";

bool g_searching = false;

_ListWnd* Games() { return menu_Find<_ListWnd>(kScreen, "LAN_GAME_LIST"); }

void ShowSearching(bool searching) {
    g_searching = searching;
    menu_Enable(kScreen, "LAN_SEARCH", !searching);
    menu_SetText(kScreen, "LAN_SEARCH", menu_PageText(searching ? "MP_STATUS_SEARCHING" : "MP_SEARCH"));
}

void EmptyList() {
    net_ClearDiscoveredSessions();
    if (_ListWnd* games = Games()) games->DeleteItem(-1);
}

std::string Describe(const TarnSessionRecord& game) {
    const std::string_view name = game.name, mission = game.short_text;
    if (mission.empty()) return text_Format("%s (%d/%d)", {name, game.players, game.max_players});
    return text_Format("%s - %s (%d/%d)", {name, mission, game.players, game.max_players});
}

void OnSearch(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    EmptyList();
    net_SetConnectType(ConnectType::kLan);
    net_SetRole(SessionRole::kClient);
    if (!net_SetUpSocket(SocketMode::kLanClient)) return;
    net_StartSessionSearch();
    ShowSearching(true);
}

// The list holds the found games in their order.
void Join() {
    const _ListWnd* games = Games();
    if (!games || games->GetSelectedCount() == 0) return;
    const auto chosen = static_cast<size_t>(games->GetSelectedIndex());
    if (chosen < net_DiscoveredSessions().size()) premenu_Join(net_DiscoveredSessions()[chosen]);
}

void OnJoin(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) Join();
}

void OnGame(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndItemPressed) menu_Enable(kScreen, "LAN_JOINGAME");
    if (code == kWndItemChosen) Join();
}

void OnPlayer(WndCode code, const WndMsg& message, intptr_t) {
    if (code == kWndSpinChanged)
        GameCfg.player_index = static_cast<int32_t>(static_cast<const ItemMsg&>(message).value);
}

void Load() {
    menu_Listen(kScreen, {{"LAN_SEARCH", kWndActivate, OnSearch},
                          {"LAN_JOINGAME", kWndActivate, OnJoin},
                          {"LAN_GAME_LIST", kWndItemPressed, OnGame},
                          {"PLAYERCHOICE", kWndSpinChanged, OnPlayer}});
    if (_ListWnd* games = Games()) games->ShowTags();
}

// Those with a name, and the one who plays now.
void ListPlayers() {
    auto* players = menu_Find<_SpinListWnd>(kScreen, "PLAYERCHOICE");
    if (!players) return;
    players->DeleteItem(-1);
    for (int index = 0; index < kProfileCount; ++index) {
        const bool unnamed = Profiles[index].flags & kProfileUnnamed;
        if (unnamed && index != GameCfg.player_index) continue;
        players->InsertItem(unnamed ? text_GetMenu("Menu", "CS_NONAME") : Profiles[index].name.c_str(), index);
    }
    players->SelectByValue(GameCfg.player_index);
}

void Show() {
    ListPlayers();
    EmptyList();
    ShowSearching(false);
    GameCfg.networkconnecttype = static_cast<int32_t>(ConnectType::kLan);
    menu_ShowBackgroundMovies(false, true);
}

void Hide() {
    net_StopSessionSearch();
    g_searching = false;
}

}  // namespace

const MenuPage kLanPage = {.screen = kScreen, .load = Load, .show = Show, .hide = Hide};

void lan_Tick() {
    if (!g_searching) return;
    net_Pump();
    if (_ListWnd* games = Games()) {
        int index = 0;
        for (const TarnNPSession& session : net_DiscoveredSessions()) {
            if (index == games->GetItemCount()) games->AddItem(Describe(session.record));
            ++index;
        }
    }
    if (!net_IsSearching()) ShowSearching(false);
}
