// code/weapons/weapon_play.cpp
#include "code/weapons/weapon_play.h"

#include "characters/animation/anim_map.h"
#include "characters/chase_camera.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapon_firing.h"
#include "code/weapons/weapondef.h"
#include "effects/effect_instance.h"
#include "hud/hud_mode.h"
#include "picture/optics/optics.h"
#include "session/game_record.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"

namespace {

bool IsViewElsewhere() { return HudMapMode != MapMode::kClosed || ChaseCamera.IsOutside(); }

// The local player's actions play on his first-person model, but for a shot that he does not see there.
bool PlaysInFirstPerson(const InvSlot& slot, const DCB& holder) {
    if (!player_IsLocal(holder)) return false;
    if (slot.state != WeaponState::kFire) return true;
    return holder.ride_state != SeatKind::kGunner && (LocalPlayer.aimed || !IsViewElsewhere()) &&
           !render_IsOpticView() && !player_WeaponFlagCheck();
}

BarrelPart PartThatShows(WeaponState state) {
    if (state == WeaponState::kFire) return BarrelPart::kMuzzle;
    return state == WeaponState::kRecoil ? BarrelPart::kEjection : BarrelPart::kBase;
}

}  // namespace

bool wpn_IsBeforeTheCamera(const WeaponDef& weapon, const DCB& holder) {
    if (!weapon.anim || !weapon.first_person_model || !LocalPlayer.dcb) return false;
    const bool is_his = player_IsLocal(holder) || LocalPlayer.dcb->controlled == &holder;
    return is_his && !IsViewElsewhere() && !render_IsOpticView();
}

uint8_t wpn_EffectPoint(const InvSlot& slot, DCB& holder, WeaponState state) {
    const DCB* carrier = objwpn_WeaponCarrier(holder);
    if (slot.weapon->third_person_model || !carrier || !carrier->graphic) return slot.weapon->launch_point;
    return objwpn_BarrelPoint(slot.effect_barrel, *carrier, PartThatShows(state));
}

void wpn_PlayAction(const ItemAction& action, InvSlot& slot, DCB& holder, Follow follow) {
    AnimLayer* anim = PlaysInFirstPerson(slot, holder) && action.anim_index >= 0 ? slot.weapon->anim : nullptr;
    if (!wpn_IsJustEntered(slot)) {
        if (anim && slot.countdown > 0) anim_StepLayer(*anim);
        return;
    }
    slot.status = SlotStatus::kStarted;
    if (anim) anim_StartSlot(*anim, action.anim_index);
    if (action.control_register != 0) action_AddRunning(action, 1, kRampTop);
    action_PlaySound(action, holder, holder.loc.pos);
    slot.effect_point = wpn_EffectPoint(slot, holder, slot.state);
    if (slot.state != WeaponState::kRecoil || !GameRecord.no_casings) {
        action_SpawnParticle(action, &slot, holder, follow);
    }
}

void wpn_StopEffect(EffectInstance*& effect) {
    if (effect) ptl_InstanceStopChecked(effect);
    ptl_SetFreeHook(effect, nullptr, nullptr);  // its last particles may outlive the slot
    effect = nullptr;
}

void wpn_EndAction(const ItemAction& action, InvSlot& slot, const DCB& holder, WeaponState next) {
    slot.countdown = action.delay;
    slot.request = next;
    if (slot.status.Has(SlotStatus::kStarted)) {
        action_PlayClosingSound(action, holder, holder.loc.pos);
        if (slot.weapon->fire_loop.set && slot.state != WeaponState::kReload) {
            wpn_ExtendFireLoop(slot, action, kActionFireLoopMargin);
        }
    }
    slot.status = SlotStatus::kDone;
}
