// picture/scene/occluders.cpp
#include "picture/scene/occluders.h"

#include <algorithm>

#include "core/math/geometry.h"
#include "core/text/text.h"
#include "glib/device/log.h"
#include "picture/scene/shown_model.h"
#include "picture/scene/visibility.h"
#include "render/models/gpm_model.h"
#include "render/view.h"

namespace {

constexpr int32_t kGatheringReach = 250 * kFixOne;
constexpr size_t kMaxGathered = 128;
constexpr float kLeastCoverage = 0.01f;  // (radius / distance) squared
constexpr double kPriorityPerCoverage = 1 << 24;
constexpr size_t kUsualPlanes = 32;  // of either kind, for one occluder

std::vector<OccluderEntry> g_occluders;
std::array<Plane, kMaxKeptOccluders * kUsualPlanes> g_silhouette_planes, g_back_planes;
int g_unoccluded = 0;

struct Sphere {
    Vec3 centre;
    float radius;
};

void Gather(const DCB& object, const Mat4& world, const GpmOccluder& occluder) {
    const Vec3 centre = mtx_TransformPoint(world, occluder.centre);
    const FixVec3 in_view = math_TransformPoint(SceneCamera.view, math_VecFromD3D(centre));
    if (view_SphereClipFlags(SceneCamera, in_view, math_FloatToFix(occluder.radius)).IsCulled()) return;

    const Vec3 away = centre - math_VecToD3D(SceneCamera.position);
    const float coverage = occluder.radius * occluder.radius / std::max(vec_Dot(away, away), 1e-6f);
    if (!(coverage > kLeastCoverage)) return;
    const double priority = std::min<double>(coverage * occluder.weight * kPriorityPerCoverage, INT32_MAX);
    g_occluders.push_back({&object, &occluder, math_Trunc(priority)});
}

// Of the building that the camera is in. Other buildings may have been looked into from outside since.
bool IsOutOfTheBuildingsSight(const Sphere& sphere) {
    if (PortalViews.exit && plane_DistanceF(*PortalViews.exit, sphere.centre) >= -sphere.radius) return false;
    const std::span<const Frustum> views = PortalViews.outwards.All();
    if (views.empty()) return PortalViews.exit || PortalViews.from_inside;
    return !render_SphereInFrustums(sphere.centre, sphere.radius, views);
}

bool BoxLiesWithin(std::span<const Plane> silhouette, const DCB& object) {
    const GpmModel* model = render_ShownModel(object);
    if (!model) return false;
    const auto& [min, max] = model->collision.box;
    const Mat4 world = render_WorldMatrix(object);
    for (int corner = 0; corner < 8; ++corner) {
        const Vec3 point = mtx_TransformPoint(
            world, math_VecToD3D({corner & 1 ? max.x : min.x, corner & 2 ? max.y : min.y, corner & 4 ? max.z : min.z}));
        if (std::ranges::any_of(silhouette, [&](const Plane& plane) { return plane_DistanceF(plane, point) > 0; }))
            return false;
    }
    return true;
}

bool LiesBehind(const GpmOccluderPlanes& planes, const DCB& object, const Sphere& sphere) {
    if (planes.silhouette.empty()) return false;  // the eye is within it, as a watcher's who flies through a wall
    const auto beyond = [&](const Plane& plane) { return plane_DistanceF(plane, sphere.centre) > 0; };
    if (std::ranges::none_of(planes.back, beyond)) return false;

    // Where the sphere pokes out, the tighter box may still be hidden; but not when the centre itself shows at once.
    bool straddles = false;
    for (const Plane& plane : planes.silhouette) {
        const float outside = plane_DistanceF(plane, sphere.centre);
        straddles |= outside < 0;
        if (outside > -sphere.radius) return straddles && BoxLiesWithin(planes.silhouette, object);
    }
    return true;
}

bool Hides(const OccluderEntry& entry, const DCB& object, const Sphere& sphere) {
    if (entry.object == &object) return false;
    if (entry.HasOpenings() && !(render_RoomsSeen(*entry.object) & kSeenFromOutside)) return false;
    if (!LiesBehind(entry.planes, object, sphere)) return false;
    return entry.viewthrus.empty() || !render_SphereInFrustums(sphere.centre, sphere.radius, entry.viewthrus);
}

}  // namespace

void render_ClearOccluders() {
    g_occluders.clear();
    g_unoccluded = 0;
}

bool render_GatherOccluders(const DCB& object) {
    const GpmModel* model = render_ShownModel(object);
    const FixVec3 away = object.loc.pos - SceneCamera.position;
    if (!model || model->occluders.empty() || !math_WithinBox({away.x, away.y, 0}, kGatheringReach)) return false;

    const Mat4 world = render_WorldMatrix(object);
    bool has_portals = false;
    for (const GpmOccluder& occluder : model->occluders) {
        if (g_occluders.size() == kMaxGathered) break;
        has_portals |= occluder.kind != GpmOccluderKind::kSolid;
        if (occluder.kind <= GpmOccluderKind::kWithOpenings) Gather(object, world, occluder);
    }
    return has_portals;
}

void render_SortOccluders() {
    std::ranges::stable_sort(g_occluders, std::greater(), &OccluderEntry::priority);
    g_occluders.resize(std::min(g_occluders.size(), kMaxKeptOccluders));
}

void render_BuildOccluderPlanes() {
    std::span<Plane> silhouette_room = g_silhouette_planes, back_room = g_back_planes;
    for (size_t row = 0; row < g_occluders.size(); ++row) {
        OccluderEntry& entry = g_occluders[row];
        entry.planes = modelgpm_OccluderPlanes(render_WorldMatrix(*entry.object), *entry.occluder,
                                               math_VecToD3D(SceneCamera.position), silhouette_room, back_room);
        const size_t silhouette = entry.planes.silhouette.size(), back = entry.planes.back.size();
        silhouette_room = silhouette_room.subspan(silhouette);
        back_room = back_room.subspan(back);
        if (std::max(silhouette, back) >= kUsualPlanes) {
            Ghw::Log(text_Format("render_TOC() : too many planes generated! (%d:%s) %d %d\n",
                                 {row, render_ShownModel(*entry.object)->name, silhouette, back}));
        }
    }
}

std::span<OccluderEntry> render_KeptOccluders() { return g_occluders; }

bool render_TOC(const DCB& object) {
    const Sphere sphere = {math_VecToD3D(object.loc.pos), math_FixToFloat(object.bound_radius)};
    if (IsOutOfTheBuildingsSight(sphere)) return true;
    if (std::ranges::any_of(g_occluders, [&](const OccluderEntry& entry) { return Hides(entry, object, sphere); }))
        return true;
    ++g_unoccluded;
    return false;
}

int render_UnoccludedCount() { return g_unoccluded; }
