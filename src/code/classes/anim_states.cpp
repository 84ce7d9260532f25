// code/classes/anim_states.cpp
#include "code/classes/anim_states.h"

#include <algorithm>

#include "code/items/itemdef.h"
#include "netgame/client_requests.h"
#include "netgame/net_game.h"
#include "server/objects.h"

namespace {

// Hands out slots of a fixed table in rising order and moves each door towards open or shut, one
// step a tick. The first g_used entries are those in use, and all walks over the table go by that
// span. An object remembers only its first slot: door n is found n places further on, and the
// slot's object pointer confirms whose it is.
std::array<AnimState, kMaxAnimStates> g_slots;
int g_used = 0;

}  // namespace

int animstate_Alloc() { return g_used < kMaxAnimStates ? g_used++ : kNoAnimState; }

void animstate_Clear() {
    // Must run before the count is reset, because the span reaches only as far as g_used.
    std::ranges::fill(animstate_Slots(), AnimState{});
    g_used = 0;
}

std::span<AnimState> animstate_Slots() { return std::span(g_slots).first(g_used); }

void animstate_AttachDoors(DCB& object) {
    VehicleDcb* record = AsVehicle(&object);
    if (!record || !object.def) return;
    const ItemDoors& doors = object.def->doors;
    record->door_slot = kNoAnimState;
    // Tested for the whole set before any is taken, so an object never gets part of its doors.
    if (animstate_Slots().size() + doors.count > kMaxAnimStates) return;
    for (int door = 0; door < doors.count; ++door) {
        const int index = animstate_Alloc();
        if (door == 0) record->door_slot = static_cast<int16_t>(index);
        g_slots[index] = {.speed = doors.open_rate, .object = &object, .part = door + 1};
    }
}

void animstate_DetachDoors(const DCB& object) {
    // Ends at the first slot that is not the object's. Emptied slots stay counted as used.
    for (int door = 0; AnimState* slot = animstate_OfDoor(object, door); ++door) *slot = {};
}

AnimState* animstate_OfDoor(const DCB& object, int door) {
    const VehicleDcb* record = AsVehicle(&object);
    if (!record || record->door_slot < 0 || door < 0 || door >= g_used - record->door_slot) return nullptr;
    AnimState& slot = g_slots[record->door_slot + door];
    return slot.object == &object ? &slot : nullptr;
}

void animstate_Advance(AnimState& slot) {
    const bool opens = slot.state == PartState::kOpening;
    if (!opens && slot.state != PartState::kClosing) {
        if (slot.asks_in > 0 && --slot.asks_in == 0 && slot.object) msg_SendObjectRequest(*slot.object, slot.part);
        return;
    }
    // Added in 64 bits so that a large speed cannot overflow. From 0xF000 at speed 0x2000 it
    // reaches 0x11000, which is cut to 0x10000 and counts as open.
    const int64_t reached = slot.position + (opens ? int64_t{slot.speed} : -int64_t{slot.speed});
    slot.position = static_cast<int32_t>(std::clamp<int64_t>(reached, 0, kPartFullyOpen));
    if (slot.position != (opens ? kPartFullyOpen : 0)) return;

    slot.state = opens ? PartState::kOpen : PartState::kClosed;
    if (NetGame.is_host && slot.object) server_SendPartState(*slot.object, slot.part);
}

void animstate_Frame() { std::ranges::for_each(animstate_Slots(), animstate_Advance); }
