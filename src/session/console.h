// session/console.h
//
// Lines that the player types into the console, or that the remote administration passes on.
#pragma once

#include <string_view>

// Runs the line here, or sends it to the host. False when nobody took it, and within a second of the line before.
bool game_ConsoleInput(std::string_view line);

// True when the line was a command of this machine's own.
bool game_ConsoleCommand(std::string_view line);
