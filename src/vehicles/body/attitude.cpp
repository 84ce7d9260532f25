// vehicles/body/attitude.cpp
#include "vehicles/body/attitude.h"

#include "netgame/net_game.h"
#include "vehicles/body/emitters.h"
#include "vehicles/body/noises.h"
#include "vehicles/recoil.h"
#include "vehicles/wreck.h"

namespace {

constexpr int32_t kFastestRise = kFixOne / 8;
constexpr int32_t kHardPush = 8000, kSoftPush = 800;
constexpr int32_t kSlidesFrom = 4096;        // the speed of an overturned body
constexpr int32_t kHullDriftsFrom = 0x3700;  // likewise
constexpr int32_t kCapsizeUprightness = 0x9000;
constexpr int32_t kHardCrashSpeed = 16384, kMediumCrashSpeed = 12288;
constexpr int kFrontOfRoof = 4, kRearOfRoof = 6;

enum class Gear { kWheels, kTracks };

double Steepness(const BodyAxes& axes) { return math_Abs(axes.forward.z) / double{kFixOne}; }

// Only the host decides that; a client follows its flag.
bool Overturn(VehicleDcb& vehicle) {
    vehicle.tumble_ground = 0;
    if (NetGame.is_host) vehicle.flags.Set(DcbFlag::kRigidBody);
    if (!vehicle.flags.Has(DcbFlag::kRigidBody)) return false;
    vehicle.tumbling = 1;
    vehicle.hard_landing = 0;
    return true;
}

void LetCornersFall(VehicleDcb& vehicle, const CornerSet& corners, FixMatrix& body, const ContactDepths* depths) {
    const bool airborne = vehicle.flags.Has(DcbFlag::kAirborne);
    const double haste = airborne ? 1 : NetGame.is_host ? 1.25 : 1.75;
    aiveh_ResetBlend(vehicle);
    for (int i = 0; i < 4; ++i) {
        if (airborne || (depths && (*depths)[i] == 0))
            aiveh_ForceCorner(vehicle, i, math_Trunc(vehicle.wheel_air[i] * haste), -kUpward);
    }
    aiveh_ClearForces(vehicle, corners);
    aiveh_ApplyBlend(vehicle, body);
}

void TurnOnce(VehicleDcb& vehicle, const CornerSet& corners, FixMatrix& body) {
    aiveh_ClearForces(vehicle, corners);
    aiveh_ApplyBlend(vehicle, body);
    aiveh_ResetBlend(vehicle);
}

void RollAlong(VehicleDcb& vehicle, FixMatrix& body, const ContactDepths* depths) {
    const BodyAxes axes = aiveh_AxesOf(body);
    const CornerSet corners = aiveh_FootprintCorners(vehicle, axes);
    aiveh_ResetBlend(vehicle);
    for (int i = 0; depths && i < 4; ++i) {
        (*depths)[i] != 0 ? aiveh_ForceCorner(vehicle, i, kHardPush, -axes.up)
                          : aiveh_ForceCorner(vehicle, i, kSoftPush, axes.up);
    }
    aiveh_ClearForces(vehicle, corners);
    const FixVec3 way = aiveh_Flat(vehicle.vel);
    for (int i = 0; depths && way != FixVec3{} && i < 4; ++i) {
        if ((*depths)[i] != 0) aiveh_ForceCorner(vehicle, i, kHardPush, way);
    }
    TurnOnce(vehicle, corners, body);
}

void PressHighCorners(VehicleDcb& vehicle, const CornerSet& corners, int32_t distance) {
    for (int i = 0; i < 4; ++i) {
        if (corners[i].z > vehicle.loc.pos.z) aiveh_ForceCorner(vehicle, i, distance, -kUpward);
    }
}

void SettleOnRoof(VehicleDcb& vehicle, FixMatrix& body, const ContactDepths* depths, Gear gear) {
    const BodyAxes axes = aiveh_AxesOf(body);
    const CornerSet corners = aiveh_FootprintCorners(vehicle, axes);
    const double steepness = gear == Gear::kTracks && Steepness(axes) >= 0.1 ? Steepness(axes) : 0;
    const int32_t pair_push = kHardPush + math_Trunc(3000 * steepness);
    aiveh_ResetBlend(vehicle);
    if (depths && (*depths)[kFrontOfRoof] != 0) {
        for (const int rear : {2, 3}) aiveh_ForceCorner(vehicle, rear, pair_push, -kUpward);
    } else if (depths && (*depths)[kRearOfRoof] != 0) {
        for (const int front : {0, 1})
            aiveh_ForceCorner(vehicle, front, gear == Gear::kTracks ? pair_push : kSoftPush, -kUpward);
    } else {
        PressHighCorners(vehicle, corners, kHardPush + math_Trunc(6000 * steepness));
    }
    TurnOnce(vehicle, corners, body);
}

void LayOnCorners(VehicleDcb& vehicle, const CornerSet& corners, FixMatrix& body) {
    const BodyAxes axes = aiveh_FrameFromFootprint(corners);
    if (axes.up != FixVec3{}) body = aiveh_MatrixOf(axes);
    if (vehicle.tumble_ground) body = math_MatRotateAngles(body, 0, vehicle.spin.pitch, vehicle.spin.roll);
    aiveh_ApplyBlend(vehicle, body);
}

int32_t MeanHeight(const CornerSet& corners, int32_t above = INT32_MIN) {
    int64_t sum = 0, count = 0;
    for (const FixVec3& corner : corners) {
        if (corner.z <= above) continue;
        sum += corner.z;
        ++count;
    }
    return count != 0 ? static_cast<int32_t>(sum / count) : above == 0 ? MeanHeight(corners) : above;
}

// False when it has come down on its wheels.
bool TumblesOn(VehicleDcb& vehicle, FixMatrix& body, const ContactDepths* depths, Gear gear) {
    if (vehicle.speed >= kSlidesFrom) {
        RollAlong(vehicle, body, depths);
    } else if (aiveh_AxesOf(body).up.z < 1) {
        SettleOnRoof(vehicle, body, depths, gear);
    } else {
        aiveh_ResetBlend(vehicle);
        vehicle.crashed = 1;
        vehicle.tumbling = 0;
        vehicle.wheel_air = {};
    }
    return vehicle.tumbling;
}

std::optional<int32_t> Respond(VehicleDcb& vehicle, const CornerSet& corners, FixMatrix& body,
                               const ContactDepths* depths, Gear gear) {
    const bool rocks = gear == Gear::kTracks && vehicle.blend_hold && !vehicle.tumble_rest && !vehicle.tumbling;
    if (vehicle.unsettled && !vehicle.tumbling) {
        if (Overturn(vehicle)) LetCornersFall(vehicle, corners, body, depths);
        if (vehicle.flags.Has(DcbFlag::kAirborne)) return std::nullopt;
    } else if ((vehicle.tumbling && !vehicle.tumble_ground) || rocks) {
        aiveh_ApplyBlend(vehicle, body);
        return std::nullopt;
    } else if (vehicle.tumble_rest) {
        aiveh_ResetBlend(vehicle);
        return std::nullopt;
    } else if (vehicle.tumbling && TumblesOn(vehicle, body, depths, gear)) {
        return std::nullopt;
    }
    LayOnCorners(vehicle, corners, body);
    return std::min(MeanHeight(corners, 0), vehicle.loc.pos.z + kFastestRise);
}

void DriftCapsized(VehicleDcb& vehicle, FixMatrix& body) {
    const BodyAxes axes = aiveh_AxesOf(body);
    if (vehicle.speed >= kHullDriftsFrom) {
        if (!vehicle.crashed) aiveh_ApplyBlend(vehicle, body);
    } else if (!vehicle.tumble_rest) {
        const CornerSet corners = aiveh_FootprintCorners(vehicle, axes);
        aiveh_ResetBlend(vehicle);
        if (axes.up.z < 1) PressHighCorners(vehicle, corners, 2 * kHardPush);
        aiveh_ClearForces(vehicle, corners);
        aiveh_ApplyBlend(vehicle, body);
    }
}

void SoundCrash(VehicleDcb& vehicle) {
    const int32_t speed = math_Abs(vehicle.speed);
    if (speed > kHardCrashSpeed) {
        if (aiveh_Latch(vehicle, Noise::kHardTumble)) aiveh_Play(vehicle, SoundSlotNamed("tumble_hithard"));
    } else if (speed > kMediumCrashSpeed) {
        if (aiveh_Latch(vehicle, Noise::kTumble)) aiveh_Play(vehicle, SoundSlotNamed("tumble_hitmed"));
    } else if (!aiveh_IsLatched(vehicle, Noise::kTumble)) {
        aiveh_Play(vehicle, SoundSlotNamed("tumble_hitsoft"));
    }
}

// The steeper its nose points, the harder the pushes: by so much at most.
void Throw(VehicleDcb& vehicle, const FixMatrix& body, const ContactDepths& depths, double more_down, double more_up) {
    const BodyAxes axes = aiveh_AxesOf(body);
    aiveh_ResetBlend(vehicle);
    SoundCrash(vehicle);
    vehicle.tumbling = 1;
    for (int i = 0; i < 4; ++i) {
        depths[i] > 0 ? aiveh_PushCorner(vehicle, i, kHardPush + math_Trunc(more_down * Steepness(axes)), -axes.up)
                      : aiveh_PushCorner(vehicle, i, kSoftPush + math_Trunc(more_up * Steepness(axes)), axes.up);
    }
}

FixMatrix TurnAboutNose(VehicleDcb& vehicle, FixVec3 up) {
    const FixVec3 forward = math_NormalizeFixed(aiveh_AxesOf(vehicle).forward);
    const FixVec3 left = math_NormalizeFixed(aiveh_Cross(up, forward));
    if (left != FixVec3{})
        aiveh_TakeAngles(vehicle, aiveh_MatrixOf({forward, left, math_NormalizeFixed(aiveh_Cross(forward, left))}),
                         true);
    vehicle.tumbling = vehicle.tumble_ground = 0;
    aiveh_StopEffect(vehicle.effect);
    return math_MatFromPlacement(vehicle.loc);
}

}  // namespace

std::optional<int32_t> aiveh_AttitudeResponse(VehicleDcb& vehicle, const CornerSet& corners, FixMatrix& body,
                                              const ContactDepths* depths) {
    return Respond(vehicle, corners, body, depths, Gear::kWheels);
}

std::optional<int32_t> aiveh_AttitudeResponseTracked(VehicleDcb& vehicle, const CornerSet& corners, FixMatrix& body,
                                                     const ContactDepths* depths) {
    return Respond(vehicle, corners, body, depths, Gear::kTracks);
}

std::optional<int32_t> aiveh_AttitudeResponseTilt(VehicleDcb& vehicle, const CornerSet& c, FixMatrix& body) {
    const bool airborne = vehicle.flags.Has(DcbFlag::kAirborne);
    const FixVec3 up =
        math_NormalizeFixed(aiveh_Cross(math_NormalizeFixed(c[0] - c[3]), math_NormalizeFixed(c[3] - c[2])));
    if (!vehicle.crashed && !vehicle.tumbling && vehicle.hard_landing && math_Abs(up.z) < kCapsizeUprightness) {
        if (Overturn(vehicle)) {
            aiveh_ResetBlend(vehicle);
            aiveh_Integrate(vehicle, c, CornerLayout::kLying);
            if (airborne) return std::nullopt;
        }
    } else if (vehicle.tumbling && !vehicle.tumble_ground && airborne) {
        aiveh_ApplyBlend(vehicle, body);
        return std::nullopt;
    } else if (vehicle.tumbling && vehicle.tumble_ground && (!vehicle.crashed || airborne)) {
        DriftCapsized(vehicle, body);
        return std::nullopt;
    }
    LayOnCorners(vehicle, c, body);
    return MeanHeight(c);
}

void aiveh_StartOverturn(VehicleDcb& vehicle, const FixMatrix& body, const ContactDepths& depths) {
    Throw(vehicle, body, depths, 1500, 700);
}

void aiveh_StartOverturnTracked(VehicleDcb& vehicle, const FixMatrix& body, const ContactDepths& depths) {
    Throw(vehicle, body, depths, 3000, 1000);
}

FixMatrix aiveh_Upright(VehicleDcb& vehicle) {
    vehicle.crashed = 0;
    aiveh_ResetBlend(vehicle);
    return TurnAboutNose(vehicle, kUpward);
}

FixMatrix aiveh_SetOnRoof(VehicleDcb& vehicle) {
    const FixMatrix body = TurnAboutNose(vehicle, -kUpward);
    vehicle.crashed = 1;
    aiveh_KeepEffect(vehicle, vehicle.effect, kSmokeEffect, vehicle.loc.pos);
    aiveh_ReleaseEmitters(vehicle);
    return body;
}

void aiveh_TakeAngles(VehicleDcb& vehicle, const FixMatrix& body, bool with_yaw) {
    const Placement angles = math_MatToAngles(body);
    vehicle.loc.pitch = angles.pitch;
    vehicle.loc.roll = angles.roll;
    if (with_yaw || vehicle.tumbling) vehicle.loc.yaw = angles.yaw;
}
