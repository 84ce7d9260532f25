// program/command_line.h
//
// The first thing that the program does, before there is a window: it reads its switches (into core/switches.h
// and the rooms' own variables) and its marker files, and makes way for a copy that is running already.
#pragma once

#include <string_view>

// False when the program is to end at once: it has shown its help or the system report, another copy runs, or the
// network layer cannot start.
bool sys_ParseCommandLine(std::string_view command_line);

// Puts the Num Lock state back that sys_ParseCommandLine found, and turns the other two lock keys off.
void sys_RestoreLockKeys();
