// mission/object_record.h
//
// One placed object as a mission file holds it. mission/create_object.h makes the world object of it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "core/flag_set.h"
#include "core/types.h"

// Item type ids that mean something to a mission.
inline constexpr int32_t kPlayerStartId = 5305;
inline constexpr int32_t kClassSoldierIdBase = 4999;  // plus the character class
inline constexpr int32_t kLocationMarkerId = 2044;    // gives a place its name
inline constexpr int32_t kGoalMarkerId = 6005;
inline constexpr int32_t kZoneMarkerId = 6006;
inline constexpr int32_t kRouteMarkerId = 6100;   // a route's point, which is neither goal nor zone
inline constexpr int32_t kEffectMarkerId = 6088;  // also what actions and scripts call a target

enum class RecordFlag : uint32_t {
    kBlind = 0x1,
    kOnGuard = 0x2,
    kMinPlayers = 0x10,  // only in a network game of at least `min_players`
    kMaxPlayers = 0x20,  // in a network game only up to `max_players`
    kSinglePlayerOnly = 0x40,
    kNetworkOnly = 0x80,
    kHostileToAll = 0x800,
    kMayClimb = 0x1000,
    kHoldsHeight = 0x4000,
    kCoward = 0x10000,
    kHover = 0x20000,  // a helicopter starts with its rotor at speed
    kIndestructible = 0x200000,
    kGoalChained = 0x400000,  // done together with the next goal
    kReflective = 0x800000,
    kNoShadow = 0x1000000,
    kNoRadar = 0x2000000,
};

struct MissionObjectRec {
    int32_t type_id;
    uint32_t name_no;  // of "STRNAME001", or of a location's "LOCATION001"
    int32_t ssn;
    FlagSet<RecordFlag> flags;
    FixVec3 position;
    int32_t radius;  // metres; of a marker, 0 stands for a half

    std::array<int32_t, 2> skill;       // percent
    int32_t close_range;                // metres; 0 = as far as he sees
    int32_t sight_range;                // metres
    int32_t order_point;                // where on `route` it begins; of an effect marker, its key
    int16_t accuracy, accuracy_new;     // percent: against an enemy he has fired at, and a new one
    int16_t heading, pitch, roll;       // degrees; heading 0 looks along y, 90 along x
    int16_t respawn_time;               // seconds; of a goal, the wait there
    int16_t spare_time, fire_interval;  // seconds
    int16_t goal_event;                 // the event that completes a goal; below 0: reached by walking there
    std::array<uint8_t, 2> unused_a;

    uint8_t alert;
    uint8_t team;
    int8_t max_players, min_players;
    std::array<int8_t, 2> ai_values;
    int8_t group;
    int8_t route;  // the waypoint group that it walks; 0 = none
    int8_t angle;  // degrees
    std::array<uint8_t, 11> unused_b;
    int32_t last_time;    // seconds
    int32_t waypoint_no;  // of a goal's "STRWPNAME001"
    std::array<uint8_t, 4> goal_teams;
    std::array<uint8_t, 8> unused_c;
    std::array<char, 8> ai_name;  // a vehicle's AI definition, without a terminator when it is full
    std::array<char, 32> effect_name;
    uint8_t unused_d;
    uint8_t gun_group;
    uint8_t unused_e;
    uint8_t objective_no;
    int32_t fire_range;  // metres; 0 = as far as he sees
    int32_t target_key;
    uint8_t unused_f;
    uint8_t budget;
    std::array<uint8_t, 6> unused_g;
};
static_assert(sizeof(MissionObjectRec) == 172 && offsetof(MissionObjectRec, alert) == 0x48 &&
              offsetof(MissionObjectRec, ai_name) == 0x70 && offsetof(MissionObjectRec, fire_range) == 0x9C);

// Missions give angles in whole degrees, and headings as a compass does.
constexpr int32_t mission_Angle(int32_t degrees) {
    return static_cast<int32_t>(int64_t{degrees} * 65536 / 360 * 65536);
}
constexpr int32_t mission_YawOfHeading(int32_t heading) { return mission_Angle(90 - heading); }
