// netgame/net_game.cpp
#include "netgame/net_game.h"

#include <memory>

#include "netgame/client.h"
#include "netgame/discovery.h"
#include "netgame/messages/to_host.h"
#include "netgame/receivers.h"
#include "netgame/sessions.h"
#include "netgame/status_icons.h"
#include "server/players.h"
#include "tarn/tarn_np_manager.h"

namespace {

std::unique_ptr<TarnNPManager> g_manager;
TarnConnectionRef g_connection;  // this machine's player's, to the host

}  // namespace

bool net_Init() {
    if (!g_manager) g_manager = std::make_unique<TarnNPManager>();
    NetGame.manager = g_manager.get();
    return true;
}

void net_Shutdown() {
    net_CloseConnection();
    net_TearDownSocket();
    NetGame.manager = nullptr;
    g_manager.reset();
}

void net_SetConnectType(ConnectType type) {
    NetGame.connect_type = type;
    NetGame.networked = type != ConnectType::kNone;
}

void net_SetRole(SessionRole role) {
    NetGame.is_host = role == SessionRole::kDedicated || role == SessionRole::kPlayingHost;
    NetGame.has_local_player = role == SessionRole::kClient || role == SessionRole::kPlayingHost;
}

void net_Pump() {
    if (!g_manager) return;
    g_manager->SetLoading(ClientSession.state == PlayerState::kLoading);
    g_manager->Pump();
}

int32_t net_GetLocalConnectionId() { return net_IsClientConnected() ? g_connection->Id() : 0; }

bool net_IsClientConnected() { return g_connection && g_connection->IsOpen(); }

void net_CloseConnection() {
    if (g_connection) g_connection->Close();
    g_connection.reset();
    if (g_manager) g_manager->StopHosting();
    server_ClearPlayerSlots();
    ClientSession = {};
}

CreateResult net_CreateSession(const SessionDescription& description, const JoinRecord& host) {
    if (!NetGame.is_host) return CreateResult::kRefused;
    if (!g_manager) return CreateResult::kNoNetwork;
    if (NetGame.socket_mode == SocketMode::kNone) return CreateResult::kCannotHost;
    net_CloseConnection();

    NetGame.game_type = description.game_type;
    NetGame.max_players = description.max_players + !NetGame.has_local_player;
    const TarnLocalLink link = g_manager->OpenLocalLink(server_Receive, client_Receive);
    g_connection = link.client_end;
    if (NetGame.has_local_player) NetGame.local_player_no = server_PlayerAdd(host, link.host_end)->number;
    if (NetGame.networked) net_OfferSession(description);
    return CreateResult::kOk;
}

void net_RequestCloseWithReason(const char* reason) {
    if (NetGame.IsClient() && g_connection) g_connection->Close({.text = AsFixedText{reason}});
}

int32_t net_SecondsSinceReceive() {
    return net_IsClientConnected() && g_connection->Link() ? g_connection->Link()->SilentMs() / 1000 : 0;
}

bool net_SendToHost(uint8_t id, ByteSpan body, TarnDelivery delivery) {
    return g_connection && g_connection->SendMessage(id, body, delivery);
}

void net_SendMessage(Audience audience, uint8_t id, ByteSpan body, TarnDelivery delivery) {
    for (SrvPlayer* player : server_Players()) {
        const bool chosen = audience.only ? player == audience.only : player->IsInGame();
        if (chosen && (audience.with_own_player || !player->IsLocal())) {
            player->connection->SendMessage(id, body, delivery);
        }
    }
}
