// code/weapon_play.cpp
#include "code/weapon_play.h"

#include "characters/anim_map.h"
#include "characters/chase_camera.h"
#include "code/mounted_weapon.h"
#include "code/weapon_firing.h"
#include "code/weapondef.h"
#include "hud/hud_mode.h"
#include "render/optics.h"
#include "weapons/local_player.h"

namespace {

// Plays the actions of a weapon in its slot. wpn_PlayAction starts the sound, the particle and the
// animation on the call in which the slot has just entered its state, and on later calls only
// steps the animation. wpn_EndAction then sets the delay, asks for the next state and closes the
// sound of an action that was started. What the local player sees of his weapon decides between
// his first-person model and an effect point in the world.
bool IsViewElsewhere() { return HudMapMode != MapMode::kClosed || ChaseCamera.IsOutside(); }

// The local player's actions play on his first-person model, but for a shot that he does not see there.
bool PlaysInFirstPerson(const InvSlot& slot, const DCB& holder) {
    if (!player_IsLocal(holder)) return false;
    if (slot.state != WeaponState::kFire) return true;
    // Aiming outweighs an open map or an outside camera, but not a gunner's seat or an optic view.
    return holder.ride_state != SeatKind::kGunner && (LocalPlayer.aimed || !IsViewElsewhere()) &&
           !render_IsOpticView() && !player_WeaponFlagCheck();
}

uint8_t EffectPoint(const InvSlot& slot, DCB& holder) {
    const DCB* gun = objwpn_MannedGun(holder);
    const DCB& carrier = gun ? *gun : holder;
    // A carrier without a graphic has no barrel to look up, so the weapon's own launch point
    // serves.
    if (slot.weapon->third_person_model || !carrier.graphic) return slot.weapon->launch_point;

    const BarrelPart part = slot.state == WeaponState::kFire     ? BarrelPart::kMuzzle
                            : slot.state == WeaponState::kRecoil ? BarrelPart::kEjection
                                                                 : BarrelPart::kBase;
    return objwpn_BarrelPoint(wpn_Barrel(slot, holder), carrier, part);
}

}  // namespace

bool wpn_IsBeforeTheCamera(const WeaponDef& weapon, const DCB& holder) {
    if (!weapon.anim || !weapon.first_person_model || !LocalPlayer.dcb) return false;
    // What the player controls counts as his, not only his own body.
    const bool is_his = player_IsLocal(holder) || LocalPlayer.dcb->controlled == &holder;
    return is_his && !IsViewElsewhere() && !render_IsOpticView();
}

void wpn_PlayAction(const ItemAction& action, InvSlot& slot, DCB& holder, Follow follow) {
    const bool first_person = PlaysInFirstPerson(slot, holder);
    // A negative index stands for an action without an animation.
    AnimLayer* anim = first_person && action.anim_index >= 0 ? slot.weapon->anim : nullptr;
    if (!wpn_IsJustEntered(slot)) {
        if (anim && slot.countdown > 0) anim_StepLayer(*anim);
        return;
    }
    slot.status = SlotStatus::kStarted;
    if (anim) anim_StartSlot(*anim, action.anim_index);
    if (action.control_register != 0) action_AddRunning(action, 1, kRampTop);
    action_PlaySound(action, holder, holder.loc.pos);
    // Comes before the particle, which is handed the slot.
    if (!first_person) slot.effect_point = EffectPoint(slot, holder);
    action_SpawnParticle(action, &slot, holder, follow);
}

void wpn_EndAction(const ItemAction& action, InvSlot& slot, const DCB& holder, WeaponState next) {
    slot.countdown = action.delay;
    slot.request = next;
    // wpn_PlayAction sets this mark, and the status is overwritten below, so it has to be asked
    // first.
    if (slot.status.Has(SlotStatus::kStarted)) {
        action_PlayClosingSound(action, holder, holder.loc.pos);
        if (slot.weapon->fire_loop.set && slot.state != WeaponState::kReload) {
            wpn_ExtendFireLoop(slot, action, kActionFireLoopMargin);
        }
    }
    slot.status = SlotStatus::kDone;
}
