// characters/soldier.h
//
// Soldiers, of players and of the computer: the routines of their classes, and what the rest of the game may do to
// one. A soldier is a PersonDcb (code/dcb.h). His view is the yaw and pitch of `loc`, his body those of `prev_loc`.
// He moves by his animation: the keys or the orders choose an action, and the action's root motion carries him.
//
// Every operation here leaves an object alone that is no person.
#pragma once

#include <optional>

#include "code/dcb.h"

// Gives the classes "org0", "org1", "org2" and "plyr" their move and AI routines. Call before the items are linked.
void soldier_RegisterClasses();

void soldier_MoveOrg0(DCB& object);  // he stands still until he dies
void soldier_MoveOrg1(DCB& object);  // one tick of a computer soldier
void soldier_MoveOrg2(DCB& object);  // one tick of a player's soldier

// Outside a network game, the player's soldier who is initialised becomes the local player's.
void soldier_InitPlyr(DCB& object);
void soldier_InitOrg(DCB& object);

// The enemy that his placement record is locked on, and where that is.
std::optional<Destination> soldier_GetWaypoint(DCB& object);

// Sends him to look at a place, with nobody in mind.
void soldier_SetTargetPoint(PersonDcb& soldier, FixVec3 point);

// Makes him whole, idle and unknown to the others at the place where he has just been put: after a respawn or a
// teleport. That place is where a computer soldier will come back.
void soldier_Reset(DCB& object);

// Plays his action for a while that depends on his `ssn`, so that a squad does not breathe in step, and stands him
// on the ground.
void soldier_SettlePose(DCB& object);

// When the host and a player's machine have not heard each other for a second, he lets go of his keys on both: else he
// would run or drive on by himself there, and be thrown back here.
void soldier_LetGoWhenCutOff(DCB& player);

// Takes up the pose again after a saved game was loaded.
void anim_SettleAfterLoad(DCB& object);
