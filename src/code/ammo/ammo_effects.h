// code/ammo/ammo_effects.h
//
// What is seen and heard of a round where it hits, and where it is launched without a weapon slot: by a computer
// soldier, a vehicle, a mine or the mission's script.
#pragma once

#include <cstdint>
#include <optional>

#include "code/ammo/ammodef.h"

struct DCB;
struct RoundQuery;

enum class ImpactPlay : uint32_t {
    kEffect = 0x40000000,  // the particle effect, and the light with it
    kSound = 0x80000000,
};

struct ImpactDesc {
    FixVec3 pos = {};
    std::optional<FixVec3> normal;
    FlagSet<ImpactPlay> play = {};
    DCB* surface_obj = nullptr;           // what was hit, unless that is ground or water
    const RoundQuery* surface = nullptr;  // the hit on it
    const DCB* source = nullptr;          // the round
};

// Plays the ammunition's row for the tag and scars the object. Nothing for a "ClipWaterFx" round under water.
void ammo_PlayImpact(ImpactTag tag, const AMMODEF& ammo, const ImpactDesc& impact);

// Fires a round in the name of the object's holder. A client shows it, but asks only for the local player's shots.
// The object may be null, here and below.
void wpn_PlayFireEffect(const Placement& origin, DCB* object, int ammo_index);

// Fires a round in the name of the object itself, with the muzzle's light. Nothing on a client.
void wpn_LaunchRound(const Placement& origin, DCB* object, int ammo_index);

// What is seen and heard of that, for a client that the host tells of it.
void wpn_ShowLaunch(const Placement& origin, DCB* object, int ammo_index);
