// vehicles/body/body.h
//
// How a vehicle's body tilts and rocks. It has no mass: a push moves one of four corners by a distance, and the body
// turns as its corners did. Those turns gather in the blend, which is applied to the body in every tick until it has
// faded or is reset (vehicles/recoil.h), so a lasting blend is a spin.
#pragma once

#include <array>

#include "code/dcb.h"
#include "core/math/geometry.h"

inline constexpr FixVec3 kUpward = {0, 0, kFixOne};

// Lying, they are front left, front right, rear right and rear left.
// Standing, as a motorbike's, they are front and rear at the base, then rear and front at the top.
using CornerSet = std::array<FixVec3, 4>;
enum class CornerLayout { kLying, kStanding };

struct BodyAxes {
    FixVec3 forward, left, up;
};

inline FixVec3 aiveh_Cross(FixVec3 a, FixVec3 b) { return math_Cross(b, a); }
inline FixVec3 aiveh_Flat(FixVec3 v) { return math_NormalizeFixed({v.x, v.y, 0}); }

BodyAxes aiveh_AxesOf(const FixMatrix& body);
FixMatrix aiveh_MatrixOf(const BodyAxes& axes);
inline BodyAxes aiveh_AxesOf(const DCB& vehicle) { return aiveh_AxesOf(math_MatFromPlacement(vehicle.loc)); }

// The orientation of lying corners. Its axes need not be square to each other.
BodyAxes aiveh_FrameFromFootprint(const CornerSet& corners);

CornerSet aiveh_GetCorners(const DCB& vehicle, const BodyAxes& axes, int32_t width, int32_t length,
                           CornerLayout layout = CornerLayout::kLying);

// Those of its model's footprint.
CornerSet aiveh_FootprintCorners(const DCB& vehicle, const BodyAxes& axes);

// Refused for a corner that there is not, while it has a push already, and while the body rocks from a hit or a shot.
void aiveh_PushCorner(VehicleDcb& vehicle, int corner, int32_t distance, FixVec3 direction);

// The same, whatever else is pending.
inline void aiveh_ForceCorner(VehicleDcb& vehicle, int corner, int32_t distance, FixVec3 direction) {
    vehicle.force_slots[corner] = {direction, distance};
}

// Adds the turn of the pushed corners to the blend.
void aiveh_Integrate(VehicleDcb& vehicle, CornerSet corners, CornerLayout layout);

// The same if any corner is pushed; then none is.
void aiveh_ClearForces(VehicleDcb& vehicle, const CornerSet& corners, CornerLayout layout = CornerLayout::kLying);

// Turns the orientation by the blend, and lets that fade.
void aiveh_ApplyBlend(VehicleDcb& vehicle, FixMatrix& body);

// Less a share of one in 2^shift, rounded.
constexpr int32_t aiveh_Damp(int32_t value, int shift) { return value - ((value + (1 << (shift - 1))) >> shift); }

// The same for a rate of turn, of which a negative one loses one more, so that it does reach 0.
constexpr int32_t aiveh_Decay(int32_t rate, int shift) { return aiveh_Damp(rate, shift) + (rate < 0); }
