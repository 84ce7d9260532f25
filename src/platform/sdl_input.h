// platform/sdl_input.h
//
// Between the files of the window layer: SDL's key and mouse events become messages here.
#pragma once

#include "platform/window.h"

union SDL_Event;

// Each posts the messages of one event, and ignores events of other kinds.
void pl_TakeKeyEvent(const SDL_Event& event);
void pl_TakeMouseEvent(const SDL_Event& event);

// The mouse is let go while the window does not have the focus.
void pl_SetMouseFocus(bool focused);

// Null when the window is destroyed or was never made.
PlWindowProc pl_WindowProc();
