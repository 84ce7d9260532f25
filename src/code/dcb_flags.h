// code/dcb_flags.h
//
// The flag words and small enumerations of a world object (code/dcb.h). The values travel in messages and saved
// games. A bit that means one thing for a soldier and another for a vehicle has a name for each.
#pragma once

#include <cstdint>

#include "core/flag_set.h"

// DCB::flags
enum class DcbFlag : uint32_t {
    // Any object.
    kHidden = 0x1,             // out of the world: carried, hidden, or still being built
    kDead = 0x2,               // killed or destroyed
    kHusk = 0x4,               // the wreck is drawn in its place; never with kPlayer, for whom the bit is kNightVision
    kHoldsHeight = 0x80,       // does not sink to the ground
    kPlayer = 0x100,           // a player's object
    kSeatChangeAsked = 0x200,  // a request to board, leave or change seats is under way
    kVehicleItem = 0x400,      // a vehicle ...
    kReflected = 0x400,        // ... or anything else that water reflects
    kInVehicleBay = 0x800,     // opens the menu page "VEHICLE"
    kFromTemplate = 0x1000,    // spawned during the mission; does not respawn
    kAirborne = 0x2000,        // cannot be boarded meanwhile
    kHasFired = 0x4000,        // a moment ago, which makes it a better target
    kInWater = 0x8000,         // swimming or afloat
    kStatic = 0x20000,         // `mat` is current and need not be rebuilt from `loc`
    kInArmoury = 0x400000,     // opens the menu page "WEAPON"
    kIndoors = 0x800000,       // goes with `interior_refs`
    kNoShadow = 0x1000000,     // casts none
    kRoundsPass = 0x2000000,   // rounds are not tested against it (minefields)
    kIndestructible = 0x4000000,  // cannot be hurt
    kNoTarget = 0x8000000,        // never chosen as a target
    kDisabled = 0x10000000,       // not driven

    // Persons.
    kNightVision = 0x4,  // players only
    kBinoculars = 0x8,
    kWeaponRaised = 0x10,  // to the eye
    kParachuteOpen = 0x20,
    kOnGuard = 0x40,              // held in place
    kSliding = 0x10000,           // down a slope
    kNoWatchDirection = 0x40000,  // nothing sets these two, but a saved game may have them
    kIgnoresEnemies = 0x80000,
    kOnLadder = 0x100000,
    kDiveSplashMade = 0x200000,

    // Vehicles.
    kHandBrakeWanted = 0x8,
    kRigidBody = 0x10,  // moved by the rigid-body dynamics
    kExtraKey = 0x20,   // the driver holds the first extra key
    kKeptAwake = 0x40,  // somebody rides it, see `active_tick`
    kHorn = 0x80,       // ground vehicles only
};

// DCB::flags2
enum class DcbFlag2 : uint32_t {
    kParkedAway = 0x1,        // waits for its return out of sight; only a saved game may have it
    kAbsolutePosition = 0x2,  // while a mission project loads: the height is not counted from the ground
    kPitchRecovery = 0x4,
    kBodyArmour = 0x8,
    kHasParachute = 0x10,
    kParachuteWasOpen = 0x20,  // in the last tick
    kOnServiceFace = 0x40,     // touches a service face of its `parent`, whose side then counts
    kNoRadar = 0x80,
    kSharedKill = 0x100,  // victim of a round that had killed before
    kBoreFlag = 0x200,    // of the game, and let it go as he fell
    kKnifed = 0x400,
    kHeadShot = 0x800,
    kHasHitSomeone = 0x1000,
    kHoldsStill = 0x2000,
};

// How a soldier has fallen, for the score.
inline constexpr FlagSet<DcbFlag2> kMarksOfDeath = {DcbFlag2::kSharedKill, DcbFlag2::kBoreFlag, DcbFlag2::kKnifed,
                                                    DcbFlag2::kHeadShot};

// DCB::control_bits: what the player or the AI asks of a soldier, or of the vehicle he steers.
enum class Control : uint32_t {
    kDirectionMask = 0x7,  // not a flag: one of eight directions, see dcb_MoveDirection
    kFreeLook = 0x10,
    kLookUp = 0x4000,
    kLookDown = 0x8000,
    kLookLeft = 0x1000,
    kLookRight = 0x2000,

    // On foot.
    kMoving = 0x8,
    kJump = 0x20,
    kLeanLeft = 0x40,
    kLeanRight = 0x80,
    kProne = 0x100,
    kCrouch = 0x200,

    // At the controls.
    kThrottle = 0x8,
    kHorn = 0x20,
    kExtraKey1 = 0x40,
    kExtraKey2 = 0x80,
    kQuarterSpeed = 0x100,
    kHalfSpeed = 0x200,
};

// DCB::ammo_flags, and the "flag" words of an ammunition.
enum class AmmoFlag : uint32_t {
    kIgnoreDamage = 1u << 0,
    kIgnore = 1u << 1,
    kShrapnel = 1u << 2,
    kSilenced = 1u << 3,
    kWater = 1u << 4,
    kDetonateSatchels = 1u << 5,
    kNoSmoke = 1u << 6,
    kNoCollide = 1u << 7,
    kNoGravity = 1u << 8,
    kHasItem = 1u << 9,
    kInstantKillZone = 1u << 10,
    kOwnerImmune = 1u << 11,
    kDetonateNow = 1u << 12,  // set in flight: the round goes off at its next step
    kUseOwnMove = 1u << 13,
    kNoAge = 1u << 14,
    kForceTracer = 1u << 15,
    kShotgun = 1u << 16,
    kClaymore = 1u << 17,
    kInternal = 1u << 18,
    kNoOItems = 1u << 19,
    kNoMItems = 1u << 20,
    kNoDItems = 1u << 21,
    kSplashed = 1u << 22,  // set in flight: it goes off on the water, whose splash is all that is seen
    kPriority = 1u << 23,  // keeps its slot when the table of rounds is full
    kClipWater = 1u << 24,
    kDesignateTarget = 1u << 25,
    kIgnoreFoliage = 1u << 26,
    kLawr = 1u << 27,
    kFGrenade = 1u << 28,
    kClipWaterFx = 1u << 29,
};

// VehicleDcb::gun_role: what a mounted gun does for the vehicle it is mounted on.
enum class GunRole : uint8_t {
    kServesController = 0x1,  // attached with "addeweapC"
    kServesGunner = 0x2,      // attached with "addeweapG"
};

// VehicleDcb::gun_mode
enum class GunMode : uint8_t {
    kUseParentWeapon = 0x8,
};

// DCB::ride_state. A seat is a user point of the model, and the point's name gives its kind.
enum class SeatKind : int32_t {
    kOnFoot = 0,
    kPassenger = 1,   // "sitex"
    kController = 2,  // "ctrlx"
    kGunner = 3,      // "UseGun"
    kDriver = 5,      // "drvrx"
};
