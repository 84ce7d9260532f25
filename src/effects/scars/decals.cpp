// effects/scars/decals.cpp
#include <algorithm>
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/object_bounds.h"
#include "core/math/math_float.h"
#include "core/random.h"
#include "effects/effect_draw.h"
#include "effects/scars/scar_kinds.h"
#include "picture/scene/visibility.h"
#include "terrain/sky/env_def.h"
#include "weapons/collision/posed_hull.h"

namespace {

constexpr size_t kDecalsInAList = 256, kMostOwnLists = 128;
constexpr size_t kListsLeftForMovers = 32;  // walls never give theirs back

// In the world, or in the frame of its part.
struct Square {
    FixVec3 centre, u, v;  // the axes reach to its sides

    Square Through(const FixMatrix& matrix) const {
        return {math_TransformPoint(matrix, centre), mtx_TransformFixed(matrix, u), mtx_TransformFixed(matrix, v)};
    }
};

struct ScarDecal {
    DCB* owner;  // null = gone
    Square square;
    int32_t size;
    int texture, part;
};

// The newest takes the place of the oldest.
struct ScarList {
    DCB* owner = nullptr;
    std::vector<ScarDecal> decals;
    size_t next = 0;

    void Add(const ScarDecal& decal) {
        decals.resize(std::max(decals.size(), next + 1));
        decals[next] = decal;
        next = (next + 1) % kDecalsInAList;
    }
};

ScarList g_world;
std::vector<ScarList> g_own_lists;

// Marks in the world's list stay where they are, so it takes none of what can move.
ScarList* scar_FindList(DCB& object) {
    const auto own = std::ranges::find(g_own_lists, &object, &ScarList::owner);
    if (own != g_own_lists.end()) return &*own;

    const size_t free_lists = kMostOwnLists - g_own_lists.size();
    const bool moves = dcb_PoolIndexOf(&object, PoolId::kStatics) < 0 || object.def->attrib.Has(ItemAttrib::kDoor);
    if (!moves && free_lists <= kListsLeftForMovers) return &g_world;
    return free_lists > 0 ? &g_own_lists.emplace_back(&object) : nullptr;
}

// Its two largest components change places.
FixVec3 Perpendicular(FixVec3 n) {
    const int32_t x = math_Abs(n.x), y = math_Abs(n.y), z = math_Abs(n.z);
    if (x > y && x > z) return y > z ? FixVec3{n.y, -n.x, 0} : FixVec3{n.z, 0, -n.x};
    if (y > x && y > z) return x > z ? FixVec3{-n.y, n.x, 0} : FixVec3{0, n.z, -n.y};
    return x > y ? FixVec3{-n.z, 0, n.x} : FixVec3{0, -n.z, n.y};
}

// Turned at random. The first axis is chosen so that the square faces outwards.
Square SquareOn(FixVec3 centre, FixVec3 normal, int32_t size) {
    const FixVec3 across = math_NormalizeFixed(Perpendicular(normal));
    const FixVec3 u = -across, v = math_Cross(across, normal);
    const FixVec3 turn = math_AlongYaw(math_Rand16() << 16, size);
    return {centre, math_Scale(u, turn.x) - math_Scale(v, turn.y), math_Scale(u, turn.y) + math_Scale(v, turn.x)};
}

void Collect(const ScarDecal& decal, const Square& square) {
    if (!c4fx_SeenRadius(square.centre, decal.size)) return;
    const Vec3 centre = math_VecToD3D(square.centre), u = math_VecToD3D(square.u), v = math_VecToD3D(square.v);
    const ScarCorner first = {centre + u - v, 1, 0}, second = {centre - u + v, 0, 1};
    scar_AddTriangle(decal.texture, {{{centre - u - v, 0, 0}, first, second}});
    scar_AddTriangle(decal.texture, {{first, {centre + u + v, 1, 1}, second}});
}

bool IsInSight(const DCB& owner) {
    if (owner.def->type == ItemType::kBuilding) return render_RoomsSeen(owner) != 0;
    const std::optional<Room> room = render_RoomOf(owner);
    return !room || render_IsRoomVisible(room->building, room->number);
}

void CollectOwn(const ScarList& list) {
    DCB& owner = *list.owner;
    if (owner.flags.Has(DcbFlag::kHidden) || !c4fx_SeenRadius(owner.loc.pos, owner.bound_radius)) return;
    const PosedHull hull(owner);
    for (const ScarDecal& decal : list.decals) {
        if (decal.part < hull.PartCount()) Collect(decal, decal.square.Through(hull.Matrix(decal.part)));
    }
}

}  // namespace

std::optional<FixVec3> scar_FaceNormal(const PosedHull& hull, const RoundQuery& hit, FixVec3 position) {
    if (EnvDef.water_level != 0 && position.z <= EnvDef.water_level) return std::nullopt;
    if (hit.hit_subowner < 0 || hit.hit_subowner >= hull.PartCount()) return std::nullopt;
    const GpmCObject& shape = hull.Shape(hit.hit_subowner);
    if (hit.hit_ssubowner < 0 || hit.hit_ssubowner >= std::ssize(shape.faces)) return std::nullopt;
    const GpmCFace& face = shape.faces[hit.hit_ssubowner];
    if (face.flags & kGpmFaceNoScar) return std::nullopt;
    const GpmCNormal& normal = shape.normals[face.normal];
    return FixVec3{normal.x * 4, normal.y * 4, normal.z * 4};
}

void scar_Add(DCB& object, const RoundQuery& hit, FixVec3 position, int key) {
    if (!object.def || object.flags.Has(DcbFlag::kHusk)) return;
    const PosedHull hull(object);
    const std::optional<FixVec3> normal = scar_FaceNormal(hull, hit, position);
    const std::optional<PosedPart> part = normal ? hull.WithFaces(hit.hit_subowner) : std::nullopt;
    ScarList* list = part && scar_HasTexture(key) ? scar_FindList(object) : nullptr;
    if (!list) return;

    const int32_t size = scar_SizeByType(key);
    const Square square = SquareOn(part->Local(position), *normal, part->LocalLength(size));
    list->Add(
        {&object, list->owner ? square : square.Through(part->to_world), size, *scar_PickTexture(key), part->index});
}

void scar_CollectDecals() {
    for (const ScarDecal& decal : g_world.decals) {
        if (decal.owner && IsInSight(*decal.owner)) Collect(decal, decal.square);
    }
    std::ranges::for_each(g_own_lists, CollectOwn);
}

void scar_RemoveDecals(const DCB& object) {
    for (ScarDecal& decal : g_world.decals) {
        if (decal.owner == &object) decal.owner = nullptr;
    }
    std::erase_if(g_own_lists, [&](const ScarList& list) { return list.owner == &object; });
}

void scar_ClearDecals() {
    g_world = {};
    g_own_lists.clear();
}
