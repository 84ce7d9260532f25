// code/classes/doors.h
//
// The think routines of doors, of shooting targets, whose plates are doors that a hit opens, and of effect emitters.
#pragma once

#include "code/classes/anim_states.h"
#include "code/classtables.h"

// kOpen and kClose move all of its doors; kTouched turns those of its `door_touch_bits` that are at rest.
void door_Think(DCB& door, ThinkEvent event, const ObjectHit& hit);

// For a part whose object is there. One that begins to move is heard.
void door_SetState(AnimState& slot, PartState state);

// A round drops the plate that it hit.
void target_Think(DCB& target, ThinkEvent event, const ObjectHit& hit);

// Switches its item's effect on and off, by "particletesttime".
void emit_Think(DCB& emitter, ThinkEvent event, const ObjectHit& hit);
