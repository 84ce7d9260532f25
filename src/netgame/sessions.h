// netgame/sessions.h
//
// Opening a game for players, and joining one. A session and its players outlive its missions; net_CloseConnection
// ends it, or leaves it.
//
//     net_SetConnectType(ConnectType::kLan);                  net_SetConnectType(ConnectType::kLan);
//     net_SetRole(SessionRole::kPlayingHost);                 net_SetRole(SessionRole::kClient);
//     net_SetUpSocket(SocketMode::kLanHost);                  net_SetUpSocket(SocketMode::kLanClient);
//     net_CreateSession(description, host);                   net_JoinSession(found, player);
//     state_Switch(&kGameLoopState);                          do net_Pump(); while
//     (net_GetJoinProgress().IsUnderWay());
//
// A client finds sessions with netgame/discovery.h, and enters the game loop once he is admitted.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "netgame/net_game.h"
#include "session/game_record.h"

struct TarnNPSession;

struct SessionDescription {
    std::string name;
    int32_t max_players = 1;
    GameType game_type = GameType::kCoop;
};

// What a player says of himself when he joins; a host says it too.
struct JoinRecord {
    std::string player_name;
    std::array<SideChoice, 2> sides = {};
    int32_t wanted_team = -1;  // -1 = any
    bool spectate = false;
    bool auto_medic = true;
    uint32_t online_id = 0;  // as the online service calls him in this game

    // What he was told of a game that asks for it. They never leave this machine.
    std::string game_password = {}, side_password = {}, spectator_password = {};
};

// Closes the socket of another mode first. False when none can be opened; a single-player game needs none.
bool net_SetUpSocket(SocketMode mode);
void net_TearDownSocket();

enum class CreateResult { kOk = 0, kRefused = -1, kNoNetwork = -2, kCannotHost = -3 };

// Ends the session that is running. The host's own player, if it has one, becomes player 0.
CreateResult net_CreateSession(const SessionDescription& description, const JoinRecord& host);

// Joining

enum class JoinStage : uint8_t {
    kNone,
    kConnecting,  // the host has not answered yet
    kVerifying,   // he has, and makes up his mind
    kQueued,      // the game is full
    kAdmitted,    // he may enter the game loop
    kFailed,      // net_ReportConnectError says why
};

struct JoinProgress {
    JoinStage stage = JoinStage::kNone;
    int32_t place = 0, queue_length = 0;  // in the queue, from 1
    uint32_t waiting_since = 0;           // pl_Ticks, when he was queued

    bool IsUnderWay() const { return stage >= JoinStage::kConnecting && stage <= JoinStage::kQueued; }
};

// Leaves another session first. False without a socket. Nothing but the connection's own time limits ends the wait.
bool net_JoinSession(const TarnNPSession& session, const JoinRecord& player);
JoinProgress net_GetJoinProgress();

// Why the last connection to a host came to nothing, or has ended, for the player to read.
std::string net_ReportConnectError();
