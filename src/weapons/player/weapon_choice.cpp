// weapons/player/weapon_choice.cpp
#include "weapons/player/weapon_choice.h"

#include <algorithm>

#include "audio/named_sounds.h"
#include "audio/sound_effects.h"
#include "code/ammo/ammo_counts.h"
#include "code/seats/seats.h"
#include "code/weapons/aiming.h"
#include "code/weapons/inventory.h"
#include "code/weapons/weapon_update.h"
#include "core/math/geometry.h"
#include "netgame/client_requests.h"
#include "session/game_record.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/gun_pose.h"
#include "weapons/player/view_model.h"
#include "weapons/soldier_aim.h"

using enum WeaponFlag;

namespace {

constexpr int kSlotCount = kWeaponCategories * kWeaponRanks;
constexpr int32_t kDropDistance = kFixOne;

bool IsSlotNumber(int number) { return number >= 0 && number < kSlotCount; }
InvSlot& Slot(int number) { return (*LocalPlayer.slots)[number]; }
std::span<InvSlot> Category(int slot_number) { return {&Slot(slot_number - slot_number % kWeaponRanks), kWeaponRanks}; }

// Whether his hands are free for weapons of his own.
bool MayChoose() { return LocalPlayer.dcb && LocalPlayer.slots && !soldier_IsAtControls(*LocalPlayer.dcb); }

bool IsSelectable(const InvSlot& slot) { return slot.weapon && !slot.weapon->Has(WeaponFlag2::kNoSelect); }

// A weapon without clips and without a limit, such as a knife, is never empty.
bool HasRounds(const InvSlot& slot) {
    DCB& soldier = *LocalPlayer.dcb;
    return soldier.def &&
           (inv_GetAmmoCount(soldier, slot.weapon->ammo_class) != 0 || inv_LoadedRounds(slot, soldier) != 0);
}

// A gun may be taken in hand when it is empty; a grenade may not.
bool IsUsable(const InvSlot& slot) {
    if (!IsSelectable(slot)) return false;
    const WeaponClass kind = slot.weapon->weapon_class;
    return kind == WeaponClass::kPrimary || kind == WeaponClass::kSecondary || HasRounds(slot);
}

InvSlot* FirstSelectable(std::span<InvSlot> slots) {
    const auto found = std::ranges::find_if(slots, IsSelectable);
    return found == slots.end() ? nullptr : &*found;
}

void Choose(int slot_number) {
    LocalPlayer.wanted_slot = slot_number;
    player_RefreshWeapon(Slot(slot_number));
}

void Refuse() { sfx_PlayUI(sfx_NamedSound("DRY_CLAYSATCH")); }

// After its last round a weapon gives way at once.
bool IsShotUnderWay(const InvSlot& held) {
    return held.state == WeaponState::kFire || (held.state == WeaponState::kRecoil && HasRounds(held));
}

bool ReloadsInCategory(const InvSlot& held, int category) {
    return held.state == WeaponState::kReload && category == held.weapon->category;
}

// -1 when the category has no usable weapon.
int NextUsable(int slot_number, const WeaponDef& held) {
    const int category = slot_number / kWeaponRanks;
    if (category != held.category && IsUsable(Slot(slot_number))) return slot_number;

    const int start = category == held.category ? held.rank : 0;
    for (int step = 1; step <= kWeaponRanks; ++step) {
        const int number = inv_SlotNumber(category, (start + step) % kWeaponRanks);
        if (IsUsable(Slot(number))) return number;
    }
    return -1;
}

void SetElevation(InvSlot& slot, DCB& soldier) {
    LocalPlayer.absorb_pitch = 0;
    if (!slot.weapon->Has(kAbsorbPitch)) return;
    const AimLimits limits = objwpn_AimLimits(&slot, soldier);
    soldier.loc.pitch = 0;
    LocalPlayer.absorb_pitch = limits.pitch_max - limits.pitch_min;
}

void AskHeldWeaponToGiveWay(InvSlot& held, bool same_category) {
    if (same_category) {
        if (!RaiseTransition.active) wpn_RequestSwitchRank(&held);
    } else if (wpn_RequestSwitchFrom(&held) && held.request == WeaponState::kSwitchFrom) {
        if (!GameRecord.switches.quick_switch) player_StartGunRaise(false);
    }
}

}  // namespace

bool player_SelectWeapon(int slot_number) {
    if (!LocalPlayer.dcb || !LocalPlayer.slots) return false;
    InvSlot* slot = nullptr;
    if (IsSlotNumber(slot_number)) {
        InvSlot& named = Slot(slot_number);
        slot = named.weapon && !IsSelectable(named) ? &named : FirstSelectable(Category(slot_number));
    }
    if (!slot) slot = FirstSelectable(*LocalPlayer.slots);
    if (!slot) return false;

    player_TakeInHand(*slot);
    LocalPlayer.nvg_scoped = false;
    return true;
}

void player_TakeInHand(InvSlot& slot) {
    DCB& soldier = *LocalPlayer.dcb;
    soldier.cur_slot = LocalPlayer.chosen_slot = &slot;
    soldier.weapon_index = static_cast<uint8_t>(wpn_GetIndexOfRecord(slot.weapon));
    SetElevation(slot, soldier);  // again: until now the mouse has tilted his view
}

void player_SwitchWeaponSlot(int slot_number) {
    if (!MayChoose() || !IsSlotNumber(slot_number)) return;
    const DCB& soldier = *LocalPlayer.dcb;
    if (!soldier.placement_rec || soldier.flags.HasAny({DcbFlag::kHidden, DcbFlag::kDead})) return;
    LocalPlayer.fire_hold_tick = 0;
    const InvSlot* held = player_HeldSlot();
    if (held && (IsShotUnderWay(*held) || ReloadsInCategory(*held, slot_number / kWeaponRanks))) return;
    if (!held && !player_SelectWeapon(slot_number)) return;

    const int next = NextUsable(slot_number, *player_HeldWeapon());
    if (next < 0) return Refuse();
    if (next / kWeaponRanks != player_HeldWeapon()->category) player_ResetAim();
    Choose(next);
}

void player_CycleWeapon(int direction) {
    const InvSlot* held = player_HeldSlot();
    if (!MayChoose() || !held || direction == 0) return;
    if (held->state == WeaponState::kFire && !held->MayChangeState()) return;  // it would not give way to the choice
    const int start = held->weapon->SlotNumber();
    for (int step = 1; step < kSlotCount; ++step) {
        const int number = (start + (direction > 0 ? step : kSlotCount - step)) % kSlotCount;
        if (!IsSelectable(Slot(number)) || !HasRounds(Slot(number))) continue;
        if (!ReloadsInCategory(*held, Slot(number).weapon->category)) return Choose(number);
    }
}

bool player_SelectSlot(InvSlot& slot) {
    if (!slot.weapon) {
        Refuse();
        return false;
    }
    LocalPlayer.wanted_slot = slot.weapon->SlotNumber();
    player_RefreshWeapon(slot);
    return true;
}

void player_FillEmptyHands() {
    DCB* soldier = LocalPlayer.dcb;
    if (!soldier || soldier->controlled) return;
    if (const WeaponDef* held = player_HeldWeapon())
        soldier->weapon_index = static_cast<uint8_t>(wpn_GetIndexOfRecord(held));
    else if (player_SelectWeapon(LocalPlayer.wanted_slot))
        player_RefreshWeapon(*soldier->cur_slot);
}

void player_RefreshWeapon(InvSlot& slot) {
    InvSlot* held = player_HeldSlot();
    if (!slot.weapon || !held) return;
    const WeaponDef& weapon = *slot.weapon;
    const bool same_category = weapon.category == held->weapon->category;
    SetElevation(slot, *LocalPlayer.dcb);
    if (weapon.Has(kScoped) && weapon.max_mag != 0)
        slot.zoom = std::min(std::max(slot.zoom, inv_LeastZoom(LocalPlayer.dcb, weapon)), weapon.max_mag);

    LocalPlayer.chosen_slot = &slot;
    LocalPlayer.nvg_scoped = false;
    if (weapon.Has(kForceScoped)) {
        LocalPlayer.aimed = true;
        LocalPlayer.scope_range = weapon.initial_zero * kFixOne;
    } else if (!same_category) {
        // Were the old weapon still on its way to the eye, its arrival would leave the new one aimed.
        AimTransition = {};
        LocalPlayer.aimed = false;
    }
    AskHeldWeaponToGiveWay(*held, same_category);

    LocalPlayer.gun_offset = {};
    player_UpdateWeaponMatrix();
    if (objwpn_FlagTest(kForceCrouch, &slot)) client_SendViewMode(Posture::kCrouch);

    AimTransition.slot = weapon.HasSights() || weapon.Has(kHandGunUp) ? &slot : nullptr;
    if (!weapon.HasSights()) AimTransition.raise = false;
    if (!weapon.HasSights() || !LocalPlayer.aimed) return;
    AimTransition.raise = true;
    pose_MoveToEye(weapon, 1);
}

bool player_PickUpWeapon(const DCB& pickup, DCB& soldier) {
    if (!player_IsLocal(soldier) || !LocalPlayer.slots || soldier.flags.Has(DcbFlag::kDead)) return false;
    InvSlot* slot = inv_GiveWeapon(pickup, *LocalPlayer.slots, soldier);
    if (slot) player_RefreshWeapon(*slot);
    return slot != nullptr;
}

void player_GiveListedWeapons(std::span<const int32_t> entries) {
    for (const int32_t entry : entries) {
        WeaponDef* weapon = entry < 1 && LocalPlayer.slots ? wpn_GetRecord(entry & 0xFF) : nullptr;
        if (!weapon) continue;
        InvSlot& slot = Slot(weapon->SlotNumber());
        if (!slot.weapon || slot.weapon == weapon) inv_InitSlot(slot, LocalPlayer.dcb, weapon);
    }
}

bool player_DropWeapon(DCB& person) {
    if (!person.cur_slot || !person.cur_slot->weapon) return false;
    const InvSlot* chosen = LocalPlayer.chosen_slot;
    const WeaponDef& weapon = *(chosen && chosen->weapon ? chosen : person.cur_slot)->weapon;
    if (person.controlled && person.controlled->holder == &person) seat_SendLeaveRequest(person, person.controlled);
    if (weapon.Has(kNotDroppable)) return false;

    client_SendDropWeapon(person, wpn_GetIndexOfRecord(&weapon),
                          person.loc.pos + math_AlongYaw(person.loc.yaw, kDropDistance));
    return true;
}

bool player_DropWeaponKey(DCB& person) { return !GameRecord.realism.no_drop_weapons && player_DropWeapon(person); }

void player_ResetAmmo(DCB& soldier) {
    if (const auto arms = inv_ArmsOf(soldier); arms && arms->slots) inv_ResetAmmo(*arms->slots, soldier);
}

void player_Rearm(DCB& soldier) {
    const std::optional<PlayerArms> arms = inv_ArmsOf(soldier);
    if (!arms || !arms->slots) return;
    inv_ResetAmmo(*arms->slots, soldier);
    inv_StartRoundsByClass(*arms->slots, soldier.char_class, arms->class_counts);
    inv_RefillAll(*arms->slots, &soldier);
}
