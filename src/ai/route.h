// ai/route.h
//
// The way of a vehicle: its bearing to the next waypoint, the ground beneath it, and what becomes of one that was left
// standing far from its place.
#pragma once

#include "core/types.h"

struct AiRecord;
struct AiTarget;
struct DCB;

// Fills in the target's marker, heading, distance and radius as seen from the object. False when there is nothing to
// steer to.
bool ai_TargetHeading(const DCB& object, AiTarget& target);

// One step along the route, for a ground vehicle: sets its goal and speed, or holds it where the route has ended.
void ai_FollowWaypoint(DCB& object, AiRecord& ai);

// The same for an aircraft, with its altitude.
void ai_FlyRoute(DCB& object, AiRecord& ai);

// The place in that waypoint group of the point nearest to the object; 0 when there is none.
int32_t ai_NearestGroupPoint(int group, const DCB& object);

inline constexpr int32_t kNearGround = 5 << 16;
inline constexpr int32_t kWideGround = 32 << 16;  // what an aircraft keeps clear of

// The height at which the object stands on terrain or hulls, sampled `radius` around it or, with 0, right below it;
// and the same if it were elsewhere.
int32_t ai_GroundHeight(const DCB& object, int32_t radius);
int32_t ai_GroundHeightAt(FixVec3 place, const DCB& object, int32_t radius);

// Whose hull is right below it there; null for the ground, and for nothing.
DCB* ai_SupportAt(FixVec3 place, const DCB& object);

// Call in every tick in which a player's vehicle has no driver. After a minute alone it blows up, and so comes back;
// one that would not is left where it stands. What was called for at a bay blows up too, on purpose: it makes room, and
// another can be called.
void aiveh_AbandonCheck(DCB& vehicle);
