// code/weapons/weapon_firing.cpp
#include "code/weapons/weapon_firing.h"

#include <algorithm>

#include "audio/positional.h"
#include "characters/animation/actions.h"
#include "code/ammo/ammo_counts.h"
#include "code/items/itemdef.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "core/text/strings.h"
#include "session/game_flags.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "vehicles/recoil.h"
#include "vehicles/service_point.h"

namespace {

constexpr int32_t kHottest = 0x12000;
constexpr int kAttackAnimKinds = 2;

int32_t Now() { return static_cast<int32_t>(gameTick); }

bool WaterAllowsShot(InvSlot& slot, const DCB& holder) {
    const bool swimming = holder.flags.Has(DcbFlag::kInWater);
    const bool submerged = env_IsUnderWater(holder.loc.pos.z + holder.view_offset.z);
    if (submerged && !slot.weapon->Has(WeaponFlag::kUnderwater)) {
        if (swimming) slot.request = WeaponState::kEmpty;
        return false;
    }
    return (!swimming && !submerged) || slot.weapon->Has(WeaponFlag::kWhileSwimming);
}

bool AmmoAllowsShot(InvSlot& slot, DCB& holder) {
    const WeaponDef& weapon = *slot.weapon;
    const bool loaded = weapon.HasClips() ? inv_LoadedRounds(slot, holder) > 0
                                          : game_Flags.Has(GameFlag::kUnlimitedAmmo) ||
                                                inv_HasAmmo(holder, weapon.ammo_class, weapon.rounds_per_unit);
    if (loaded) return true;

    // The recoil is where an empty clip leads on to a reload.
    const bool can_reload = weapon.HasClips() && inv_HasAmmo(holder, weapon.ammo_class);
    slot.request = can_reload ? WeaponState::kRecoil : WeaponState::kEmptyIdle;
    return false;
}

}  // namespace

bool wpn_CanFire(InvSlot& slot, DCB& holder) {
    return !dcb_IsBeingServiced(holder) && WaterAllowsShot(slot, holder) && AmmoAllowsShot(slot, holder);
}

bool wpn_IsQuenched(const InvSlot& slot, const DCB& holder) {
    return env_IsUnderWater(holder.loc.pos.z) && !slot.weapon->Has(WeaponFlag::kUnderwater);
}

int32_t wpn_HeatLevel(const InvSlot& slot) {
    if (!slot.weapon || slot.weapon->heat_rate == 0 || slot.heat_time <= Now()) return 0;
    return (slot.heat_time - Now()) * slot.weapon->heat_decay;
}

void wpn_AddHeat(InvSlot& slot) {
    const WeaponDef& weapon = *slot.weapon;
    if (weapon.heat_rate == 0) return;
    slot.heat_time = std::max(slot.heat_time, Now()) + weapon.heat_rate / weapon.heat_decay + 1;
    if (wpn_HeatLevel(slot) >= kHottest) slot.heat_time = Now() + kHottest / weapon.heat_decay + 1;
}

void wpn_SoundShot(InvSlot& slot, const DCB& holder, int32_t margin) {
    if (slot.fire_loop_ticks == 0) sfx_Play3DFull(&holder, slot.weapon->head.set, holder.loc.pos);
    wpn_ExtendFireLoop(slot, slot.weapon->Action(WeaponState::kRecoil), margin);
}

void wpn_ExtendFireLoop(InvSlot& slot, const ItemAction& through, int32_t margin) {
    const int32_t ticks = slot.fire_loop_ticks + through.start_delay + through.delay + slot.countdown + margin;
    slot.fire_loop_ticks = static_cast<uint8_t>(std::clamp(ticks, 0, kLongestFireLoop));
}

void wpn_MoveArm(const WeaponDef& weapon, DCB& holder) {
    if (weapon.attack_anim < 1 || weapon.attack_anim > kAttackAnimKinds) return;
    holder.anim_upper_request = kAnimFirstAttack + weapon.attack_anim - 1;
}

void wpn_PushTankBack(const ItemAction& action, InvSlot& slot, const DCB& gunner) {
    DCB* gun = objwpn_MannedGun(gunner);
    DCB* hull = gun ? gun->parent : nullptr;
    if (!hull || !dcb_IsVehicle(*hull) || !str_EqualNoCase(hull->def->move_function.c_str(), "ctank")) return;
    aiveh_ApplyRecoil(*hull, action.value, -objwpn_GetMountMatrix(&slot, *gun, nullptr).direction);
}
