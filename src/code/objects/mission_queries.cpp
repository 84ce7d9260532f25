// code/objects/mission_queries.cpp
#include "code/objects/mission_queries.h"

#include "code/objects/search.h"
#include "mission/areas.h"
#include "mission/groups.h"
#include "mission/object_tests.h"
#include "mission/placement_rec.h"

void mission_SetGroupTimer(int32_t value, int32_t group) {
    if (mission_IsGroup(group)) MissionGroups[group].timer = value * 256000 / 60 * 256 / 60;
}

bool mission_PlayerOutsideAreas() {
    const DCB* player = mission_LocalPlayer();
    if (!player) return false;
    bool has_boundary = false;
    for (const MissionArea& area : mission_Areas()) {
        if (!area.flags.Has(AreaFlag::kBoundary)) continue;
        if (area.HoldsFlat(player->loc.pos)) return false;
        has_boundary = true;
    }
    return has_boundary;
}

bool mission_ObjectStateIs(int32_t ssn, int32_t state) {
    const DCB* object = ssn != 0 ? dcb_FindByKeyInPools({PoolId::kPeople, PoolId::kVehicles}, ssn) : nullptr;
    return object && object->placement_rec && static_cast<int8_t>(object->placement_rec->alert) == state;
}
