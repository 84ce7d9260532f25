// vehicles/body/emitters.h
//
// The particles of a vehicle: dust and wakes at the points that its item names, and the smoke and fire of its damage.
#pragma once

#include <string_view>

#include "code/dcb.h"

inline constexpr std::string_view kSmokeEffect = "Effect_smkSigB";
inline constexpr std::string_view kSmallFire = "Effect_vehicleFireSmall";
inline constexpr std::string_view kMediumFire = "Effect_vehicleFireMed";
inline constexpr std::string_view kLargeFire = "Effect_vehicleFireLarge";

// The item's "particlefxw1" to "particlefxw4". The first of each pair follows the throttle, the second the speed.
enum class EmitterKind { kExhaust, kDust, kWash, kWake };

// Starts them, or moves them along at that strength; 0 stops them. Far from the camera it does so less often, and
// farther still they end.
void aiveh_UpdateEmitters(VehicleDcb& vehicle, EmitterKind kind, int32_t strength);

// Those of the land in every fourth tick, or those of the water in every second.
void aiveh_FeedEmitters(VehicleDcb& vehicle, int32_t throttle, int32_t speed);

void aiveh_StopEmitters(VehicleDcb& vehicle);

// One puff of the item's "particlefxs" from each of its points: spinning wheels, a skid.
void aiveh_SpawnTerrainEffects(VehicleDcb& vehicle);

// Starts the effect unless `slot` holds one, which it then does until the effect ends or is stopped.
void aiveh_KeepEffect(DCB& owner, EffectInstance*& slot, std::string_view name, FixVec3 position);
void aiveh_StopEffect(EffectInstance*& slot);

// The fire of a boat, by its "unit_type".
std::string_view aiveh_VesselFire(const DCB& vessel);
