// code/weapons/gun_groups.cpp
#include "code/weapons/gun_groups.h"

void mission_FreeSlotTable(GunGroupTable& table) {
    for (GunGroup& group : table) {
        group.in_use = false;
        group.members.Release();
    }
}
