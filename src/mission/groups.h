// mission/groups.h
//
// Mission groups: objects that share a number (DCB::mission_group), so that events and scripts can count them and
// order them about together. Group 0 is "no group", and the players' soldiers are group 1.
#pragma once

#include <array>
#include <cstdint>

inline constexpr int kMissionGroups = 64;
inline constexpr int kPlayersGroup = 1;
inline constexpr int32_t kFirstPlayerSsn = 10000;  // the `ssn` of the first player's soldier; the others' follow

struct MissionGroup {
    int32_t state;  // kAlertGreen to kAlertRed, set by the AI and by actions
    int32_t total;  // members at the start of the mission
    int32_t living;

    // No rule reads these.
    int32_t ticks;                   // since the start
    int32_t timer;                   // set by a mission's action
    std::array<uint32_t, 3> values;  // from the file
};

inline std::array<MissionGroup, kMissionGroups> MissionGroups;

constexpr bool mission_IsGroup(int32_t number) { return number >= 0 && number < kMissionGroups; }

// An object may carry any number; one without a row counts as group 0.
constexpr int32_t mission_GroupRow(int32_t number) { return mission_IsGroup(number) ? number : 0; }
inline MissionGroup& mission_Group(int32_t number) { return MissionGroups[mission_GroupRow(number)]; }

// Whether none of its members lives. In a network game the players' group isn't dead while nobody is in it.
bool mission_IsGroupDead(int32_t number);

// Counts the members, all as living. Markers never count. Call at the start of a mission.
void mission_InitGroupCounts();

// Counts the living again, and in a network game the players. Call once a server tick.
void mission_CountGroupsAlive();
