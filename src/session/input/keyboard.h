// session/input/keyboard.h
//
// The keyboard as the game sees it: which keys are down, a queue of key events, and the three lock keys.
// The window's procedure feeds it. Keys are numbered as in platform/keys.h.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/keys.h"
#include "platform/message.h"

// Bindings tell the keypad's Enter from the other by this number. Messages don't.
inline constexpr int kKeyPadEnter = 269;

// A key going down, or repeating.
struct KeyEvent {
    uint8_t key = 0;
    uint8_t character = 0;  // that it typed; 0: none
    bool ctrl = false, shift = false;
    bool extended = false;
    bool repeat = false;

    bool operator==(const KeyEvent&) const = default;
};

inline bool key_IsKeypadEnter(const KeyEvent& event) { return event.key == kKeyEnter && event.extended; }

// The oldest that waits. The queue holds 127: one more, and all are lost.
std::optional<KeyEvent> key_GetEvent();
void key_ClearEvents();

// False for 0 and for whatever is no key.
bool key_IsDown(int key);
void key_ClearDownState();

// Callbacks hear of every key message, characters too. They may be set and removed from within one.
using KeyCallback = void (*)(const PlMessage& message);
inline constexpr int kNoCallbackSlot = -1;

// Puts the routine into the first free slot and tells which. Null empties that slot.
void key_SetCallBack(KeyCallback routine, int& slot);
void key_FreeCallbacks();

// The game keeps the lock keys' states for itself: the desktop's keyboard is never changed.
bool key_IsScrollLockOn();  // the soldier runs by himself
bool key_IsCapsLockOn();
bool key_IsNumLockOn();
void key_SetNumLock(bool on);
void key_ForceLockKeys();  // turns Scroll Lock off
void key_CapsLockOff();

// For start-up and the window's procedure.
void key_InitQueue();
void key_OnKeyDown(const PlMessage& message);
void key_OnKeyUp(const PlMessage& message);
void key_OnChar(const PlMessage& message);
