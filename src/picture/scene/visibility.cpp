// picture/scene/visibility.cpp
//
// The collectors. The rooms are worked out in rooms.cpp.
#include "picture/scene/visibility.h"

#include <algorithm>

#include "code/dcb_pool.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "code/objects/object_bounds.h"
#include "core/math/math_float.h"
#include "core/random.h"
#include "effects/debris.h"
#include "effects/scars.h"
#include "picture/scene/occluders.h"
#include "picture/scene/player_view.h"
#include "render/models/gpm_model.h"
#include "render/models/lod.h"
#include "render/view.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "weapons/collide.h"
#include "weapons/rounds.h"

namespace {

constexpr int kTrustedFrames = 16;  // that a line of sight over the hills holds, and up to 7 more

constexpr int64_t kShortestFlightLeft = kFixOne * 3 / 2;  // a round about to end would poke through what it hits
constexpr int32_t kRoundRadiusScale = 4;                  // tracers are drawn stretched

constexpr float kHighestLift = 64;  // metres

using Filter = FlagSet<DcbFlag>;

bool g_hills_hide = true;  // in the collection that runs
uint32_t g_random = 1;     // of its own: what is looked at must not change how the game goes on

// The cheap test, which most of a map fails. It lets through whatever the exact one would.
bool MayBeInView(FixVec3 position, int32_t radius, float height_doubt = 0) {
    const FixVec3 away = position - SceneCamera.position;
    const int64_t reach = int64_t{EnvDef.fog_distance.current} + radius;
    if (math_Abs(away.x) > reach || math_Abs(away.y) > reach) return false;

    const Vec3 point = math_VecToD3D(position);
    const float outside = -math_FixToFloat(radius) - 1;
    return std::ranges::all_of(SceneCamera.world_planes, [&](const Plane& plane) {
        return plane_DistanceF(plane, point) + std::abs(plane.b) * height_doubt >= outside;
    });
}

// The row spares a look at the object itself. A lift may have moved since it was made, and what has no hull has the
// least radius whatever its size.
bool MayBeInView(const CollideRow& row) {
    return MayBeInView(row.pos, row.radius, kHighestLift) || (row.radius <= kFixOne && row.object->bound_radius == 0);
}

// In 16.16 pixels; nothing when the sphere is out of view.
std::optional<int32_t> ProjectedRadius(FixVec3 centre, int32_t radius) {
    const ProjectedSphere seen =
        view_SphereClipFlags(SceneCamera, math_TransformPoint(SceneCamera.view, centre), radius);
    return seen.IsCulled() ? std::nullopt : std::optional(seen.radius);
}

// The tests are spread over the frames: what was seen counts as seen for a while.
bool ClearsTheHills(DCB& object, FixVec3 centre, int32_t radius) {
    if (!g_hills_hide) return true;
    if (object.los_wait > 0) return object.los_wait--;
    if (SceneView.hides & kAreaNoTerrain) return true;
    if (!polytrn_VisibleFromCamera(centre, radius)) return false;
    object.los_wait = static_cast<uint8_t>(kTrustedFrames + (math_RandStep(g_random) & 7));
    return true;
}

bool IsInSight(const DCB& object) {
    const auto visible = [](uint32_t reference) {
        const std::optional<Room> room = render_RoomOf(reference);
        return room && render_IsRoomVisible(room->building, room->number);
    };
    return object.interior_refs[0] == 0 || std::ranges::any_of(object.interior_refs, visible);
}

bool IsWanted(const DCB& object, Filter wanted) {
    return object.type_index != 0 && object.flags.HasAll(wanted) && !object.flags.Has(DcbFlag::kHidden) &&
           object.graphic;
}

// Rotors, masts, barrels and wrecks reach out of the sphere round the hull, but never out of the one about the origin.
std::optional<int32_t> ProjectedReach(const DCB& object) {
    if (object.bound_radius == 0) return std::nullopt;
    const std::optional<int32_t> projected = ProjectedRadius(object.loc.pos, object.bound_radius);
    if (!projected) return std::nullopt;
    return static_cast<int32_t>(int64_t{*projected} * object.sphere_radius / object.bound_radius);
}

bool Collect(DCB& object, std::vector<VisEntry>& list) {
    if (object.sphere_radius == 0) render_CalcObjectSphere(object);
    const FixVec3 centre = math_TransformPoint(math_MatFromPlacement(object.loc), object.sphere_centre);
    std::optional<int32_t> projected = ProjectedRadius(centre, object.sphere_radius);
    if (!projected) projected = ProjectedReach(object);
    if (!projected || !ClearsTheHills(object, centre, object.sphere_radius)) return false;
    list.push_back({&object, *projected});
    return true;
}

// An open parachute is part of its wearer.
int32_t PersonRadius(const DCB& person) {
    const ItemDefS* parachute = dcb_StandardItem(StandardItem::kParachute);
    const bool hangs = person.flags.Has(DcbFlag::kParachuteOpen) && parachute && parachute->graphic;
    return hangs ? parachute->graphic->radius : person.bound_radius;
}

void CollectPerson(DCB& person) {
    const int32_t radius = PersonRadius(person);
    const std::optional<int32_t> projected = ProjectedRadius(person.loc.pos, radius);
    if (projected > kSmallestDrawnRadius && ClearsTheHills(person, person.loc.pos, radius))
        Visible.persons.push_back({&person, *projected});
}

void render_CollectHulls(Filter wanted) {
    for (const CollideRow& row : CollideSet.Buildings()) {
        if (MayBeInView(row) && IsWanted(*row.object, wanted) && Collect(*row.object, Visible.hulls))
            Visible.hulls.back().has_portals = render_GatherOccluders(*row.object);
    }
}

void render_CollectHullObjects(Filter wanted) {
    for (const CollideRow& row : CollideSet.statics.Rows().subspan(CollideSet.building_count)) {
        if (MayBeInView(row) && IsWanted(*row.object, wanted) && IsInSight(*row.object))
            Collect(*row.object, Visible.objects);
    }
}

void render_CollectPoolObjects(PoolId pool, Filter wanted) {
    for (DCB& object : dcb_Objects(pool)) {
        if (!object.def || object.def->type == ItemType::kBuilding) continue;
        const bool is_person = object.def->type == ItemType::kPerson;
        const int32_t radius = is_person ? PersonRadius(object) : object.bound_radius;
        // Without a radius of its own it may be of any size.
        if (radius > 0 && !MayBeInView(object.loc.pos, radius)) continue;
        if (!IsWanted(object, wanted) || !IsInSight(object)) continue;
        if (is_person)
            CollectPerson(object);
        else
            Collect(object, Visible.objects);
    }
}

bool IsShown(const RoundSlot& round) {
    if (round.type_index == 0 || !round.graphic || round.flags.Has(DcbFlag::kHidden)) return false;

    // One that has not aged has not left the muzzle; but a thrown charge never ages.
    if (round.think_timer == round.max_life && !round.ammo_flags.Has(AmmoFlag::kNoAge)) return false;
    if (round.think_timer <= 0 || round.ammo_flags.Has(AmmoFlag::kUseOwnMove)) return true;  // a grenade may lie still
    return int64_t{math_Length(round.vel)} * round.think_timer >= kShortestFlightLeft;
}

void CollectRounds() {
    for (RoundSlot& round : rounds_GetTable()) {
        if (!rounds_IsActive(round) || !IsShown(round)) continue;
        if (!math_WithinBox(round.loc.pos - SceneCamera.position, EnvDef.fog_distance.current)) continue;
        if (const auto projected = ProjectedRadius(round.loc.pos, round.graphic->radius * kRoundRadiusScale))
            Visible.objects.push_back({&round, *projected});
    }
}

}  // namespace

void render_CollectObjects(Filter wanted, bool hills_hide) {
    g_hills_hide = hills_hide;
    Visible.hulls.clear();
    Visible.objects.clear();
    Visible.persons.clear();
    render_ClearOccluders();

    render_CollectHulls(wanted);
    render_SortOccluders();
    render_BuildOccluderPlanes();
    render_ComputeVisibility();
    render_CollectHullObjects(wanted);
    render_CollectPoolObjects(PoolId::kPeople, wanted);
    render_CollectPoolObjects(PoolId::kVehicles, wanted);
}

void render_CollectVisible() {
    render_CollectObjects({});
    scar_CollectVisible();
    debris_Collect();
    CollectRounds();
}
