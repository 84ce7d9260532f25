// server/players/dropped_weapons.cpp
#include "server/players/dropped_weapons.h"

#include <algorithm>

#include "code/ammo/ammo_counts.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/lifetime.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "mission/create_object.h"
#include "server/joining/loading.h"
#include "server/objects.h"
#include "server/players.h"
#include "server/players/player_life.h"
#include "session/session.h"
#include "weapons/hull_traces.h"
#include "weapons/local_player.h"
#include "weapons/player/weapon_choice.h"

namespace {

constexpr int32_t kReach = 3 * kFixOne / 4;  // over the ground; less than the metre at which he lays it down
constexpr int32_t kReachInHeight = 2 * kFixOne;
constexpr int32_t kDeepestFall = 100 * kFixOne;
constexpr int32_t kTicksUntouchable = 2 * kTicksPerSecond;
constexpr int32_t kTicksUntilGone = 60 * kTicksPerSecond;
constexpr uint32_t kTicksBetweenLooks = 4;
constexpr int kMostLying = 100;  // the next takes the place of the one that has lain longest

// A lying weapon keeps the tick of its drop in `state_timer`, and its rounds in `gun_reserve`.
WeaponDef* LyingWeapon(const DCB& object) {
    WeaponDef* weapon = dcb_IsPowerup(object) && !object.pu_def ? wpn_GetRecord(object.weapon_index) : nullptr;
    return weapon && weapon->pickup_type_id == object.def->type_id ? weapon : nullptr;
}

// A point on the floor below, be that the ground or a building's.
FixVec3 FloorBelow(FixVec3 pos, const DCB& soldier) {
    return {pos.x, pos.y, objhull_DropTest2(soldier, pos - soldier.loc.pos, kDeepestFall)};
}

void MakeRoom() {
    int lying = 0;
    VehicleDcb* oldest = nullptr;
    const auto age_of = [](const DCB& object) { return static_cast<int32_t>(gameTick) - object.state_timer; };
    for (VehicleDcb& object : dcb_Vehicles()) {
        if (!LyingWeapon(object)) continue;
        ++lying;
        if (!oldest || age_of(object) > age_of(*oldest)) oldest = &object;
    }
    if (lying >= kMostLying) server_RemoveObject(oldest);
}

Placement OnItsSide(FixVec3 floor, int32_t yaw) { return {floor + FixVec3{0, 0, kFixOne / 16}, yaw, 0, kQuarterTurn}; }

VehicleDcb* LayDown(const WeaponDef& weapon, const Placement& loc) {
    VehicleDcb prepared = {};
    prepared.type_index = item_IndexById(weapon.pickup_type_id);
    if (prepared.type_index == 0) return nullptr;
    prepared.def = &ItemDef[prepared.type_index];
    prepared.loc = prepared.prev_loc = loc;
    prepared.player_no = kNoPlayer;
    prepared.seat_riders.fill(kNoHandle);

    VehicleDcb* lying = dcb_CopyItemTemplate(prepared);
    if (!lying) return nullptr;
    item_ApplyToObject(*lying);
    if (!lying->graphic) lying->graphic = weapon.third_person_model;
    dcb_InitFromDef(*lying);
    lying->weapon_index = static_cast<uint8_t>(wpn_GetIndexOfRecord(&weapon));
    lying->state_timer = static_cast<int32_t>(gameTick);
    return lying;
}

// The weapon whose sub-class it is, or else itself.
const WeaponDef& MainWeapon(const WeaponDef& weapon) {
    for (const WeaponDef& main : wpn_Records()) {
        for (const WeaponDef& subclass : wpn_Subclasses(main)) {
            if (&subclass == &weapon) return main;
        }
    }
    return weapon;
}

// Its rounds join his loose ones.
void EmptySlot(InvSlot& slot, DCB& soldier) {
    if (slot.weapon && slot.weapon->HasClips()) {
        inv_AddAmmo(inv_LoadedRounds(slot, soldier) * slot.weapon->rounds_per_unit, soldier, slot.weapon->ammo_class);
        inv_SetLoadedRounds(slot, soldier, 0);
    }
    inv_InitSlot(slot, &soldier, nullptr);
}

// What weapon cases gave him is no part of his load, so only this one weapon may change it.
void Weigh(const SrvPlayer& player, int32_t kit_before) {
    int32_t& load = AsPerson(player.soldier)->carried_weight;
    load = std::max(load + server_KitWeight(player) - kit_before, 0);
}

void ChooseAnotherWeapon(const SrvPlayer& player, DCB& soldier) {
    if (!soldier.cur_slot || soldier.cur_slot->weapon) return;
    soldier.weapon_index = kNoWeapon;
    if (player.IsLocal() && player_SelectWeapon(kAnySlot)) player_SelectSlot(*soldier.cur_slot);
}

bool TryToTake(SrvPlayer& player, const VehicleDcb& lying, WeaponDef& weapon) {
    DCB* soldier = player.LiveSoldier();
    if (!soldier || soldier->controlled || soldier->flags.HasAny({DcbFlag::kDead, DcbFlag::kHidden})) return false;
    const FixVec3 to = lying.loc.pos - soldier->loc.pos;
    InvSlot& slot = player.slots[weapon.SlotNumber()];
    if (slot.weapon || math_FlatLength(to) > kReach || math_Abs(to.z) > kReachInHeight) return false;

    const int32_t kit_before = server_KitWeight(player);
    for (WeaponDef& subclass : wpn_Subclasses(weapon))
        inv_InitSlot(player.slots[subclass.SlotNumber()], soldier, &subclass);
    inv_InitSlot(slot, soldier, &weapon);
    inv_AddAmmo(lying.gun_reserve * weapon.rounds_per_unit, *soldier, weapon.ammo_class);
    inv_RepackClips(weapon.SlotNumber(), *soldier);
    Weigh(player, kit_before);
    server_SendInventory(player, false);
    if (player.IsLocal() && !player_HeldWeapon()) player_SelectWeapon(weapon.SlotNumber());
    return true;
}

}  // namespace

bool server_IsDroppedWeapon(const DCB& object) { return LyingWeapon(object) != nullptr; }

void server_DropWeapon(SrvPlayer& player, const WeaponDef& held, FixVec3 pos) {
    PersonDcb& soldier = *AsPerson(player.soldier);
    const WeaponDef& weapon = MainWeapon(held);
    InvSlot& slot = player.slots[weapon.SlotNumber()];
    if (slot.weapon != &weapon || held.Has(WeaponFlag::kNotDroppable) || GameRecord.realism.no_drop_weapons) return;

    MakeRoom();
    VehicleDcb* lying = LayDown(weapon, OnItsSide(FloorBelow(pos, soldier), soldier.loc.yaw));
    if (!lying) return;
    const int32_t kit_before = server_KitWeight(player);
    if (weapon.HasClips()) {
        lying->gun_reserve = inv_LoadedRounds(slot, soldier);
        inv_SetLoadedRounds(slot, soldier, 0);
    }
    server_AnnounceObject(*lying);
    EmptySlot(slot, soldier);
    for (const WeaponDef& subclass : wpn_Subclasses(weapon)) EmptySlot(player.slots[subclass.SlotNumber()], soldier);
    ChooseAnotherWeapon(player, soldier);
    Weigh(player, kit_before);
    server_SendInventory(player, false);
}

void server_TickDroppedWeapons() {
    if (gameTick % kTicksBetweenLooks != 0) return;
    for (VehicleDcb& object : dcb_Vehicles()) {
        WeaponDef* weapon = LyingWeapon(object);
        const int32_t age = static_cast<int32_t>(gameTick) - object.state_timer;
        if (!weapon || age < kTicksUntouchable) continue;
        const bool taken =
            std::ranges::any_of(server_Players(), [&](SrvPlayer* p) { return TryToTake(*p, object, *weapon); });
        if (taken || (GameRecord.realism.dropped_weapons_vanish && age >= kTicksUntilGone))
            server_RemoveObject(&object);
    }
}
