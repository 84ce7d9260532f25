// code/weapons/mounted_weapon.h
//
// Guns that are objects of their own, and the guns of vehicles that players drive. Their item has "EWeap", and they
// keep slot and ammunition in their own record instead of in a soldier's inventory.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "core/types.h"

struct AttachedWeapon;
struct DCB;
struct GpmModel;
struct GpmUserpoint;
struct InvSlot;
struct VehicleDcb;
struct WeaponDef;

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

// Which of them the next shot leaves.
int objwpn_NextBarrel(const InvSlot& slot);

// A user point of the object's model; 0 for none.
uint8_t objwpn_BarrelPoint(int barrel, const DCB& object, BarrelPart part);

// Where a point of a model that the object carries lies and looks, with its part as the control registers have it.
Placement objwpn_PointPlacement(const DCB& object, const GpmModel& model, const GpmUserpoint& point);

struct MountPose {
    Placement loc;
    FixVec3 direction;
    FixMatrix matrix;
};

// Where a slot of the object fires from, or where that point is when one is given. A null slot is its `gun_slot`.
MountPose objwpn_GetMountMatrix(const InvSlot* slot, const DCB& object, const GpmUserpoint* point);

// The same for its `veh_slot`, with the barrel's elevation.
MountPose objwpn_GetMuzzleMatrix(const DCB& object, const GpmUserpoint* point = nullptr);

// Setting up

// Empties a slot of the object, its `gun_slot` or `veh_slot`, gives it the item's "primary_weapon" with full rounds,
// and makes it the slot in use.
void objwpn_WeaponInfo(InvSlot& slot, DCB& object);

// The number of a user point; 0 for an empty name, a null model, and a name that it lacks.
uint8_t objwpn_MountByName(std::string_view name, const GpmModel* model);

// Base, muzzle and ejection point of each barrel, then the weapon's own launch point.
using BarrelTable = std::array<uint8_t, 13>;

// Barrels that a model lacks are those that it has: fills the empty entries from earlier ones.
void objwpn_FillMountTable(BarrelTable& table);

// The whole table, from the names that the object's item and the weapon give. The weapon may be null.
BarrelTable objwpn_FindBarrels(const DCB& object, const WeaponDef* weapon);

// An entry of the object's table; 0 for none.
uint8_t objwpn_MountPointAt(const DCB& object, int entry);

// What the carrier's item says of the mount that the gun sits on; null without a carrier.
const AttachedWeapon* objwpn_MountOn(const DCB* carrier, const VehicleDcb& gun);

inline constexpr int8_t kUnknownMountPoint = -1;

// The user point of its parent that a gun sits on; 0 unless players can drive that.
int objwpn_MountSlot(DCB& gun);

// Ammunition. Those with a 2 work on `veh_slot`, the others on `gun_slot`. They answer the reserve, or -1 where the
// rounds are not counted; clip and reserve together never exceed the weapon's start rounds.

int32_t objwpn_Reload(int32_t rounds, DCB& object);  // so many in all
int32_t objwpn_Reload2(int32_t rounds, DCB& object);
int32_t objwpn_AddToClip(DCB& object, int32_t rounds);  // so many more
int32_t objwpn_AddToClip2(DCB& object, int32_t rounds);
int32_t objwpn_TakeReserve(DCB& object, int32_t rounds);
int32_t objwpn_TakeReserve2(DCB& object, int32_t rounds);

// Of `veh_slot` when players can drive it, else of `gun_slot`. The object may be null.
int32_t objwpn_ClipCount(const DCB* object);
int32_t objwpn_ReserveCount(const DCB* object);

// Whether there is nothing to refill.
bool objwpn_HasStartRounds(DCB& gun);
