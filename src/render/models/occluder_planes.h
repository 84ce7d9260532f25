// render/models/occluder_planes.h
//
// The planes that bound the space that an occluder hides from the eye. Their normals point out of the pyramid in which
// the eye sees the occluder, and out of the occluder itself.
#pragma once

#include <array>
#include <span>

#include "render/models/gpm_occluder.h"

inline constexpr size_t kMaxOccluderEdges = 128;  // on the silhouette at one time, and likewise faces turned away

// The edges that only one of a set of faces has.
class GpmOutline {
public:
    bool Add(const GpmOccluderFace& face);  // false when there is no room for its edges
    std::span<const uint16_t> Edges() const { return std::span(edges_).first(count_); }

private:
    bool Toggle(uint16_t edge);

    std::array<uint16_t, kMaxOccluderEdges> edges_;
    size_t count_ = 0;
};

// Through the eye and an edge of an outline. It faces outwards when the outline's faces are turned to the eye.
Plane modelgpm_EdgePlane(const Mat4& transform, const GpmOccluder& occluder, Vec3 eye, uint16_t edge);

// Of a portal that has faces: the way from its room A into its room B, of length 1.
Vec3 modelgpm_PortalNormal(const Mat4& transform, const GpmOccluder& portal);

// The leading parts of the caller's two arrays.
struct GpmOccluderPlanes {
    std::span<Plane> silhouette;  // through the eye and each edge of the outline
    std::span<Plane> back;        // of the faces that are turned away
};

// The transform takes the occluder into the eye's space. When there is too little room, in either array or in the
// limit above, the answer is no planes at all.
GpmOccluderPlanes modelgpm_OccluderPlanes(const Mat4& transform, const GpmOccluder& occluder, Vec3 eye,
                                          std::span<Plane> silhouette_room, std::span<Plane> back_room);
