// stubs/main_menu.h
//
// The stand-in main menu has no input layer to ask, so the stand-in keyboard tells it.
#pragma once

#include <cstdint>

// A PlKey that has just gone down.
void mainmenu_OnKey(uint32_t key);
