// mission/object_deeds.h
//
// What both the events and the script do to objects, beside the orders and moves of code/objects/mission_actions.h.
#pragma once

#include <cstdint>

#include "code/dcb_pool.h"

// As by a hit that nobody has fired. Group 0 is nobody.
void mission_Destroy(DCB& object);
void mission_DestroyGroup(int32_t group);

// The doors of that group in the pool, by ThinkEvent::kOpen or kClose.
void mission_MoveDoors(PoolId pool, int32_t group, ThinkEvent event);

// Nothing for a soldier without a placement record.
void mission_Follow(DCB& soldier, DCB& leader);

// He takes a free seat of the vehicle that his order is about. False when he does not.
bool mission_Board(DCB& soldier);
