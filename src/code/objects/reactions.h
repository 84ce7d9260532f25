// code/objects/reactions.h
//
// How an object answers a round besides losing hit points, and the particle effects that its item gives it.
#pragma once

#include "core/types.h"

struct DCB;
struct EffectInstance;
struct GpmUserpoint;

// Rocks a helicopter or a ground vehicle that a round strikes at that point, if it is as heavy as a shell (`mass` as in
// RoundSlot).
void dcb_ApplyVehicleImpact(FixVec3 point, DCB& vehicle, FixVec3 direction, int32_t mass);

// The sound of a pane that breaks. Nothing for part 0, and for a part that is in `hit_parts` already.
void dcb_PartHitSound(int part, DCB& object, FixVec3 position);

// Starts its item's "particlefx" anew: at each of its user points, or else where the object is.
void dcb_StartEffectEmitters(DCB& object);

// Stops them at every point. The object's `effect` is only the last of them.
void dcb_StopEffectEmitters(const DCB& object);

// The first of those user points; 0 when its model has none.
int dcb_FirstEffectPoint(const DCB& object);

// An effect of the object's own, at a point of its model, or with null where it is. Null when none starts.
EffectInstance* dcb_SpawnEffectAtPoint(DCB& object, int32_t effect, const GpmUserpoint* point);
