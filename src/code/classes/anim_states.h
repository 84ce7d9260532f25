// code/classes/anim_states.h
//
// How far each door, gate and drop target stands open. An object's parts have consecutive slots of one table, from its
// `door_slot` on; slots are handed out in order and come back only when the table is cleared.
#pragma once

#include <cstdint>
#include <span>

struct DCB;

enum class PartState : int32_t { kClosed, kOpening, kOpen, kClosing };

inline constexpr int32_t kPartFullyOpen = 0x10000;

struct AnimState {
    PartState state;
    int32_t position;  // 0 to kPartFullyOpen
    int32_t speed;     // in a tick
    DCB* object;       // null once that is freed
    int32_t part;      // which of the object's doors, from 1
    uint32_t touched;  // tick of the last touch
    int32_t asks_in;   // ticks at rest until a guest who has moved it asks the host about it; 0 = he has not
};

inline constexpr int kMaxAnimStates = 10000;
inline constexpr int kNoAnimState = -1;

// The index of the next slot; kNoAnimState when all are taken.
int animstate_Alloc();
void animstate_Clear();

// Those that have been handed out.
std::span<AnimState> animstate_Slots();

// Gives a new object one closed slot for each door of its item, or none when too few are left, and sets its
// `door_slot`.
void animstate_AttachDoors(DCB& object);
void animstate_DetachDoors(const DCB& object);

// The slot of an object's door, counted from 0; null when it has none for that door.
AnimState* animstate_OfDoor(const DCB& object, int door);

// One tick, of one slot and of all. The host announces a part that has come to rest, and a guest asks.
void animstate_Advance(AnimState& slot);
void animstate_Frame();
