// effects/wash.h
//
// Rotor wash: the column of air under a helicopter, which raises dust and spray and pulls at what stands in it.
// The helicopter takes a zone under an id of its own, moves it every tick and frees it.
#pragma once

#include <cstdint>
#include <optional>

#include "core/types.h"

using WashHandle = uint16_t;
inline constexpr WashHandle kNoWash = 0;

void wash_Reset();   // at a mission's start
void wash_Update();  // once a tick

// Lengths and strengths are 16.16. The next two do nothing when the zone has another id.
WashHandle wash_Alloc(int32_t radius, uint16_t id, int32_t spray_radius, int32_t strength);
void wash_SetTransform(const FixMatrix& matrix, int32_t height, WashHandle handle, uint16_t id, int32_t strength,
                       int32_t spray_base);
void wash_Free(WashHandle handle, uint16_t id);

// The centre of the nearest zone that blows, above the position and within the range.
std::optional<FixVec3> wash_FindNearest(FixVec3 position, int32_t range);

struct WashForce {
    int32_t falloff;    // 1.0 on the zone's axis, 0 at its rim
    FixVec3 direction;  // away from the axis, of length 1.0
};

// Of the first zone that blows at the position.
std::optional<WashForce> wash_PointForce(FixVec3 position);

// The zone that a particle there belongs to: the one that is spraying it, or else the nearest that reaches it.
WashHandle wash_FoliagePush(FixVec3 position);

// Its velocity, in metres a second, blown outwards and kept off the ground.
FixVec3 wash_ParticlePush(WashHandle handle, FixVec3 position, FixVec3 velocity);
