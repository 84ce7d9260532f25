// weapons/player/troop_input.h
//
// The input routines of the classes "troop" and "tank" (session/input/input_routines.h): what the player's keys and
// mouse do to his soldier and his weapon.
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;
enum class MouseEvent : int32_t;

// Is offered every key action first; false when it is none of his. `value` is an analogue amount, 0 for a plain key;
// `flag` turns a stepping action round.
bool player_DoWeaponAction(int32_t id, int32_t value, int32_t value2, int32_t value3, int32_t flag);

// Turns what is held into the soldier's control word. After the tick's key actions.
void player_UpdateControls();

// Forgets that the joystick has moved.
void player_ResetControls();

// Where the object's eye is, looking as it does.
Placement player_GetViewPoint(DCB& object);

// The mouse's callback while a mission runs.
void player_MouseEvent(MouseEvent event);

// Opens the page "WEAPON", or closes the page that is open.
void player_ToggleWeaponMenu();
