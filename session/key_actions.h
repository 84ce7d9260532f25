// session/key_actions.h
//
// The table of everything that a key or a button can be bound to.
#pragma once

// Puts every action into the slot of its id. The key list is built from the ordered table.
void input_OrderActionsById();
