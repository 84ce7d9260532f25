// vehicles/body/attitude.h
//
// How a body sits once its corners have been placed: flat upon them, or, when it is `tumbling`, turning on by its blend
// until it lies. One that comes down on its wheels again is `crashed`.
#pragma once

#include <optional>

#include "vehicles/body/body.h"

// How deep the four corners are in the ground, then three points of the roof.
using ContactDepths = std::array<int32_t, 7>;

constexpr bool aiveh_IsDiagonalDown(const auto& depths) {
    return (depths[0] > 0 && depths[2] > 0) || (depths[1] > 0 && depths[3] > 0);
}

// Each changes the orientation `body`, and answers the height at which the vehicle rests when it was laid on the
// corners. The depths are null when nothing touches.
std::optional<int32_t> aiveh_AttitudeResponse(VehicleDcb& vehicle, const CornerSet& corners, FixMatrix& body,
                                              const ContactDepths* depths);
std::optional<int32_t> aiveh_AttitudeResponseTracked(VehicleDcb& vehicle, const CornerSet& corners, FixMatrix& body,
                                                     const ContactDepths* depths);
std::optional<int32_t> aiveh_AttitudeResponseTilt(VehicleDcb& vehicle, const CornerSet& corners,
                                                  FixMatrix& body);  // afloat

// With a crash: the corners that touch are pushed down, the others up.
void aiveh_StartOverturn(VehicleDcb& vehicle, const FixMatrix& body, const ContactDepths& depths);
void aiveh_StartOverturnTracked(VehicleDcb& vehicle, const FixMatrix& body, const ContactDepths& depths);

// Put it on its wheels, or as a smoking wreck on its roof, and answer its new orientation. The nose stays where it is.
FixMatrix aiveh_Upright(VehicleDcb& vehicle);
FixMatrix aiveh_SetOnRoof(VehicleDcb& vehicle);

// Pitch and roll; the yaw too while it tumbles, or when asked.
void aiveh_TakeAngles(VehicleDcb& vehicle, const FixMatrix& body, bool with_yaw = false);
