// session/input/bindings.h
//
// How keys, mouse and joystick become queued key actions, by the bindings in KeyActions.
#pragma once

#include <cstdint>

#include "session/input/keyboard.h"
#include "session/input/mouse.h"

// Gathers the actions that are looked at in every tick. Call when the bindings or the joystick's settings have changed.
void input_BuildActiveLists();

// Holds the mouse in the window, and makes its buttons the player's.
void input_TakeMouse();

// Queues the action of a key that went down: one whose modifier is held, else one that has none. Again each time that
// the keyboard repeats a held key.
void input_KeyToAction(const KeyEvent& event);

// Queues, marked, those that want to hear when they are let go, on whatever device.
void input_ReleasedActions();

// Offers a button or wheel event to the actions that are bound to the mouse, until one takes it.
void input_MouseEventToAction(MouseEvent event);

// These three run once a tick.
void input_HeldKeysToActions();
void input_MouseToActions();  // its motion, and its held buttons
void key_HeldActions();       // the joystick
