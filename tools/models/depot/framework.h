// tools/models/depot/framework.h
//
// What the recipes of the depot's structures share.
#pragma once

#include "tools/models/recipes.h"

namespace models {

// A square bar.
inline Mesh Beam(Vec3 from, Vec3 to, float half_width) { return Tube(from, to, half_width, half_width, 4); }

// The half width of a rope that carries a hook. Thinner, it is lost from afar, and the hook hangs in the air.
inline constexpr float kRope = 0.05f;

// One storey of a square mast about the z axis: four legs, a ring at the top and a cross on each side.
inline Mesh Lattice(float from_z, float to_z, float from_half, float to_half, float bar) {
    const Vec3 foot = {from_half, from_half, from_z}, head = {to_half, to_half, to_z};
    const Vec3 other_foot = {from_half, -from_half, from_z}, other_head = {to_half, -to_half, to_z};
    return (Beam(foot, head, bar) + Beam(head, other_head, 0.7f * bar) + Beam(foot, other_head, 0.5f * bar) +
            Beam(other_foot, head, 0.5f * bar))
        .Around(Axis::kZ, 4);
}

// The room that such a storey takes up.
inline Mesh Frustum(float from_z, float to_z, float from_half, float to_half) {
    const auto square = [](float half, float z) {
        return Ring{{half, half, z}, {-half, half, z}, {-half, -half, z}, {half, -half, z}};
    };
    return Loft({square(from_half, from_z), square(to_half, to_z)});
}

// A model of few triangles, which needs only one level of detail.
struct SmallModel : ModelPlan {
    SmallModel(std::string_view model_name, std::string_view tag) : ModelPlan(model_name, tag) { AddLevels({0}); }

    void Add(const Paint& paint, const Mesh& mesh, int part = 0) { levels.front().Add(paint, mesh, part); }

    // A convex piece that is both seen and solid.
    void AddBlock(const Paint& paint, SurfaceKind surface, const Mesh& convex, int part = 0) {
        Add(paint, convex, part);
        AddSolid(surface, convex, part);
    }
};

}  // namespace models
