// code/gun_groups.cpp
#include "code/gun_groups.h"

void mission_FreeSlotTable(GunGroupTable& table) {
    for (GunGroup& group : table) {
        group.in_use = false;
        group.members.Release();
    }
}
