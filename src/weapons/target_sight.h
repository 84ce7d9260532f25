// weapons/target_sight.h
//
// What a computer soldier, a vehicle or a missile's seeker sees, and which of it is the best target. The asker
// describes his sensors in a SightQuery; every hostile object that one of them reaches is scored, and the best to
// which there is a clear line wins.
#pragma once

#include <optional>
#include <span>

#include "core/flag_set.h"
#include "core/types.h"

struct DCB;

enum class SightFlag : uint32_t {
    kRadar = 0x1,     // sensor B: limited by the candidate's `radar`, unless that is 0
    kHeat = 0x2,      // sensor A: limited by its `heat`
    kEyesCone = 0x4,  // without this the eyes see all round
    kAllHostile = 0x8,
    kEyes = 0x10,  // sensor C
    kPeople = 0x20,
    kVehicles = 0x40,
    kStatics = 0x80,
    kMarkedHostile = 0x100,  // the placement record of either can make a candidate hostile
    kFlares = 0x200,
    kSpareHolder = 0x400,  // the asker's
    kNoTrace = 0x8000,     // los_CanSeeTarget asks only the sensors
};

// What makes a target good. Files may give any number; the unnamed ones are kNearest.
enum class SightMode : int32_t {
    kAny = 0,
    kNearest = 1,
    kMissilesFirst = 2,
    kMissilesFirst2 = 4,
    kNearAndAhead = 5,  // rather one that has fired, rather no player
    kSmallestAngle = 6,
    kSoldier = 7,  // the nearest, rather ahead
    kVehiclesFirst = 8,
    kSoldier2 = 9,
    kMissilesOnly = 10,  // one that is locked on the asker is always seen
    kHottest = 11,       // heat, less the angle
};

struct Sensor {
    int32_t range;
    uint32_t cone;  // the largest angle off the axis
};

struct SightQuery {
    Placement eye = {};          // angles and distances are measured in this frame
    const DCB* asker = nullptr;  // required
    FixVec3 beside = {};         // looks this far from where a candidate is
    FlagSet<SightFlag> flags = {};
    SightMode mode = SightMode::kAny;
    Sensor heat = {}, radar = {}, eyes = {};
    int32_t team = 0;  // the asker's side
};

// A candidate from the eye.
struct Sighting {
    bool seen;
    int32_t distance;
    int32_t bearing, elevation;
    uint32_t offset;  // about the angle off the axis
};

Sighting los_CanSeeTarget(const SightQuery& query, const DCB& candidate, const FixMatrix& eye_frame, FixVec3 eye_point);

// The same from the query's eye and the asker's aim point.
Sighting los_TraceForAi(const SightQuery& query, const DCB& candidate);

// Higher is better; nothing for one that the mode rejects.
std::optional<int32_t> los_ScoreTarget(const SightQuery& query, const DCB& candidate, uint32_t offset,
                                       int32_t distance);

inline constexpr int kMaxSightings = 128;

struct GatheredTargets {
    DCB* best;  // null for none
    int found;  // entries of the list
};

// With a list, that is filled with the visible ones, the best first, and the rest of it with null.
GatheredTargets los_GatherTargets(const SightQuery& query, std::span<DCB*> list = {});
