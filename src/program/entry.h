// program/entry.h
//
// The outermost frame of the program: the command line, the window and the timer, and the watch for faults
// under which the game (program/startup.h) runs.
#pragma once

#include <string_view>

struct PlFault;

// Answers the exit code.
int sys_Main(std::string_view command_line);

// The last thing that a crashed program does: the dump, then the crash and shutdown hooks.
void sys_ExceptionFilter(const PlFault& fault);
