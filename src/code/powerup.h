// code/powerup.h
//
// Power-ups: things that lie in the world and give health, ammunition or a weapon to whoever touches them.
#pragma once

#include "code/actions/item_action.h"

struct ItemDefS;

// The routines that the actions of "powerup.def" may name. The subject is the power-up, the actor who takes it.
void powerup_pickup(const ItemAction& action, ActionSubject subject, DCB* actor);
void powerup_respawn(const ItemAction& action, ActionSubject subject, DCB* actor);

// Makes an item a power-up: what a weapon is while it lies in the world.
void powerup_InitClass(ItemDefS& item);

// Releases the definitions. Harmless when there are none.
void powerup_FreeDefs();
