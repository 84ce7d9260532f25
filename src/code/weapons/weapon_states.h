// code/weapons/weapon_states.h
//
// What a weapon does in each of its states. An action of "weapon.def" names one of these routines with "function";
// the subject is the weapon's slot and the actor its holder. The update (code/weapons/weapon_update.h) runs it in the
// tick that enters the state and in every tick after it. Without a weapon or a holder they do nothing.
#pragma once

#include "code/actions/item_action.h"

void wpn_std_null(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_idle(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_emptyidle(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_fire(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_recoil(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_reload(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_empty(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_switchto(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_switchfrom(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_switchrank(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_scopeup(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_scopeup_map(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_scopedown(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_scopedown_map(const ItemAction& action, ActionSubject subject, DCB* actor);
void wpn_std_switchfrom_map(const ItemAction& action, ActionSubject subject, DCB* actor);
