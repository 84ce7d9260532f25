// vehicles/recoil.h
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;

// Rocks a tank's hull in that direction, as its gun does when it fires. Nothing for a magnitude of 0.
void aiveh_ApplyRecoil(DCB& vehicle, int32_t magnitude, FixVec3 direction);

// Rocks a vehicle that was hit at that point of the world, from that direction.
void aiveh_ApplyHitImpulse(DCB& vehicle, int32_t magnitude, FixVec3 direction, FixVec3 point);

// Ends all rocking.
void aiveh_ResetBlend(DCB& vehicle);
