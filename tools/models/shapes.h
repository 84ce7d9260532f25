// tools/models/shapes.h
//
// The shapes from which recipes start (see tools/models/mesh.h for axes and units). Solids are closed and face
// outwards whichever way round their outlines are given.
#pragma once

#include "tools/models/mesh.h"

namespace models {

using Ring = std::vector<Vec3>;

// A flat convex polygon that faces the side from which its points run anticlockwise.
Mesh Polygon(const Ring& points);

// An upright rectangle that stands on the origin, faces backwards and shows a whole picture. An outline in the
// picture's coordinates, convex and anticlockwise, leaves out what is empty.
Mesh Card(float width, float height, const std::vector<Vec2>& outline = {{0, 1}, {1, 1}, {1, 0}, {0, 0}});

// A skin over convex rings of equally many points, closed at both ends.
Mesh Loft(const std::vector<Ring>& rings);

Mesh Box(Vec3 min, Vec3 max);
Mesh BevelledBox(Vec3 min, Vec3 max, float bevel);

// A convex outline in the side view, (x, z), between two values of y.
Mesh Slab(const std::vector<Vec2>& outline, float from_y, float to_y);

// A round bar, which may taper.
Mesh Tube(Vec3 from, Vec3 to, float from_radius, float to_radius, int sides);
Mesh Rod(const std::vector<Vec3>& path, float radius, int sides);

// A profile of (radius, z), from the bottom up, turned about the z axis. It is open where the radius is not 0.
// The picture goes round it `repeats` times, with its bottom row at the profile's start.
Mesh Lathe(const std::vector<Vec2>& profile, int sides, int repeats = 1);

Mesh Ellipsoid(Vec3 centre, Vec3 radii, int sides);

// Rings for lofts. An oval lies flat or stands across the x axis, as its zero radius says; a `squareness` of 2 is an
// ellipse, and higher values fill its corners out.
Ring Oval(Vec3 centre, Vec3 radii, int sides, float squareness = 2);

// A cross-section at x, from the (y, z) points of its left half.
Ring Section(float x, const std::vector<Vec2>& left_half);

// A pane lying on a flat face: its outline drawn in by `margin` and lifted just clear of it, away from `inside`.
Mesh Pane(const Ring& outline, float margin, Vec3 inside);

}  // namespace models
