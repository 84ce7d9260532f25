// menus/online/games.cpp
//
// The games that the service's pages hand over: to join, to host, and those of the local network among them.
#include "browser/http/url.h"
#include "core/files/expansion.h"
#include "core/switches.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "menus/multiplayer/hosting.h"
#include "menus/multiplayer/pages.h"
#include "menus/multiplayer/pre_game.h"
#include "menus/online/online.h"
#include "menus/online/online_screen.h"
#include "netgame/discovery.h"
#include "netgame/online/service.h"
#include "netgame/sessions.h"
#include "settings/game_cfg.h"
#include "settings/join_params.h"
#include "tarn/tarn_system.h"

namespace {

std::string g_chosen_server;  // the service's id of it
bool g_searching = false;
PlAddress g_lan_host;  // of the game on the local network that the service was asked about

// The service's own page waits behind the one that asked.
void GoBackToService() {
    if (!str_EqualNoCase(Menu.browser->GetScreenName(), kOnlineScreen)) Menu.browser->PopScreen();
    Menu.browser->DeleteWindow(kOnlineScreen, kOnlineContents);
}

void Host(const std::string& key) {
    if (!vhu_StartHostingOrPlaying(VhuState::kHosting, {.key = key})) return menu_ShowError(menu_PageText("VHEC17"));
    host_Start(hostpage_Missions(), ConnectType::kOnline);
}

void Join(const JoinParams& game) {
    const bool has_place = !game.address.empty();
    const std::string address = has_place ? game.address : tarn_IpToText(g_lan_host.ip);
    const std::string port = has_place ? game.port : std::to_string(g_lan_host.port);
    const std::string& server = game.server_id.empty() ? g_chosen_server : game.server_id;
    vhu_StartHostingOrPlaying(VhuState::kPlaying, {game.check, server});
    premenu_JoinOnline({.address = address,
                        .port = port,
                        .player_id = game.check,
                        .server_id = server,
                        .report_minutes = game.number});
}

}  // namespace

void online_LogConnect(std::string_view what, std::string_view url) {
    if (sys_StartSwitches.connect_log)
        tarn_AppendLine("_connectlog.txt", text_Format("%s : %s \"%s\"", {tarn_TimeString(), what, url}));
}

void online_OnJoinTitle(std::string_view title) {
    const std::optional<JoinParams> game = cfg_ParseJoinParams(title);
    if (!game) return;
    Menu.browser->SaveCookies("vh_cdata.coo");
    game->host_key ? Host(*game->host_key) : Join(*game);
}

void online_OnServerChosen(std::string_view id) { g_chosen_server = id; }

void online_AskToHost() {
    Menu.browser->SetCookie("PLoad", "");
    Menu.browser->SetCookie("EXP", sys_ExpansionFolder);
    const std::optional<std::string> url = Menu.browser->GetVariable("@HOST_URL@");
    if (!url) return;
    online_LogConnect("HTTP hosting with", *url);
    Menu.browser->OpenURL(*url, false, PageOrigin::kRemote);
    GoBackToService();
}

void online_OnLanSearch() {
    Menu.browser->SetLanSessions({});
    net_ClearDiscoveredSessions();
    if (NetGame.socket_mode == SocketMode::kNone && !net_SetUpSocket(SocketMode::kOnline)) return;
    net_StartSessionSearch();
    g_searching = true;
}

void online_FollowLanSearch() {
    if (!g_searching) return;
    net_Pump();
    const std::span<const TarnNPSession> found = net_DiscoveredSessions();
    if (found.size() != Menu.browser->GetLanList().size()) {
        std::vector<LanSession> sessions;
        for (const TarnNPSession& session : found)
            sessions.push_back({std::string(session.record.name.view()), session.IdText()});
        Menu.browser->SetLanSessions(std::move(sessions));
    }
    g_searching = net_IsSearching();
}

// The service's page answers with the game's title, as for any other.
void online_OnLanJoin(std::string_view session_id) {
    const TarnNPSession* session = net_FindSessionByName(session_id);
    std::string url = Menu.browser->GetVariable("@JOINLAN_URL@").value_or("");
    if (!session || url.empty()) return;
    g_lan_host = session->address;
    g_chosen_server = session_id;
    str_ReplaceNoCase(url, "@GSID@", url_Escape(session_id));
    online_LogConnect("HTTP joining with", url);
    Menu.browser->OpenURL(url, false, PageOrigin::kRemote);
    GoBackToService();
}
