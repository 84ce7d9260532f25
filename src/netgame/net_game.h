// netgame/net_game.h
//
// The game's network context: what kind of game is running and which role this machine has in it.
// A single-player game is hosted too: a host with a local player and no network.
//
// "Client" has two meanings, so ask for the one you mean: `has_local_player` (this machine shows the game to
// somebody) or IsClient() (the world is run elsewhere).
#pragma once

#include <array>
#include <cstdint>

#include "core/types.h"
#include "netgame/game_type.h"

class TarnNPManager;
class TarnUdpLink;

enum class ConnectType : int32_t { kNone = 0, kOnline = 1, kLan = 2, kDirect = 3 };
enum class SessionRole : int32_t { kNone = 0, kDedicated = 1, kClient = 2, kPlayingHost = 3 };
enum class SocketMode : int32_t { kNone = 0, kSinglePlayer = 1, kLanClient = 2, kLanHost = 3, kOnline = 4 };

// The packet that was handled last, for the crash dump.
struct NetPacketRecord {
    struct Message {
        int32_t id = 0;
        int32_t length = 0;
    };

    int32_t size = 0;  // bytes
    int32_t message_count = 0;
    std::array<Message, 256> messages;  // a longer packet keeps its first
};

struct NetGameContext {
    ConnectType connect_type = ConnectType::kNone;
    SocketMode socket_mode = SocketMode::kNone;
    bool networked = false;
    bool is_host = false;           // runs the world: a server, or a single-player game
    bool has_local_player = false;  // every machine in a game but a dedicated server
    GameType game_type = GameType::kDeathmatch;
    bool allow_sniper_scope_zoom = true;  // the host's "mp_allowsniperscopezoom"

    uint8_t local_player_no = 0;      // below 128: it is the top of the ids of his rounds
    int32_t server_player_count = 0;  // as the host counts them
    int32_t client_player_count = 0;  // in the list that a client was sent
    int32_t max_players = 0;          // a dedicated server's own place counts
    NetPacketRecord last_packet;

    TarnNPManager* manager = nullptr;  // from net_Init to net_Shutdown

    bool IsClient() const { return networked && !is_host; }
    bool IsNetworkHost() const { return networked && is_host; }
    bool IsSinglePlayer() const { return !networked && is_host; }
    bool IsDedicated() const { return networked && is_host && !has_local_player; }
    bool IsTeamGame() const { return game_IsTeamGame(game_type); }
    bool HasSides() const { return !networked || IsTeamGame(); }  // else a soldier's team means nothing
};

inline NetGameContext NetGame;

// Starts the network layer, which needs no network for that. False when it cannot start.
bool net_Init();

// May be called again and again, and without net_Init.
void net_Shutdown();

// These keep `networked`, `is_host` and `has_local_player` in step.
void net_SetConnectType(ConnectType type);
void net_SetRole(SessionRole role);

// Does all of the network's work once, and never waits: what has arrived is handed to the handlers of the host and
// the client. Their answers over the local link arrive with the next call. Call it in every tick, and between the
// steps of a long load.
void net_Pump();

// The `net_id` of this machine's player; 0 without a connection.
int32_t net_GetLocalConnectionId();

bool net_IsClientConnected();

// From this machine's player to the host. Null when the host is here, or there is none.
const TarnUdpLink* net_HostLink();

// How long a word to the host and its answer take; 0 without a line.
uint32_t net_RoundTripTicks();

// Only the host's rounds hurt, and they fly once word of the shot has come to it. So a client shows what others move
// so far ahead of the host's word as it gets until then, or whoever aims at it would miss. What stops or turns has to
// come back from there: hence `most_ticks`.
FixVec3 net_WayUntilAShotArrives(FixVec3 motion, uint32_t most_ticks);

// Leaves the game, and on a host ends it.
void net_CloseConnection();

// Tells the host why this player goes. Nothing in a single-player game, which ends by itself.
void net_RequestCloseWithReason(const char* reason);

// Has comings and goings written to "_connectlog.txt", or no longer, by sys_StartSwitches.connect_log.
void net_UpdateLogCallbacks();
