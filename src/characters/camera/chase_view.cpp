// characters/camera/chase_view.cpp
#include <algorithm>
#include <cmath>

#include "characters/camera/views.h"
#include "characters/chase_camera.h"
#include "characters/hull_probes.h"
#include "code/items/itemdef.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "weapons/collide.h"

namespace {

constexpr int32_t kShoulder = kFixOne / 8;  // the pivot lies so far ahead of, beside and above the focus
constexpr int32_t kLongestProbe = 8 * kFixOne;
constexpr int32_t kClearance = kFixOne / 4;  // from walls, ground and water
constexpr int32_t kDrivingPitch = -0x8000000;
constexpr int32_t kScanStep = kFixOne / 2;
constexpr double kRiseOverSlope = 0.333;

struct Boom {
    Placement base;
    int32_t length;
};

// A driver's camera follows his own look by a quarter.
Boom BoomFor(const DCB& target, const DCB* vehicle) {
    if (vehicle) {
        const int32_t yaw = vehicle->loc.yaw + ((target.loc.yaw - vehicle->loc.yaw) >> 2);
        return {{ChaseCamera.focus, yaw, kDrivingPitch, 0}, kFixOne + math_Trunc(1.5 * vehicle->bound_radius)};
    }
    return {{ChaseCamera.focus, target.loc.yaw + ChaseCamera.orbit_yaw, target.loc.pitch + ChaseCamera.orbit_pitch, 0},
            ChaseCamera.distance};
}

std::optional<FixVec3> PushOutOfBuildings(const DCB& target, FixVec3 point) {
    const ProbeSphere sphere = {point, kClearance};
    std::optional<FixVec3> sum;
    for (DCB* partner : collide_Partners(target)) {
        if (partner->def && partner->def->type != ItemType::kBuilding) continue;
        if (const auto push = collide_SphereVsHulls(*partner, {&sphere, 1})) sum = sum.value_or(FixVec3{}) + *push;
    }
    return sum;
}

// How much of the boom is free.
int32_t FreeLength(const DCB& target, const FixMatrix& boom, int32_t length) {
    if (target.pair_count == 0 || length >= kLongestProbe) return length;
    int32_t reached = 0;
    for (int step = 1; step < length / kCameraProbeStep; ++step) {
        reached = step * kCameraProbeStep;
        const std::optional<FixVec3> push = PushOutOfBuildings(target, math_TransformPoint(boom, {-reached, 0, 0}));
        if (!push) continue;

        // The way out is square to the wall; along the boom it is longer.
        const int32_t depth = math_Length(*push);
        const int32_t along = math_Abs(math_Dot(math_UnitVector(*push, depth), math_MatAxis(boom, Axis::kX)));
        const double back = depth / std::max(math_FixToFloat(along), 0.01f);
        return std::max(math_Trunc(reached - back), kCameraProbeStep);
    }
    return reached;
}

int32_t LowestHeight(FixVec3 camera, const DCB& target) {
    const int32_t floor =
        target.flags.Has(DcbFlag::kIndoors) ? 0 : polytrn_GetHeightInterp(camera.x, camera.y) + kClearance;
    const int32_t surface = EnvDef.water_level + kClearance;
    return target.loc.pos.z > surface ? std::max(floor, surface) : floor;
}

// From where a vehicle can be seen over the ground between.
int32_t HeightOverSlope(FixVec3 camera) {
    const FixVec3 focus = ChaseCamera.focus;
    const FixVec3 level = {camera.x - focus.x, camera.y - focus.y, 0};
    const int32_t length = math_Length(level);
    const FixVec3 step = math_Scale(math_UnitVector(level, length), kScanStep);

    double slope = 0;
    FixVec3 at = focus;
    for (int32_t way = kScanStep; way < length; way += kScanStep) {
        at += step;
        slope = std::max(slope, static_cast<double>(polytrn_GetHeightInterp(at.x, at.y) - focus.z) / way);
    }
    return focus.z + math_Trunc(length * (slope + kRiseOverSlope));
}

bool Flies(const DCB& vehicle) { return vehicle.def && (vehicle.def->unit_type == 3 || vehicle.def->unit_type == 4); }

}  // namespace

CameraShot camera_ChaseShot(DCB& target) {
    const DCB* vehicle = camera_DrivenVehicle(target);
    const auto [base, length] = BoomFor(target, vehicle);
    FixMatrix boom = math_MatFromPlacement(base);
    const FixVec3 pivot = math_TransformPoint(boom, {kShoulder, kShoulder, kShoulder});
    math_MatSetPosition(boom, pivot);

    CameraShot shot = {math_TransformPoint(boom, {-FreeLength(target, boom, length), 0, 0}), pivot};
    shot.from.z = std::max(shot.from.z, LowestHeight(shot.from, target));
    if (!vehicle) return shot;

    shot.from.z = std::max(shot.from.z, HeightOverSlope(shot.from));
    if (Flies(*vehicle)) {
        shot.from.z -= vehicle->bound_radius >> 1;
        shot.at.z -= vehicle->bound_radius >> 1;
    }
    return shot;
}
