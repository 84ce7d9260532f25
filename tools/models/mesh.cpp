// tools/models/mesh.cpp
#include "tools/models/mesh.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

#include "tools/noise.h"

namespace models {
namespace {

// Builds new meshes out of old ones: apart from appending, each operation works on a copy and
// leaves its source alone. Triangles own their corners and share none, so neighbours are
// recognised only by where their corners lie. The direction of a face comes from the order of its
// corners, while shading uses the normals stored in them; operations that mirror a shape must
// therefore keep both in step. Order matters between calls: moving points about leaves the normals
// as they were until the mesh is smoothed.
float Radians(float degrees) { return degrees * (std::numbers::pi_v<float> / 180); }

// Corners that meet in one place have the same cell, whatever rounding brought them there.
using Cell = std::array<int, 3>;
Cell CellOf(Vec3 p) {
    // Cells are 1/4096 m wide. The 0.37 moves their borders away from round measures: 0.5 m gives
    // 2048.37, so a tiny error either way still lands in cell 2048. Rounding down, not towards
    // zero, keeps the cells about zero as wide as the others.
    const auto step = [](float metres) { return static_cast<int>(std::floor(metres * 4096 + 0.37f)); };
    return {step(p.x), step(p.y), step(p.z)};
}

float CornerAngle(const Triangle& triangle, size_t at) {
    const Vec3 to_next = Unit(triangle[(at + 1) % 3].position - triangle[at].position);
    const Vec3 to_last = Unit(triangle[(at + 2) % 3].position - triangle[at].position);
    // Rounding can take the product just past 1, where acos would give no number.
    return std::acos(std::clamp(vec_Dot(to_next, to_last), -1.0f, 1.0f));
}

Mesh Reversed(Mesh mesh) {
    // Changes the order only; a caller that needs the normals turned must do that itself.
    for (Triangle& triangle : mesh.triangles) std::swap(triangle[1], triangle[2]);
    return mesh;
}

using Outline = std::vector<Corner>;

Corner Between(const Corner& a, const Corner& b, float t) {
    return {a.position + (b.position - a.position) * t,
            Unit(a.normal + (b.normal - a.normal) * t),
            {a.uv.u + (b.uv.u - a.uv.u) * t, a.uv.v + (b.uv.v - a.uv.v) * t}};
}

// What lies on one side (1 or -1) of the plane where a coordinate is `at`.
Outline Clipped(const Outline& outline, float Vec3::*coordinate, float at, float side) {
    Outline kept;
    for (size_t i = 0; i < outline.size(); ++i) {
        const Corner &from = outline[i], &to = outline[(i + 1) % outline.size()];
        const float start = side * (from.position.*coordinate - at), end = side * (to.position.*coordinate - at);
        // A corner right on the plane is kept on both sides. The crossing below is added only
        // between corners strictly on opposite sides, so such a corner isn't doubled.
        if (start >= 0) kept.push_back(from);
        if (start * end < 0) kept.push_back(Between(from, to, start / (start - end)));
    }
    return kept;
}

std::vector<Outline> Sliced(const std::vector<Outline>& outlines, float Vec3::*coordinate, float cell) {
    constexpr float kThinnestSlice = 0.001f;
    const auto place = [coordinate](const Corner& corner) { return corner.position.*coordinate; };
    std::vector<Outline> slices;
    for (Outline rest : outlines) {
        // These are copies of the outermost corners, so they still hold while `rest` shrinks in
        // the loop.
        const auto [first, last] = std::ranges::minmax(rest, {}, place);
        // Cuts fall on multiples of `cell`, which must be above zero, and not within a millimetre
        // of the outline's ends. With a cell of 1, an outline from 0.2 to 2.5 is cut at 1 and 2,
        // and one from 0 to 1 not at all.
        for (int cut = std::ceil((place(first) + kThinnestSlice) / cell); cut * cell < place(last) - kThinnestSlice;
             ++cut) {
            slices.push_back(Clipped(rest, coordinate, cut * cell, -1));
            rest = Clipped(rest, coordinate, cut * cell, 1);
        }
        slices.push_back(rest);
    }
    return slices;
}

}  // namespace

float Length(Vec3 vector) { return std::sqrt(vec_Dot(vector, vector)); }

Vec3 Unit(Vec3 vector) {
    const float length = Length(vector);
    // A vector without length comes back as it is, so faces without area get a zero normal instead
    // of a division by zero.
    return length > 0 ? vector * (1 / length) : vector;
}

Vec3 Turned(Vec3 p, Axis axis, float degrees) {
    const float c = std::cos(Radians(degrees)), s = std::sin(Radians(degrees));
    // A quarter turn takes y to z about the x axis, z to x about y, and x to y about z.
    if (axis == Axis::kX) return {p.x, p.y * c - p.z * s, p.y * s + p.z * c};
    if (axis == Axis::kY) return {p.x * c + p.z * s, p.y, p.z * c - p.x * s};
    return {p.x * c - p.y * s, p.x * s + p.y * c, p.z};
}

Vec3 FaceNormal(const Triangle& t) {
    return Unit(vec_Cross(t[1].position - t[0].position, t[2].position - t[0].position));
}

Mesh& Mesh::operator+=(const Mesh& other) {
    triangles.insert(triangles.end(), other.triangles.begin(), other.triangles.end());
    return *this;
}

Bounds Mesh::Extent() const {
    if (triangles.empty()) return {};
    Vec3 min = triangles[0][0].position, max = min;
    for (const Triangle& triangle : triangles) {
        for (const auto& [p, normal, uv] : triangle) {
            min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
            max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
        }
    }
    return {min, max};
}

float Mesh::Reach(Vec3 from) const {
    float reach = 0;
    for (const Triangle& triangle : triangles) {
        for (const Corner& corner : triangle) reach = std::max(reach, Length(corner.position - from));
    }
    return reach;
}

Mesh Mesh::Moved(Vec3 offset) const {
    return WithEachCorner([&](Corner& c) { c.position += offset; });
}

Mesh Mesh::Turned(Axis axis, float degrees) const {
    return WithEachCorner([&](Corner& c) {
        c.position = models::Turned(c.position, axis, degrees);
        c.normal = models::Turned(c.normal, axis, degrees);
    });
}

Mesh Mesh::Scaled(Vec3 k) const {
    const Mesh scaled = WithEachCorner([&](Corner& c) {
        c.position = {c.position.x * k.x, c.position.y * k.y, c.position.z * k.z};
        // Normals are divided where positions are multiplied, or slopes would be lit wrongly:
        // stretched to twice its length in x, a face with normal (1, 1, 0) gets one along (0.5, 1,
        // 0). No factor may be zero.
        c.normal = Unit({c.normal.x / k.x, c.normal.y / k.y, c.normal.z / k.z});
    });
    // An odd number of negative factors mirrors the shape and so turns its triangles inside out;
    // reversing them puts that right.
    return k.x * k.y * k.z < 0 ? Reversed(scaled) : scaled;
}

Mesh Mesh::Mirrored() const { return Scaled({1, -1, 1}); }

Mesh Mesh::BothSides() const { return *this + Mirrored(); }

Mesh Mesh::InsideOut() const {
    return Reversed(WithEachCorner([](Corner& c) { c.normal = -c.normal; }));
}

Mesh Mesh::Around(Axis axis, int copies) const {
    Mesh all;
    // The first copy isn't turned, and the full circle is left out: four copies stand at 0, 90,
    // 180 and 270 degrees.
    for (int i = 0; i < copies; ++i) all += Turned(axis, 360.0f * i / copies);
    return all;
}

Mesh Mesh::Smooth(float crease_degrees) const {
    struct Facet {
        Vec3 normal;
        float weight;
    };
    std::map<Cell, std::vector<Facet>> meeting;
    for (const Triangle& triangle : triangles) {
        for (size_t i = 0; i < 3; ++i) {
            // Weighting by the angle makes a flat face count the same however it is cut: two
            // triangles with 45 degrees each weigh as much as one with 90.
            meeting[CellOf(triangle[i].position)].push_back({FaceNormal(triangle), CornerAngle(triangle, i)});
        }
    }

    const float least_likeness = std::cos(Radians(crease_degrees));
    return WithEachCorner([&](Corner& corner) {
        Vec3 sum = {};
        for (const Facet& facet : meeting[CellOf(corner.position)]) {
            // Facets are compared with the corner's present normal. At 65 degrees the limit is
            // about 0.42, so a tube of six sides (60 degrees, 0.5) turns round while a box (90
            // degrees, 0) keeps its edges.
            if (vec_Dot(facet.normal, corner.normal) >= least_likeness) sum += facet.normal * facet.weight;
        }
        if (Length(sum) > 0) corner.normal = Unit(sum);
    });
}

Mesh Mesh::ShadedFrom(Vec3 centre) const {
    return WithEachCorner([&](Corner& c) { c.normal = Unit(c.position - centre); });
}

Mesh Mesh::Roughened(float amount, uint32_t seed) const {
    return WithEachCorner([&](Corner& c) {
        const Vec3 p = c.position;
        // The push depends on nothing but the place and the seed, so corners that coincide move
        // together and no gaps open. The noise has two coordinates, hence z is mixed into both.
        const auto push = [&](uint32_t axis) { return SmoothNoise(p.x + 0.7f * p.z, p.y - 0.9f * p.z, seed + axis); };
        c.position += Vec3{push(0), push(1), push(2)} * amount;
    });
}

Mesh Mesh::Diced(float cell) const {
    std::vector<Outline> outlines;
    for (const Triangle& triangle : triangles) outlines.emplace_back(triangle.begin(), triangle.end());
    // Each pass cuts what the one before it left. The grid starts at the origin and not at the
    // mesh, so neighbouring faces are cut along the same planes.
    for (const auto coordinate : {&Vec3::x, &Vec3::y, &Vec3::z}) outlines = Sliced(outlines, coordinate, cell);

    Mesh diced;
    for (const Outline& outline : outlines) {
        // A fan from the first corner is enough, since a triangle cut by planes stays convex; it
        // also keeps the direction of the corners.
        for (size_t i = 2; i < outline.size(); ++i) diced.triangles.push_back({outline[0], outline[i - 1], outline[i]});
    }
    return diced;
}

Mesh Mesh::Tiled(float metres_per_repeat) const {
    Mesh result = *this;
    for (Triangle& triangle : result.triangles) {
        const Vec3 normal = FaceNormal(triangle);
        const bool lies_flat = std::abs(normal.z) > 0.99f;
        // On level faces the z axis would run along the normal and give no direction, so y takes
        // its place.
        const Vec3 right = Unit(vec_Cross(lies_flat ? Vec3{0, 1, 0} : Vec3{0, 0, 1}, normal));
        // For a face that looks along x, right is +y and down is -z, which suits a picture whose v
        // grows downwards.
        const Vec3 down = vec_Cross(right, normal);
        // Faces that stand round the z axis take the picture up where their neighbour left it. The nudge keeps
        // rounding from tearing a face that looks straight back, where the angle wraps.
        const float unrolled =
            lies_flat ? 0 : std::atan2(normal.y + 1e-3f, normal.x) * vec_Dot(triangle[0].position, normal);
        // The shift is the angle times the face's distance from the axis, the length of an arc: 2
        // m out, a quarter turn moves the picture on by about 3.14 m.
        for (Corner& c : triangle) {
            c.uv = {(vec_Dot(c.position, right) + unrolled) / metres_per_repeat,
                    vec_Dot(c.position, down) / metres_per_repeat};
        }
    }
    return result;
}

Mesh Mesh::Draped(float metres_per_repeat) const {
    Mesh result = *this;
    for (Triangle& triangle : result.triangles) {
        const Vec3 normal = FaceNormal(triangle), size = {std::abs(normal.x), std::abs(normal.y), std::abs(normal.z)};
        // A face counts as seen from above only if it is clearly level: the normal (0.6, 0, 0.8)
        // fails, as 0.8 is less than 1.6 * 0.6, and takes the picture from the front. Signs are
        // dropped, so undersides are treated like tops.
        const bool from_above = size.z > 1.6f * std::max(size.x, size.y), from_front = size.x > size.y;
        for (Corner& c : triangle) {
            c.uv = {(from_above || from_front ? c.position.y : c.position.x) / metres_per_repeat,
                    ((from_above ? c.position.x : 0) - c.position.z) / metres_per_repeat};
        }
    }
    return result;
}

Mesh Mesh::WithUv(Vec2 everywhere) const {
    return WithEachCorner([&](Corner& c) { c.uv = everywhere; });
}

}  // namespace models
