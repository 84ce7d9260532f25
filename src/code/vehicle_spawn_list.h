// code/vehicle_spawn_list.h
//
// The vehicles that vehicle bays offer. Every type named by a "pcvehicle_spawnlist" line of "items.def" gets one
// entry here, and a bay's `spawn_mask` has a bit for each entry. The menus and the server read the list.
#pragma once

#include <span>

#include "code/items/itemdef.h"

inline constexpr size_t kMaxVehicleSpawnEntries = 32;

struct VehicleSpawnEntry {
    int32_t type_id;
    FlagSet<SpawnKind> kinds;
    FixedText<31> name;
};

std::span<const VehicleSpawnEntry> spawnlist_Entries();

void spawnlist_Clear();

// The index of that type's entry, which is added when it is new; -1 when the list is full.
int spawnlist_AddKey(int32_t type_id);

// Once all items are read, and when they are renamed: fills in the entries' names and kinds, and tells each bay the
// kinds that it offers.
void spawnlist_Resolve();
