// stubs/hands.cpp
//
// Stands in for the local player and the weapon in his hands.
#include "code/dcb.h"
#include "core/math/math.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/debug_page.h"
#include "weapons/player/goals.h"
#include "weapons/player/troop_input.h"
#include "weapons/player/view_model.h"
#include "weapons/player/weapon_choice.h"
#include "weapons/soldier_aim.h"

// Answers for a local player who has no object, no weapon and no goal. Most calls do nothing or
// return an empty value: null for pointers, false for tests, zero for places. The exceptions are
// the aim toggle, which changes shared state, the zoom level, and the two soldier queries that
// fall back on the soldier's own placement.
bool player_initPlayer(bool) { return {}; }
void player_UpdateFrame() {}
// Null on every call, so callers have to cope with a player without a body.
DCB* player_FindOwnDcb() { return {}; }
InvSlot* player_HeldSlot() { return {}; }
WeaponDef* player_HeldWeapon() { return {}; }
void player_KeepLocalSlots() {}
void player_AdoptLocalSlots() {}
void player_ResetCrosshair() {}
void player_ForgetObject(const DCB&) {}
void player_DamageFeedback(const DCB*, FixVec3) {}
// Flips the flag in LocalPlayer at once, with no weapon check and no raising of the gun.
void player_ToggleAim() { LocalPlayer.aimed = !LocalPlayer.aimed; }
void player_StartGunRaise(bool) {}
void player_ResetAim() {}
void player_StepZoom(int32_t) {}
void player_StepZero(int32_t) {}
// One and not zero, unlike the other empty answers.
int32_t player_GetZoomLevel() { return 1; }
bool player_GetWeaponZoom() { return {}; }
bool player_GetScopeZoom() { return {}; }
bool player_WeaponFlagCheck() { return {}; }
bool player_IsReloading() { return {}; }
bool player_UsesHeatSight() { return {}; }
bool player_UsesMonitorSight() { return {}; }
bool player_UsesInsetSight() { return {}; }
void player_PickViewJitter() {}
void weapon_DebugDump() {}
void player_ListGoals() {}
void player_UpdateGoal() {}
bool player_StepGoal(int) { return {}; }
DCB* player_CurrentGoal() { return {}; }
void player_CycleGoal(int) {}
void player_FindNearestGoal() {}
void player_FindNearestBase() {}
void player_SetGoal(DCB&) {}
// The waypoint is not stored, and null tells the caller that no object was made for it.
DCB* player_ReceiveWaypoint(int32_t, int32_t, std::string_view, DCB*) { return {}; }
bool player_DoWeaponAction(int32_t, int32_t, int32_t, int32_t, int32_t) { return {}; }
void player_UpdateControls() {}
// A zero placement at the world's origin, wherever the object stands.
Placement player_GetViewPoint(DCB&) { return {}; }
void player_MouseEvent(int32_t) {}
void player_UseKeyUp(uint32_t, uint32_t) {}
void player_ToggleWeaponMenu() {}
void player_UpdateWeaponMatrix() {}
void player_DrawScope(int32_t) {}
void player_DrawScopeIfAllowed() {}
bool player_DrawSights() { return {}; }
std::string player_GunEditText() { return {}; }
std::string player_RangeText() { return {}; }
bool player_SelectWeapon(int) { return {}; }
void player_SwitchWeaponSlot(int) {}
void player_CycleWeapon(int) {}
bool player_SelectSlot(InvSlot&) { return {}; }
void player_RefreshWeapon(InvSlot&) {}
// False, with both objects left as they were.
bool player_PickUpWeapon(const DCB&, DCB&) { return {}; }
void player_GiveListedWeapons(std::span<const int32_t>) {}
bool player_DropWeapon(DCB&) { return {}; }
bool player_DropWeaponKey(DCB&) { return {}; }
void player_ResetAmmo(DCB&) {}
void player_Rearm(DCB&) {}
bool soldier_ShowsWeapon(DCB&) { return {}; }
// The soldier's own position and angles serve as the weapon's origin, whatever the slot holds.
Placement soldier_GetWeaponOrigin(const InvSlot*, DCB& soldier) { return soldier.loc; }
FixMatrix soldier_GetMountTransform(const GpmUserpoint&, DCB& soldier, bool) {
    // The mount point is ignored: the matrix is that of the soldier's body, in step with
    // soldier_GetWeaponOrigin.
    return math_MatFromPlacement(soldier.loc);
}
MuzzlePlace player_GetMuzzlePlacement(DCB&) { return {}; }
// The world's origin, not a point ahead of the soldier.
FixVec3 soldier_GetAimPoint(DCB&, int32_t, int32_t, int32_t) { return {}; }
FixVec3 soldier_GetAimTarget(DCB&, CutShort, int32_t) { return {}; }
// Reports no clear line between any two objects, however close they are.
bool los_TraceTest(DCB&, DCB&) { return {}; }
bool los_WideClear(const DCB&, FixVec3, FixVec3) { return {}; }
