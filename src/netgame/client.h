// netgame/client.h
//
// The player's side of a game: what the host has told him, and his share of every tick and of a mission's start.
// The player of a single-player game is told things the same way, over the local link.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "core/fixed_text.h"
#include "core/types.h"
#include "netgame/messages/to_clients.h"

struct DCB;
struct InvSlot;

// Where a player stands with the host.
enum class PlayerState : int32_t { kNone = 0, kLoading = 1, kPlaying = 6 };

inline constexpr uint8_t kNotRearming = 255;

struct ClientSessionValues {
    PlayerState state = PlayerState::kNone;
    bool choosing = false;  // weapons and spawn point, before his first entry: it blocks his keys. Never alone
    bool respawn_wait = false;
    bool hidden_observer = false;  // "!Poof!": he walks twice as fast

    bool world_halted = false;
    std::optional<uint8_t> hits;  // ServerWorldState's, as last told in this mission
    int32_t hit_counter = 0;      // not 0 = the host has just confirmed a hit of his
    uint16_t chosen_spawn = 0xFFFF;
    int32_t start_countdown = 0;  // seconds

    int32_t armoury_delay = 0;
    int32_t respawn_value = 0;
    uint8_t rearm_state = kNotRearming;  // 0 reloading, else waiting

    bool kill_list_shown = false;
    int32_t kill_list_page = 0;
    bool disconnected = false;

    // What a network client waits for while it loads.
    bool got_info = false, got_setup = false, got_mission = false, got_world = false, got_welcome = false;
    bool mission_ended = false;               // meanwhile
    int32_t clock = 0, clock_step = 0;        // the time of day in the game that he joins
    std::vector<TarnMessage> early_messages;  // about the world, which wait until he is in it

    ServerSpawnPoints spawns = {};  // while he is dead

    bool got_vehicle_list = false;
    ServerVehicleList vehicle_list = {};
};

inline ClientSessionValues ClientSession;

// Once a tick: the local player's upkeep, and what a network client owes the host.
void client_NetFrame();

// Puts camera, spectator view and HUD back as they are at a start.
void client_ResetView();

// His soldier has come back to life, with a weapon in hand.
void client_BeginNewLife();

// The host has put that slot into his hands.
void client_TakeUpSlot(InvSlot& slot);

// A mission's start

void client_FreeServerRecords();   // forgets what the host said of the last mission
void client_SetupPlayerSlots();    // netgame/player_list.h
void client_ClearMissionValues();  // after the mission has loaded
void client_PumpSession();         // net_Pump, on a network client only

// The host forbids the character attributes that GameRecord.realism switches off, and his clients follow him.
void client_ApplyRealismOptions();
void client_TakeRealismOptions(uint16_t char_options);  // as charattr_PackOptions has them

// On a network client. Each asks the host for something and waits for it; the host answers once his own mission runs.

enum class ClientWait { kArrived = 0, kMissionEnded = 1, kAborted = 3, kDisconnected = 4 };
ClientWait client_WaitMissionData();  // header, rules and places
ClientWait client_WaitBeginPlay();    // tiles and objects
ClientWait client_WaitWelcome();      // after client_SendEnterGame

// The host's two records of the session. Empty when the wait ended otherwise.
std::vector<uint8_t> client_FetchSessionInfo();
std::vector<uint8_t> client_FetchSessionSetup();

// What the host has said of the world while it was still loading here.
void client_TakeEarlyMessages();

// Texts and overlays

// Runs the line as a key action, found by its name. False when there is none.
bool client_RunTextCommand(std::string_view line);

void client_OpenWeaponMenu();
void client_DrawGameOverHook();

// Objects

// The host says that the object was destroyed: its hit points become 0, and its AI routine hears of it.
void dcb_SendEventByHandle(int32_t value, uint16_t handle);
