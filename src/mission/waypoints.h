// mission/waypoints.h
//
// Waypoint groups: the routes of a mission, each a row of markers. A marker gives the place, the radius within which
// it counts as reached (`bound_radius`), the way to face there (`loc.yaw`) and how long to wait (`state_timer`).
#pragma once

#include <array>
#include <cstdint>

#include "core/flag_set.h"

struct DCB;

inline constexpr int kWaypointGroups = 128;
inline constexpr int kMaxWaypoints = 32;

enum class WaypointFlag : uint32_t {
    kEndsAtLast = 0x1,  // else the route goes round
};

struct WaypointGroup {
    FlagSet<WaypointFlag> flags;
    int32_t count;                              // after loading 0 to kMaxWaypoints
    std::array<int32_t, kMaxWaypoints> points;  // slots of the markers' pool
};
static_assert(sizeof(WaypointGroup) == 136);

inline std::array<WaypointGroup, kWaypointGroups> WaypointGroups;

constexpr bool mission_IsWaypointGroup(int32_t number) { return number >= 0 && number < kWaypointGroups; }

// An empty route for a number outside the table.
inline const WaypointGroup& mission_Route(int32_t number) {
    static constexpr WaypointGroup kNone = {};
    return mission_IsWaypointGroup(number) ? WaypointGroups[number] : kNone;
}

// The marker of a point. Null for a group or a point that is not there.
DCB* mission_Waypoint(int32_t group, int32_t point);

// After loading: no route is longer than its row, and a point without a marker repeats its neighbour, so that the
// others keep their numbers.
void mission_MendWaypoints();
