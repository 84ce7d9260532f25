// session/session.h
//
// What every room may ask about the running game: its clocks, how it stands, and the word that ends it.
// The settings that it was started with are in session/game_record.h, this machine's role in netgame/net_game.h.
#pragma once

#include <cstdint>

#include "core/fixed_text.h"

// The game's own second, by which all its timers count. A real one has 62.5.
inline constexpr int32_t kTicksPerSecond = 62;

// Why the game ends. The tick acts on it as its last step, and the menus choose their page by it.
enum class MissionCode : int32_t {
    kRunning = 0,
    kLeft = 1,      // by the player
    kQuit = 2,      // the whole program ends
    kGameOver = 3,  // on the host, without a restart
    kRestart = 4,
    kSystemError = 6,
    kNextMission = 8,  // another mission follows at once, and the player keeps what he carries
    kFirstDisconnect = 9,
    kOnlineServiceLost = 12,
    kLastDisconnect = 19,
    kBadMission = 20,  // it could not be loaded
};
inline MissionCode MissionState = MissionCode::kRunning;

// The ticks since the mission began that were not paused.
inline uint32_t gameTick = 0;

// Ticks left of the time limit; -1 when there is none. Only the host counts it down.
inline int32_t missionTimer = -1;

struct SessionClockState {
    bool paused = false;
    bool frozen = false;  // the world stands still behind a mission's summary
    uint32_t all_ticks = 0;
    uint32_t unpaused_ticks = 0;
    uint32_t running_ticks = 0;  // neither paused nor frozen
};
inline SessionClockState SessionClock;

enum class MissionResult : int32_t { kOpen = 0, kWon = 1, kLost = 2 };

// Begins afresh at every start and restart, before the mission's objects are made.
struct MissionRunState {
    MissionResult result = MissionResult::kOpen;
    uint32_t flags = 0;  // a win keeps them in the profile; no event sets any yet
    int32_t blue_kills = 0, green_kills = 0;

    bool end_sequence = false;     // the mission has ended, and its closing is being shown
    bool leave_requested = false;  // the summary was shown long enough

    bool cease_fire = false;       // ordered by the host
    bool movement_frozen = false;  // nobody orders that yet
};
inline MissionRunState MissionRun;

// What one mission hands to the next.
struct MissionHandOver {
    MissionCode ended_with = MissionCode::kRunning;
    bool player_carried = false;  // he keeps his inventory

    bool clock_carried = false;  // a networked host's time of day
    int32_t clock = 0, clock_step = 0;
};
inline MissionHandOver PreviousMission;

struct FrameCounts {
    int32_t this_second = 0;
    int32_t last_second = 0;
    uint32_t ticks_since_start = 0;  // paused or not
};
inline FrameCounts SessionFrames;

// Until the next one starts. GameRecord may name that already.
inline FixedText<63> RunningMissionName = {};
