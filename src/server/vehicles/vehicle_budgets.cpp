// server/vehicles/vehicle_budgets.cpp
//
// What the teams may call for at their vehicle bays, of server/players/spawn_points.h.
#include <algorithm>
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "server/players/spawn_points.h"
#include "server/settings.h"

namespace {

struct Budget {
    int32_t type_id;
    int8_t team;
    VehicleCount count;
};
std::vector<Budget> g_budgets;

VehicleCount* Find(int32_t type_id, int team) {
    const auto budget = std::ranges::find_if(
        g_budgets, [=](const Budget& other) { return other.type_id == type_id && other.team == team; });
    return budget == g_budgets.end() ? nullptr : &budget->count;
}

}  // namespace

void spawn_FreeMarkerBudgets() { g_budgets.clear(); }

void spawn_MarkerBudgetAdd(const DCB& vehicle) {
    VehicleCount* count = Find(vehicle.def->type_id, vehicle.team);
    if (!count) count = &g_budgets.emplace_back(vehicle.def->type_id, vehicle.team).count;
    const int allowed = std::max<int>(vehicle.budget, 1);
    count->total += allowed;
    count->left += allowed - 1;  // it is there already
}

VehicleCount spawn_VehiclesFor(int team, int32_t type_id) {
    if (ServerSettings.unlimited_vehicles != 0) return {kAnyNumberOfVehicles, kAnyNumberOfVehicles};
    const VehicleCount* count = Find(type_id, team);
    return count ? *count : VehicleCount{};
}

void spawn_TakeVehicle(int team, int32_t type_id) {
    if (VehicleCount* count = Find(type_id, team); count && count->left > 0) --count->left;
}
