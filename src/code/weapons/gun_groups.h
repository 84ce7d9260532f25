// code/weapons/gun_groups.h
//
// Gun groups: a vehicle and the guns that belong to it, which are reset and removed together. Each member carries the
// group's number (DCB::gun_group); 0 is no group.
#pragma once

#include <array>
#include <cstdint>

#include "core/containers.h"

struct DCB;

struct GunGroup {
    bool in_use = false;  // its number is taken
    TDynArray<DCB> members;
};

using GunGroupTable = std::array<GunGroup, 256>;

inline GunGroupTable GunGroups;

// When a mission is cleared: every number is free again, and the lists' memory goes back to the heap.
void mission_FreeSlotTable(GunGroupTable& table);

// Puts it on that group's list; 0 = on none.
void objwpn_JoinGroup(DCB& object, uint8_t number);

// Takes the object off its group's list; it keeps the number.
void objwpn_LeaveGroup(DCB& object);

// Frees the other guns of its group, and takes it out of that. The number is free again once nobody has it.
void objwpn_GroupRelease(DCB& object);

// When a vehicle is wrecked or put back: the guns of one that players drive are emptied of gunners, straightened and
// refilled; those of any other are freed.
void objwpn_ResetGroupGuns(DCB& vehicle);
