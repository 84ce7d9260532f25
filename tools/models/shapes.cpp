// tools/models/shapes.cpp
#include "tools/models/shapes.h"

#include <algorithm>
#include <cmath>

namespace models {
namespace {

// Makes basic meshes out of fans of triangles. Every triangle passes through AddTriangle, which
// drops the degenerate ones and sets a flat normal. Box, BevelledBox, Slab, Tube and Rod only lay
// out rings and leave the skin to Loft, which also turns the solid outwards. Lathe works from a
// profile instead, and Ellipsoid is a scaled lathe.
constexpr float kLeastArea = 1e-9f;  // a ring drawn together into a point or a line leaves triangles below it
// Keeps a pane out of the plane of the face beneath it, where the two would flicker.
constexpr float kPaneLift = 0.012f;

void AddTriangle(Mesh& mesh, Triangle triangle) {
    const Vec3 a = triangle[0].position;
    // The cross product's length is twice the area, so the limit applies to that.
    if (Length(vec_Cross(triangle[1].position - a, triangle[2].position - a)) < kLeastArea) return;
    const Vec3 normal = FaceNormal(triangle);
    for (Corner& corner : triangle) corner.normal = normal;
    mesh.triangles.push_back(triangle);
}

// Right only for convex outlines; fewer than three corners add nothing.
void AddFan(Mesh& mesh, const std::vector<Corner>& corners) {
    for (size_t i = 2; i < corners.size(); ++i) AddTriangle(mesh, {corners[0], corners[i - 1], corners[i]});
}

// A solid that faces inwards has a negative volume.
Mesh FacingOutwards(const Mesh& solid) {
    const Vec3 centre = solid.Extent().Centre();
    float volume = 0;
    for (const Triangle& t : solid.triangles) {
        // Each term is six times the signed volume of a tetrahedron from the centre to one
        // triangle. Only the sum's sign matters, so it is not divided.
        volume += vec_Dot(t[0].position - centre, vec_Cross(t[1].position - centre, t[2].position - centre));
    }
    return volume < 0 ? solid.InsideOut() : solid;
}

// Point i of a unit circle of so many sides. A side, not a corner, faces along the first axis.
Vec2 OnCircle(int i, int sides) {
    // The half step puts the corners of a four-sided circle at 45, 135, 225 and 315 degrees.
    const Vec3 p = Turned({1, 0, 0}, Axis::kZ, 360.0f * (i + 0.5f) / sides);
    return {p.x, p.y};
}

Ring CircleAbout(Vec3 centre, Vec3 axis, float radius, int sides) {
    // Any direction not parallel to the axis will do, so it changes to x when the axis is nearly
    // y. The axis must have unit length, because `other` is not scaled again.
    const Vec3 across = Unit(vec_Cross(std::abs(axis.y) > 0.9f ? Vec3{1, 0, 0} : Vec3{0, 1, 0}, axis));
    const Vec3 other = vec_Cross(axis, across);
    Ring ring;
    for (int i = 0; i < sides; ++i) {
        const Vec2 p = OnCircle(i, sides);
        ring.push_back(centre + (across * p.u + other * p.v) * radius);
    }
    return ring;
}

// Always gives eight points, so that rings with different insets can be lofted together. When both
// insets are equal the points coincide in pairs and form a plain rectangle; AddTriangle drops the
// empty triangles.
Ring CutRectangle(Vec3 min, Vec3 max, float z, float side_inset, float corner_inset) {
    const float s = side_inset, c = corner_inset;
    return {{min.x + c, min.y + s, z}, {max.x - c, min.y + s, z}, {max.x - s, min.y + c, z}, {max.x - s, max.y - c, z},
            {max.x - c, max.y - s, z}, {min.x + c, max.y - s, z}, {min.x + s, max.y - c, z}, {min.x + s, min.y + c, z}};
}

}  // namespace

Mesh Polygon(const Ring& points) {
    std::vector<Corner> corners;
    for (const Vec3 point : points) corners.push_back({point});
    Mesh mesh;
    AddFan(mesh, corners);
    return mesh;
}

Mesh Card(float width, float height, const std::vector<Vec2>& outline) {
    std::vector<Corner> corners;
    for (const Vec2 uv : outline)
        corners.push_back({.position = {0, (0.5f - uv.u) * width, (1 - uv.v) * height}, .uv = uv});
    Mesh mesh;
    AddFan(mesh, corners);
    return mesh;
}

Mesh Loft(const std::vector<Ring>& rings) {
    // The first cap is reversed so that both caps and the sides wind the same way, and a single
    // flip at the end can put the whole solid right.
    Mesh solid = Polygon(rings.front()).InsideOut() + Polygon(rings.back());
    for (size_t r = 1; r < rings.size(); ++r) {
        const Ring &from = rings[r - 1], &to = rings[r];
        for (size_t i = 0; i < from.size(); ++i) {
            const size_t next = (i + 1) % from.size();
            // at() throws if a ring has fewer points than the one before it.
            AddFan(solid, {{from[i]}, {from[next]}, {to.at(next)}, {to.at(i)}});
        }
    }
    return FacingOutwards(solid);
}

Mesh Box(Vec3 min, Vec3 max) {
    return Slab({{min.x, min.z}, {max.x, min.z}, {max.x, max.z}, {min.x, max.z}}, min.y, max.y);
}

Mesh BevelledBox(Vec3 min, Vec3 max, float bevel) {
    // The end rings are drawn in by the bevel and the middle two have full width, so the upright
    // edges are cut as well. The bevel has to stay below half of the smallest dimension.
    return Loft({CutRectangle(min, max, min.z, bevel, bevel), CutRectangle(min, max, min.z + bevel, 0, bevel),
                 CutRectangle(min, max, max.z - bevel, 0, bevel), CutRectangle(min, max, max.z, bevel, bevel)});
}

Mesh Slab(const std::vector<Vec2>& outline, float from_y, float to_y) {
    Ring from, to;
    for (const auto [x, z] : outline) {
        from.push_back({x, from_y, z});
        to.push_back({x, to_y, z});
    }
    return Loft({from, to});
}

Mesh Tube(Vec3 from, Vec3 to, float from_radius, float to_radius, int sides) {
    const Vec3 axis = Unit(to - from);
    return Loft({CircleAbout(from, axis, from_radius, sides), CircleAbout(to, axis, to_radius, sides)});
}

Mesh Rod(const std::vector<Vec3>& path, float radius, int sides) {
    std::vector<Ring> rings;
    for (size_t i = 0; i < path.size(); ++i) {
        // At either end of the path one of these is the Unit of a zero vector; the code counts on
        // that being zero, so that the ring squares up to its only segment. Elsewhere the ring
        // halves the bend.
        const Vec3 in = Unit(path[i] - path[i == 0 ? 0 : i - 1]);
        const Vec3 out = Unit(path[std::min(i + 1, path.size() - 1)] - path[i]);
        rings.push_back(CircleAbout(path[i], Unit(in + out), radius, sides));
    }
    return Loft(rings);
}

// Nothing turns a lathe outwards afterwards: it faces outwards where the profile rises and inwards
// where it falls.
Mesh Lathe(const std::vector<Vec2>& profile, int sides, int repeats) {
    const auto corner = [&](size_t row, int side) {
        const auto [radius, z] = profile[row];
        const Vec2 p = OnCircle(side % sides, sides);
        // The position wraps round but u does not: with 8 sides and 2 repeats, side 8 stands where
        // side 0 does yet has u = 2, so the last strip does not run the picture backwards.
        return Corner{.position = {p.u * radius, p.v * radius, z},
                      .uv = {float(side * repeats) / sides, 1 - float(row) / (profile.size() - 1)}};
    };
    Mesh mesh;
    for (size_t row = 1; row < profile.size(); ++row) {
        for (int i = 0; i < sides; ++i) {
            AddFan(mesh, {corner(row - 1, i), corner(row - 1, i + 1), corner(row, i + 1), corner(row, i)});
        }
    }
    return mesh;
}

Mesh Ellipsoid(Vec3 centre, Vec3 radii, int sides) {
    const int rows = std::max(3, sides / 2);
    std::vector<Vec2> profile;
    for (int row = 0; row <= rows; ++row) {
        const Vec3 p = Turned({0, -1, 0}, Axis::kZ, 180.0f * row / rows);
        // The poles are set to exactly 0, since the turned point may keep a rounding error there.
        profile.push_back({row % rows == 0 ? 0 : p.x, p.y});
    }
    return Lathe(profile, sides).Smooth(100).Scaled(radii).Moved(centre);
}

Ring Oval(Vec3 centre, Vec3 radii, int sides, float squareness) {
    // The sign is put back afterwards, as pow gives no number for a negative base and a fractional
    // power. With a squareness of 4 the power is 0.5, so 0.25 moves out to 0.5.
    const auto filled_out = [&](float t) { return std::copysign(std::pow(std::abs(t), 2 / squareness), t); };
    Ring ring;
    for (int i = 0; i < sides; ++i) {
        const Vec2 p = OnCircle(i, sides);
        ring.push_back(centre + Vec3{radii.x * filled_out(p.u), radii.y * filled_out(p.v), radii.z * filled_out(p.u)});
    }
    return ring;
}

Ring Section(float x, const std::vector<Vec2>& left_half) {
    Ring ring;
    for (const auto [y, z] : left_half) ring.push_back({x, y, z});
    // The right half runs backwards to close the ring. A point with y = 0 comes twice, which only
    // makes triangles that are dropped.
    for (size_t i = left_half.size(); i-- > 0;) ring.push_back({x, -left_half[i].u, left_half[i].v});
    return ring;
}

Mesh Pane(const Ring& outline, float margin, Vec3 inside) {
    Ring drawn_in;
    for (size_t i = 0; i < outline.size(); ++i) {
        const Vec3 to_next = Unit(outline[(i + 1) % outline.size()] - outline[i]);
        const Vec3 to_last = Unit(outline[(i + outline.size() - 1) % outline.size()] - outline[i]);
        // Dividing by the sine of the corner's angle moves both edges in by exactly `margin`: at a
        // square corner the point shifts by `margin` along each edge. Three points in a line would
        // make the sine 0.
        drawn_in.push_back(outline[i] + (to_next + to_last) * (margin / Length(vec_Cross(to_next, to_last))));
    }
    Mesh pane = Polygon(drawn_in);
    if (vec_Dot(pane.triangles.at(0)[0].normal, outline[0] - inside) < 0) pane = pane.InsideOut();
    // Uses the normal as it is after the flip, so the lift leads away from `inside`.
    return pane.Moved(pane.triangles[0][0].normal * kPaneLift);
}

}  // namespace models
