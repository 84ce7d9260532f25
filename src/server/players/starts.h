// server/players/starts.h
//
// Where players begin, and come back.
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;
struct SrvPlayer;

// The spawn point that a player's choice stands for: a point's handle, kSpawnNearest or kSpawnAtHome. Null for home,
// and for a point that his team does not hold.
const DCB* server_OpenPoint(const SrvPlayer& player, uint16_t choice);

// For his soldier, who exists already. Home is where the mission has a start or a base marker for his team, or
// for anybody where there are no teams: there, he begins far from the others.
Placement server_ChooseStart(const SrvPlayer& player, uint16_t choice);
