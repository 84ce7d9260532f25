// render/models/occluder_planes.cpp
#include "render/models/occluder_planes.h"

#include <algorithm>
#include <array>
#include <bitset>

#include "core/math/math_float.h"

namespace {

// The edges that only one of the faces turned to the eye has.
class Outline {
public:
    // False when there is no room for it.
    bool Toggle(uint16_t edge) {
        for (uint16_t& other : std::span(edges_).first(count_)) {
            if (((other ^ edge) & ~kGpmEdgeForward) != 0) continue;
            other = edges_[--count_];
            return true;
        }
        if (count_ == edges_.size()) return false;
        edges_[count_++] = edge;
        return true;
    }

    std::span<const uint16_t> Edges() const { return std::span(edges_).first(count_); }

private:
    std::array<uint16_t, kMaxOccluderEdges> edges_;
    size_t count_ = 0;
};

Plane PlaneThrough(Vec3 point, Vec3 normal) { return {normal.x, normal.y, normal.z, -vec_Dot(normal, point)}; }

Plane SilhouettePlane(const Mat4& transform, const GpmOccluder& occluder, Vec3 eye, uint16_t edge) {
    const Vec3 first = mtx_TransformPoint(transform, occluder.vertices[gpm_EdgeFirst(edge)]);
    const Vec3 along = mtx_TransformPoint(transform, occluder.vertices[gpm_EdgeSecond(edge)]) - first;
    const Vec3 to_eye = eye - first;
    return PlaneThrough(first,
                        vec_Normalize(edge & kGpmEdgeForward ? vec_Cross(along, to_eye) : vec_Cross(to_eye, along)));
}

}  // namespace

GpmOccluderPlanes modelgpm_OccluderPlanes(const Mat4& transform, const GpmOccluder& occluder, Vec3 eye,
                                          std::span<Plane> silhouette_room, std::span<Plane> back_room) {
    Outline outline;
    std::bitset<256> back_planes;
    size_t back_count = 0;
    for (const GpmOccluderFace& face : occluder.faces) {
        const Plane& plane = occluder.planes[face.plane];
        const Vec3 point = mtx_TransformPoint(transform, occluder.vertices[face.vertices[0]]);
        const Vec3 normal = mtx_RotateVector(transform, {plane.a, plane.b, plane.c});
        if (vec_Dot(point - eye, normal) <= 0) {
            if (!std::ranges::all_of(face.edges, [&](uint16_t edge) { return outline.Toggle(edge); })) return {};
        } else if (!back_planes[face.plane]) {
            if (back_count == std::min(back_room.size(), kMaxOccluderEdges)) return {};
            back_planes[face.plane] = true;
            back_room[back_count++] = PlaneThrough(point, normal);
        }
    }

    const std::span<const uint16_t> edges = outline.Edges();
    if (edges.size() > silhouette_room.size()) return {};
    std::ranges::transform(edges, silhouette_room.begin(),
                           [&](uint16_t edge) { return SilhouettePlane(transform, occluder, eye, edge); });
    return {silhouette_room.first(edges.size()), back_room.first(back_count)};
}
