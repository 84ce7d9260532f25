// tools/island/fitted_patches.cpp
//
// A patch starts with its border and a wide grid. Then the point of the ground that lies farthest from the triangles
// becomes a vertex, again and again; the strips are stops on that way, the coarsest first.
#include "tools/island/fitted_patches.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <queue>

namespace {

// How far the finest strip may lie from the ground, in samples for each unit of the patch's size. The coarsest is
// drawn from twice as far away, and may miss by twice as much.
constexpr float kMissPerSize = 0.1f;

// Fog is worked out at the vertices, so even level ground needs some.
constexpr int kWideGridCells = 8;

// The game's buffer of a level holds 65,534 vertices, and must have room for all of its patches that a view can list.
struct FittedLevel {
    int depth;
    size_t most_vertices;
};
constexpr FittedLevel kFittedLevels[] = {{1, 65534 / 8}, {2, 65534 / 20}, {3, 65534 / 32}};

constexpr int kNone = -1;

struct Triangle {
    std::array<int, 3> corners;
    std::array<int, 3> neighbours;  // beyond the edge that starts at each corner
    bool replaced = false;
};

struct Edge {
    int from, to;
    int beyond;  // the triangle on its outer side
};

// Delaunay's triangles of a square: no vertex lies within the circle through the corners of any.
class Triangulation {
public:
    explicit Triangulation(int size)
        : vertices{{0, 0}, {size, 0}, {0, size}, {size, size}},
          triangles{{{0, 1, 2}, {kNone, 1, kNone}}, {{1, 3, 2}, {kNone, kNone, 0}}} {}

    // The point lies in that triangle's circle. All such triangles give way to a fan round it, at the list's end.
    void Insert(MapPoint point, int triangle) {
        std::vector<Edge> rim;
        OpenHole(point, triangle, rim);
        // On the square's border the hole is open.
        std::erase_if(rim, [&](Edge edge) { return TwiceArea(vertices[edge.from], vertices[edge.to], point) == 0; });
        vertices.push_back(point);
        FillHole(rim);
    }

    // A point that is a vertex already stays one.
    void Insert(MapPoint point) {
        for (int triangle = Count() - 1; triangle >= 0; --triangle) {
            if (!triangles[triangle].replaced && IsInCircle(point, triangle)) return Insert(point, triangle);
        }
    }

    int Count() const { return static_cast<int>(triangles.size()); }

    std::array<MapPoint, 3> CornersOf(int triangle) const {
        const auto [a, b, c] = triangles[triangle].corners;
        return {vertices[a], vertices[b], vertices[c]};
    }

    std::vector<MapPoint> vertices;
    std::vector<Triangle> triangles;  // all that there ever were

private:
    bool IsInCircle(MapPoint point, int triangle) const {
        const auto [a, b, c] = CornersOf(triangle);
        const auto squared = [point](MapPoint corner) {
            const int64_t down = corner.row - point.row, across = corner.column - point.column;
            return down * down + across * across;
        };
        return squared(a) * TwiceArea(point, b, c) + squared(b) * TwiceArea(point, c, a) +
                   squared(c) * TwiceArea(point, a, b) >
               0;
    }

    void OpenHole(MapPoint point, int triangle, std::vector<Edge>& rim) {
        Triangle& opened = triangles[triangle];
        opened.replaced = true;
        for (int side = 0; side < 3; ++side) {
            const int beyond = opened.neighbours[side];
            if (beyond == kNone || !IsInCircle(point, beyond)) {
                rim.push_back({opened.corners[side], opened.corners[(side + 1) % 3], beyond});
            } else if (!triangles[beyond].replaced) {
                OpenHole(point, beyond, rim);
            }
        }
    }

    // Round the newest vertex.
    void FillHole(const std::vector<Edge>& rim) {
        const int hub = static_cast<int>(vertices.size()) - 1, first = Count();
        const auto fan_triangle = [&](int Edge::*end, int vertex) {
            const auto edge = std::ranges::find(rim, vertex, end);
            return edge == rim.end() ? kNone : first + static_cast<int>(edge - rim.begin());
        };
        for (const Edge& edge : rim) {
            if (edge.beyond != kNone) {
                Triangle& outer = triangles[edge.beyond];
                outer.neighbours[std::ranges::find(outer.corners, edge.to) - outer.corners.begin()] = Count();
            }
            triangles.push_back(
                {{edge.from, edge.to, hub},
                 {edge.beyond, fan_triangle(&Edge::from, edge.to), fan_triangle(&Edge::to, edge.from)}});
        }
    }
};

// The point of a triangle at which it misses the ground most.
struct Miss {
    float samples;
    int triangle;
    MapPoint point;

    // Without ties, so that every machine makes the same patches.
    bool operator<(const Miss& other) const {
        return samples != other.samples ? samples < other.samples : triangle < other.triangle;
    }
};

class PatchFitter {
public:
    PatchFitter(std::span<const uint16_t> samples, MapPoint corner, const Triangulation& frame)
        : samples_(samples), corner_(corner), mesh_(frame) {}

    void Refine(float most_miss, size_t most_vertices) {
        while (mesh_.vertices.size() < most_vertices) {
            for (; measured_ < mesh_.Count(); ++measured_) {
                if (!mesh_.triangles[measured_].replaced) misses_.push(WorstMiss(measured_));
            }
            while (mesh_.triangles[misses_.top().triangle].replaced) misses_.pop();
            if (misses_.top().samples <= most_miss) return;
            mesh_.Insert(misses_.top().point, misses_.top().triangle);
        }
    }

    const std::vector<MapPoint>& Vertices() const { return mesh_.vertices; }

    // In bands across the patch, so that a card meets a vertex again while it still has it.
    StoredTriangles Triangles() const {
        constexpr int kBandRows = 16;
        std::vector<std::array<int, 3>> order;
        for (int triangle = 0; triangle < mesh_.Count(); ++triangle) {
            if (mesh_.triangles[triangle].replaced) continue;
            const MapPoint corner = mesh_.CornersOf(triangle)[0];
            order.push_back({corner.row / kBandRows, corner.column, triangle});
        }
        std::ranges::sort(order);

        StoredTriangles indices;
        for (const auto& [band, column, triangle] : order)
            for (const int vertex : mesh_.triangles[triangle].corners) indices.push_back(static_cast<uint16_t>(vertex));
        return indices;
    }

private:
    int HeightAt(MapPoint point) const {
        return samples_[(corner_.row + point.row) % kMapSize * kMapSize + (corner_.column + point.column) % kMapSize];
    }

    Miss WorstMiss(int triangle) const {
        const auto [a, b, c] = mesh_.CornersOf(triangle);
        const auto [top, bottom] = std::minmax({a.row, b.row, c.row});
        const auto [left, right] = std::minmax({a.column, b.column, c.column});
        const int64_t area = TwiceArea(a, b, c), height_a = HeightAt(a), height_b = HeightAt(b), height_c = HeightAt(c);

        int64_t worst = 0;  // times the area
        MapPoint worst_at = a;
        for (int row = top; row <= bottom; row += kBorderStep) {
            for (int column = left; column <= right; column += kBorderStep) {
                const MapPoint point = {row, column};
                const int64_t share_a = TwiceArea(point, b, c), share_b = TwiceArea(a, point, c);
                const int64_t share_c = area - share_a - share_b;
                if (share_a < 0 || share_b < 0 || share_c < 0) continue;
                const int64_t miss =
                    std::abs(share_a * height_a + share_b * height_b + share_c * height_c - area * HeightAt(point));
                if (miss <= worst) continue;
                worst = miss;
                worst_at = point;
            }
        }
        return {static_cast<float>(worst) / static_cast<float>(area), triangle, worst_at};
    }

    std::span<const uint16_t> samples_;
    MapPoint corner_;
    Triangulation mesh_;
    std::priority_queue<Miss> misses_;
    int measured_ = 0;  // the triangles before this one are in the queue, or replaced
};

// What all patches of a size start from.
Triangulation Frame(int size) {
    Triangulation frame(size);
    for (int row = 0; row <= size; row += size / kWideGridCells) {
        for (int column = 0; column <= size; column += size / kWideGridCells) frame.Insert({row, column});
    }
    for (int along = 0; along < size; along += kBorderStep) {
        for (const MapPoint point : {MapPoint{0, along}, {size, along}, {along, 0}, {along, size}}) frame.Insert(point);
    }
    return frame;
}

StoredPatch FitPatch(PatchFitter fitter, int size, size_t most_vertices) {
    std::vector<StoredTriangles> strips(kStripsPerPatch);
    for (int strip = kStripsPerPatch - 1; strip >= 0; --strip) {
        const float farther = 1 + static_cast<float>(strip) / kStripsPerPatch;
        fitter.Refine(kMissPerSize * static_cast<float>(size) * farther, most_vertices);
        strips[strip] = fitter.Triangles();
    }
    return {fitter.Vertices(), strips};
}

}  // namespace

std::vector<StoredLevel> FittedLevels(std::span<const uint16_t> samples) {
    std::vector<StoredLevel> levels = StitchedLevels();  // the finest has every vertex already
    for (const auto [depth, most_vertices] : kFittedLevels) {
        const int size = kMapSize >> depth;
        const Triangulation frame = Frame(size);
        levels[depth].clear();
        for (int row = 0; row < kMapSize; row += size) {
            for (int column = 0; column < kMapSize; column += size)
                levels[depth].push_back(FitPatch({samples, {row, column}, frame}, size, most_vertices));
        }
    }
    return levels;
}
