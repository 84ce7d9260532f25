// session/keyboard.h
//
// The keyboard as the game sees it: which keys are down, a queue of key events, and the three lock keys.
// The window's procedure feeds it.
#pragma once

#include "platform/message.h"

void key_InitQueue();
void key_ClearEvents();
void key_ClearDownState();
void key_FreeCallbacks();

void key_OnKeyDown(const PlMessage& message);
void key_OnKeyUp(const PlMessage& message);
void key_OnChar(const PlMessage& message);

// The game keeps the lock keys' states for itself: the desktop's keyboard is never changed.
bool key_IsScrollLockOn();
bool key_IsCapsLockOn();
bool key_IsNumLockOn();
void key_SetNumLock(bool on);
void key_ForceLockKeys();  // turns Scroll Lock off
void key_CapsLockOff();
