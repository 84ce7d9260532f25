// code/weapons/mounted_weapon.cpp
#include "code/weapons/mounted_weapon.h"

#include "code/ammo/ammo_counts.h"
#include "code/draw/object_draw.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/weapons/inventory.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "effects/object_effects.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"

namespace {

constexpr int kPointsPerBarrel = 3;
constexpr size_t kLaunchEntry = 12;

// By entry of a barrel table, which of ItemDefS::weapon_pods names it: the item lists the left barrels first.
constexpr std::array<uint8_t, kLaunchEntry> kPodOfEntry = {3, 4, 5, 0, 1, 2, 9, 10, 11, 6, 7, 8};

bool HasAttrib(const DCB& object, ItemAttrib attrib) { return object.def && object.def->attrib.Has(attrib); }

struct MountedStore {
    InvSlot* slot;
    int32_t* reserve;
};

MountedStore StoreOf(DCB& object) {
    VehicleDcb* gun = objwpn_IsMountedGun(object) ? AsVehicle(&object) : nullptr;
    if (!gun) return {};
    VehicleDcb* vehicle = HasAttrib(*gun, ItemAttrib::kPlayerControl) ? gun : AsVehicle(objwpn_WeaponLender(*gun));
    if (vehicle) return {&vehicle->veh_slot, &vehicle->veh_reserve};
    return {&gun->gun_slot, &gun->gun_reserve};
}

MountedStore GunStore(DCB& object) {
    VehicleDcb* record = AsVehicle(&object);
    return record ? MountedStore{&record->gun_slot, &record->gun_reserve} : MountedStore{};
}

MountedStore VehicleStore(DCB& object) {
    VehicleDcb* record = AsVehicle(&object);
    return record ? MountedStore{&record->veh_slot, &record->veh_reserve} : MountedStore{};
}

// Its own, even while it fires its parent's.
MountedStore OwnStore(const DCB* object) {
    if (!object || !object->def) return {};
    DCB& owner = const_cast<DCB&>(*object);
    return HasAttrib(owner, ItemAttrib::kPlayerControl) ? VehicleStore(owner) : GunStore(owner);
}

int32_t Load(MountedStore store, int64_t rounds) {
    const WeaponDef* weapon = store.slot ? store.slot->weapon : nullptr;
    if (!weapon || !weapon->HasClips() || weapon->start_rounds == kUnlimitedAmmo) return kUnlimitedAmmo;
    const int32_t total = static_cast<int32_t>(std::min<int64_t>(rounds, weapon->start_rounds));
    store.slot->clip_rounds = static_cast<int16_t>(std::min({total, weapon->clip_size, int32_t{INT16_MAX}}));
    return *store.reserve = total - store.slot->clip_rounds;
}

int32_t TopUp(MountedStore store, int32_t rounds) {
    return store.slot ? Load(store, int64_t{store.slot->clip_rounds} + *store.reserve + rounds) : kUnlimitedAmmo;
}

int32_t Take(MountedStore store, int32_t rounds) {
    if (!store.slot || *store.reserve == kUnlimitedAmmo) return kUnlimitedAmmo;
    return *store.reserve = std::max(*store.reserve - rounds, 0);
}

BarrelPart PartInUse(const InvSlot& slot) {
    if (slot.view_flags.Has(SlotView::kAimingSight)) return BarrelPart::kBase;
    if (slot.state == WeaponState::kFire && slot.request == WeaponState::kRecoil) return BarrelPart::kMuzzle;
    return slot.state == WeaponState::kRecoil ? BarrelPart::kEjection : BarrelPart::kBase;
}

uint8_t BarrelPointOf(const InvSlot& slot, const DCB& object, BarrelPart part) {
    return objwpn_BarrelPoint(objwpn_NextBarrel(slot), object, part);
}

// The weapon's own model, where it has one or the object has none.
bool FiresFromOwnModel(const InvSlot& slot, const DCB& object) {
    return slot.weapon && (slot.weapon->third_person_model || !object.graphic);
}

MountPose PoseAt(const Placement& loc) {
    const FixMatrix matrix = math_MatFromPlacement(loc);
    return {loc, math_MatAxis(matrix, Axis::kX), matrix};
}

Placement PlaceOfPoint(const GpmModel& model, const GpmUserpoint& point, const FixMatrix& model_to_world) {
    const FixMatrix node = c4fx_NodeMatrix(model, point.sub_object, model_to_world);
    Placement placed = math_MatToAngles(node);
    placed.pos = math_TransformPoint(node, point.position);
    if (point.direction == FixVec3{} || point.direction == FixVec3{kFixOne, 0, 0}) return placed;

    const FixVec3 direction = mtx_TransformFixed(node, point.direction);
    return {placed.pos, math_Bearing(direction), math_Elevation(direction), placed.roll};
}

// `barrel_point` is the one to fire from when the object's own model has the barrels. The barrels may be raised.
MountPose PointOfFire(const InvSlot& slot, const DCB& object, uint8_t barrel_point, const GpmUserpoint* given,
                      int32_t elevation = 0) {
    const bool own_model = FiresFromOwnModel(slot, object);
    const GpmModel* model = own_model ? slot.weapon->third_person_model : object.graphic;
    const GpmUserpoint* point =
        given ? given : dcb_Userpoint(model, own_model ? slot.weapon->launch_point : barrel_point);
    Placement frame = object.loc;
    frame.pitch += elevation;
    if (!point || !model) return PoseAt(frame);

    objdraw_RunPreDraw(object);
    const FixMatrix matrix = elevation == 0 ? dcb_CurrentMatrix(object) : dcb_BuildMatrixAt(frame, object);
    return PoseAt(PlaceOfPoint(*model, *point, matrix));
}

}  // namespace

bool objwpn_IsMountedGun(const DCB& object) { return HasAttrib(object, ItemAttrib::kEWeap); }

DCB* objwpn_MannedGun(const DCB& soldier) {
    return soldier.ride_state == SeatKind::kGunner ? soldier.controlled : nullptr;
}

DCB* objwpn_WeaponLender(const DCB& gun) {
    const VehicleDcb* record = objwpn_IsMountedGun(gun) ? AsVehicle(&gun) : nullptr;
    return record && record->gun_mode.Has(GunMode::kUseParentWeapon) ? gun.parent : nullptr;
}

DCB* objwpn_WeaponCarrier(DCB& holder) {
    if (holder.ride_state == SeatKind::kController) return holder.controlled;
    if (holder.ride_state != SeatKind::kGunner) return &holder;
    DCB* lender = holder.controlled ? objwpn_WeaponLender(*holder.controlled) : nullptr;
    return lender ? lender : holder.controlled;
}

InvSlot* objwpn_GetMountedSlot(DCB& object) { return StoreOf(object).slot; }

int32_t* objwpn_GetMountedReserve(DCB& object) { return StoreOf(object).reserve; }

int objwpn_NextBarrel(const InvSlot& slot) { return slot.clip_rounds & (kBarrelCount - 1); }

uint8_t objwpn_BarrelPoint(int barrel, const DCB& object, BarrelPart part) {
    const bool exists = barrel >= 0 && barrel < kBarrelCount;
    return exists ? objwpn_MountPointAt(object, kPointsPerBarrel * barrel + static_cast<int>(part)) : 0;
}

Placement objwpn_PointPlacement(const DCB& object, const GpmModel& model, const GpmUserpoint& point) {
    return PlaceOfPoint(model, point, dcb_CurrentMatrix(object));
}

MountPose objwpn_GetMountMatrix(const InvSlot* slot, const DCB& object, const GpmUserpoint* point) {
    const VehicleDcb* gun = AsVehicle(&object);
    if (!slot && gun) slot = &gun->gun_slot;
    if (!slot) return PoseAt(object.loc);
    return PointOfFire(*slot, object, BarrelPointOf(*slot, object, PartInUse(*slot)), point);
}

MountPose objwpn_GetMuzzleMatrix(const DCB& object, const GpmUserpoint* given) {
    const VehicleDcb* vehicle = AsVehicle(&object);
    if (!vehicle) return PoseAt(object.loc);
    const InvSlot& slot = vehicle->veh_slot;
    const BarrelPart part = PartInUse(slot);
    uint8_t point = BarrelPointOf(slot, object, part);
    if (point == 0 && part == BarrelPart::kEjection) point = BarrelPointOf(slot, object, BarrelPart::kMuzzle);

    return PointOfFire(slot, object, point, given, objwpn_IsMountedGun(object) ? vehicle->view_pitch : 0);
}

void objwpn_WeaponInfo(InvSlot& slot, DCB& object) {
    WeaponDef* weapon = object.def ? wpn_FindByName(object.def->primary_weapon) : nullptr;
    inv_InitSlot(slot, &object, weapon);
    object.cur_slot = &slot;
    if (!weapon) return;
    object.ammo_type = std::max(weapon->round_type, 0);
    object.weapon_index = static_cast<uint8_t>(wpn_GetIndexOfRecord(weapon));

    const MountedStore store = &slot == VehicleStore(object).slot ? VehicleStore(object) : GunStore(object);
    if (store.slot != &slot) return;
    *store.reserve = Load(store, weapon->start_rounds);
    if (weapon->HasClips() && weapon->start_rounds == kUnlimitedAmmo)
        slot.clip_rounds = static_cast<int16_t>(weapon->clip_size);
}

uint8_t objwpn_MountByName(std::string_view name, const GpmModel* model) {
    const GpmUserpoint* point = modelgpm_FindUserpointByName(model, name);
    const ptrdiff_t number = point ? point - model->userpoints.data() + 1 : 0;
    return number <= UINT8_MAX ? static_cast<uint8_t>(number) : 0;
}

void objwpn_FillMountTable(BarrelTable& table) {
    for (size_t entry = kPointsPerBarrel; entry < table.size(); ++entry) {
        // The left barrel is the right one, and the second pair the first.
        const size_t barrels_back = entry < 2 * kPointsPerBarrel ? 1 : 2;
        if (table[entry] == 0) table[entry] = table[entry - barrels_back * kPointsPerBarrel];
    }
}

BarrelTable objwpn_FindBarrels(const DCB& object, const WeaponDef* weapon) {
    BarrelTable table = {};
    for (size_t entry = 0; object.def && entry < kPodOfEntry.size(); ++entry) {
        table[entry] = objwpn_MountByName(object.def->weapon_pods[kPodOfEntry[entry]], object.graphic);
    }
    objwpn_FillMountTable(table);
    if (weapon) table[kLaunchEntry] = objwpn_MountByName(weapon->launch_point_name, object.graphic);
    return table;
}

uint8_t objwpn_MountPointAt(const DCB& object, int entry) {
    const VehicleDcb* record = AsVehicle(&object);
    if (!record || entry < 0 || entry >= std::ssize(record->mount_table)) return 0;
    if (HasAttrib(object, ItemAttrib::kPlayerControl)) return record->mount_table[entry];
    return objwpn_IsMountedGun(object) ? record->gun_barrels[entry] : 0;
}

const AttachedWeapon* objwpn_MountOn(const DCB* carrier, const VehicleDcb& gun) {
    if (!carrier || !carrier->def || gun.mount_index >= carrier->def->attached_weapons.size()) return nullptr;
    return &carrier->def->attached_weapons[gun.mount_index];
}

int objwpn_MountSlot(DCB& gun) {
    VehicleDcb* record = AsVehicle(&gun);
    if (!record) return 0;
    if (record->mount_point == kUnknownMountPoint) {
        const AttachedWeapon* mount = objwpn_MountOn(gun.parent, *record);
        if (!mount || !HasAttrib(*gun.parent, ItemAttrib::kPlayerControl)) return 0;
        record->mount_point = static_cast<int8_t>(mount->point);
    }
    return static_cast<uint8_t>(record->mount_point);
}

int32_t objwpn_Reload(int32_t rounds, DCB& object) { return Load(GunStore(object), rounds); }
int32_t objwpn_Reload2(int32_t rounds, DCB& object) { return Load(VehicleStore(object), rounds); }
int32_t objwpn_AddToClip(DCB& object, int32_t rounds) { return TopUp(GunStore(object), rounds); }
int32_t objwpn_AddToClip2(DCB& object, int32_t rounds) { return TopUp(VehicleStore(object), rounds); }
int32_t objwpn_TakeReserve(DCB& object, int32_t rounds) { return Take(GunStore(object), rounds); }
int32_t objwpn_TakeReserve2(DCB& object, int32_t rounds) { return Take(VehicleStore(object), rounds); }

int32_t objwpn_ClipCount(const DCB* object) {
    const MountedStore store = OwnStore(object);
    return store.slot ? store.slot->clip_rounds : 0;
}

int32_t objwpn_ReserveCount(const DCB* object) {
    const MountedStore store = OwnStore(object);
    return store.slot ? *store.reserve : 0;
}

bool objwpn_HasStartRounds(DCB& gun) {
    const InvSlot* slot = OwnStore(&gun).slot;
    if (!slot || !slot->weapon) return true;
    return inv_GetAmmoCount(gun, slot->weapon->ammo_class) + inv_LoadedRounds(*slot, gun) >= slot->weapon->start_rounds;
}
