// mission/object_tests.h
//
// What both the events and the script ask about objects. Distances are 16.16 metres.
#pragma once

#include <cstdint>

#include "code/dcb.h"

// The soldier of the player at this machine. Null while he only watches, and on a dedicated server.
const DCB* mission_LocalPlayer();

// He whom "the player" means to a soldier there: who plays on this machine, and on a server the nearest. May be null.
DCB* mission_ThePlayer(FixVec3 place);

// It stands on, rides in or is mounted on the other, itself or through at most two things between them.
bool mission_IsOn(const DCB& object, const DCB& carrier);

int32_t mission_Distance(const DCB& a, const DCB& b);

// Within that distance and with nothing between them; for Sees also within 30 degrees of the way that `a` faces. The
// distance also says what can be in the way, on purpose: up to 20 m only the ground and buildings, else everything.
bool mission_HasLineTo(DCB& a, DCB& b, int32_t distance);
bool mission_Sees(DCB& a, DCB& b, int32_t distance);

bool mission_SitsIn(const DCB& soldier, const DCB& object);  // he has a seat of it, or of one of its guns

// About the local player; false when he is dead, or there is none.
bool mission_PlayerRides(const DCB& object);  // he stands on it, or on something that does
bool mission_PlayerSitsIn(const DCB& object);
bool mission_PlayerDrives(const DCB& object);
bool mission_PlayerMans(const DCB& object);
