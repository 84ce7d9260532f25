// session/input/input_routines.h
//
// The classes of "input_function": how a player's keys and mouse act on the object that he controls.
#pragma once

#include <string_view>

struct ItemDefS;

inline constexpr std::string_view kInputClasses[] = {"null", "troop", "tank"};

// Stores the routines of the named class in an item; an unknown name gives those of "null".
void inputfn_Link(ItemDefS& item, std::string_view name);
