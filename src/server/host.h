// server/host.h
//
// The host's part in a mission: its steps of the start, its share of every tick, and the end. All of it does nothing
// on a machine that is not the host.
#pragma once

#include <array>
#include <cstdint>

struct ServerValues {
    bool mission_running = false;  // from the end of its loading to its end
    bool mission_ended = false;
    bool game_over = false;  // of a network game: the result is shown
    uint32_t game_over_tick = 0;
    int32_t start_delay = 0;  // ticks; network games only
    uint32_t start_mark = 0;  // pl_Ticks when the mission began
    int32_t missions_started = 0;
    std::array<int32_t, 4> team_wins = {};  // of teams 1 to 4, in all missions of the game

    // Players whose mission, weapons, ammunition or classes were not the host's, since the program started.
    std::array<int32_t, 4> wrong_data_punted = {}, wrong_data_let_in = {};

    // Ordered at the host's console.
    bool stop_ai = false;  // holds the mission's script
    bool halted = false;   // holds the whole world

    int32_t targets[2] = {};  // to destroy, of teams 1 and 2
    int32_t flags[2] = {};    // to capture, likewise

    // Switches of the host's keys.
    bool screen_shown = false;
    bool screen_list_page = false;
    bool last_game = false;
    bool locked = false;
};

inline ServerValues Server;

// Whether the rules count: the mission has begun for its players, has not ended, and is not halted.
inline bool server_GameGoesOn() { return Server.mission_running && Server.start_delay <= 0 && !Server.halted; }

// The start, in this order

void server_FreeMissionLists();  // the mission has not begun and not ended
void server_PumpNetwork();       // net_Pump, on a network game's host only; between any two steps
void server_ResetPlayerScores();
void server_SetupLocalPlayer();  // the host's own record, from GameRecord
void server_InitMissionCounters();

// Alone: takes the soldier that the mission's player start has made, and completes him.
void server_CreatePlayerObjects();

void server_CountMissionObjects();  // once `mission_running` is set

// Playing

// Requests that came while the mission loaded.
void server_AnswerEarlyRequests();

// The mission's script and events, the players' timers, and what the players are told.
void server_Tick();

inline constexpr int32_t kSinglePlayerWon = 1, kSinglePlayerLost = 2;

// The result is the team that has won, 0 for none; alone, 1 is a win and all else a loss. Only the first call counts.
// One that comes while the mission loads takes effect in its first tick.
void server_MissionEnd(int32_t result);
void server_ForceMissionEnd();

// After the soldiers were freed.
void server_ResetPlayersForMission();

// On a network game's host, when it goes on to the next mission: after each half of a mission that is played
// twice, the teams change sides.
void server_SwapSidesIfDue();
