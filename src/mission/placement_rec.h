// mission/placement_rec.h
//
// What the mission says about an object whose item has "Aidata": its home, its skills and its orders. Events and
// scripts change them, and the soldier or the vehicle's AI keeps here whom it fights. Units as in code/dcb.h.
#pragma once

#include <array>
#include <cstdint>

#include "code/dcb.h"

// The word has further bits, which missions and actions set and no rule reads.
enum class PlacementFlag : uint32_t {
    kBlind = 0x1,           // looks for no enemy, and takes none from hits or sightings
    kCoward = 0x8,          // is no target either
    kHostileToAll = 0x200,  // belongs to no team
    kMayClimb = 0x400,
};

// PlacementRec::alert, and the state of a mission group.
inline constexpr uint8_t kAlertGreen = 0;
inline constexpr uint8_t kAlertYellow = 1;
inline constexpr uint8_t kAlertRed = 2;

// PlacementRec::order: 1 to 122 are waypoint groups, and from here on it is an order about an object.
inline constexpr int32_t kFirstObjectOrder = 123;
inline constexpr int32_t kOrderFollow = 125;
inline constexpr int32_t kOrderHoldGround = 126;
inline constexpr int32_t kOrderFollowPlayer = 127;

struct PlacementRec {
    DCB* object;  // null = the record is free
    FlagSet<PlacementFlag> flags;
    FixVec3 home;
    int32_t home_yaw;

    // Fighting.
    DCB* lock_target;  // his enemy; what a launcher has locked on or designated
    bool lock_on;
    uint8_t alert;
    int32_t aim_error, aim_error_new;  // 0 to 100: against an enemy he has fired at, and a new one
    int32_t fire_range;                // he fires this far,
    int32_t close_range;               // closes in to this,
    int32_t sight_range;               // and sees this far
    int32_t fire_interval;
    int32_t respawn_time;  // a soldier comes back once for every second of it
    int32_t tracer_count;  // shots since his last tracer
    FixVec3 hit_vel;       // of the round that hit it last

    // Orders.
    int32_t patrol;         // not 0: it walks the waypoint group `order`
    int32_t order;          // 0 = none
    int32_t order_key;      // the point of the waypoint group that it heads for, or the `ssn` of the order's object
    DCB* order_obj;         // that object
    FixedText<15> ai_name;  // a vehicle's AI definition; empty = its item's

    // Missions and actions set these, but no rule reads them.
    std::array<int32_t, 2> ai_values;
    std::array<int32_t, 2> skill;  // 16.16 shares
    int32_t angle;                 // 256 to the turn
    int32_t heading;               // 65,536 to the turn
    int32_t spare_time, further_time, last_time;
};

// A cleared record, linked both ways with the object. Null when all are taken. Clearing `object` gives it back.
PlacementRec* dcb_AllocPlacementRecord(DCB& object);

inline uint32_t placement_RecordFlags(const PlacementRec* record) { return record ? record->flags.Bits() : 0; }

// False for an object without a record.
inline bool placement_Has(const DCB& object, PlacementFlag flag) {
    return object.placement_rec && object.placement_rec->flags.Has(flag);
}

// What is left of the aim's error at an accuracy in percent.
constexpr int32_t placement_AimError(int32_t accuracy) { return accuracy < 100 ? 100 - accuracy : 0; }
