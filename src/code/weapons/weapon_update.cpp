// code/weapons/weapon_update.cpp
//
// One tick of a weapon. The requests are in code/weapons/weapon_requests.cpp.
#include "code/weapons/weapon_update.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "audio/positional.h"
#include "audio/sound_system.h"
#include "code/actions/action_effects.h"
#include "code/dcb_pool.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapon_firing.h"
#include "code/weapons/weapon_play.h"
#include "code/weapons/weapondef.h"
#include "effects/effect_instance.h"
#include "session/game_record.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/rounds.h"

using enum WeaponState;

namespace {

// The smoke of hot barrels. An effect goes on until it is stopped, and a weapon may be put away, dropped, renewed or
// wrecked while it smokes: so what no weapon has shown in a tick ends.
struct Smoke {
    const InvSlot* slot;
    EffectInstance* effect;
    bool is_shown;
};
std::vector<Smoke> g_smoke;

void ForgetSmoke(EffectInstance* effect, void*) {
    std::erase_if(g_smoke, [&](Smoke& s) { return s.effect == effect; });
}

void EndSmokeNotShown() {
    std::erase_if(g_smoke, [](Smoke& smoke) {
        if (std::exchange(smoke.is_shown, false)) return false;
        wpn_StopEffect(smoke.effect);
        return true;
    });
}

void UpdateActionEffect(InvSlot& slot, DCB& holder) {
    if (!slot.action_effect) return;
    if (wpn_IsQuenched(slot, holder)) return wpn_StopEffect(slot.action_effect);

    const ItemAction& action = slot.weapon->Action(slot.action_effect_state);
    slot.effect_point = wpn_EffectPoint(slot, holder, slot.action_effect_state);
    if (const auto place = action_PlaceOnWeapon(action, &slot, holder)) {
        ptl_MoveInstance(slot.action_effect, place->position, place->direction, 0);
    }
}

// On the weapon before the camera, or at the muzzle of a mounted gun; else as any effect of the weapon.
std::optional<EffectPlace> PlaceHeatEffect(const ItemAction& action, InvSlot& slot, DCB& holder) {
    if (slot.view_flags.Has(SlotView::kFirstPerson)) {
        return action_PointPlacement(action.first_person_point, holder, slot.weapon->first_person_model, &slot, true);
    }
    DCB* gun = objwpn_WeaponCarrier(holder);
    if (!gun || !objwpn_IsMountedGun(*gun) || slot.weapon->third_person_model) {
        return action_PlaceOnWeapon(action, &slot, holder);
    }
    return action_PointPlacement(wpn_EffectPoint(slot, holder, kFire), *gun, gun->graphic, &slot, false);
}

void ShowHeat(InvSlot& slot, DCB& holder, int32_t heat) {
    const ItemAction& action = slot.weapon->Action(kOverheated);
    const int64_t threshold = slot.weapon->heat_effect_threshold;
    if (heat <= threshold || action.particle == 0 || GameRecord.no_smoke) return;
    const std::optional<EffectPlace> place = PlaceHeatEffect(action, slot, holder);
    if (!place) return;

    const int64_t share = (heat - threshold) * kFixOne / std::max<int64_t>(kHottestToFire - threshold, 1);
    const int32_t intensity = static_cast<int32_t>(std::min<int64_t>(share, kFullIntensity));
    if (const auto smoke = std::ranges::find(g_smoke, &slot, &Smoke::slot); smoke != g_smoke.end()) {
        smoke->is_shown = true;
        return ptl_MoveInstance(smoke->effect, place->position, place->direction, intensity);
    }
    EffectInstance* effect = ptl_SpawnEffect({.number = action.particle,
                                              .owner = &holder,
                                              .position = place->position,
                                              .direction = place->direction,
                                              .intensity = intensity,
                                              .free_hook = ForgetSmoke});
    if (effect) g_smoke.push_back({&slot, effect, true});
}

void UpdateHeat(InvSlot& slot, DCB& holder) {
    if (slot.heat_time == 0) return;
    const int32_t heat = wpn_HeatLevel(slot);
    if (heat == 0 || wpn_IsQuenched(slot, holder)) {
        slot.heat_time = 0;
        return;
    }
    if (heat > kHottestToFire && slot.request == kFire) slot.request = kEmpty;
    ShowHeat(slot, holder, heat);
}

void UpdateFireLoop(InvSlot& slot, const DCB& holder) {
    if (slot.fire_loop_ticks == 0) return;
    --slot.fire_loop_ticks;

    // Another machine's shots leave the weapon idle, and what they have added has to last from one to the next.
    if (slot.fire_loop_ticks == 0 || (slot.state == kIdle && slot.fire_loop_ticks <= kLongestFireLoop)) {
        slot.fire_loop_ticks = 0;
        if (slot.state != kReload) sfx_Play3DFull(&holder, slot.weapon->trail_off.set, holder.loc.pos);
    } else if (sfx_SoundOn) {
        const DCB* gun = objwpn_MannedGun(holder);
        sfx_PlayAttached(gun ? *gun : holder, slot.weapon->fire_loop.set);
    }
}

void RunRoutine(InvSlot& slot, DCB& holder) {
    const ItemAction& action = slot.weapon->Action(slot.state);
    action.routine(action, {.slot = &slot}, &holder);
}

void RestoreAimAfterReload(const InvSlot& slot, const DCB& holder) {
    if (slot.state != kReload || slot.request != kIdle || slot.weapon->Has(WeaponFlag::kForceScoped)) return;
    if (!player_IsLocal(holder) || !LocalPlayer.aimed_saved) return;
    player_RaiseAim();
    LocalPlayer.aimed_saved = false;
}

void EnterRequestedState(InvSlot& slot, DCB& holder) {
    const bool replayed = slot.status == SlotStatus::kReplayed;
    // A switch takes up what it interrupted, but a gun that was left in a shot must not go off when it is manned again.
    const bool in_a_shot = slot.state == kFire || slot.state == kRecoil;
    if (!slot.IsSwitching()) slot.request_after_switch = in_a_shot ? kIdle : slot.state;
    slot.state = slot.request;
    slot.request = kIdle;
    slot.countdown = slot.weapon->Action(slot.state).start_delay;
    slot.status = SlotStatus::kEntered;
    rounds_PendingId = kNoPendingRound;

    RunRoutine(slot, holder);
    if (replayed) slot.status = SlotStatus::kReplayed;
}

void UpdateState(InvSlot& slot, DCB& holder) {
    // Idling starts over by itself, and gives way to any request at once.
    if (slot.state == kIdle) {
        const ItemAction& idle = slot.weapon->Action(kIdle);
        if (slot.countdown <= 0) slot.countdown = idle.start_delay + idle.delay;
        if (slot.request != kIdle) slot.countdown = 0;
    }
    if (slot.countdown > 0) {
        --slot.countdown;
        return RunRoutine(slot, holder);
    }
    RestoreAimAfterReload(slot, holder);
    if (slot.request != slot.state && slot.MayChangeState()) return EnterRequestedState(slot, holder);
    RunRoutine(slot, holder);
}

void UpdateSlot(InvSlot& slot, DCB& holder) {
    if (!slot.weapon || slot.weapon->Has(WeaponFlag2::kNoSelect)) return;

    slot.view_flags.SetIf(wpn_IsBeforeTheCamera(*slot.weapon, holder), SlotView::kFirstPerson);
    UpdateActionEffect(slot, holder);
    UpdateHeat(slot, holder);
    UpdateFireLoop(slot, holder);
    UpdateState(slot, holder);
    slot.view_flags.Clear(SlotView::kFirstPerson);
}

// What somebody has in hand has had its tick with him. That may be a gunner who fires his vehicle's weapon.
bool IsLeftToCool(const DCB& gun) {
    if (!gun.cur_slot || gun.cur_slot->heat_time == 0 || !objwpn_IsMountedGun(gun)) return false;
    if (gun.flags.Has(DcbFlag::kHidden)) return false;
    for (const DCB& soldier : dcb_People()) {
        if (soldier.cur_slot == gun.cur_slot) return false;
    }
    return true;
}

}  // namespace

void wpn_UpdateAll() {
    for (DCB& soldier : dcb_People()) {
        if (soldier.cur_slot) UpdateSlot(*soldier.cur_slot, soldier);
    }
    for (DCB& gun : dcb_Vehicles()) {
        if (IsLeftToCool(gun)) UpdateSlot(*gun.cur_slot, gun);
    }
    EndSmokeNotShown();
}
