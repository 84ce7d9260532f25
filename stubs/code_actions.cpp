// stubs/code_actions.cpp
//
// Stands in for the routines of item actions until weapons and power-ups run.
#include "code/powerup.h"
#include "code/weapon_states.h"

// Gives the action routines empty bodies, so that code which calls them or keeps their addresses
// links and runs without effect. No argument is read, so a null object does no harm here, and
// action_Run does not pass the action on to the routines below it.
void action_Run(const ItemAction&, ActionSubject, DCB*) {}

// These share one signature with action_Run. None changes the weapon's state, so code that waits
// for such a change gets none from them.
void wpn_std_null(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_idle(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_emptyidle(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_fire(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_recoil(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_reload(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_empty(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_switchto(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_switchfrom(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_switchrank(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_scopeup(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_scopeup_map(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_scopedown(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_scopedown_map(const ItemAction&, ActionSubject, DCB*) {}
void wpn_std_switchfrom_map(const ItemAction&, ActionSubject, DCB*) {}

void powerup_pickup(const ItemAction&, ActionSubject, DCB*) {}
void powerup_respawn(const ItemAction&, ActionSubject, DCB*) {}
