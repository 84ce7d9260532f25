// picture/scene/portals.cpp
//
// The traversal. Tunnels are joined in portal_links.cpp.
#include "picture/scene/portals.h"

#include <algorithm>
#include <bitset>

#include "code/items/itemdef.h"
#include "core/text/text.h"
#include "glib/device/log.h"
#include "picture/scene/shown_model.h"
#include "render/models/gpm_model.h"
#include "render/models/occluder_planes.h"
#include "render/view.h"

namespace {

constexpr int kOutside = 0;
constexpr int kDeepestWalk = 11;
constexpr size_t kMaxFrustumPlanes = 64;

// A damaged model may join its rooms in so many ways that the walk would not end within the frame.
constexpr int kMostPortalsPassed = 4096;

using CuttingPlanes = std::bitset<kMaxFrustumPlanes>;

// What does not fit is left out, which only lets more be seen.
struct NarrowedView {
    std::array<Plane, kMaxFrustumPlanes> planes;
    size_t count = 0;

    void Add(const Plane& plane) {
        if (count == planes.size()) return;
        planes[count++] = plane;
        if (count == planes.size()) Ghw::Log("render_VPT() : too many planes generated!\n");
    }
    Frustum Planes() const { return std::span(planes).first(count); }
};

struct Walk {
    const DCB& building;
    std::span<const GpmOccluder> portals;
    Mat4 world;
    Vec3 eye;
    int camera_room;
    bool follows_through;  // the building can be seen from its own windows
    uint32_t rooms;
    int portals_passed = 0;
};

constexpr Plane Flipped(const Plane& plane) { return {-plane.a, -plane.b, -plane.c, -plane.d}; }

bool LeadsFrom(int room, const GpmOccluder& portal, const PortalLink* link) {
    if (portal.faces.empty()) return false;
    if (room == kOutside) return portal.kind == GpmOccluderKind::kExteriorPortal && !link;
    return (portal.kind == GpmOccluderKind::kExteriorPortal || portal.kind == GpmOccluderKind::kInteriorPortal) &&
           (portal.room_a == room || portal.room_b == room);
}

// The planes of the view that pass through the portal. Nothing when it lies wholly outside one.
std::optional<CuttingPlanes> Clip(const Walk& walk, const GpmOccluder& portal, Frustum view) {
    CuttingPlanes some_outside, some_inside;
    for (const Vec3 vertex : portal.vertices) {
        const Vec3 point = mtx_TransformPoint(walk.world, vertex);
        for (size_t i = 0; i < view.size(); ++i)
            (plane_DistanceF(view[i], point) < 0 ? some_outside : some_inside).set(i);
    }
    if (some_inside.count() < view.size()) return std::nullopt;
    return some_outside;
}

// `surface` is the portal's own plane.
NarrowedView Narrow(const Walk& walk, const GpmOccluder& portal, const Plane& surface, Frustum view,
                    CuttingPlanes cutting) {
    const bool faces_eye = plane_DistanceF(surface, walk.eye) >= 0;
    NarrowedView narrowed;
    GpmOutline outline;
    if (std::ranges::all_of(portal.faces, [&](const GpmOccluderFace& face) { return outline.Add(face); })) {
        for (const uint16_t edge : outline.Edges()) {
            const Plane side = modelgpm_EdgePlane(walk.world, portal, walk.eye, edge);
            narrowed.Add(faces_eye ? Flipped(side) : side);
        }
    }
    for (size_t i = 0; i < view.size(); ++i) {
        if (cutting[i]) narrowed.Add(view[i]);
    }
    narrowed.Add(faces_eye ? Flipped(surface) : surface);
    return narrowed;
}

void NoteViewOut(const PortalLink* link, Frustum view) {
    if (!PortalViews.from_inside) {
        if (!link) PortalViews.through.Store(view);
    } else if (!link) {
        PortalViews.outside_visible = true;
        PortalViews.outwards.Store(view);
    } else if (PortalViews.links.size() < kMaxFrameLinks) {
        PortalViews.links.push_back(link);
    }
}

void render_VPT(Walk& walk, int room, Frustum view, int depth);

// A room's volume may reach out through its door.
void StepOutside(Walk& walk, const Plane& surface, Frustum view, int depth) {
    PortalViews.exit = surface;
    walk.rooms |= 1u << kOutside;
    if (walk.follows_through && depth < 1) render_VPT(walk, kOutside, view, depth + 1);
}

void LookThrough(Walk& walk, const GpmOccluder& portal, const PortalLink* link, int room, Frustum view, int depth) {
    const Vec3 corner = mtx_TransformPoint(walk.world, portal.vertices[portal.faces[0].vertices[0]]);
    const Plane surface = plane_Through(corner, modelgpm_PortalNormal(walk.world, portal));
    const bool is_exterior = portal.kind == GpmOccluderKind::kExteriorPortal;

    const float towards_b = plane_DistanceF(surface, walk.eye);
    if (room != kOutside && portal.room_a == room ? towards_b > 0 : towards_b < 0) {
        if (is_exterior && !link && room != kOutside && room == walk.camera_room)
            StepOutside(walk, surface, view, depth);
        return;
    }
    const std::optional<CuttingPlanes> cutting = Clip(walk, portal, view);
    if (!cutting || ++walk.portals_passed > kMostPortalsPassed) return;

    const int beyond = portal.room_a == room ? portal.room_b : portal.room_a;
    walk.rooms |= 1u << (beyond & 31);
    const NarrowedView narrowed = Narrow(walk, portal, surface, view, *cutting);
    const bool leaves = is_exterior && room != kOutside;
    if (leaves) NoteViewOut(link, narrowed.Planes());
    if (!leaves || walk.follows_through) render_VPT(walk, beyond, narrowed.Planes(), depth + 1);
}

void render_VPT(Walk& walk, int room, Frustum view, int depth) {
    if (depth >= kDeepestWalk) return;
    for (size_t index = 0; index < walk.portals.size(); ++index) {
        const GpmOccluder& portal = walk.portals[index];
        const PortalLink* link = render_FindPortalLink(walk.building, index);
        if (LeadsFrom(room, portal, link)) LookThrough(walk, portal, link, room, view, depth);
    }
}

uint32_t RoomsSeen(const DCB& building, int room, bool follows_through) {
    const GpmModel* model = render_ShownModel(building);
    Walk walk = {.building = building,
                 .portals = model ? model->occluders : std::span<const GpmOccluder>(),
                 .world = render_WorldMatrix(building),
                 .eye = math_VecToD3D(SceneCamera.position),
                 .camera_room = room,
                 .follows_through = follows_through,
                 .rooms = 1u << (room & 31)};
    render_VPT(walk, room, SceneCamera.world_planes, 0);
    return walk.rooms;
}

}  // namespace

void FrustumTable::Store(Frustum frustum) {
    if (count_ == frustums_.size())
        return Ghw::Log(text_Format("render_VPT() : too many global %ss generated! [%d]\n", {name_, count_}));
    if (frustum.size() > planes_.size() - planes_used_)
        return Ghw::Log(
            text_Format("render_VPT() : too many global %s planes generated! [%d]\n", {name_, planes_used_}));

    const std::span<Plane> room = std::span(planes_).subspan(planes_used_, frustum.size());
    std::ranges::copy(frustum, room.begin());
    planes_used_ += room.size();
    frustums_[count_++] = room;
}

void PortalViewState::Clear() {
    from_inside = outside_visible = false;
    outwards.Clear();
    through.Clear();
    exit.reset();
    links.clear();
}

uint32_t render_VptFromInside(const DCB& building, int room) {
    PortalViews.from_inside = true;
    return RoomsSeen(building, room, building.def && building.def->attrib.Has(ItemAttrib::kConcave));
}

uint32_t render_VptFromOutside(const DCB& building) {
    PortalViews.from_inside = false;
    return RoomsSeen(building, kOutside, false) | kSeenFromOutside;
}

bool render_SphereInFrustums(Vec3 centre, float radius, std::span<const Frustum> frustums) {
    const auto holds = [&](Frustum frustum) {
        return std::ranges::all_of(frustum,
                                   [&](const Plane& plane) { return plane_DistanceF(plane, centre) >= -radius; });
    };
    return frustums.empty() || std::ranges::any_of(frustums, holds);
}
