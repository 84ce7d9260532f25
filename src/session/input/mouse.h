// session/input/mouse.h
//
// The mouse as the game sees it: position, buttons, wheel and the cursor. The window's procedure feeds it.
// To look around, the game holds the mouse in the window and polls how far it has gone since the last time.
#pragma once

#include <cstdint>

#include "platform/message.h"

struct MouseBlock {
    int32_t x = 0, y = 0;    // pixels of the picture
    uint32_t buttons = 0;    // kMouseWord bits
    int32_t dx = 0, dy = 0;  // by the last poll; within a tick, that tick's share of it
};
inline MouseBlock MouseState;

enum class MouseEvent : int32_t {
    kMove = 1,
    kLeftDown = 2,
    kLeftUp = 4,
    kRightDown = 8,
    kRightUp = 16,
    kMiddleDown = 32,
    kMiddleUp = 64,
    kWheelForward = 256,  // by one notch
    kWheelBack = 512,
    kLeftDoubleClick = 1024,
    kRightDoubleClick = 2048,
    kMiddleDoubleClick = 4096,
};

// Callbacks may be set and removed from within one.
using MouseCallback = void (*)(MouseEvent event);

// Makes this the only callback. Null leaves none.
void Mouse_SetCallback(MouseCallback routine);

// Puts the routine into the first free slot and tells which. Null empties that slot.
void SetCallbackEx(MouseCallback routine, int& slot);
void Mouse_FreeCallbacks();

// Handles the mouse's waiting messages, measures dx and dy, and puts the pointer back to where they are measured from.
// Nothing while the mouse is free: the pointer is the player's then.
void input_PollMouse();

void Mouse_CenterCursor();

// Holds the mouse in the window, where it meets no edge; and frees it, for a page that is pointed at.
void Mouse_ClipToWindow();
void Mouse_Unclip();

void Mouse_ShowCursor();
void Mouse_HideCursor();

// Takes back one Mouse_HideCursor.
void Mouse_ShowCursorOnce();

// For start-up and the window's procedure.
void Mouse_InitState();
void Mouse_HandleMessage(const PlMessage& message, bool take_position);
