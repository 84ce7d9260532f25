// server/starts.h
//
// Where players begin, and come back.
#pragma once

#include <cstdint>

#include "core/types.h"

struct SrvPlayer;

// For his soldier, who exists already. The point is the handle of a spawn point, kSpawnNearest or kSpawnAtHome; one
// that his team does not hold stands for home. Home is where the mission has a start or a base marker for his team, or
// for anybody where there are no teams: there, he begins far from the others.
Placement server_ChooseStart(const SrvPlayer& player, uint16_t point);
