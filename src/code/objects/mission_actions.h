// code/objects/mission_actions.h
//
// What a mission's events and its script do to objects, which they name by key or by mission group. An object that is
// not found, or lacks the record that a change needs, is passed over in silence.
#pragma once

#include <cstdint>

struct DCB;

// Orders to go to a group of waypoints, and which of its points to begin with.
inline constexpr int32_t kNearestWaypoint = -1;
void mission_OrderObject(int32_t ssn, int32_t target, int32_t point);
void mission_OrderGroup(int32_t point, int32_t group, int32_t target);

// The same for an object that has a placement record. It stays in its seat, and waits out its time at its last point.
void mission_GiveOrder(DCB& object, int32_t target, int32_t point);

// On the host only. Key 0 names nothing.
void mission_RemoveObject(int32_t ssn);
void mission_RemoveGroup(int32_t group);

// Onto the effect marker of that `marker_key`.
void mission_MoveObjectToMarker(int32_t marker_key, int32_t ssn);
void mission_MoveGroupToMarker(int32_t marker_key, int32_t group);

// The first effect marker of that key; null when there is none.
const DCB* mission_FindEffectMarker(int32_t marker_key);
void mission_PutOnMarker(DCB& object, const DCB& marker);

// The changes of an object's behaviour, as mission files number them. 3, 4, 14, 18 to 20, 24 and 25 set what no rule
// reads; any other number does nothing.
enum StateKind : int32_t {
    kStateAiValue = 1,
    kStateOnGuard = 2,
    kStateAlertRed = 5,
    kStateAlertGreen = 6,
    kStateHeading = 7,
    kStateAccuracy = 8,
    kStateSkill = 9,
    kStateRespawnTime = 10,
    kStateSpareTime = 11,
    kStateFurtherTime = 12,
    kStateAngle = 13,
    kStateBlind = 15,
    kStateHostileToAll = 16,
    kStateMayClimb = 17,
    kStateCoward = 21,
    kStateAlertYellow = 22,
    kStateHoldsHeight = 23,
    kStateDriveSkill = 26,
    kStateAimSkill = 27,
    kStateAiOrder = 28,
    kStateCombatSpeed = 29,
    kStatePatrolSpeed = 30,
    kStateAttached = 31,
    kStateUseWaypointHeight = 32,
    kStateIgnoreWaypointHeight = 33,
    kStateMoveAttachment = 34,  // ramps, ropes
    kStateFrozen = 40,
    kStateFireRange = 41,
    kStateCloseAndSightRange = 42,
    kStateIndestructible = 43,
    kStateTarget = 44,
    kStateRemoteFire = 45,
    kStateWeaponPitch = 46,
};

struct StateChange {
    int32_t kind;
    int32_t value = 0, second = 0, third = 0;
};

void mission_ApplyState(DCB& object, const StateChange& change);
void mission_ApplyStateToGroup(int32_t group, const StateChange& change);
void mission_ApplyStateToObject(int32_t ssn, const StateChange& change);

// To the soldiers of that team who stand in the rectangle, borders included.
struct StateArea {
    int32_t min_x, max_x, min_y, max_y;
};
void mission_ApplyStateInArea(int team, const StateArea& area, const StateChange& change);
