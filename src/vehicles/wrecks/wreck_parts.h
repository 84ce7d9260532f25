// vehicles/wrecks/wreck_parts.h
//
// What the files of vehicles/wrecks/ need of each other.
#pragma once

#include "code/dcb.h"
#include "terrain/sky/env_def.h"
#include "vehicles/wreck.h"

inline constexpr int32_t kWreckGravity = 334;

// Its last wreck model; null when it has none.
inline GpmModel* wreck_Model(const DCB& object) { return object.husk_final ? object.husk_final : object.graphicx; }

inline bool wreck_IsSubmerged(const DCB& object) { return env_IsUnderWater(object.loc.pos.z + object.bound_radius); }

// Gravity, or under water a slow, straight sinking.
inline void wreck_Sink(FixVec3& velocity, bool submerged) {
    velocity = submerged ? FixVec3{velocity.x >> 1, velocity.y >> 1, -0x1000}
                         : FixVec3{velocity.x, velocity.y, velocity.z - kWreckGravity};
}

// The routine that it ends with.
MoveFn wreck_RestRoutine(const DCB& wreck);

// Throws parts of its wreck model off, and answers their mask.
uint32_t wreck_ThrowPieces(const DCB& object, GpmModel& model);

// A burn on the ground.
void wreck_MarkGround(FixVec3 position);

// On the host, a kill zone of the size that its item gives.
void wreck_Blast(DCB& wreck, int ammo_index);

// One at each "KZ" point of its wreck model.
void wreck_BlastAtPoints(DCB& wreck);

// Its sound, and the effects that burn on it.
void aiveh_DeathEffects(VehicleDcb& wreck, Wrecking how);

// Keeps those at their points, and lets the water put them out.
void aiveh_WreckEmitters(VehicleDcb& wreck);
