// session/mouse.h
//
// The mouse as the game sees it: position, buttons, wheel and the cursor. The window's procedure feeds it.
#pragma once

#include "platform/message.h"

void Mouse_InitState();
void Mouse_FreeCallbacks();

void Mouse_HandleMessage(const PlMessage& message, bool take_position);

void Mouse_ShowCursor();
void Mouse_HideCursor();

// Takes back one Mouse_HideCursor.
void Mouse_ShowCursorOnce();
