// code/weapons/aiming.h
//
// The angles from a gun to its target, and how far a mounted gun may turn.
#pragma once

#include "code/weapons/weapon_flags.h"
#include "core/types.h"

struct DCB;
struct InvSlot;

struct Aim {
    int32_t ground_distance, distance;  // 16.16, cut to whole metres
    int32_t yaw, pitch;                 // in the frame that was given
};

Aim objwpn_AimAngles(const FixMatrix& frame, FixVec3 target);
Aim objwpn_AimAt(const Placement& from, FixVec3 target);

struct AimLimits {
    int32_t pitch_max, pitch_min, yaw_max, yaw_min;
};

// Those that the gun's mount has, or else its weapon; all 0 without either.
AimLimits objwpn_AimLimits(const InvSlot* slot, const DCB& gun);

// Holds an angle within its limits; one that is close to a limit snaps to it. True when it did either.
bool objwpn_Clamp(int32_t& angle, int32_t upper, int32_t lower);

// Whether the slot, which may be null, has a weapon with one of the flags. The local player's "OnlyScoped" weapon has
// them only while he aims.
bool objwpn_FlagTest(FlagSet<WeaponFlag> flags, const InvSlot* slot);
