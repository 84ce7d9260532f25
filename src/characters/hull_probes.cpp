// characters/hull_probes.cpp
#include "characters/hull_probes.h"

#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "render/models/gpm_model.h"
#include "weapons/collision/posed_hull.h"

namespace {

constexpr int32_t kRebound = 89784;  // 1.37: the speed into the face comes back with 0.37 of itself
constexpr int32_t kSpeedKept = 58982;

FixVec3 DirectionOf(const auto& normal) {
    constexpr int32_t kStep = kFixOne / kGpmCNormalOne;
    return {normal.x * kStep, normal.y * kStep, normal.z * kStep};
}

// Through the nearest side, in the frame of the volume's part.
std::optional<FixVec3> WayOutOf(const GpmCVolume& volume, FixVec3 centre, int32_t radius) {
    if (volume.kind != GpmVolumeKind::kSolid || !FixBox::Around(centre, radius).Overlaps(volume.box)) return {};
    const GpmCPlane* nearest = nullptr;
    int32_t least_depth = INT32_MAX;
    for (const GpmCPlane& plane : volume.planes) {
        const int32_t depth = radius - hull_PlaneDistance(plane, centre);
        if (depth <= 0) return {};
        if (depth < least_depth) nearest = &plane, least_depth = depth;
    }
    if (!nearest) return {};
    return math_Scale(DirectionOf(*nearest), least_depth);
}

bool IsDoor(const DCB& object, int part) {
    if (!object.def || object.def->type != ItemType::kBuilding) return false;
    const ItemDoors& doors = object.def->doors;
    return part >= doors.first_door && part < doors.first_door + doors.count;
}

// Tells `visit` the part and the way out, in the world, for every volume that the sphere reaches into.
void ForEachWayOut(DCB& object, ProbeSphere sphere, auto visit) {
    if (!math_WithinBox(sphere.centre - object.loc.pos, object.bound_radius + sphere.radius)) return;
    const PosedHull hull(object);
    for (int index = 0; index < hull.PartCount(); ++index) {
        const std::optional<PosedPart> part = hull.WithVolumes(index);
        if (!part) continue;
        const FixVec3 centre = part->Local(sphere.centre);
        for (const GpmCVolume& volume : part->shape.volumes) {
            if (const auto way = WayOutOf(volume, centre, part->LocalLength(sphere.radius))) {
                visit(index, mtx_TransformFixed(part->to_world, *way));
            }
        }
    }
}

std::optional<FixVec3> NormalOfFace(DCB& object, int part, int face) {
    const PosedHull hull(object);
    if (part < 0 || part >= hull.PartCount()) return {};
    const GpmCObject& shape = hull.Shape(part);
    if (face < 0 || face >= std::ssize(shape.faces)) return {};
    return math_NormalizeFixed(
        mtx_TransformFixed(hull.Matrix(part), DirectionOf(shape.normals[shape.faces[face].normal])));
}

}  // namespace

std::optional<FixVec3> collide_PointsVsHull(DCB& object, std::span<const FixVec3> points, int32_t margin) {
    std::optional<FixVec3> shortest;
    for (const FixVec3 point : points) {
        ForEachWayOut(object, {point, margin}, [&](int part, FixVec3 way) {
            if (!IsDoor(object, part) && (!shortest || math_Length(way) < math_Length(*shortest))) shortest = way;
        });
        if (shortest) break;
    }
    return shortest;
}

std::optional<FixVec3> collide_SphereVsHulls(DCB& object, std::span<const ProbeSphere> spheres) {
    std::optional<FixVec3> sum;
    for (const ProbeSphere& sphere : spheres) {
        ForEachWayOut(object, sphere, [&](int, FixVec3 way) { sum = sum.value_or(FixVec3{}) + way; });
    }
    return sum;
}

void dcb_BounceOffHull(DCB& obstacle, int part, int face, DCB& mover) {
    if (const std::optional<FixVec3> normal = NormalOfFace(obstacle, part, face)) {
        const FixVec3 rebound = math_Scale(*normal, math_MulFixRound(kRebound, math_Dot(mover.vel, *normal)));
        mover.vel = math_Scale(mover.vel - rebound, kSpeedKept);
    } else if (mover.bounces == 0) {
        mover.vel = {-mover.vel.x, -mover.vel.y, mover.vel.z};
        mover.bounces = 1;
    }
}
