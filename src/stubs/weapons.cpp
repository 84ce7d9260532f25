// stubs/weapons.cpp
//
// Stands in for weapons, ballistics and collision: nothing is in anything's way.
#include "core/math/math.h"
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"
#include "weapons/soldier_aim.h"

bool los_TraceObject(LineEnd, LineEnd, int32_t, bool) { return true; }
bool player_UsesHeatSight() { return false; }
std::optional<LosSegment> los_InitSegment(FixVec3, FixVec3, int32_t) { return std::nullopt; }
bool los_TracePool(PoolId, LosSegment&, bool) { return true; }

bool player_GetWeaponZoom() { return false; }
bool player_GetScopeZoom() { return false; }
int32_t player_GetZoomLevel() { return 1; }
bool player_WeaponFlagCheck() { return false; }

void player_ToggleAim() { LocalPlayer.aimed = !LocalPlayer.aimed; }
void player_StartGunRaise(bool) {}
void player_SwitchWeaponSlot(int) {}

// A soldier holds his weapon at his own origin, and there is no air.
Placement soldier_GetWeaponOrigin(InvSlot&, DCB& soldier) { return soldier.loc; }
FixMatrix soldier_GetMountTransform(const GpmUserpoint&, DCB& soldier, bool) {
    return math_MatFromPlacement(soldier.loc);
}
void rounds_ApplyDrag(int32_t, RoundSlot&, bool) {}
