// code/objects/mission_queries.cpp
#include "code/objects/mission_queries.h"

#include <algorithm>

#include "code/objects/search.h"
#include "mission/areas.h"
#include "mission/groups.h"
#include "mission/object_tests.h"
#include "mission/placement_rec.h"

void mission_SetGroupTimer(int32_t value, int32_t group) {
    if (mission_IsGroup(group)) MissionGroups[group].timer = value * 256000 / 60 * 256 / 60;
}

bool mission_PlayerOutsideAreas() {
    const auto is_boundary = [](const MissionArea& area) { return area.flags.Has(AreaFlag::kBoundary); };
    if (std::ranges::none_of(mission_Areas(), is_boundary)) return false;
    return mission_AnyPlayer([&](const DCB& player) {
        return std::ranges::none_of(mission_Areas(), [&](const MissionArea& area) {
            return is_boundary(area) && area.HoldsFlat(player.loc.pos);
        });
    });
}

bool mission_ObjectStateIs(int32_t ssn, int32_t state) {
    const DCB* object = ssn != 0 ? dcb_FindByKeyInPools({PoolId::kPeople, PoolId::kVehicles}, ssn) : nullptr;
    return object && object->placement_rec && static_cast<int8_t>(object->placement_rec->alert) == state;
}
