// code/objects/reactions.h
//
// How an object answers a round besides losing hit points, and the particle effects that its item gives it.
#pragma once

#include "core/types.h"

struct DCB;

// Rocks a helicopter or a ground vehicle that a round faster than 80 m/s (`speed`, 16.16) strikes at that point.
void dcb_ApplyVehicleImpact(FixVec3 point, DCB& vehicle, FixVec3 direction, int32_t speed);

// The sound of a pane that breaks. Nothing for part 0, and for a part that is in `hit_parts` already.
void dcb_PartHitSound(int part, DCB& object, FixVec3 position);

// Starts its item's "particlefx" anew: at each of its user points, or else where the object is.
void dcb_StartEffectEmitters(DCB& object);
