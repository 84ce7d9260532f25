// weapons/soldier_aim.h
//
// Where a soldier holds his weapon, where its shots leave from, and where it points.
#pragma once

#include "core/types.h"

struct DCB;
struct GpmUserpoint;
struct InvSlot;

// Whether he steers a vehicle or mans a gun, and so has no hand free. Without the guns: soldier_Steers.
bool soldier_IsAtControls(const DCB& soldier);

// Whether the weapon in his hands is drawn.
bool soldier_ShowsWeapon(DCB& soldier);

// His eye, or the barrel of the gun that his seat fires. The slot may be null.
Placement soldier_GetWeaponOrigin(const InvSlot* slot, DCB& soldier);

// From the frame of the weapon's model, where that point lies, into the world: in his hands, or with `first_person`
// before the camera.
FixMatrix soldier_GetMountTransform(const GpmUserpoint& point, DCB& soldier, bool first_person);

struct MuzzlePlace {
    FixVec3 position;
    FixVec3 direction;  // of length 1.0
};

// The muzzle of the weapon as it is drawn.
MuzzlePlace player_GetMuzzlePlacement(DCB& holder);

// The point `range` along his weapon's line, turned by the offsets. The line ends at the water, and outdoors at the
// ground.
FixVec3 soldier_GetAimPoint(DCB& soldier, int32_t range, int32_t yaw_offset, int32_t pitch_offset);

// The same without offsets, and level for a vehicle's controller. With kYes water and ground end it, indoors too.
enum class CutShort : bool { kNo, kYes };
FixVec3 soldier_GetAimTarget(DCB& soldier, CutShort cut, int32_t range);

// Whether the one sees the other, with half a metre to spare.
bool los_TraceTest(DCB& from, DCB& to);

// Whether a way as wide as half of the object's radius is clear.
bool los_WideClear(const DCB& object, FixVec3 from, FixVec3 to);
