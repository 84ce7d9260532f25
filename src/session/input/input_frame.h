// session/input/input_frame.h
//
// The player's input of one tick, from the devices' events to the control bits of what he steers.
#pragma once

#include "session/input/key_actions.h"

// Makes the input layer the game's. Call when a mission starts, and when the bindings have changed.
void key_Init();

// Forgets the keys that are down, the waiting events and actions, and how far the mouse has moved.
void input_Reset();

// Gathers this tick's actions and carries them out.
void key_Frame();

// Carries one out at once, unless the player's state forbids it. The spectator's camera, a cinematic and whatever
// the player steers may each take it first: true when one did.
bool key_DoAction(const InputAction& action);
