// code/objects/objectives.cpp
#include "code/objects/objectives.h"

#include <algorithm>
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"

namespace {

std::vector<DCB*> g_objectives;
FixBox g_rect = {};
std::vector<DCB*> g_farps;

// Those without an order come first, by their keys.
bool ComesBefore(const DCB* a, const DCB* b) {
    const int order_a = a->objective_no & kObjectiveOrderMask, order_b = b->objective_no & kObjectiveOrderMask;
    return order_a == 0 && order_b == 0 ? a->ssn < b->ssn : order_a < order_b;
}

void AddObjective(DCB& object) {
    if (g_objectives.size() == kMaxListedObjectives) return;
    g_objectives.push_back(&object);
    const FixVec3 at = {object.loc.pos.x, object.loc.pos.y, 0};
    g_rect = {FixBox::Between(g_rect.min, at).min, FixBox::Between(g_rect.max, at).max};
}

}  // namespace

void dcb_BuildObjectiveList() {
    g_objectives.clear();
    g_rect = {};
    for (const PoolId pool : {PoolId::kStatics, PoolId::kVehicles}) {
        for (DCB& object : dcb_Objects(pool)) {
            if (object.def && object.def->attrib.Has(ItemAttrib::kSpawnPoint)) AddObjective(object);
        }
    }
    std::ranges::stable_sort(g_objectives, ComesBefore);
}

std::span<DCB* const> dcb_Objectives() { return g_objectives; }

int dcb_ObjectiveIndex(const DCB* object) {
    const auto found = std::ranges::find(g_objectives, object);
    return found == g_objectives.end() ? -1 : static_cast<int>(found - g_objectives.begin());
}

DCB* dcb_ObjectiveAt(int index) {
    return index >= 0 && index < std::ssize(g_objectives) ? g_objectives[index] : nullptr;
}

FixBox dcb_ObjectiveRect() { return g_rect; }

void dcb_BuildFarpList() {
    g_farps.clear();
    for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics}) {
        for (DCB& object : dcb_Objects(pool)) {
            if (object.def && object.def->attrib2.Has(ItemAttrib2::kFarp)) g_farps.push_back(&object);
        }
    }
}

std::span<DCB* const> dcb_Farps() { return g_farps; }

void dcb_UnlistObject(const DCB& object) {
    std::erase(g_objectives, &object);
    std::erase(g_farps, &object);
}

void dcb_ClearObjectLists() {
    g_objectives = {};
    g_farps = {};
    g_rect = {};
}
