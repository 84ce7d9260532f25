// characters/hull_probes.h
//
// Small things against an object's collision hull: a camera that must stay out of walls, a grenade that bounces off
// one. Pushes lead out of the hull.
#pragma once

#include <optional>
#include <span>

#include "core/types.h"

struct DCB;

struct ProbeSphere {
    FixVec3 centre;
    int32_t radius;
};

// The shortest way out for the first of the points that is less than `margin` outside a volume; nothing when none is.
// A building's doors let them through.
std::optional<FixVec3> collide_PointsVsHull(DCB& object, std::span<const FixVec3> points, int32_t margin);

// The sum of the ways out for all spheres; nothing when none touches.
std::optional<FixVec3> collide_SphereVsHulls(DCB& object, std::span<const ProbeSphere> spheres);

// Turns the velocity of `mover` away from a face of a part of the obstacle's hull, and takes some of it. When there
// is no such face the mover turns round, once in its life.
void dcb_BounceOffHull(DCB& obstacle, int part, int face, DCB& mover);
