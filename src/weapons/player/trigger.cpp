// weapons/player/trigger.cpp
#include "weapons/player/trigger.h"

#include <algorithm>
#include <utility>

#include "characters/chase_camera.h"
#include "characters/face.h"
#include "characters/soldier/body.h"
#include "code/weapons/inventory.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapon_update.h"
#include "code/weapons/weapondef.h"
#include "mission/placement_rec.h"
#include "mission/script/script_state.h"
#include "netgame/client.h"
#include "picture/optics/optics.h"
#include "session/input/key_actions.h"
#include "session/session.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"

namespace {

constexpr int32_t kLongestTap = 30;
constexpr float kStrengthPerTick = 0.010752688f;
constexpr float kWeakestThrow = 0.1f;
constexpr int32_t kActionThrow = 150;  // does nothing when it comes again
constexpr int32_t kFiringFaceTicks = 15;

int32_t Now() { return static_cast<int32_t>(gameTick); }

bool ReleaseThrow(DCB& soldier) {
    const int32_t held_ticks = Now() - std::exchange(LocalPlayer.fire_hold_tick, 0);
    return wpn_RequestFire(soldier.cur_slot, player_ThrowPower(held_ticks), kActionThrow);
}

// The mission's script hears of every try, and may forbid it.
bool ScriptAllows(const WeaponDef& weapon) {
    if (weapon.category >= kWacWeapons) return true;
    WacState.weapon_fired[weapon.category] = 1;
    return WacState.weapon_blocked[weapon.category] == 0;
}

// His own slot, or at the controls the vehicle's; null where he cannot fire.
InvSlot* FiringSlot(const DCB& soldier) {
    if (!soldier.controlled) return soldier.cur_slot;
    if (soldier.ride_state == SeatKind::kDriver) return nullptr;
    if (soldier.ride_state != SeatKind::kController) return soldier.cur_slot;
    return objwpn_IsMountedGun(*soldier.controlled) ? soldier.controlled->cur_slot : nullptr;
}

bool PullTrigger(const DCB& soldier, bool repeated) {
    bool lacks_lock = false;
    if (const WeaponDef* weapon = player_HeldWeapon()) {
        if (!ScriptAllows(*weapon)) return false;
        if (weapon->Has(WeaponFlag::kOnlyFireScoped) && (!render_IsOpticView() || ChaseCamera.IsOutside()))
            return false;
        lacks_lock =
            weapon->Has(WeaponFlag::kOnlyFireLocked) && !(soldier.placement_rec && soldier.placement_rec->lock_on);
    }

    // An empty weapon clicks once for each pull, not for as long as the trigger is held.
    InvSlot* slot = FiringSlot(soldier);
    if (repeated && !inv_IsSlotReady(slot)) return false;
    if (!wpn_RequestFire(slot, 0, kActionFireWeapon)) return false;
    if (lacks_lock) slot->request = WeaponState::kEmpty;
    return true;
}

void BeginThrow(DCB& soldier) {
    const InvSlot* slot = soldier_Steers(soldier) ? nullptr : player_HeldSlot();
    if (slot && LocalPlayer.fire_hold_tick == 0 && inv_IsSlotReady(slot) && inv_CanUse(*slot, soldier))
        LocalPlayer.fire_hold_tick = Now();
}

}  // namespace

// A quick click is over before its frame asks for the button, and fires all the same.
bool player_FireKey(TriggerMove move) {
    if (LocalPlayer.binocular_view || MissionRun.cease_fire || ClientSession.start_countdown > 0) return true;
    DCB& soldier = *LocalPlayer.dcb;
    const InputDevice device = input_ActionHeldBy(kActionFireWeapon);
    const WeaponDef* weapon = player_HeldWeapon();

    bool fires = false;
    if (device == InputDevice::kNone && (move != TriggerMove::kPulled || LocalPlayer.fire_hold_tick != 0)) {
        if (LocalPlayer.fire_hold_tick == 0) return false;
        fires = ReleaseThrow(soldier);
    } else if (!weapon || !weapon->Has(WeaponFlag::kPowerThrow)) {
        fires = PullTrigger(soldier, move == TriggerMove::kHeldOn);
    } else {
        BeginThrow(soldier);
    }
    if (fires) face_QueueState(soldier.face_id, FaceState::kAngry, kFiringFaceTicks);
    return true;
}

float player_ThrowStrength(int32_t held_ticks) {
    if (held_ticks <= kLongestTap) return 1;
    return std::min(static_cast<float>(held_ticks - kLongestTap - 1) * kStrengthPerTick, 1.0f);
}

uint8_t player_ThrowPower(int32_t held_ticks) {
    return static_cast<uint8_t>(std::max(player_ThrowStrength(held_ticks), kWeakestThrow) * kFullThrow);
}
