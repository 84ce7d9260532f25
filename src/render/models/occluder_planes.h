// render/models/occluder_planes.h
//
// The planes that bound the space that an occluder hides from the eye. Their normals point out of the pyramid in which
// the eye sees the occluder, and out of the occluder itself.
#pragma once

#include <span>

#include "render/models/gpm_occluder.h"

inline constexpr size_t kMaxOccluderEdges = 128;  // on the silhouette at one time, and likewise faces turned away

// The leading parts of the caller's two arrays.
struct GpmOccluderPlanes {
    std::span<Plane> silhouette;  // through the eye and each edge of the outline
    std::span<Plane> back;        // of the faces that are turned away
};

// The transform takes the occluder into the eye's space. When there is too little room, in either array or in the
// limit above, the answer is no planes at all.
GpmOccluderPlanes modelgpm_OccluderPlanes(const Mat4& transform, const GpmOccluder& occluder, Vec3 eye,
                                          std::span<Plane> silhouette_room, std::span<Plane> back_room);
