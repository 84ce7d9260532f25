// mission/object_lists.h
//
// The four lists of placed objects in the order of a mission file: each fills one pool, and the header counts it.
#pragma once

#include "code/dcb_pool.h"
#include "mission/mission_header.h"

struct MissionObjectList {
    PoolId pool;
    int32_t MissionHeader::*count;
    const char* name;
};

inline constexpr MissionObjectList kMissionObjectLists[] = {
    {PoolId::kVehicles, &MissionHeader::item_count, "items"},
    {PoolId::kStatics, &MissionHeader::decoration_count, "decorations"},
    {PoolId::kMarkers, &MissionHeader::marker_count, "markers"},
    {PoolId::kPeople, &MissionHeader::organic_count, "organics"},
};
