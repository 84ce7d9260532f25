// render/models/occluder_planes.cpp
#include "render/models/occluder_planes.h"

#include <algorithm>
#include <bitset>

#include "core/math/math_float.h"

bool GpmOutline::Add(const GpmOccluderFace& face) {
    return std::ranges::all_of(face.edges, [this](uint16_t edge) { return Toggle(edge); });
}

bool GpmOutline::Toggle(uint16_t edge) {
    for (uint16_t& other : std::span(edges_).first(count_)) {
        if (((other ^ edge) & ~kGpmEdgeForward) != 0) continue;
        other = edges_[--count_];
        return true;
    }
    if (count_ == edges_.size()) return false;
    edges_[count_++] = edge;
    return true;
}

Plane modelgpm_EdgePlane(const Mat4& transform, const GpmOccluder& occluder, Vec3 eye, uint16_t edge) {
    const Vec3 first = mtx_TransformPoint(transform, occluder.vertices[gpm_EdgeFirst(edge)]);
    const Vec3 along = mtx_TransformPoint(transform, occluder.vertices[gpm_EdgeSecond(edge)]) - first;
    const Vec3 to_eye = eye - first;
    return plane_Through(first,
                         vec_Normalize(edge & kGpmEdgeForward ? vec_Cross(along, to_eye) : vec_Cross(to_eye, along)));
}

Vec3 modelgpm_PortalNormal(const Mat4& transform, const GpmOccluder& portal) {
    const Plane& plane = portal.planes[portal.faces[0].plane];
    return vec_Normalize(mtx_RotateVector(transform, {plane.a, plane.b, plane.c}));
}

GpmOccluderPlanes modelgpm_OccluderPlanes(const Mat4& transform, const GpmOccluder& occluder, Vec3 eye,
                                          std::span<Plane> silhouette_room, std::span<Plane> back_room) {
    GpmOutline outline;
    std::bitset<256> back_planes;
    size_t back_count = 0;
    for (const GpmOccluderFace& face : occluder.faces) {
        const Plane& plane = occluder.planes[face.plane];
        const Vec3 point = mtx_TransformPoint(transform, occluder.vertices[face.vertices[0]]);
        const Vec3 normal = mtx_RotateVector(transform, {plane.a, plane.b, plane.c});
        if (vec_Dot(point - eye, normal) <= 0) {
            if (!outline.Add(face)) return {};
        } else if (!back_planes[face.plane]) {
            if (back_count == std::min(back_room.size(), kMaxOccluderEdges)) return {};
            back_planes[face.plane] = true;
            back_room[back_count++] = plane_Through(point, normal);
        }
    }

    const std::span<const uint16_t> edges = outline.Edges();
    if (edges.size() > silhouette_room.size()) return {};
    std::ranges::transform(edges, silhouette_room.begin(),
                           [&](uint16_t edge) { return modelgpm_EdgePlane(transform, occluder, eye, edge); });
    return {silhouette_room.first(edges.size()), back_room.first(back_count)};
}
