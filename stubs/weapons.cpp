// stubs/weapons.cpp
//
// Stands in for weapons, ballistics and collision: nothing is in anything's way.
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"

bool los_TraceObject(LineEnd, LineEnd, int32_t, bool) { return true; }
bool player_UsesHeatSight() { return false; }
std::optional<LosSegment> los_InitSegment(FixVec3, FixVec3, int32_t) { return std::nullopt; }
bool los_TracePool(PoolId, LosSegment&, bool) { return true; }

bool player_GetWeaponZoom() { return false; }
bool player_GetScopeZoom() { return false; }
int32_t player_GetZoomLevel() { return 1; }
bool player_WeaponFlagCheck() { return false; }
