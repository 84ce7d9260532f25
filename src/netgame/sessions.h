// netgame/sessions.h
//
// Opening a game for players. A session and its players outlive its missions; net_CloseConnection ends it.
//
//     net_SetConnectType(ConnectType::kNone);
//     net_SetRole(SessionRole::kPlayingHost);
//     net_SetUpSocket(SocketMode::kSinglePlayer);
//     net_CreateSession(description, host);
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "netgame/net_game.h"
#include "session/game_record.h"

struct SessionDescription {
    std::string name;
    int32_t max_players = 1;
    GameType game_type = GameType::kCoop;
    uint32_t attributes = 0;  // as "mpattrib"
};

// What a player says of himself when he joins; a host says it too.
struct JoinRecord {
    std::string player_name;
    std::array<SideChoice, 2> sides = {};
    int32_t wanted_team = -1;  // -1 = any
    bool spectate = false;
};

// Closes the socket of another mode first. False when none can be opened; a single-player game needs none.
bool net_SetUpSocket(SocketMode mode);
void net_TearDownSocket();

enum class CreateResult { kOk = 0, kRefused = -1, kNoNetwork = -2, kCannotHost = -3 };

// Ends the session that is running. The host's own player, if it has one, becomes player 0.
CreateResult net_CreateSession(const SessionDescription& description, const JoinRecord& host);
