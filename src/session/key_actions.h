// session/key_actions.h
//
// The table of everything that a key or a button can be bound to.
#pragma once

#include <cstdint>

inline constexpr int32_t kActionFireWeapon = 149;

// Puts every action into the slot of its id. The key list is built from the ordered table.
void input_OrderActionsById();

// Whether a key or button that is bound to the action is held.
bool input_GetActionKeyState(int32_t action);

// Has the action happen with the next tick's input. A full queue drops it.
void input_DeferAction(int32_t action);
