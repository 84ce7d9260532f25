// stubs/weapons.cpp
//
// Stands in for weapons, ballistics and collision: nothing is in anything's way.
#include "core/math/math.h"
#include "weapons/line_of_sight.h"
#include "weapons/rounds.h"

bool los_TraceObject(LineEnd, LineEnd, int32_t, bool) { return true; }
std::optional<LosSegment> los_InitSegment(FixVec3, FixVec3, int32_t) { return std::nullopt; }
bool los_TracePool(PoolId, LosSegment&, bool) { return true; }

void rounds_ApplyDrag(int32_t, RoundSlot&, bool) {}
