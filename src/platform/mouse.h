// platform/mouse.h
//
// The mouse pointer over the game's window. Its movement and its buttons arrive as messages (platform/message.h).
#pragma once

#include "platform/window.h"

void pl_ShowCursor(bool shown);

// A grabbed mouse is hidden and cannot leave the window, and its position moves by the mouse's own counts without
// meeting an edge: looking around is reading the position and putting it back with pl_MoveMouse.
// The grab rests while another window has the focus or a box is shown, and returns by itself.
void pl_GrabMouse(bool grabbed);

// Puts the pointer on a pixel of the picture. It leaves the pointer alone while another window has the focus.
void pl_MoveMouse(PlPoint position);
