// mission/waypoints.cpp
#include "mission/waypoints.h"

#include <algorithm>
#include <span>

#include "code/dcb_pool.h"

namespace {

bool IsMarker(int32_t slot) {
    const DCB* marker = dcb_Pool(PoolId::kMarkers).Slot(slot);
    return marker && marker->type_index != 0;
}

void Mend(WaypointGroup& route) {
    route.count = static_cast<int32_t>(std::min<uint32_t>(route.count, kMaxWaypoints));
    const std::span<int32_t> points = std::span(route.points).first(route.count);
    const auto first_good = std::ranges::find_if(points, IsMarker);
    if (first_good == points.end()) {
        route.count = 0;
        return;
    }
    int32_t last_good = *first_good;
    for (int32_t& point : points) point = last_good = IsMarker(point) ? point : last_good;
    if (route.count == 1) route.flags.Set(WaypointFlag::kEndsAtLast);
}

}  // namespace

DCB* mission_Waypoint(int32_t group, int32_t point) {
    const WaypointGroup& route = mission_Route(group);
    if (point < 0 || point >= std::min(route.count, kMaxWaypoints)) return nullptr;
    return dcb_Pool(PoolId::kMarkers).Slot(route.points[point]);
}

void mission_MendWaypoints() { std::ranges::for_each(WaypointGroups, Mend); }
