// vehicles/body/probes.h
//
// A vehicle meets the world with a few spheres: its wheels, and some along its body. Each is tested against the ground
// and against the hulls of the vehicle's partners, and answers with the way out of what it is in.
#pragma once

#include <array>
#include <span>

#include "weapons/collide.h"

inline constexpr int kMaxProbes = 13;

// The worst that any sphere has met, by the item's "slip_slope" and "max_slope".
enum class Slope { kGentle, kSlippery, kSteep, kWall };

struct ProbeContacts {
    Slope slope = Slope::kGentle;
    DCB* obstacle = nullptr;                         // the last object that was a wall
    std::array<FixVec3, kMaxProbes> push = {};       // its z is how deep the sphere is in
    std::array<int32_t, kMaxProbes> clearance = {};  // above the ground
    uint32_t at_wall = 0;  // a bit for each sphere that presses against an object's steep face
};

// The first `wheels` spheres feel the ground from a little further away. Wakes the light things that it runs through.
ProbeContacts aiveh_ProbeContacts(VehicleDcb& vehicle, std::span<const HullSphere> spheres, size_t wheels);

// Whether it is a vehicle that gives way when this one runs into it. `other` may be null.
bool aiveh_IsLighter(const DCB* other, const DCB& vehicle);
