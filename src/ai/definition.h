// ai/definition.h
//
// How a computer-driven vehicle behaves: what it sees, whom it prefers, how fast it goes and what it fires. A
// definition is read from an ".aip" file when the first vehicle asks for it, and shared by all that name it until the
// next mission.
//
// The members have the names of their keywords. Units are those of code/dcb.h.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "core/flag_set.h"

enum class AiType : int32_t { kNone, kHelo, kGround, kOrganic };  // planes count as kHelo; boats and trains as kGround
enum class AiSubtype : int32_t { kStandard, kBoat, kPlane, kTrain };
enum class AiAlert : int32_t { kGreen, kYellow, kRed };
enum class TargetCategory : int32_t { kAir, kGround, kOrganics, kDecorations };

// The numbers are those of saved games. Hunting and returning to base have no routines: a vehicle idles in them.
enum class AiState : int32_t {
    kNone = 0,
    kHeloLand = 6,
    kHeloFollowWp,
    kHeloCombat,
    kHeloHunt,
    kHeloEvade,
    kHeloFormation,
    kHeloReturnToBase,
    kHeloDying,
    kHeloPretty,  // parked
    kHeloDead,
    kGroundFollowWp,
    kGroundCombat,
    kGroundEvade,
    kGroundFormation,
    kGroundReturnToBase,
    kGroundDying,
    kGroundPretty,
    kGroundDead,
};
inline constexpr int kAiStateCount = 24;

// "EVADE_FLAGS" (the first five) and "COMBAT_FLAGS".
enum class AiTactic : uint32_t {
    kFollowWp = 0x1,  // keeps to its route meanwhile
    kNoAction = 0x2,
    kFlee = 0x4,
    kNoCap = 0x8,       // attacks even whom many others attack
    kCounter = 0x10,    // answers a missile with flares
    kATeam = 0x20,      // walks its shots across the enemy
    kATeamLock = 0x40,  // fires a volley at one spot beside him
    kRcFire = 0x80,     // fires only when the mission says so
};

enum class AiWeaponFlag : uint32_t {
    kTurret = 0x1,
    kSlow = 0x2,  // the turret takes time to turn ...
    kFast = 0x4,  // ... or half of it
    kPitchLocked = 0x8,
    kPitchLockedMinus45 = 0x10,
};

struct AiWeaponDef {
    int32_t rounds;  // negative = no limit
    int32_t rate;    // ticks between two shots
    int32_t fov;
    int32_t range;  // 16.16; kept, and not asked
    FlagSet<AiWeaponFlag> flags;
    int32_t facing, pitch;
    uint8_t weapon;  // index of the ammunition; 0 = there is no such weapon
};

inline constexpr int kMostAiSkill = 4;

struct AiDef {
    std::string name;  // of the file
    AiType type;
    AiSubtype subtype;
    AiAlert alert;
    int32_t aim_skill, drive_skill;  // 0 to kMostAiSkill

    // Seeing and choosing.
    int32_t view_fov, view_dist, radar_fov, radar_dist;
    std::array<int32_t, 4> priority;             // by TargetCategory; 0 = never attacked
    std::array<TargetCategory, 4> target_order;  // the highest priority first

    // Fighting.
    FlagSet<AiTactic> evade_flags, combat_flags;
    int32_t react_time;
    AiWeaponDef primary, secondary;
    int32_t min_chase_dist, max_chase_dist;
    int32_t patrol_speed, combat_speed;

    // Flying.
    bool maintain_speed;  // "hunt_flags": does not slow down before a waypoint
    int32_t patrol_altitude, patrol_climb, combat_altitude, combat_climb;
    int32_t min_agl;  // least height above the ground
    int32_t min_speed;
    int32_t use_waypoint_z;

    // The files give these, and no rule asks for them.
    AiState default_state;
    int32_t rank, check_six_rate, target_eval_rate, tether_dist, hunt_limit;
    int32_t turn_rate, accel_time, radio_distance, radio_delay;
};

inline constexpr int kMaxAiDefs = 128;

// The definition of that file; letter case does not count. A missing file gives one of zeros, and so does, after a
// report, every name beyond kMaxAiDefs.
const AiDef& ai_FindOrLoadDef(std::string_view name);

// Forgets them all. ai_ResetAll does it.
void ai_ForgetDefs();

AiState ai_StateFromName(std::string_view name);  // kNone for an unknown one
const char* ai_StateName(AiState state);          // "?" for kNone and the dying states
