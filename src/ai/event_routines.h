// ai/event_routines.h
//
// The think routines of what is no vehicle: how a soldier takes a hit, how a barrel or a crate is destroyed, when a
// flag goes home. They are reached through the class tables; those below are named by other rooms as well.
#pragma once

#include <cstdint>

#include "code/classtables.h"

// "org0" and "org1", and "plyr".
void aifn_SoldierEvent(DCB& soldier, ThinkEvent event, const ObjectHit& hit);
void aifn_PlayerEvent(DCB& soldier, ThinkEvent event, const ObjectHit& hit);

// "envs": plays the item's sound for the time of day, and thinks again when the next is due. Buildings, towers, cranes
// and trees pass their events on to it.
void worldobj_SelectStateValues(DCB& object, ThinkEvent event, const ObjectHit& hit);

// Enters "envs", "gnrc", "gnrl", "gnl2", "brrl" and "flag". ai_RegisterClasses does it.
void aifn_RegisterWorldObjects();
