// render/models/roof_outline.cpp
#include "render/models/roof_outline.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "render/models/gpm_model.h"

namespace {

constexpr int16_t kFacesUp = kGpmCNormalOne / 2;  // of a normal's height
constexpr uint16_t kUnused = UINT16_MAX;

std::unordered_map<const GpmModel*, RoofOutline> g_outlines;

RoofOutline OutlineOf(const GpmCObject& hull) {
    RoofOutline roof;
    std::vector<uint16_t> corner_of(hull.vertices.size(), kUnused);
    const auto corner = [&](uint16_t vertex) {
        if (corner_of[vertex] == kUnused) {
            corner_of[vertex] = static_cast<uint16_t>(roof.corners.size());
            roof.corners.push_back({hull.vertices[vertex].x, hull.vertices[vertex].y});
        }
        return corner_of[vertex];
    };

    std::vector<std::pair<uint16_t, uint16_t>> edges;
    for (const GpmCFace& face : hull.faces) {
        if (hull.normals[face.normal].z <= kFacesUp) continue;
        for (int i = 0; i < 3; ++i) {
            roof.faces.push_back(corner(face.vertices[i]));
            edges.push_back(std::minmax(face.vertices[i], face.vertices[(i + 1) % 3]));
        }
    }
    std::ranges::sort(edges);
    for (size_t i = 0; i < edges.size(); ++i) {
        if (i + 1 < edges.size() && edges[i] == edges[i + 1]) {
            ++i;
            continue;
        }
        roof.edges.insert(roof.edges.end(), {corner(edges[i].first), corner(edges[i].second)});
    }
    return roof;
}

}  // namespace

const RoofOutline& modelgpm_RoofOutline(const GpmModel& model) {
    const auto [entry, is_new] = g_outlines.try_emplace(&model);
    if (is_new) entry->second = OutlineOf(model.collision.objects[0]);
    return entry->second;
}

void modelgpm_ForgetRoofOutline(const GpmModel& model) { g_outlines.erase(&model); }
