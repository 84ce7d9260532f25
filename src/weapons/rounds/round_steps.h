// weapons/rounds/round_steps.h
//
// The pieces of a round's life that its own stepping shares with the ordnance classes, which move themselves.
#pragma once

#include "code/ammo/ammo_effects.h"
#include "session/session.h"
#include "weapons/round_query.h"
#include "weapons/rounds.h"

inline constexpr int32_t kFastestRound = 1219;           // metres a second, where the table of drag ends
inline constexpr int32_t kSkinDepth = kFixOne / 32;      // a hit is shown so far before the surface
inline constexpr int32_t kWorldFloor = -1000 * kFixOne;  // what falls below it is gone

inline constexpr FlagSet<ImpactPlay> kSeenAndHeard = {ImpactPlay::kEffect, ImpactPlay::kSound};

// Rounds are numbered in turn. Their chances come from this, so that neighbours share none: unstirred, the scatter of a
// hundred rounds in a row would miss the middle.
constexpr uint32_t rounds_Stir(int32_t number) { return static_cast<uint32_t>(number) * 0x9E3779B9; }

constexpr int32_t rounds_PerTick(int32_t metres_a_second) { return math_DivFix(metres_a_second, kTicksPerSecond); }

inline int32_t rounds_MetresASecond(int32_t per_tick) {
    return static_cast<int32_t>(std::min<int64_t>(int64_t{per_tick} * kTicksPerSecond >> 16, kFastestRound));
}

inline const AMMODEF& rounds_AmmoOf(const DCB& round) { return ammo_GetDef(round.ammo_type); }
inline int32_t rounds_Age(const RoundSlot& round) { return round.max_life - round.think_timer; }
inline ImpactTag rounds_TagOf(SurfaceKind surface) { return ammo_TagOfSurface(static_cast<int>(surface)); }

// Flight

// The query for its way between two points: it passes its shooter and his vehicle, unless it is shrapnel.
RoundQuery rounds_QueryFor(const RoundSlot& round, FixVec3 from, FixVec3 to);

// Keeps the sound of its flight going, when its ammunition has one.
void rounds_PlayFlightSound(const RoundSlot& round);

// Hits. The point lies kSkinDepth before the surface. A round that does not fly on is freed.

void rounds_HitTerrain(RoundSlot& round, FixVec3 point);
void rounds_HitWater(RoundSlot& round, FixVec3 point, FixVec3 direction);
void rounds_HitObject(RoundSlot& round, FixVec3 point, const RoundQuery& hit);
void rounds_HitPerson(RoundSlot& round, FixVec3 point, const RoundQuery& hit);

// It whizzes past the listener, once.
void rounds_NearMiss(RoundSlot& round, const RoundQuery& path);

// Shows what a knife strikes, and answers the row that was played. The damage is its kill zone's.
ImpactTag rounds_KnifeTrace(const FireRequest& request, const AMMODEF& ammo);

// Plays a row's particle effect along the direction, and its sound: no scar and no light.
void rounds_ShowStrike(const AMMODEF& ammo, ImpactTag tag, FixVec3 point, FixVec3 direction);

// Slowing down

// What a surface takes from a round that goes through it, in `mass` x speed squared; 0 for one that stops it.
int32_t rounds_EnergyToPass(SurfaceKind surface);

// Both end the life of a round that has nothing left.
void rounds_LoseEnergy(int32_t energy, RoundSlot& round);
void rounds_Penetrate(RoundSlot& round, int32_t armor_density);

// Bounces it off the face that was hit, and answers the face's normal on its side.
FixVec3 rounds_Deflect(RoundSlot& round, const RoundQuery& hit);
