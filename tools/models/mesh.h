// tools/models/mesh.h
//
// Shapes for the recipes of models, and what can be done to them. Everything is in metres and in the world's axes:
// x forward, y left, z up. Triangles run anticlockwise when seen from outside.
//
//     Tube({0, 0, 0}, {0, 0, 4}, 0.08f, 0.05f, 8).Smooth() + Box({-0.2f, -0.2f, 0}, {0.2f, 0.2f, 0.3f})
#pragma once

#include <array>
#include <vector>

#include "core/math/math_float.h"

namespace models {

struct Vec2 {
    float u, v;
};

enum class Axis { kX, kY, kZ };

float Length(Vec3 vector);
Vec3 Unit(Vec3 vector);
Vec3 Turned(Vec3 point, Axis axis, float degrees);  // anticlockwise, looking down the axis

struct Corner {
    Vec3 position;
    Vec3 normal;
    Vec2 uv;  // (0, 0) is the picture's top left
};

using Triangle = std::array<Corner, 3>;
Vec3 FaceNormal(const Triangle& triangle);

struct Bounds {
    Vec3 min, max;

    Vec3 Centre() const { return (min + max) * 0.5f; }
};

struct Mesh {
    std::vector<Triangle> triangles;

    Mesh& operator+=(const Mesh& other);
    friend Mesh operator+(Mesh a, const Mesh& b) { return a += b; }

    Bounds Extent() const;  // all zero when it is empty
    float Reach(Vec3 from) const;

    Mesh Moved(Vec3 offset) const;
    Mesh Turned(Axis axis, float degrees) const;  // about the origin
    Mesh Scaled(Vec3 factors) const;
    Mesh Mirrored() const;   // left for right
    Mesh BothSides() const;  // itself and its mirror image
    Mesh InsideOut() const;
    Mesh Around(Axis axis, int copies) const;  // evenly spaced

    // Rounds the shading over every edge that bends by less than `crease_degrees`. Shapes start out faceted.
    Mesh Smooth(float crease_degrees = 65) const;

    // Shades the mesh as if it were a ball about `centre`, so that leaves are lit as one crown.
    Mesh ShadedFrom(Vec3 centre) const;

    // Pushes every point up to `amount` out of its place.
    Mesh Roughened(float amount, uint32_t seed) const;

    // Cuts it along a grid of cubes. Light is worked out at corners only, so a lamp needs small faces to show on.
    Mesh Diced(float cell) const;

    // Lays a repeating picture upright on every face.
    Mesh Tiled(float metres_per_repeat) const;

    // Lays it on straight from the front, the sides and above: for cloth, whose picture must not break at every face.
    Mesh Draped(float metres_per_repeat) const;
    Mesh WithUv(Vec2 everywhere) const;

    // The triangles for whose middle and normal the test holds, and the others.
    template <class Test>
    std::pair<Mesh, Mesh> Split(Test test) const {
        std::pair<Mesh, Mesh> halves;
        for (const Triangle& t : triangles) {
            const Vec3 middle = (t[0].position + t[1].position + t[2].position) * (1.0f / 3);
            (test(middle, FaceNormal(t)) ? halves.first : halves.second).triangles.push_back(t);
        }
        return halves;
    }

    template <class Change>
    Mesh WithEachCorner(Change change) const {
        Mesh result = *this;
        for (Triangle& triangle : result.triangles) {
            for (Corner& corner : triangle) change(corner);
        }
        return result;
    }
};

}  // namespace models
