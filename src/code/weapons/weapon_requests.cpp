// code/weapons/weapon_requests.cpp
#include "code/weapons/weapon_update.h"
#include "code/weapons/weapondef.h"
#include "session/input/key_actions.h"

using enum WeaponState;

namespace {

// Nothing else comes before that, however long the trigger is held.
bool IsToGiveWay(const InvSlot& slot) { return slot.request == kSwitchFrom || slot.request == kSwitchRank; }

// A shot must have its recoil and a burst its rounds. Nobody misses a movement of the sights that gives way: it is only
// what the weapon does at it.
bool MayMoveSights(const InvSlot& slot) {
    return !IsToGiveWay(slot) && slot.request != kFire && slot.request != kRecoil;
}

void RequestIfAtRest(InvSlot* slot, WeaponState state) {
    if (slot && slot->state != state) slot->request = slot->IsAtRest() ? state : kIdle;
}

// Nobody finishes a reload before he puts the weapon away: the rounds are in the clip already.
void BreakOff(InvSlot& slot) {
    if (slot.state == kReload || slot.state == kEmpty) slot.status = SlotStatus::kDone;
}

}  // namespace

bool wpn_RequestFire(InvSlot* slot, uint8_t mode, int32_t input_action) {
    if (!slot) return false;
    slot->fire_mode = mode;
    if (!slot->weapon || IsToGiveWay(*slot)) return false;

    const bool automatic = slot->weapon->Has(WeaponFlag::kAuto);
    if (slot->state == kEmptyIdle) {
        slot->request = kEmpty;
        return !automatic;  // false for an "Auto" weapon, though it clicks, on purpose
    }
    if (!inv_IsSlotReady(slot)) return false;

    if (slot->state == kFire) {
        input_DeferAction(input_action);
    } else {
        slot->request = kFire;
    }
    return true;
}

bool wpn_RequestFireSimple(InvSlot* slot) { return wpn_RequestFire(slot, 0, kActionFireWeapon); }

// A state is left only for another one, so a reload that is asked for during a reload would never let it end.
void wpn_RequestReload(InvSlot* slot) {
    if (!slot || slot->status.Has(SlotStatus::kReloadAsked) || slot->state == kFire || slot->state == kReload) return;
    if (slot->request == kIdle || slot->request == kEmptyIdle || slot->request == kOverheated) slot->request = kReload;
}

void wpn_RequestScopeUp(InvSlot* slot) {
    if (slot && MayMoveSights(*slot)) RequestIfAtRest(slot, kScopeUp);
}

void wpn_RequestScopeDown(InvSlot* slot) {
    if (slot && MayMoveSights(*slot)) RequestIfAtRest(slot, kScopeDown);
}

void wpn_RequestSwitchTo(InvSlot* slot) {
    if (slot && slot->status == SlotStatus::kReplayed) slot->status = SlotStatus::kDone;  // a gun that was left
    RequestIfAtRest(slot, kSwitchTo);
}

void wpn_RequestSwitchRank(InvSlot* slot) {
    if (!slot || slot->state == kSwitchRank) return;
    slot->request = slot->MayChangeState() ? kSwitchRank : kIdle;
    if (slot->MayChangeState()) slot->countdown = 0;
}

bool wpn_RequestSwitchFrom(InvSlot* slot) {
    if (!slot || slot->IsSwitching()) return false;
    BreakOff(*slot);
    slot->request = slot->MayChangeState() ? kSwitchFrom : kIdle;
    if (!slot->MayChangeState()) return true;

    slot->countdown = 0;
    slot->burst_left = 0;
    slot->switch_progress = 0;
    slot->state = kIdle;
    return true;
}

bool inv_IsSlotReady(const InvSlot* slot) {
    if (!slot || !slot->weapon) return false;
    switch (slot->state) {
        case kIdle: return true;
        case kFire:
        case kRecoil:
        case kScopeUp:
        case kScopeDown: return slot->weapon->Has(WeaponFlag::kAuto);
        default: return false;
    }
}
