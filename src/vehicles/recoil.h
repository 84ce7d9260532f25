// vehicles/recoil.h
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;

// Rocks a tank's hull in that direction, as its gun does when it fires. Nothing for a magnitude of 0.
void aiveh_ApplyRecoil(DCB& vehicle, int32_t magnitude, FixVec3 direction);
