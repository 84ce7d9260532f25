// code/weapons/mounted_weapon.h
//
// Guns that are objects of their own, and the guns of vehicles that players drive. Their item has "EWeap", and they
// keep slot and ammunition in their own record instead of in a soldier's inventory.
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;
struct GpmUserpoint;
struct InvSlot;

// Whether its item has "EWeap".
bool objwpn_IsMountedGun(const DCB& object);

// The gun at which a soldier has the gunner's seat; null when he has none.
DCB* objwpn_MannedGun(const DCB& soldier);

// The parent whose weapon a mounted gun fires in place of its own; null when it fires its own.
DCB* objwpn_WeaponLender(const DCB& gun);

// The object whose barrels a holder's shots leave: the gun or vehicle that his seat fires, or else he himself. Null
// when his seat has lost its vehicle.
DCB* objwpn_WeaponCarrier(DCB& holder);

// What a mounted gun fires, and its rounds outside the clip. Null for any other object.
InvSlot* objwpn_GetMountedSlot(DCB& object);
int32_t* objwpn_GetMountedReserve(DCB& object);

// Shots take turns among four barrels, by the rounds left in the clip.
inline constexpr int kBarrelCount = 4;
enum class BarrelPart { kBase, kMuzzle, kEjection };

// A user point of the object's model; 0 for none.
uint8_t objwpn_BarrelPoint(int barrel, const DCB& object, BarrelPart part);

struct MountPose {
    Placement loc;
    FixVec3 direction;
    FixMatrix matrix;
};

// Where a slot of the object fires from, or where that point is when one is given. A null slot is its `gun_slot`.
MountPose objwpn_GetMountMatrix(InvSlot* slot, DCB& object, const GpmUserpoint* point);

// The same for its `veh_slot`, with the barrel's elevation.
MountPose objwpn_GetMuzzleMatrix(DCB& object);
