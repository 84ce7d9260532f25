// server/rules/mission_counters.h
//
// The figures of the running mission that its summary and the score page show, and how often it may still be saved.
// A saved game holds the record as it is.
#pragma once

#include <array>
#include <cstdint>

struct DCB;

// Enemies are counted by what they were.
enum class UnitKind { kSoldier, kGroundVehicle, kBoat, kAircraft, kGun, kOther };

struct MissionStats {
    int32_t bonus_earned;    // objectives met ...
    int32_t bonus_possible;  // ... of so many
    int32_t enemy_total;
    std::array<int32_t, 6> enemies;         // destroyed, by UnitKind
    std::array<int32_t, 2> team_units;      // of the player's own team that were lost: to him, and to others
    std::array<int32_t, 2> friendly_units;  // the same for those of no team

    // The points of the objectives, then of the enemies by UnitKind.
    std::array<int32_t, 7> points;
};

struct MissionCounterBlock {
    MissionStats stats;
    uint8_t saves_allowed;
    uint8_t saves_left;
    uint8_t loads_done;  // not shown

    // The script's "autogain", "forceanim" and "colorfade", in a saved game alone.
    uint8_t has_fixed_gain;
    int32_t forced_anim, color_fade;

    std::array<uint8_t, 40> spare;
};
static_assert(sizeof(MissionCounterBlock) == 132);

inline MissionCounterBlock MissionCounters;

// Notes how many objectives the mission has.
void server_CountObjectives();

// An objective was met. Alone only.
void server_CountEventScore(int32_t points);

// Counts an enemy that has come into the mission, or come back.
void server_TallyObject(const DCB& object);

// Counts an object that was destroyed; the killer may be null.
void server_TallyKill(const DCB& victim, const DCB* killer);
