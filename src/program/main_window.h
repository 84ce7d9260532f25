// program/main_window.h
//
// The game's window, and the procedure that hands each of its messages to the room that it concerns.
// The pump that feeds it is sys_PumpMessages (core/sys.h).
#pragma once

#include <cstdint>

struct PlMessage;

// Opens it in the middle of the desktop, at the size it has until the display mode is set.
bool sys_CreateMainWindow();

intptr_t sys_WndProc(const PlMessage& message);
