// code/classes/doors.cpp
#include "code/classes/doors.h"

#include <utility>

#include "audio/positional.h"
#include "code/classes/anim_states.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/reactions.h"
#include "core/math/math.h"
#include "core/random.h"
#include "effects/effect_instance.h"
#include "netgame/net_game.h"
#include "server/objects.h"

namespace {

using enum PartState;

// Turns events on doors, targets and emitters into changes of state. A request passes through
// door_Think to Move, which picks the next state and stores it in the door's slot; the actual
// motion is left to animstate_Advance. A target translates a hit into a touch of the plate that
// was struck and hands everything else to door_Think. Emitters use no slots: they switch between a
// running effect and a pause by their think timer.
constexpr int32_t kDoorThinkTicks = 1920;
constexpr int kLastTargetPart = 30;
constexpr int32_t kEmitterPause = 15;

// The host sees a guest at a door a little later than he himself, and moves it then. Half a second covers most lines.
constexpr int32_t kTicksUntilHostAgrees = 31;

// A touch leaves a door alone that is on its way.
PartState NextState(PartState state, ThinkEvent request) {
    const bool shut_or_shutting = state == kClosed || state == kClosing;
    // A door caught while closing turns round on an open request, and the reverse holds for a
    // close request; a door already on its way as asked is left alone.
    if (request == ThinkEvent::kOpen) return shut_or_shutting ? kOpening : state;
    if (request == ThinkEvent::kClose) return shut_or_shutting ? state : kClosing;
    return state == kClosed ? kOpening : state == kOpen ? kClosing : state;
}

void Move(DCB& object, int door, ThinkEvent request) {
    AnimState* slot = animstate_OfDoor(object, door);
    if (!slot) return;
    door_SetState(*slot, NextState(slot->state, request));
    if (NetGame.is_host) {
        server_SendPartState(object, slot->part);
    } else {
        // The countdown runs only while the part is at rest, so the guest asks after the motion
        // has ended.
        slot->asks_in = kTicksUntilHostAgrees;
    }
}

}  // namespace

void door_SetState(AnimState& slot, PartState state) {
    const bool opens = state == kOpening, moves = opens || state == kClosing;
    // The state is stored in any case; only a real change into motion goes on to the sound. From
    // here on the slot needs an object with an item.
    if (std::exchange(slot.state, state) == state || !moves) return;
    const ItemDefS& item = *slot.object->def;
    sfx_Play3DFar(dcb_PartCentre(*slot.object, slot.part - 1 + item.doors.first_door),
                  (opens ? item.sounds.door_open : item.sounds.door_close).set, slot.object);
}

void door_Think(DCB& door, ThinkEvent event, const ObjectHit&) {
    // Set before any test, so events that are then ignored also restart the timer.
    door.think_timer = kDoorThinkTicks;
    const VehicleDcb* record = dcb_RequireVehicle(door);
    const bool is_request = event == ThinkEvent::kOpen || event == ThinkEvent::kClose || event == ThinkEvent::kTouched;
    if (!record || !door.def || !is_request) return;
    for (int number = 0; number < door.def->doors.count; ++number) {
        // Open and close requests go to every door of the object, a touch only to those whose bit
        // is set.
        if (event != ThinkEvent::kTouched || (record->door_touch_bits & PartBit(number))) Move(door, number, event);
    }
}

void target_Think(DCB& target, ThinkEvent event, const ObjectHit& hit) {
    if (event != ThinkEvent::kRoundHit) return door_Think(target, event, hit);
    if (!target.def || hit.part < 1 || hit.part > kLastTargetPart) return;

    // With first_door 3, a hit on part 4 is plate 1. A part before the first door gives a negative
    // number, for which animstate_OfDoor returns null.
    const int plate = hit.part - target.def->doors.first_door;
    const AnimState* slot = animstate_OfDoor(target, plate);
    if (!slot || slot->state != kClosed) return;
    // Replaces all touch bits, so that only this plate moves. The record cannot be null, since a
    // slot was found through it.
    AsVehicle(&target)->door_touch_bits = PartBit(plate);
    door_Think(target, ThinkEvent::kTouched, hit);
}

void emit_Think(DCB& emitter, ThinkEvent event, const ObjectHit&) {
    if (event != ThinkEvent::kThink || !emitter.def || !emitter.graphic) return;
    if (emitter.effect) {
        ptl_InstanceFree(std::exchange(emitter.effect, nullptr));
        emitter.think_timer = kEmitterPause;
        return;
    }
    const ItemEffects& effects = emitter.def->effects;
    // A fixed time plus a random share of a second one, so emitters of one kind drift apart. It is
    // set even when no effect point is found, and the next think then tries again.
    emitter.think_timer = effects.test_time[0] + math_MulFixRound(math_Rand16B(), effects.test_time[1]);
    const GpmUserpoint* point = dcb_Userpoint(emitter.graphic, dcb_FirstEffectPoint(emitter));
    if (point) emitter.effect = dcb_SpawnEffectAtPoint(emitter, effects.fx.effect, point);
}
