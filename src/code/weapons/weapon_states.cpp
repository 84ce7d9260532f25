// code/weapons/weapon_states.cpp
#include "code/weapons/weapon_states.h"

#include <algorithm>

#include "characters/animation/anim_map.h"
#include "code/ammo/ammo_counts.h"
#include "code/weapons/inventory.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapon_firing.h"
#include "code/weapons/weapon_play.h"
#include "code/weapons/weapon_update.h"
#include "code/weapons/weapondef.h"
#include "hud/hud_mode.h"
#include "netgame/net_game.h"
#include "netgame/weapon_messages.h"
#include "session/game_flags.h"
#include "session/input/key_actions.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/weapon_choice.h"
#include "weapons/soldier_aim.h"

using enum WeaponState;

namespace {

constexpr uint8_t kBurstRounds = 3;

// `switch_progress` goes from 0 to kLowered and back, in half a second each way.
constexpr int16_t kLowered = -900;
constexpr int16_t kSwitchStep = 30;
constexpr int16_t kPutAway = kLowered - 1;

// One run of a routine: an action, on a weapon that somebody holds.
struct Turn {
    const ItemAction& action;
    InvSlot& slot;
    const WeaponDef& weapon;
    DCB& holder;

    bool IsLocal() const { return player_IsLocal(holder); }
    bool IsClipEmpty() const { return weapon.HasClips() && inv_LoadedRounds(slot, holder) <= 0; }
    void Play(Follow follow = Follow::kNo) const { wpn_PlayAction(action, slot, holder, follow); }
    void End(WeaponState next) const { wpn_EndAction(action, slot, holder, next); }
};

void Run(void (*routine)(const Turn&), const ItemAction& action, ActionSubject subject, DCB* actor) {
    if (subject.slot && subject.slot->weapon && actor) routine({action, *subject.slot, *subject.slot->weapon, *actor});
}

// Idling

// A launcher that has fired its one round comes down from the eye.
void RunDry(const Turn& turn) {
    if (turn.IsLocal() && turn.weapon.clip_size == 1 && !turn.weapon.Has(WeaponFlag::kForceScoped)) player_LowerAim();
    turn.slot.request = kEmptyIdle;
}

void Rest(const Turn& turn, int32_t anim_action, bool may_reload) {
    turn.Play();
    if (!wpn_IsWorkDue(turn.slot)) return;

    // The animation is the weapon's, not the slot's: other holders must leave it alone.
    if (turn.IsLocal() && turn.weapon.anim) anim_StartSlot(*turn.weapon.anim, anim_action);
    if (turn.IsClipEmpty()) {
        if (may_reload && inv_HasAmmo(turn.holder, turn.weapon.ammo_class)) {
            wpn_RequestReload(&turn.slot);
        } else {
            RunDry(turn);
        }
    }
    turn.slot.status = SlotStatus::kDone;
    action_Run(turn.action, {.slot = &turn.slot}, &turn.holder);
}

void Idle(const Turn& turn) { Rest(turn, kAnimWeaponIdle, game_AutoReload); }

// Without automatic reloading the player's weapon stays empty, unless it holds a single round: nobody wants to load
// his grenades.
void EmptyIdle(const Turn& turn) {
    Rest(turn, kAnimWeaponEmptyIdle, game_AutoReload || !turn.IsLocal() || turn.weapon.clip_size == 1);
    // Its clip may have been filled without a reload, at a case of weapons or an armoury.
    if (turn.slot.request == kEmptyIdle && !turn.IsClipEmpty()) turn.slot.request = kIdle;
}

// Firing

void SendShot(const Turn& turn) {
    client_SendFire({.origin = soldier_GetWeaponOrigin(&turn.slot, turn.holder),
                     .shooter = &turn.holder,
                     .ammo_index = turn.weapon.round_type,
                     .weapon = &turn.weapon,
                     .flags = static_cast<uint8_t>(kShotFromSlot | turn.slot.effect_barrel << kShotBarrelShift),
                     .mode = turn.slot.fire_mode});
}

void Shoot(const Turn& turn) {
    InvSlot& slot = turn.slot;
    wpn_MoveArm(turn.weapon, turn.holder);
    SendShot(turn);
    if (!slot.weapon) return;  // on the host the shot has been dealt with by now, and may have cost him his weapons

    inv_UseRound(slot, turn.holder);
    if (turn.weapon.Has(WeaponFlag::kBurst))
        slot.burst_left = (slot.burst_left > 0 ? slot.burst_left : kBurstRounds) - 1;
    slot.request = kRecoil;

    turn.Play(Follow::kYes);
    wpn_SoundShot(slot, turn.holder, kActionFireLoopMargin);
    turn.End(kRecoil);
    wpn_PushTankBack(turn.action, slot, turn.holder);
}

void Fire(const Turn& turn) {
    // That status hides that the shot has been made; the request for its recoil does not.
    if (turn.slot.status == SlotStatus::kReplayed && turn.slot.request == kRecoil) turn.slot.status = SlotStatus::kDone;
    if (wpn_IsJustEntered(turn.slot)) turn.slot.effect_barrel = static_cast<uint8_t>(objwpn_NextBarrel(turn.slot));

    if (turn.slot.status == SlotStatus::kEntered && !wpn_CanFire(turn.slot, turn.holder)) {
        turn.End(turn.slot.request);
        turn.slot.countdown = 0;
    } else if (wpn_IsWorkDue(turn.slot)) {
        Shoot(turn);
    } else {
        turn.Play();
    }
}

void ChooseWhatFollowsTheShot(const Turn& turn) {
    const WeaponDef& weapon = turn.weapon;
    const int64_t full_clip = int64_t{weapon.clip_size} * weapon.rounds_per_unit;
    if (!turn.IsClipEmpty()) {
        turn.slot.request = turn.slot.burst_left > 0 ? kFire : kIdle;
    } else if (game_AutoReload && inv_HasAmmo(turn.holder, weapon.ammo_class, full_clip)) {
        turn.slot.request = kReload;
    } else {
        RunDry(turn);
        if (weapon.has_switch_category) player_SwitchWeaponSlot(inv_SlotNumber(weapon.switch_category, 0));
    }
}

bool IsTriggerHeldForMore(const Turn& turn) {
    return turn.weapon.Has(WeaponFlag::kAuto) && !turn.IsClipEmpty() && turn.slot.burst_left == 0 &&
           input_GetActionKeyState(kActionFireWeapon);
}

void Recoil(const Turn& turn) {
    // With kReplayed the shot has its heat already: from action_Run, or from the tick before.
    if (turn.slot.status == SlotStatus::kEntered) wpn_AddHeat(turn.slot);

    const bool entered = wpn_IsJustEntered(turn.slot);
    turn.Play();
    if (entered) {
        turn.End(turn.slot.request);
        if (turn.IsLocal()) ChooseWhatFollowsTheShot(turn);
    }
    if (turn.IsLocal() && turn.slot.countdown <= 1 && IsTriggerHeldForMore(turn)) input_DeferAction(kActionFireWeapon);
}

// Reloading

void LowerFromTheEye(const WeaponDef& weapon) {
    LocalPlayer.aimed_saved = player_IsAimUp() && !weapon.Has(WeaponFlag::kForceCrouch);
    if (LocalPlayer.aimed_saved) player_LowerAim();
}

void Reload(const Turn& turn) {
    const bool entered = turn.slot.status == SlotStatus::kEntered;
    turn.Play();
    if (entered && (turn.IsLocal() || NetGame.is_host)) {
        // Marked first: the host answers, and clears the mark, before the request returns.
        turn.slot.status.Set(SlotStatus::kReloadAsked);
        DCB* gun = objwpn_MannedGun(turn.holder);
        client_SendReload(gun ? *gun : turn.holder, turn.weapon.SlotNumber());
        if (turn.IsLocal()) LowerFromTheEye(turn.weapon);
    }
    if (!wpn_IsWorkDue(turn.slot)) return;
    turn.End(kIdle);
    turn.slot.burst_left = 0;
}

void Empty(const Turn& turn) {
    turn.Play();
    if (wpn_IsWorkDue(turn.slot)) turn.End(kEmptyIdle);
}

// Switching

// What the local player is switching to; null for anybody else.
InvSlot* PendingSlot(const Turn& turn) {
    InvSlot* chosen = turn.IsLocal() ? LocalPlayer.chosen_slot : nullptr;
    return chosen && chosen->weapon ? chosen : nullptr;
}

// Moves the weapon a tick's way, and ends the action at the goal. True in that tick. Emplaced weapons are there at
// once.
bool MoveWeapon(const Turn& turn, int16_t from, int16_t to) {
    InvSlot& slot = turn.slot;
    const bool entered = wpn_IsJustEntered(slot);
    turn.Play();
    if (slot.status.Has(SlotStatus::kDone)) return false;

    const InvSlot* pending = PendingSlot(turn);
    const bool at_once =
        turn.weapon.Has(WeaponFlag::kEmplaced) || (pending && pending->weapon->Has(WeaponFlag::kEmplaced));
    const int moved = slot.switch_progress + (to > from ? kSwitchStep : -kSwitchStep);
    slot.switch_progress = at_once ? to : entered ? from : static_cast<int16_t>(std::clamp<int>(moved, kLowered, 0));
    if (slot.switch_progress != to) return false;

    turn.End(slot.request_after_switch);
    return true;
}

void SwitchFrom(const Turn& turn) {
    if (!MoveWeapon(turn, 0, kLowered)) {
        if (!turn.slot.status.Has(SlotStatus::kDone)) turn.slot.countdown = turn.action.delay;
        return;
    }
    InvSlot* next = PendingSlot(turn);
    if (!next) return;
    player_TakeInHand(*next);
    wpn_RequestSwitchTo(next);
    player_StartGunRaise(true);
    next->switch_progress = kPutAway;
}

void SwitchTo(const Turn& turn) { MoveWeapon(turn, kLowered, 0); }

void SwitchRank(const Turn& turn) {
    turn.Play();
    if (!turn.slot.status.Has(SlotStatus::kStarted)) return;

    if (InvSlot* next = PendingSlot(turn)) {
        player_TakeInHand(*next);
        if (!next->weapon->HasSights()) LocalPlayer.aimed = false;
    }
    turn.slot.countdown = turn.action.delay;
    turn.slot.request = kIdle;
    turn.slot.status = SlotStatus::kDone;
    if (turn.holder.cur_slot == &turn.slot) return;

    // Nobody updates a weapon that is put away: it would take this switch up again when it is drawn.
    turn.slot.state = kIdle;
    turn.slot.countdown = 0;
}

// Aiming

void MoveScope(const Turn& turn) {
    turn.Play();
    if (wpn_IsWorkDue(turn.slot)) turn.End(turn.slot.request);
}

// For a weapon whose optic is the map.
template <void (*Routine)(const Turn&), MapMode kMode>
void WithMap(const Turn& turn) {
    if (turn.IsLocal() && wpn_IsJustEntered(turn.slot)) HudMapMode = kMode;
    Routine(turn);
}

}  // namespace

// clang-format off
void wpn_std_null(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_idle(const ItemAction& a, ActionSubject s, DCB* by)           { Run(Idle, a, s, by); }
void wpn_std_emptyidle(const ItemAction& a, ActionSubject s, DCB* by)      { Run(EmptyIdle, a, s, by); }
void wpn_std_fire(const ItemAction& a, ActionSubject s, DCB* by)           { Run(Fire, a, s, by); }
void wpn_std_recoil(const ItemAction& a, ActionSubject s, DCB* by)         { Run(Recoil, a, s, by); }
void wpn_std_reload(const ItemAction& a, ActionSubject s, DCB* by)         { Run(Reload, a, s, by); }
void wpn_std_empty(const ItemAction& a, ActionSubject s, DCB* by)          { Run(Empty, a, s, by); }
void wpn_std_switchto(const ItemAction& a, ActionSubject s, DCB* by)       { Run(SwitchTo, a, s, by); }
void wpn_std_switchfrom(const ItemAction& a, ActionSubject s, DCB* by)     { Run(SwitchFrom, a, s, by); }
void wpn_std_switchrank(const ItemAction& a, ActionSubject s, DCB* by)     { Run(SwitchRank, a, s, by); }
void wpn_std_scopeup(const ItemAction& a, ActionSubject s, DCB* by)        { Run(MoveScope, a, s, by); }
void wpn_std_scopedown(const ItemAction& a, ActionSubject s, DCB* by)      { Run(MoveScope, a, s, by); }
void wpn_std_scopeup_map(const ItemAction& a, ActionSubject s, DCB* by)    { Run(WithMap<MoveScope, MapMode::kFirst>, a, s, by); }
void wpn_std_scopedown_map(const ItemAction& a, ActionSubject s, DCB* by)  { Run(WithMap<MoveScope, MapMode::kClosed>, a, s, by); }
void wpn_std_switchfrom_map(const ItemAction& a, ActionSubject s, DCB* by) { Run(WithMap<SwitchFrom, MapMode::kClosed>, a, s, by); }
// clang-format on
