// stubs/soldiers.cpp
//
// Stands in for the soldiers until they are built.
#include "characters/computer/enemy_search.h"
#include "characters/ground.h"
#include "characters/hit_reaction.h"
#include "characters/hull_probes.h"
#include "characters/local_view.h"
#include "characters/model_points.h"
#include "characters/soldier.h"
#include "characters/soldier/net_state.h"
#include "characters/world_update.h"

// Leaves persons and world objects exactly as they were: updating, moving, settling and hit
// reactions change no field. Searches and collision tests come back empty, as if nothing had been
// found or touched. The template and network functions neither read nor fill the data they are
// given.
void obj_UpdateAll(uint32_t) {}
void obj_UpdateOne(DCB*) {}
void soldier_RegisterClasses() {}
void soldier_MoveOrg0(DCB&) {}
void soldier_MoveOrg1(DCB&) {}
void soldier_MoveOrg2(DCB&) {}
void soldier_InitPlyr(DCB&) {}
void soldier_InitOrg(DCB&) {}
// An empty optional, so there is no destination, rather than one at the origin.
std::optional<Destination> soldier_GetWaypoint(DCB&) { return {}; }
void soldier_SetTargetPoint(PersonDcb&, FixVec3) {}
void soldier_Reset(DCB&) {}
void soldier_SettlePose(DCB&) {}
void anim_SettleAfterLoad(DCB&) {}
void soldier_ForgetObject(const DCB&) {}
void soldier_HitReaction(DCB&, const AMMODEF*, DCB*) {}
void soldier_HitKnockback(uint8_t, DCB&, Knockback, FixVec3, const DCB*) {}
// Answers 0 for unknown names as well, so the index does not prove that the point exists.
// model_FindNode gives no placement for it either.
int model_FindPoint(const DCB&, std::string_view) { return 0; }
std::string_view model_PointName(const DCB&, int) { return {}; }
std::optional<Placement> model_FindNode(DCB&, int) { return {}; }
std::optional<Placement> model_FindNode(DCB&, std::string_view) { return {}; }
void dcb_AttachToKeyObject(int32_t, DCB&) {}
// No contact is reported, whatever the points, and the object is not moved.
std::optional<FixVec3> collide_PointsVsHull(DCB&, std::span<const FixVec3>, int32_t) { return {}; }
std::optional<FixVec3> collide_SphereVsHulls(DCB&, std::span<const ProbeSphere>) { return {}; }
void dcb_BounceOffHull(DCB&, int, int, DCB&) {}
// True for each position, so a caller never sees a point as under the ground.
bool obj_IsAboveGround(DCB&, FixVec3) { return true; }
void item_FallStep(DCB&) {}
GroundTilt obj_SampleGroundTilt(DCB&) { return {}; }
void player_LookKeys() {}
void player_ViewSway() {}
void player_FreeFly() {}
void player_CancelAction() {}
DCB* ai_FindNearestEnemy(int32_t, DCB&) { return nullptr; }
// The stream is neither read nor written, so its position does not advance, and false says that
// nothing was handled.
bool soldier_NetSyncPlyr(StateStream&) { return false; }
bool soldier_NetSyncOrg(StateStream&) { return false; }
// The pointer is not read, so null gives 0 as well. soldier_UnpackHealthClass discards the byte,
// so no health passes through the pair.
uint8_t soldier_PackHealthClass(const DCB*) { return 0; }
void soldier_UnpackHealthClass(uint8_t, DCB*) {}
