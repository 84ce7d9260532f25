// netgame/net_game.cpp
#include "netgame/net_game.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "core/state.h"
#include "core/switches.h"
#include "netgame/client.h"
#include "netgame/discovery.h"
#include "netgame/joining.h"
#include "netgame/line_quality.h"
#include "netgame/messages/to_host.h"
#include "netgame/player_list.h"
#include "netgame/receivers.h"
#include "netgame/sessions.h"
#include "netgame/status_icons.h"
#include "server/host.h"
#include "server/joining/joining.h"
#include "server/players.h"
#include "server/server_setup.h"
#include "session/spectator.h"
#include "settings/game_cfg.h"
#include "tarn/tarn_np_manager.h"

namespace {

std::unique_ptr<TarnNPManager> g_manager;
TarnConnectionRef g_connection;  // this machine's player's, to the host
bool g_new_packet = false;       // nothing of it was handled yet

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

void net_UpdateLogCallbacks() {
    if (!g_manager) return;
    g_manager->connect_log.SetFileName("_connectlog.txt");
    g_manager->connect_log.Enable(sys_StartSwitches.connect_log);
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
    g_manager->SetLoading(NetGame.is_host ? !Server.mission_running : ClientSession.state == PlayerState::kLoading);
    g_new_packet = true;
    g_manager->Pump();
    ClientSession.disconnected = NetGame.IsClient() && g_connection && g_connection->State() == TarnState::kClosed;
}

void net_NoteForCrashDump(const TarnNPConnection& from, uint8_t id, ByteSpan body) {
    if (!from.Link()) return;  // this machine's own
    NetPacketRecord& packet = NetGame.last_packet;
    if (std::exchange(g_new_packet, false)) packet.size = packet.message_count = 0;
    const auto length = static_cast<int32_t>(body.size());
    const auto number = static_cast<size_t>(packet.message_count++);
    if (number < packet.messages.size()) packet.messages[number] = {id, length};
    packet.size += length;
}

int32_t net_GetLocalConnectionId() { return net_IsClientConnected() ? g_connection->Id() : 0; }

bool net_IsClientConnected() { return g_connection && g_connection->IsOpen(); }

void net_CloseConnection() {
    if (g_connection) g_connection->Close();
    g_connection.reset();
    if (g_manager) g_manager->StopHosting();
    server_CloseQueue();
    server_ClearPlayerSlots();
    ClientSession = {};
    net_OwnLine = {};
    spectate_Switch(false);
}

CreateResult net_CreateSession(const SessionDescription& description, const JoinRecord& host) {
    if (!NetGame.is_host) return CreateResult::kRefused;
    if (!g_manager) return CreateResult::kNoNetwork;
    if (NetGame.socket_mode == SocketMode::kNone) return CreateResult::kCannotHost;
    net_CloseConnection();
    g_manager->SetSendDelay(0);
    stats_ResetGameCounters();

    NetGame.game_type = description.game_type;
    NetGame.max_players = description.max_players + !NetGame.has_local_player;
    const TarnLocalLink link = g_manager->OpenLocalLink(server_Receive, client_Receive);
    g_connection = link.client_end;
    client_PlayerList.fill({});
    NetGame.client_player_count = 0;
    if (NetGame.has_local_player) NetGame.local_player_no = server_PlayerAdd(host, link.host_end)->number;
    if (NetGame.networked) net_OfferSession(description);
    return CreateResult::kOk;
}

bool net_JoinSession(const TarnNPSession& session, const JoinRecord& player) {
    if (!g_manager || NetGame.is_host) return false;
    net_CloseConnection();
    g_manager->SetPacketSize(GameCfg.mpmaxpacketsize);
    g_manager->SetSendDelay(0);
    Joining = {.stage = JoinStage::kVerifying};
    client_PlayerList.fill({});
    NetGame.client_player_count = 0;
    const auto request = [player](uint64_t challenge) { return net_MakeJoinRequest(player, challenge); };
    g_connection = g_manager->Join(session.address, request, client_Receive);
    return g_connection != nullptr;
}

JoinProgress net_GetJoinProgress() {
    if (!g_connection) return {};
    JoinProgress progress = Joining;
    if (g_connection->State() == TarnState::kJoining) progress.stage = JoinStage::kConnecting;
    if (g_connection->State() == TarnState::kClosed) progress.stage = JoinStage::kFailed;
    return progress;
}

std::string net_ReportConnectError() { return g_connection ? net_DescribeEnding(*g_connection) : ""; }

void net_RequestCloseWithReason(const char* reason) {
    if (NetGame.IsClient() && g_connection) g_connection->Close({.text = AsFixedText{reason}});
}

const TarnUdpLink* net_HostLink() { return net_IsClientConnected() ? g_connection->Link() : nullptr; }

uint32_t net_RoundTripTicks() { return net_HostLink() ? net_HostLink()->RoundTrip() / kTickMs : 0; }

FixVec3 net_WayUntilAShotArrives(FixVec3 motion, uint32_t most_ticks) {
    constexpr uint32_t kTicksToLook = 1;  // that the shooter sees it after the word of it has come
    const auto ticks = static_cast<int32_t>(std::min(net_RoundTripTicks() + kTicksToLook, most_ticks));
    return {ticks * motion.x, ticks * motion.y, 0};
}

int32_t net_SecondsSinceReceive() { return net_HostLink() ? net_HostLink()->SilentMs() / 1000 : 0; }

bool net_SendToHost(uint8_t id, ByteSpan body, TarnDelivery delivery) {
    return g_connection && g_connection->SendMessage(id, body, delivery);
}

void net_SendMessage(Audience audience, uint8_t id, ByteSpan body, TarnDelivery delivery) {
    for (SrvPlayer* player : server_Players()) {
        // What he missed between the world's being sent and his entering it would never be made good.
        const bool prepares = player->has_world && delivery == TarnDelivery::kReliable;
        const bool chosen = audience.only ? player == audience.only : player->IsInGame() || prepares;
        if (chosen && (audience.with_own_player || !player->IsLocal())) {
            player->connection->SendMessage(id, body, delivery);
        }
    }
}
