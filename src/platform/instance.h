// platform/instance.h
//
// Copies of the game that one user runs at the same time count one another: each holds the lowest number that
// was free. The system takes a number back when its holder dies, however it dies.
#pragma once

#include <string_view>

// Gives back the number held so far and takes the lowest free one, from 1. Where no number can be held at all,
// every copy is number 1.
int pl_TakeInstance(std::string_view name);
void pl_ReleaseInstance();

// Asks another copy to bring its window to the front. False when nobody listens under that number.
bool pl_RaiseInstance(std::string_view name, int number);

// Another copy has asked that of this one since the last call. The message pump looks.
bool pl_WasAskedToRaise();
