// code/actions/action_run.cpp
//
// Running an action: its sounds, its text, the ramp of its register, and the default routine.
#include <algorithm>
#include <array>

#include "audio/positional.h"
#include "code/actions/action_effects.h"
#include "code/actions/item_action.h"
#include "code/weapons/weapon_firing.h"
#include "code/weapons/weapondef.h"
#include "render/models/control_drivers.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

struct RunningAction {
    const ItemAction* action;  // null = free
    int32_t repeats;           // ways down that are left
    int32_t value;
    int32_t step;
};

std::array<RunningAction, 30> g_running;

// How long the fire loop outlasts a shot. Another machine's shots come unevenly, so theirs lasts a second more.
constexpr int32_t kFireLoopMargin = 4;
constexpr uint8_t kReplayedFireLoopTicks = 62;

FixVec3 HeardAt(const DCB& actor, FixVec3 position) { return player_IsLocal(actor) ? actor.loc.pos : position; }

void Advance(RunningAction& ramp) {
    const int64_t next = int64_t{ramp.value} + ramp.step;
    if (next < 0 && --ramp.repeats <= 0) {
        ramp.action = nullptr;
        return;
    }
    ramp.value = static_cast<int32_t>(std::clamp<int64_t>(next, 0, kRampTop));
    if (ramp.value != next) ramp.step = -ramp.step;
    ControlRegisters[ramp.action->control_register].value = ramp.value;
    if (ramp.step == 0) ramp.action = nullptr;  // it would never come down
}

void ActOnWeapon(const ItemAction& action, InvSlot& slot, DCB& actor) {
    if (slot.state == WeaponState::kRecoil) wpn_AddHeat(slot);
    if (slot.state != WeaponState::kFire) return;

    wpn_SoundShot(slot, actor, kFireLoopMargin);
    if (slot.status == SlotStatus::kReplayed) slot.fire_loop_ticks += kReplayedFireLoopTicks;
    wpn_PushTankBack(action, slot, actor);
}

}  // namespace

void action_Run(const ItemAction& action, ActionSubject subject, DCB* actor) {
    if (!actor) return;
    InvSlot* slot = subject.slot;
    const bool has_subject = slot || subject.powerup;
    const bool replayed = slot && slot->status == SlotStatus::kReplayed;

    if (action.control_register != 0) action_AddRunning(action, 1, has_subject ? kRampTop : 0);
    action_PlaySound(action, *actor, actor->loc.pos);
    if (!has_subject || replayed) action_PlayClosingSound(action, *actor, actor->loc.pos);
    action_SpawnParticle(action, slot, *actor,
                         replayed && slot->state == WeaponState::kFire ? Follow::kYes : Follow::kNo);
    if (slot && slot->weapon) ActOnWeapon(action, *slot, *actor);
}

void action_PlaySound(const ItemAction& action, const DCB& actor, FixVec3 position) {
    sfx_Play3DFull(&actor, action.sound, HeardAt(actor, position));
}

void action_PlayClosingSound(const ItemAction& action, const DCB& actor, FixVec3 position) {
    if (!action.closing_sound) return;
    sfx_Play3DFull(&actor, action.closing_sound, HeardAt(actor, position));

    const DelayedSound kind = player_IsLocal(actor) ? DelayedSound::kWithoutPosition : DelayedSound::kAtPosition;
    for (int32_t echo = 1; echo < std::min(action.echo_count, kMaxDelayedSounds + 1); ++echo) {
        sfx_QueueDelayed(kind, position, echo * action.echo_interval, action.closing_sound);
    }
}

void action_ShowText(const ItemAction& action, const DCB& actor) {
    if (!action.text || !player_IsLocal(actor)) return;
    LocalPlayer.centre_text = action.text;
    LocalPlayer.centre_text_tick = gameTick;
}

int action_AddRunning(const ItemAction& action, int32_t repeats, int32_t start_value) {
    for (size_t number = 0; number < g_running.size(); ++number) {
        if (g_running[number].action) continue;
        g_running[number] = {&action, repeats, start_value, action.ramp_step};
        return static_cast<int>(number);
    }
    return -1;
}

void action_UpdateRunning() {
    for (RunningAction& ramp : g_running) {
        if (ramp.action) Advance(ramp);
    }
}
