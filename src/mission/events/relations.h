// mission/events/relations.h
//
// What has happened so far, for triggers to ask about: who has spotted, engaged or damaged whom, and which points of
// which routes were reached. Soldiers, AI and rounds set bits; only the end of the mission and two actions clear any.
// Objects go by their `ssn`, up to 127. A key outside a table sets nothing and reads as false.
#pragma once

#include <array>
#include <cstdint>

#include "mission/groups.h"
#include "mission/waypoints.h"

struct DCB;

inline constexpr int kRelationKeys = 128;

template <int Rows, int Bits>
struct BitTable {
    std::array<std::array<uint32_t, Bits / 32>, Rows> words;

    static constexpr bool Covers(uint32_t row, uint32_t bit) { return row < Rows && bit < Bits; }
    void Set(uint32_t row, uint32_t bit) {
        if (Covers(row, bit)) words[row][bit / 32] |= 1u << bit % 32;
    }
    bool Has(uint32_t row, uint32_t bit) const { return Covers(row, bit) && words[row][bit / 32] >> bit % 32 & 1; }
};

struct Relation {
    BitTable<kMissionGroups, kMissionGroups> group_group;  // rows are the actors ...
    BitTable<kRelationKeys, kMissionGroups> object_group;
    BitTable<kRelationKeys, kRelationKeys> object_object;
    BitTable<kRelationKeys, kMissionGroups> group_object;  // ... but here the targets
};

// One word for each route, one bit for each of its points.
template <int Rows>
using ProgressTable = std::array<std::array<uint32_t, kWaypointGroups>, Rows>;

struct MissionRelationTables {
    Relation spotting, engaging, damaging;
    ProgressTable<kMissionGroups> group_progress;
    ProgressTable<kRelationKeys> object_progress;
};

inline MissionRelationTables MissionRelations;

// What soldiers, AI and rounds call: each sets one bit in all four tables of its relation.
void event_NoteSpotting(const DCB& actor, const DCB& target);
void event_NoteEngaging(const DCB& actor, const DCB& target);
void event_NoteDamaging(const DCB& actor, const DCB& target);

// An object, or a member of a group, has reached a point of a route.
void event_BitSetWord(int32_t ssn, int32_t route, int32_t point);
void event_BitSetWord2(int32_t group, int32_t route, int32_t point);

bool event_ObjectReached(int32_t ssn, int32_t route, int32_t point);
bool event_GroupReached(int32_t group, int32_t route, int32_t point);
