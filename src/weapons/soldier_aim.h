// weapons/soldier_aim.h
//
// Where a soldier holds his weapon, and where its shots leave from.
#pragma once

#include "core/types.h"

struct DCB;
struct GpmUserpoint;
struct InvSlot;

Placement soldier_GetWeaponOrigin(InvSlot& slot, DCB& soldier);

// From the frame of the weapon's model, where that point lies, into the world: in his hands, or with `first_person`
// before the camera.
FixMatrix soldier_GetMountTransform(const GpmUserpoint& point, DCB& soldier, bool first_person);
