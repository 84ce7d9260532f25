// code/vehicle_spawn_list.cpp
#include "code/vehicle_spawn_list.h"

#include <algorithm>

namespace {

std::vector<VehicleSpawnEntry> g_entries;

FlagSet<SpawnKind> KindOf(int unit_type) {
    if (unit_type == 1 || unit_type == 2 || unit_type == 12) return SpawnKind::kGround;
    if (unit_type == 3 || unit_type == 4) return SpawnKind::kAir;
    if (unit_type >= 5 && unit_type <= 8) return SpawnKind::kWater;
    return {};
}

void CollectKinds(ItemDefS& bay) {
    for (size_t entry = 0; entry < g_entries.size(); ++entry) {
        if (bay.spawn_mask >> entry & 1) bay.spawn_kinds.Set(g_entries[entry].kinds);
    }
}

}  // namespace

std::span<const VehicleSpawnEntry> spawnlist_Entries() { return g_entries; }

void spawnlist_Clear() { g_entries.clear(); }

int spawnlist_AddKey(int32_t type_id) {
    const size_t index = std::ranges::find(g_entries, type_id, &VehicleSpawnEntry::type_id) - g_entries.begin();
    if (index == kMaxVehicleSpawnEntries) return -1;
    if (index == g_entries.size()) g_entries.push_back({.type_id = type_id});
    return static_cast<int>(index);
}

void spawnlist_Resolve() {
    if (ItemDef.Count() == 0) return;
    for (VehicleSpawnEntry& entry : g_entries) {
        const ItemDefS& vehicle = ItemDef[item_IndexById(entry.type_id)];
        entry.name = vehicle.name;
        entry.kinds = KindOf(vehicle.unit_type);
    }
    for (ItemDefS& item : ItemDef) {
        if (item.attrib2.Has(ItemAttrib2::kVehicleBay)) CollectKinds(item);
    }
}
