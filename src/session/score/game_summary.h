// session/score/game_summary.h
//
// What the running game is about: its names, its limits and its scoring values. The host fills it, and sends it to
// a player who asks.
#pragma once

#include <cstdint>

#include "core/fixed_text.h"
#include "netgame/game_type.h"
#include "session/score/score_rules.h"
#include "tarn/field_buffer.h"

enum class SummaryKind : uint8_t {
    kKillLimit = 1,
    kZoneLimit = 2,
    kTargetsOfTeam1 = 3,
    kTargetsOfTeam2 = 4,
    kMaxScore = 5,
    kFlagsOfTeam1 = 6,
    kFlagsOfTeam2 = 7,
    kTimeLimit = 8,
    kObjectives = 9,
};

struct SummaryExtra {
    SummaryKind kind;
    int32_t value;

    void Fields(auto& io) { io(kind, value); }
    bool operator==(const SummaryExtra&) const = default;
};

struct GameSummaryRecord {
    bool valid = false;
    FixedText<31> server_name = {};
    FixedText<63> mission_name = {};
    GameType game_type = {};  // a client gets only its low byte
    uint8_t rules_slot = 0;
    uint8_t max_players = 0;
    uint32_t elapsed = 0;  // milliseconds that the game had run ...
    uint32_t made = 0;     // ... at this reading of pl_Ticks
    ScoreValues vars = {};
    TarnList<SummaryExtra, 8> extras;
};

inline GameSummaryRecord GameSummary;

// Fills GameSummary on the host; elsewhere it is left empty.
void stats_GameSummary();

// False when the summary is not valid or does not fit.
bool stats_PackGameSummary(const GameSummaryRecord& summary, BoundedWriter& out);

// Any bytes may be given: what is missing reads as 0.
GameSummaryRecord stats_UnpackGameSummary(ByteSpan bytes);

// How long the server's game has been running, in milliseconds; 0 without a summary.
uint32_t stats_GetPlayTime();
