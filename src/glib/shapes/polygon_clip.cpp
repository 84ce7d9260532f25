// glib/shapes/polygon_clip.cpp
#include "glib/shapes/polygon_clip.h"

#include <algorithm>
#include <cfloat>

namespace {

// The points with sign * coordinate >= sign * limit are inside.
struct Border {
    float GVertex2D::*coordinate;
    float GRectF::*limit;
    float sign;
};

constexpr Border kBorders[] = {
    {&GVertex2D::x, &GRectF::left, 1},
    {&GVertex2D::x, &GRectF::right, -1},
    {&GVertex2D::y, &GRectF::top, 1},
    {&GVertex2D::y, &GRectF::bottom, -1},
};

constexpr int kNewCorner = -1;

struct Corner {
    GVertex2D vertex;
    int index;  // among the caller's vertices
};

struct Polygon {
    // Seven are enough for a true triangle. Rounding may dent it; then each border adds half as many again at worst.
    std::array<Corner, 13> corners;
    int count = 0;

    void Add(const Corner& corner) { corners[count++] = corner; }
};

GRectF g_clip = {-FLT_MAX, -FLT_MAX, FLT_MAX, FLT_MAX};
std::array<Polygon, 2> g_work;  // the borders cut from one into the other in turn

bool Inside(const GVertex2D& vertex, const Border& border) {
    return border.sign * vertex.*border.coordinate >= border.sign * g_clip.*border.limit;
}

bool InsideAll(const GVertex2D& vertex) {
    return std::ranges::all_of(kBorders, [&](const Border& border) { return Inside(vertex, border); });
}

// Always reckoned from the inner end, so that the two triangles on an edge get the very same numbers.
GVertex2D Crossing(const GVertex2D& inner, const GVertex2D& outer, const Border& border) {
    const float limit = g_clip.*border.limit;
    const float t = (limit - inner.*border.coordinate) / (outer.*border.coordinate - inner.*border.coordinate);

    GVertex2D cut;
    for (const auto field : {&GVertex2D::x, &GVertex2D::y, &GVertex2D::z, &GVertex2D::rhw}) {
        cut.*field = inner.*field + t * (outer.*field - inner.*field);
    }
    cut.*border.coordinate = limit;
    for (const auto field : {&GVertex2D::u0, &GVertex2D::v0}) {
        cut.*field = ((1 - t) * inner.*field * inner.rhw + t * outer.*field * outer.rhw) / cut.rhw;
    }
    return cut;
}

void CutAt(const Border& border, const Polygon& whole, Polygon& kept) {
    kept.count = 0;
    for (int i = 0; i < whole.count; ++i) {
        const GVertex2D& previous = whole.corners[(i + whole.count - 1) % whole.count].vertex;
        const Corner& current = whole.corners[i];
        const bool inside = Inside(current.vertex, border);
        if (inside != Inside(previous, border)) {
            GVertex2D cut =
                inside ? Crossing(current.vertex, previous, border) : Crossing(previous, current.vertex, border);
            // The colours are the previous corner's and not blended, on purpose.
            cut.diffuse = previous.diffuse;
            cut.specular = previous.specular;
            kept.Add({cut, kNewCorner});
        }
        if (inside) kept.Add(current);
    }
}

// The index of a vertex like `corner`, which is appended when there is none. The size of `vertices` when they are full.
int ShareOrAppend(const GVertex2D& corner, std::span<GVertex2D> vertices, int& vertex_count, int search_start) {
    for (int i = search_start; i < vertex_count; ++i) {
        const GVertex2D& v = vertices[i];
        if (v.x == corner.x && v.y == corner.y && v.z == corner.z && v.u0 == corner.u0 && v.v0 == corner.v0) return i;
    }
    if (vertex_count == std::ssize(vertices)) return vertex_count;
    vertices[vertex_count] = corner;
    return vertex_count++;
}

}  // namespace

void GLib::SetClipRect(const GRectF& area) { g_clip = area; }

GClippedPolygon GLib::ClipPolygon2D(std::span<GVertex2D> vertices, int& vertex_count,
                                    const std::array<uint16_t, 3>& triangle, int search_start) {
    if (std::ranges::all_of(triangle, [&](int index) { return InsideAll(vertices[index]); })) {
        return {{triangle[0], triangle[1], triangle[2]}, 3};
    }

    Polygon* polygon = &g_work[0];
    Polygon* spare = &g_work[1];
    polygon->count = 0;
    for (const int index : triangle) polygon->Add({vertices[index], index});
    for (const Border& border : kBorders) {
        CutAt(border, *polygon, *spare);
        std::swap(polygon, spare);
    }

    GClippedPolygon result;
    for (const Corner& corner : std::span(polygon->corners).first(std::min(polygon->count, kMaxClippedCorners))) {
        const int index = corner.index == kNewCorner
                              ? ShareOrAppend(corner.vertex, vertices, vertex_count, search_start)
                              : corner.index;
        if (index == std::ssize(vertices)) return {};
        result.indices[result.count++] = static_cast<uint16_t>(index);
    }
    return result;
}
