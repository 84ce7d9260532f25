// server/players.h
//
// The host's record of each player.
#pragma once

#include "code/weapons/invslot.h"

struct SrvPlayer {
    Inventory slots;
    AmmoCounts class_counts;   // loose rounds, by ammunition class
    AmmoCounts bucket_counts;  // rounds in shared clips, by ammunition bucket
};

// Null when the object is no player's soldier.
SrvPlayer* server_FindPlayerByObject(const DCB& soldier);
