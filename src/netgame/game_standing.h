// netgame/game_standing.h
//
// How the game stands, as the host keeps telling its players. The head-up display shows it.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "core/fixed_text.h"

struct DCB;

// In "Team King of the Hill".
struct ZoneHold {
    int32_t seconds = 0;   // that the team has held the zone
    int32_t soldiers = 0;  // that it has there now
    void Fields(auto& io) { io(seconds, soldiers); }
};

struct GameStandingValues {
    std::array<ZoneHold, 2> holds = {};  // of teams 1 and 2
    int32_t koth_limit = 0;              // minutes of holding; a host goes by its own setting
    DCB* flag_carrier = nullptr;         // in the games with one flag
    int8_t defending_team = 0;           // in "attack and defend", whose objects are the targets

    // Of the last list of players' names.
    int32_t listed = 0;
    int32_t spectators = 0;  // among them
    int32_t survivors = 0;
    bool counts_survivors = false;

    int16_t breath_used = 0;  // by the local player under water, in quarters of a second

    FixedText<1024> briefing = {}, other_briefing = {};  // on a client
};
inline GameStandingValues GameStanding;

struct GameOverValues {
    struct Leader {
        FixedText<32> name;
        int32_t score;
        void Fields(auto& io) { io(name, score); }
    };
    int32_t winner = 0;  // a team
    bool no_winner = false;
    std::array<int32_t, 2> side_scores = {};
    std::array<Leader, 3> leaders = {};  // the best first
    uint32_t time = 0;                   // pl_Ticks, when the game ended

    // What everybody did, for the page of results.
    struct PlayerRow {
        std::string name;
        int32_t team;
        std::vector<int32_t> values;  // by `fields`; -1 is none
    };
    bool has_statistics = false;
    std::vector<int32_t> fields;  // numbers of ScoreField, a column each
    std::vector<PlayerRow> players;
};
inline GameOverValues GameOverResult;
