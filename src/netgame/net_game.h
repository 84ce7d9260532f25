// netgame/net_game.h
//
// The game's network context: what kind of game is running and which role this machine has in it.
// A single-player game is hosted too: a host with a local player and no network.
#pragma once

#include <array>
#include <cstdint>

class TarnNPManager;

enum class ConnectType : int32_t { kNone = 0, kOnline = 1, kLan = 2, kDirect = 3 };

// The codes that missions and packets name a game's rules by.
enum class GameType : uint32_t {
    kDeathmatch = 0,
    kKingOfTheHill = 1,
    kDeathmatchVariant = 8,
    kTeamDeathmatch = 0x10000,
    kTeamKingOfTheHill = 0x10001,
    kAttackAndDefend = 0x10002,
    kCaptureTheFlag = 0x10004,
    kFlagball = 0x10008,
    kAdvanceAndSecure = 0x10010,
    kCoop = 0x10020,
    kCoopVariant = 0x30020,
    kConquerAndControl = 0x50010,
    kSearchAndDestroy = 0x90002,
};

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
    bool networked = false;
    bool is_host = false;           // runs the world: a server, or a single-player game
    bool has_local_player = false;  // every machine in a game but a dedicated server
    GameType game_type = GameType::kDeathmatch;
    bool allow_sniper_scope_zoom = true;  // the host's "mp_allowsniperscopezoom"

    int32_t server_player_count = 0;  // as the host counts them
    int32_t client_player_count = 0;  // in the list that a client was sent
    int32_t max_players = 0;
    NetPacketRecord last_packet;

    TarnNPManager* manager = nullptr;  // from net_Init to net_Shutdown

    bool IsClient() const { return networked && !is_host; }
};

inline NetGameContext NetGame;

// Starts the network layer. False when it cannot start.
bool net_Init();

// May be called again and again, and without net_Init.
void net_Shutdown();

// Makes the network library's log callbacks follow sys_StartSwitches.connect_log.
void net_UpdateLogCallbacks();

// Prepares the client's record of the end-of-game statistics.
void client_InitGameOverStats();

// Clears the packet and byte counts of the running game's links.
void net_ResetCounters();
