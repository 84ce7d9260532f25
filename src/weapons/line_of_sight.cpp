// weapons/line_of_sight.cpp
#include "weapons/line_of_sight.h"

#include "code/dcb.h"
#include "terrain/query.h"

namespace {

bool IsUnderGround(FixVec3 point) { return point.z < polytrn_GetHeight(point.x, point.y); }

bool IsIndoors(const DCB& object) { return object.flags.Has(DcbFlag::kIndoors); }

}  // namespace

bool los_TerrainClear(LineEnd from, LineEnd to, int32_t drop) {
    const bool out_of_reach = from.object && to.object ? IsIndoors(*from.object) && IsIndoors(*to.object)
                                                       : IsUnderGround(from.point) || IsUnderGround(to.point);
    const FixVec3 down = {0, 0, drop};
    return out_of_reach || polytrn_RayHit(from.point - down, to.point - down).clear;
}

bool los_CheckPair(LineEnd from, LineEnd to, int32_t drop) {
    return los_TerrainClear(from, to, drop) && los_TraceObject(from, to, drop, false);
}
