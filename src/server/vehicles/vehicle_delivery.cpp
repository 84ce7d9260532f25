// server/vehicles/vehicle_delivery.cpp
#include "server/vehicles/vehicle_delivery.h"

#include "code/dcb_pool.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "code/objects/lifetime.h"
#include "code/vehicle_spawn_list.h"
#include "core/math/geometry.h"
#include "mission/create_object.h"
#include "mission/placement_rec.h"
#include "server/joining/loading.h"
#include "server/players/spawn_points.h"
#include "vehicles/start_place.h"
#include "weapons/collide.h"

namespace {

constexpr int32_t kWayFromBay = 8 * kFixOne;
constexpr int32_t kClearance = 5 * kFixOne;

bool IsOffered(const DCB& bay, size_t entry, int team) {
    return bay.def && bay.def->attrib2.Has(ItemAttrib2::kVehicleBay) && (bay.team == kNoTeam || bay.team == team) &&
           entry < spawnlist_Entries().size() && (bay.def->spawn_mask >> entry & 1);
}

bool IsClear(FixVec3 place) {
    for (const DCB& vehicle : dcb_Vehicles()) {
        if (vehicle.def && dcb_IsVehicle(vehicle) && math_FlatLength(vehicle.loc.pos - place) < kClearance)
            return false;
    }
    return true;
}

}  // namespace

Delivery server_DeliverVehicle(const DCB& bay, size_t entry, int team) {
    const FixVec3 place = bay.loc.pos + math_AlongYaw(bay.loc.yaw, kWayFromBay) + FixVec3{0, 0, kFixOne};
    if (!IsOffered(bay, entry, team)) return Delivery::kRefused;
    const int32_t type_id = spawnlist_Entries()[entry].type_id;
    if (spawn_VehiclesFor(team, type_id).left == 0) return Delivery::kNoneLeft;
    if (!IsClear(place)) return Delivery::kWayBlocked;

    PlacementRec orders = {};
    VehicleDcb prepared = {};
    prepared.type_index = item_IndexById(type_id);
    if (prepared.type_index == 0) return Delivery::kRefused;
    dcb_EnableItemType(prepared.type_index);
    prepared.def = &ItemDef[prepared.type_index];
    prepared.ai_fn = prepared.def->ai.think;
    prepared.move_fn = prepared.def->move_fn;
    prepared.flags = DcbFlag::kFromTemplate;
    prepared.loc = prepared.prev_loc = {place, bay.loc.yaw + kQuarterTurn};
    prepared.placement_rec = &orders;
    prepared.player_no = kNoPlayer;
    prepared.weapon_index = kNoWeapon;
    prepared.door_slot = -1;
    prepared.seat_riders.fill(kNoHandle);
    mission_BindToItem(prepared);

    VehicleDcb* vehicle = dcb_CopyItemTemplate(prepared);
    if (!vehicle) return Delivery::kRefused;
    vehicle->team = static_cast<int8_t>(team);
    dcb_InitFromDef(*vehicle);
    mission_RunInitRoutine(*vehicle);
    mission_CreateSubObjects(*vehicle);
    collide_GatherObjects();
    collide_GatherPairs();
    vehicle_Settle(*vehicle);
    spawn_TakeVehicle(team, type_id);

    // A guest would learn of the vehicle when it moves, but of its guns only once they are manned.
    server_AnnounceObject(*vehicle);
    for (const DCB& gun : dcb_Vehicles()) {
        if (gun.parent == vehicle) server_AnnounceObject(gun);
    }
    return Delivery::kDone;
}
