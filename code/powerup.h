// code/powerup.h
//
// Power-ups: things that lie in the world and give health, ammunition or a weapon to whoever touches them.
#pragma once

#include "code/item_action.h"

// The routines that the actions of "powerup.def" may name. The subject is the power-up, the actor who takes it.
void powerup_pickup(const ItemAction& action, ActionSubject subject, DCB* actor);
void powerup_respawn(const ItemAction& action, ActionSubject subject, DCB* actor);

// Releases the definitions. Harmless when there are none.
void powerup_FreeDefs();
