// code/weapons/inventory.cpp
#include "code/weapons/inventory.h"

#include <algorithm>
#include <cmath>

#include "code/ammo/ammo_class.h"
#include "code/ammo/ammo_counts.h"
#include "code/avatars/charattr.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "core/error_log.h"
#include "core/math/math.h"
#include "core/text/text.h"
#include "netgame/net_game.h"
#include "settings/game_cfg.h"
#include "weapons/local_player.h"

namespace {

constexpr int kPrimaryCategory = 3;
constexpr double kNearestZero = 100.0 * kFixOne;
constexpr uint8_t kReloadPoseTicks = 80;
constexpr int kMostClipsShown = 127;

bool IsZoomLocked(const DCB* holder, const WeaponDef& weapon) {
    const bool allowed = NetGame.networked ? NetGame.allow_sniper_scope_zoom : GameCfg.mp_allowsniperscopezoom;
    return !allowed && holder && holder->char_class == kClassSniper && weapon.category == kPrimaryCategory;
}

void InitSights(InvSlot& slot, const WeaponDef& weapon) {
    const int64_t setting = weapon.zero_step != 0 ? int64_t{weapon.initial_zero} / weapon.zero_step : 0;
    slot.zero = static_cast<int16_t>(std::clamp<int64_t>(setting, -1, kRangeTableSize - 1));
    if (weapon.HasSights() && slot.zero >= 0) slot.zero_range = weapon.range_table[slot.zero];

    slot.zoom = std::min(std::max(weapon.default_mag, inv_LeastZoom(slot.holder, weapon)), weapon.max_mag);
    inv_SetParallax(slot);
}

void TakeIntoLoadout(DCB& soldier, Inventory& inventory, WeaponDef& weapon) {
    soldier.flags2.Set(inv_GearOf(weapon));
    InvSlot& slot = inventory[weapon.SlotNumber()];
    if (!slot.weapon || slot.weapon == &weapon) return inv_InitSlot(slot, &soldier, &weapon);
    sys_ErrLog(text_Format("wpnslots_loadall: overloading wpn %s in category %i rank %i, with wpn %s",
                           {slot.weapon->name.view(), weapon.category, weapon.rank, weapon.name.view()}));
}

// The slot that a pick-up of the weapon serves: that of its "sameas" weapon when that is filled, else its own.
InvSlot& SlotFor(const WeaponDef& weapon, Inventory& inventory) {
    const WeaponDef* same = wpn_FindByName(weapon.same_as);
    const bool carries_same = same && inventory[same->SlotNumber()].weapon;
    return inventory[carries_same ? same->SlotNumber() : weapon.SlotNumber()];
}

Inventory* InventoryOf(const DCB& holder) {
    const std::optional<PlayerArms> arms = inv_ArmsOf(holder);
    return arms ? arms->slots : nullptr;
}

void Repack(InvSlot& slot, DCB& holder) {
    if (!slot.weapon) return;
    if (PersonDcb* soldier = AsPerson(&holder)) soldier->reload_ticks = kReloadPoseTicks;
    slot.status.Clear(SlotStatus::kReloadAsked);

    const WeaponDef& weapon = *slot.weapon;
    if (!weapon.HasClips()) return;
    inv_AddAmmo(inv_LoadedRounds(slot, holder) * weapon.rounds_per_unit, holder, weapon.ammo_class);

    const int32_t full = weapon.clip_size * weapon.rounds_per_unit;
    const int32_t amount =
        inv_HasAmmo(holder, weapon.ammo_class, full) ? full : inv_GetAmmoCount(holder, weapon.ammo_class);
    inv_TakeAmmo(holder, weapon.ammo_class, amount);
    inv_SetLoadedRounds(slot, holder, amount / weapon.rounds_per_unit);
}

void GiveStartRounds(InvSlot& slot, DCB& holder) {
    inv_SetLoadedRounds(slot, holder, 0);
    inv_SetAmmoCount(holder, slot.weapon->ammo_class, wpn_StartRounds(*slot.weapon, holder.char_class));
    Repack(slot, holder);
}

// Loose and loaded together, each loaded round counting as `units`; or kUnlimitedAmmo.
int64_t RoundsFor(const InvSlot& slot, DCB& holder, int64_t units) {
    const int64_t loose = inv_GetAmmoCount(holder, slot.weapon->ammo_class);
    return loose < 0 ? kUnlimitedAmmo : loose + inv_LoadedRounds(slot, holder) * units;
}

}  // namespace

void inv_InitSlot(InvSlot& slot, DCB* holder, WeaponDef* weapon) {
    slot = {.weapon = weapon, .holder = holder};
    if (weapon) InitSights(slot, *weapon);
}

int32_t inv_LeastZoom(const DCB* holder, const WeaponDef& weapon) {
    return IsZoomLocked(holder, weapon) ? weapon.max_mag : weapon.min_mag;
}

void inv_SetParallax(InvSlot& slot) {
    if (slot.weapon->parallax_distance == 0) return;
    const double distance = std::max(1.0 * slot.zero * slot.weapon->zero_step * kFixOne, kNearestZero);
    slot.zero_angle = math_RadiansToAngle(std::atan2(slot.weapon->parallax_distance, distance));
}

FlagSet<DcbFlag2> inv_GearOf(const WeaponDef& weapon) {
    FlagSet<DcbFlag2> gear = {};
    if (weapon.Has(WeaponFlag::kArmor)) gear.Set(DcbFlag2::kBodyArmour);
    if (weapon.Has(WeaponFlag2::kParachute)) gear.Set(DcbFlag2::kHasParachute);
    return gear;
}

InvSlot* inv_QuickSwitchSlot(Inventory& inventory) {
    for (InvSlot& slot : inventory) {
        if (slot.weapon && slot.weapon->Has(WeaponFlag::kQuickSwitch)) return &slot;
    }
    return nullptr;
}

void inv_Clear(Inventory& inventory, DCB& holder) { inventory.fill({.holder = &holder}); }

void wpnslots_loadall(DCB& soldier, Inventory& inventory, std::span<LoadoutEntry> loadout) {
    soldier.flags2.Clear({DcbFlag2::kBodyArmour, DcbFlag2::kHasParachute});
    for (LoadoutEntry& entry : loadout) {
        if (entry.name.empty()) continue;
        entry.weapon = wpn_FindByName(entry.name);
        if (entry.weapon) {
            TakeIntoLoadout(soldier, inventory, *entry.weapon);
        } else {
            sys_ErrLog(text_Format("wpnslots_loadall: couldn't find wpn index %s", {entry.name.view()}));
        }
    }
    if (player_IsLocal(soldier)) LocalPlayer.special_slot = inv_QuickSwitchSlot(inventory);
}

InvSlot* inv_GiveWeapon(const DCB& pickup, Inventory& inventory, DCB& holder) {
    WeaponDef* weapon = wpn_GetRecord(pickup.weapon_index);
    if (!weapon || pickup.flags.Has(DcbFlag::kHidden)) return nullptr;
    InvSlot& slot = SlotFor(*weapon, inventory);
    if (&slot == &inventory.front()) return nullptr;

    if (!slot.weapon) {
        for (WeaponDef& subclass : wpn_Subclasses(*weapon)) {
            InvSlot& own = inventory[subclass.SlotNumber()];
            inv_InitSlot(own, &holder, &subclass);
            if (subclass.HasClips()) GiveStartRounds(own, holder);
        }
        inv_InitSlot(slot, &holder, weapon);
        holder.flags2.Set(inv_GearOf(*weapon));
    }
    if (slot.weapon->ammo_class != kNoAmmoClass && slot.weapon->HasClips()) GiveStartRounds(slot, holder);
    return &slot;
}

void inv_StartRoundsByClass(const Inventory& inventory, int char_class, AmmoCounts& class_counts) {
    for (const InvSlot& slot : inventory) {
        if (slot.weapon) class_counts[slot.weapon->ammo_class] = wpn_StartRounds(*slot.weapon, char_class);
    }
}

void inv_RepackClips(int slot_number, DCB& holder) {
    if (InvSlot* mounted = objwpn_GetMountedSlot(holder)) return Repack(*mounted, holder);
    Inventory* inventory = InventoryOf(holder);
    if (inventory && static_cast<size_t>(slot_number) < inventory->size()) Repack((*inventory)[slot_number], holder);
}

void inv_RefillAll(Inventory& inventory, DCB* holder) {
    if (!holder || holder->ride_state == SeatKind::kGunner) return;
    for (InvSlot& slot : inventory) Repack(slot, *holder);
}

void inv_ResetAmmo(Inventory& inventory, DCB& holder) {
    if (holder.ride_state == SeatKind::kGunner) return;
    for (InvSlot& slot : inventory) {
        if (!slot.weapon || slot.weapon->ammo_class == kNoAmmoClass) continue;
        slot.request = WeaponState::kIdle;
        inv_SetLoadedRounds(slot, holder, 0);
    }
}

void inv_UseRound(InvSlot& slot, DCB& holder) {
    if (!slot.weapon) return;
    if (slot.weapon->HasClips()) {
        inv_SetLoadedRounds(slot, holder, std::max(inv_LoadedRounds(slot, holder) - 1, 0));
    } else {
        inv_TakeAmmo(holder, slot.weapon->ammo_class, slot.weapon->rounds_per_unit);
    }
}

bool inv_CanUse(const InvSlot& slot, DCB& holder) {
    if (!slot.weapon) return false;
    return (slot.weapon->HasClips() && inv_LoadedRounds(slot, holder) > 0) ||
           inv_HasAmmo(holder, slot.weapon->ammo_class);
}

int inv_GetClipsAvailable(DCB& holder, const InvSlot& slot) {
    if (!slot.weapon) return 0;
    const WeaponDef& weapon = *slot.weapon;
    if (!weapon.HasClips()) return -1;
    if (weapon.clip_size == 0 || weapon.ammo_bucket >= ammo_ClassCount()) return 0;
    const int64_t rounds = RoundsFor(slot, holder, 1);
    if (rounds == kUnlimitedAmmo) return kMostClipsShown;
    return static_cast<int>(std::min<int64_t>(rounds / weapon.clip_size, kMostClipsShown));
}

bool inv_HasStartRounds(int weapon_index, DCB& holder) {
    Inventory* inventory = NetGame.is_host ? InventoryOf(holder) : nullptr;
    if (!inventory) return false;

    const auto is_full = [&](const InvSlot& slot) {
        return slot.weapon && RoundsFor(slot, holder, slot.weapon->rounds_per_unit) ==
                                  wpn_StartRounds(*slot.weapon, holder.char_class);
    };
    if (weapon_index == kEveryWeapon) {
        return std::ranges::all_of(*inventory, [&](const InvSlot& slot) { return !slot.weapon || is_full(slot); });
    }
    const WeaponDef* weapon = wpn_GetRecord(weapon_index);
    return weapon && is_full(SlotFor(*weapon, *inventory));
}
