// stubs/things.cpp
//
// Stands in for what is not built yet of code/.
#include "code/classes/anim_states.h"
#include "code/classes/day_phase.h"
#include "code/classes/doors.h"
#include "code/classes/mounted_gun.h"
#include "code/classes/movers.h"
#include "code/classes/world_classes.h"
#include "code/draw/object_draw.h"
#include "code/items/item_models.h"
#include "code/objects/carrying.h"
#include "code/objects/explosions.h"
#include "code/objects/hit_points.h"
#include "code/objects/lifetime.h"
#include "code/objects/load_request.h"
#include "code/objects/mission_actions.h"
#include "code/objects/mission_queries.h"
#include "code/objects/reactions.h"
#include "code/objects/sensors.h"
#include "code/objects/state_messages.h"
#include "code/powerup.h"
#include "code/seats/gunner.h"
#include "code/seats/seats.h"
#include "code/weapons/aiming.h"
#include "code/weapons/gun_groups.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/placed_charges.h"
#include "core/math/math.h"

// Lets doors, guns, seats, carried items, powerups and mission actions be called without changing
// the world or keeping anything between calls. Answers written as empty braces take their meaning
// from the return type: false, zero, a null pointer, an empty optional or span, or a
// value-initialised struct. Only the last two functions compute something: objwpn_GetMuzzleMatrix
// hands its object to objwpn_GetMountMatrix, which builds a pose from the object's placement.
int animstate_Alloc() { return {}; }
void animstate_Clear() {}
// Empty, although animstate_Alloc answers 0. That number is therefore no valid index into this
// span.
std::span<AnimState> animstate_Slots() { return {}; }
void animstate_AttachDoors(DCB&) {}
void animstate_DetachDoors(const DCB&) {}
// Null for each door, also after animstate_AttachDoors, which attaches nothing.
AnimState* animstate_OfDoor(const DCB&, int) { return {}; }
void animstate_Advance(AnimState&) {}
void animstate_Frame() {}
DayPhase worldobj_TimeOfDayPhase(const DCB&, int32_t) { return {}; }
void door_Think(DCB&, ThinkEvent, int32_t) {}
void target_Think(DCB&, ThinkEvent, int32_t) {}
void emit_Think(DCB&, ThinkEvent, int32_t) {}
void mountgun_Bind(DCB&) {}
void mountgun_Frame(DCB&) {}
void ewep_Think(DCB&, ThinkEvent, int32_t) {}
void ewep_PreRender(DCB&) {}
void ewep_Draw(GpmRModel&, uint32_t, DCB&, int) {}
bool dcb_FollowLink(DCB&) { return {}; }
void move_FollowLink(DCB&) {}
void move_Generic(DCB&) {}
void move_Ambient(DCB&) {}
void move_StagedDestruction(DCB&) {}
void move_Lift(DCB&) {}
void worldobj_RegisterClasses() {}
void objdraw_RunPreDraw(DCB&) {}
void objdraw_DrawWhole(GpmRModel&, uint32_t, const FixMatrix&, uint32_t) {}
void objdraw_DrawGeneric(GpmRModel&, uint32_t, DCB&, int) {}
// This and the next two functions give no matrices at all, so a caller must go by the span's size
// and not index it by part number.
std::span<PartMatrix> objdraw_PoseGeneric(GpmModel&, DCB&) { return {}; }
std::span<PartMatrix> objdraw_PoseVehicle(GpmModel&, DCB&) { return {}; }
std::span<PartMatrix> objdraw_BuildPartMatrices(GpmModel&, DCB&) { return {}; }
void dcb_EnableItemType(int) {}
void dcb_EnableStandardItems() {}
// Null for each item, even after dcb_EnableStandardItems. A caller must test it before reading the
// definition.
const ItemDefS* dcb_StandardItem(StandardItem) { return {}; }
bool dcb_IsGameFlag(const DCB&) { return {}; }
int32_t dcb_FlagReturnTicks() { return {}; }
void dcb_PickUp(DCB&, DCB&) {}
void dcb_TryPickUp(DCB&, DCB&) {}
void dcb_DropCarried(DCB&) {}
// False tells the caller that the object was not put back, and its placement is unchanged.
bool dcb_ReturnToPlacement(DCB&) { return {}; }
void dcb_ExplosionAt(int, const Placement&, DCB*) {}
void dcb_BlastAt(const Placement&, DCB*, int) {}
void dcb_ClientBlastMessage(ByteSpan) {}
// The maximum is 0 for each object, so a caller that works out a share of it must not divide by it
// unchecked. dcb_HealToMax does not lower an object to this value; it leaves the hit points alone.
int16_t dcb_GetMaxHitPoints(const DCB&) { return {}; }
void dcb_HealToMax(DCB&) {}
void dcb_ResetHitPoints(DCB&) {}
int32_t dcb_DeathPoseId(int, int, DeathKind) { return {}; }
// Null stands for a player that could not be created, so the result needs a test before use.
PersonDcb* dcb_CreatePlayer(SrvPlayer&, uint16_t, int32_t) { return {}; }
// This and the three template copies after it make no object, so there is no new one to own or
// free.
DCB* dcb_Clone(const DCB&) { return {}; }
VehicleDcb* dcb_CopyItemTemplate(const VehicleDcb&) { return {}; }
VehicleDcb* dcb_CopyItemTemplateB(const VehicleDcb&) { return {}; }
PersonDcb* dcb_CopyOrganicTemplate(const PersonDcb&) { return {}; }
// Releases nothing: the object given stays as it was, and null is accepted since the pointer is
// not read.
void dcb_Free(DCB*) {}
void game_RequestLoad(std::string_view) {}
void overlay_SaveLoadError() {}
void mission_OrderObject(int32_t, int32_t, int32_t) {}
void mission_OrderGroup(int32_t, int32_t, int32_t) {}
void mission_RemoveObject(int32_t) {}
void mission_RemoveGroup(int32_t) {}
void mission_MoveObjectToMarker(int32_t, int32_t) {}
void mission_MoveGroupToMarker(int32_t, int32_t) {}
void mission_ApplyState(DCB&, const StateChange&) {}
void mission_ApplyStateToGroup(int32_t, const StateChange&) {}
void mission_ApplyStateToObject(int32_t, const StateChange&) {}
void mission_ApplyStateInArea(int, const StateArea&, const StateChange&) {}
void mission_SetGroupTimer(int32_t, int32_t) {}
// False wherever the player stands, so leaving the areas has no consequence through this test.
bool mission_PlayerOutsideAreas() { return {}; }
// False for each object and state, so a condition that waits for a state does not come true.
bool mission_ObjectStateIs(int32_t, int32_t) { return {}; }
void dcb_ApplyVehicleImpact(FixVec3, DCB&, FixVec3, int32_t) {}
void dcb_PartHitSound(int, DCB&, FixVec3) {}
void dcb_StartEffectEmitters(DCB&) {}
bool dcb_SensorConeHasEnemy(const DCB&, int32_t, int32_t) { return {}; }
bool dcb_SensorConeHasVehicle(const DCB&, int32_t, int32_t) { return {}; }
DCB* objwpn_DetectTargetInRange(DCB&) { return {}; }
// The braces make an empty optional, which differs from a packed size of 0. The buffer is not
// written either, so it still holds whatever the caller had in it.
std::optional<size_t> objsync_PackOwnedObject(DCB&, std::span<uint8_t>, int8_t) { return {}; }
std::optional<size_t> objsync_ClientPackObject(DCB&, std::span<uint8_t>, int8_t) { return {}; }
void objsync_ClientUnpackObject(ByteSpan) {}
void objsync_ClientUnpackPending(ByteSpan) {}
// The pointer behind the first argument is left alone, so the caller's object stays the same after
// the call.
void objsync_ServerUnpackObject(DCB**, ByteSpan) {}
// False for each file. powerup_FindDef then knows no name, and powerup_FreeDefs has nothing to
// release.
bool powerup_LoadDefs(const char*) { return {}; }
void powerup_FreeDefs() {}
PowerupDef* powerup_FindDef(std::string_view) { return {}; }
void powerup_InitClass(ItemDefS&) {}
void powerup_Respawn(DCB&) {}
void powerup_ResetAll() {}
void powerup_Touch(DCB&, DCB&) {}
void powerup_pickup(const ItemAction&, ActionSubject, DCB*) {}
// Differs from powerup_Respawn above only in the case of one letter. This one and powerup_pickup
// take an item action and its subject, the other takes just the object.
void powerup_respawn(const ItemAction&, ActionSubject, DCB*) {}
void powerup_InitDcb(DCB&) {}
void powerup_Tick(DCB&) {}
void powerup_Restore(DCB&, SavedObject&, SavePhase) {}
// False says that the seat was not taken, and neither object is changed.
bool objwpn_SetOccupant(DCB&, DCB&, int, bool) { return {}; }
void objwpn_PlaceGunner(DCB&, DCB&) {}
// A value-initialised placement, not the object's own. objwpn_GetMountMatrix differs here, as it
// starts from the object's loc.
Placement objwpn_GunnerView(DCB&) { return {}; }
SeatKind seat_KindOfPoint(const DCB&, int) { return {}; }
FixVec3 seat_MountMatrix(DCB&, int) { return {}; }
// Empty for each vehicle, also for a null one, since neither argument is read.
std::optional<Seat> seat_FindFree(const DCB*, DCB&) { return {}; }
bool seat_CanEnter(DCB&, const DCB*) { return {}; }
std::optional<Seat> seat_ChooseByView(DCB&, SeatSearch) { return {}; }
SeatPlaces seat_GunSeatList(DCB&) { return {}; }
bool seat_HasEnemyRider(const DCB&, const DCB&) { return {}; }
// Agrees with seat_Enter, which seats nobody: the count stays 0 after it.
int seat_CountRiders(const DCB&) { return {}; }
bool seat_NearMount(const DCB&) { return {}; }
void seat_Enter(int, DCB&, DCB&) {}
bool seat_ChooseAndEnter(DCB&) { return {}; }
void seat_UseVehicleKey(DCB&) {}
void seat_UseGun(int, DCB&) {}
void seat_SendLeaveRequest(DCB&, DCB*) {}
// No message is accepted as a request, whatever its bytes, so a caller that tests the optional
// does not reach seat_EnterRequest with one.
std::optional<SeatRequest> seat_ReadRequest(ByteSpan) { return {}; }
bool seat_EnterRequest(const SeatRequest&) { return {}; }
bool seat_SwitchRequest(DCB&, int, DCB*) { return {}; }
void seat_Leave(DCB*, DCB&) {}
void seat_LeaveIfHost(DCB&) {}
Aim objwpn_AimAngles(const FixMatrix&, FixVec3) { return {}; }
Aim objwpn_AimAt(const Placement&, FixVec3) { return {}; }
AimLimits objwpn_AimLimits(const InvSlot*, const DCB&) { return {}; }
// The value passed by reference is not altered, whatever the other two are: called with 50, 0 and
// 10 it leaves 50. False means that nothing was changed.
bool objwpn_Clamp(int32_t&, int32_t, int32_t) { return {}; }
bool objwpn_FlagTest(FlagSet<WeaponFlag>, const InvSlot*) { return {}; }
void objwpn_LeaveGroup(DCB&) {}
void objwpn_GroupRelease(DCB&) {}
void objwpn_ResetGroupGuns(DCB&) {}
void objwpn_WeaponInfo(InvSlot&, DCB&) {}
// Answers 0 for each name, so the result cannot tell one mount from another.
uint8_t objwpn_MountByName(std::string_view, const GpmModel*) { return {}; }
// The table keeps what the caller had in it, so it must be initialised before the call if it is
// read afterwards.
void objwpn_FillMountTable(BarrelTable&) {}
BarrelTable objwpn_FindBarrels(const DCB&, const WeaponDef*) { return {}; }
uint8_t objwpn_MountPointAt(const DCB&, int) { return {}; }
int objwpn_MountSlot(DCB&) { return {}; }
// No rounds move from the reserve to the clip here or in objwpn_Reload2, and 0 is the answer.
int32_t objwpn_Reload(int32_t, DCB&) { return {}; }
int32_t objwpn_Reload2(int32_t, DCB&) { return {}; }
// The amount is discarded: adding 30 gives 0, and objwpn_ClipCount still answers 0 afterwards.
int32_t objwpn_AddToClip(DCB&, int32_t) { return {}; }
int32_t objwpn_AddToClip2(DCB&, int32_t) { return {}; }
int32_t objwpn_TakeReserve(DCB&, int32_t) { return {}; }
int32_t objwpn_TakeReserve2(DCB&, int32_t) { return {}; }
// Does not read the pointer, so null and an armed object both give 0.
int32_t objwpn_ClipCount(const DCB*) { return {}; }
int32_t objwpn_ReserveCount(const DCB*) { return {}; }
bool objwpn_HasStartRounds(DCB&) { return {}; }
bool objwpn_SatchelInBox(int) { return {}; }
void objwpn_DetonateSatchels(const DCB&) {}
void objwpn_RemovePlacedCharges(const DCB&) {}
void objwpn_CopyObject(DCB&, DCB&) {}
void dcb_ClientCreateFromMsg(ByteSpan) {}

// The slot and the user point are ignored and may be null. All guns of an object therefore share
// one pose, taken from the object itself rather than from a point on its model.
MountPose objwpn_GetMountMatrix(InvSlot*, DCB& object, const GpmUserpoint*) {
    const FixMatrix matrix = math_MatFromPlacement(object.loc);
    // The direction is the X axis of the same matrix that is returned, so the two agree. The
    // values are given by position and must follow the order of MountPose's fields.
    return {object.loc, math_MatAxis(matrix, Axis::kX), matrix};
}
// Null is accepted for both ignored arguments. Mount and muzzle thus coincide, with no barrel
// length between them.
MountPose objwpn_GetMuzzleMatrix(DCB& object) { return objwpn_GetMountMatrix(nullptr, object, nullptr); }
