// menus/key_list.h
//
// The player's key bindings.
#pragma once

// Builds the list from the key actions and applies "default.key".
void keys_BuildList();
