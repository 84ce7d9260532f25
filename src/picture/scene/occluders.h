// picture/scene/occluders.h
//
// Occluders: the simple shapes that stand for the solid part of a building, a wall or a rock. Each scene gathers those
// near SceneCamera and keeps the few that cover most of the screen; objects are then tested against them, and against
// what can be seen out of the camera's building (picture/scene/portals.h).
#pragma once

#include <span>

#include "picture/scene/portals.h"
#include "render/models/occluder_planes.h"

inline constexpr size_t kMaxKeptOccluders = 14;

struct OccluderEntry {
    const DCB* object;
    const GpmOccluder* occluder;
    int32_t priority;
    GpmOccluderPlanes planes = {};
    std::span<const Frustum> viewthrus = {};  // of a building with openings: what shows through it

    bool HasOpenings() const { return occluder->kind == GpmOccluderKind::kWithOpenings; }
};

// In this order.
void render_ClearOccluders();
bool render_GatherOccluders(const DCB& object);  // whether it is near, and has doors or windows
void render_SortOccluders();
void render_BuildOccluderPlanes();

std::span<OccluderEntry> render_KeptOccluders();

// Whether the object is hidden.
bool render_TOC(const DCB& object);

// For the debug pages: the objects that passed it since the occluders were cleared.
int render_UnoccludedCount();
