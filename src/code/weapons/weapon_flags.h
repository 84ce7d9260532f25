// code/weapons/weapon_flags.h
//
// The two flag words of a weapon (code/weapons/weapondef.h), and the names that "flags" lines give their bits.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/flag_set.h"

enum class WeaponFlag : uint32_t {
    kScoped = 1u << 0,
    kSighted = 1u << 1,
    kUnderwater = 1u << 2,
    kShowCommander = 1u << 3,
    kNoClipsNoDraw = 1u << 4,
    kBurst = 1u << 5,
    kNotDroppable = 1u << 6,
    kEmplaced = 1u << 7,
    kAuto = 1u << 8,
    kNoRangeCheck = 1u << 9,
    kShowRange = 1u << 10,
    kShowElevation = 1u << 11,
    kArmor = 1u << 12,
    kOkWhileJumping = 1u << 13,
    kOnlyFireScoped = 1u << 14,
    kLollyPop = 1u << 15,
    kAbsorbPitch = 1u << 16,
    kNoMove = 1u << 17,
    kForceCrouch = 1u << 18,
    kOnlyScoped = 1u << 19,
    k2DImpact = 1u << 20,
    kUseDesignator = 1u << 21,
    kUseSpreadTwo = 1u << 22,
    kShowImpactDist = 1u << 23,
    kWhileSwimming = 1u << 24,
    kNoCardSwitch = 1u << 25,
    kHandGunUp = 1u << 26,
    kQuickSwitch = 1u << 27,
    kOnlyFireLocked = 1u << 28,
    kForceScoped = 1u << 29,
    kLaserBeam = 1u << 30,
    kPowerThrow = 1u << 31,
};

enum class WeaponFlag2 : uint32_t {
    kNoSelect = 1u << 0,
    kParachute = 1u << 1,
    kThermal = 1u << 2,
    kMonitor = 1u << 3,
    kViewLock = 1u << 4,
    kOnlyLockScoped = 1u << 5,
    kNoAmmoTypes = 1u << 6,
    kShowHudPip = 1u << 7,
    kFixVerticalOffset = 1u << 8,
    kInset = 1u << 9,
    kNoAutoZero = 1u << 10,
};

struct WeaponFlagName {
    std::string_view word;
    FlagSet<WeaponFlag> flags;
    FlagSet<WeaponFlag2> flags2;
};

inline constexpr WeaponFlagName wpn_FlagNames[] = {
    {"Scoped", WeaponFlag::kScoped, {}},
    {"Sighted", WeaponFlag::kSighted, {}},
    {"Underwater", WeaponFlag::kUnderwater, {}},
    {"ShowComander", WeaponFlag::kShowCommander, {}},
    {"NoClipsNoDraw", WeaponFlag::kNoClipsNoDraw, {}},
    {"Burst", WeaponFlag::kBurst, {}},
    {"NotDropable", WeaponFlag::kNotDroppable, {}},
    {"Emplaced", WeaponFlag::kEmplaced, {}},
    {"Auto", WeaponFlag::kAuto, {}},
    {"norangecheck", WeaponFlag::kNoRangeCheck, {}},
    {"ShowRange", WeaponFlag::kShowRange, {}},
    {"ShowElevation", WeaponFlag::kShowElevation, {}},
    {"Armor", WeaponFlag::kArmor, {}},
    {"OkWhileJumping", WeaponFlag::kOkWhileJumping, {}},
    {"OnlyFireScoped", WeaponFlag::kOnlyFireScoped, {}},
    {"LollyPop", WeaponFlag::kLollyPop, {}},
    {"AbsorbPitch", WeaponFlag::kAbsorbPitch, {}},
    {"NoMove", WeaponFlag::kNoMove, {}},
    {"ForceCrouch", WeaponFlag::kForceCrouch, {}},
    {"OnlyScoped", WeaponFlag::kOnlyScoped, {}},
    {"2DImpact", WeaponFlag::k2DImpact, {}},
    {"UseDesignator", WeaponFlag::kUseDesignator, {}},
    {"UseSpreadTwo", WeaponFlag::kUseSpreadTwo, {}},
    {"ShowImpactDist", WeaponFlag::kShowImpactDist, {}},
    {"WhileSwimming", WeaponFlag::kWhileSwimming, {}},
    {"NoCardSwitch", WeaponFlag::kNoCardSwitch, {}},
    {"HandGunUp", WeaponFlag::kHandGunUp, {}},
    {"QuickSwitch", WeaponFlag::kQuickSwitch, {}},
    {"OnlyFireLocked", WeaponFlag::kOnlyFireLocked, {}},
    {"ForceScoped", WeaponFlag::kForceScoped, {}},
    {"LaserBeam", WeaponFlag::kLaserBeam, {}},
    {"PowerThrow", WeaponFlag::kPowerThrow, {}},
    {"NoSelect", {}, WeaponFlag2::kNoSelect},
    {"Parachute", {}, WeaponFlag2::kParachute},
    {"Thermal", {}, WeaponFlag2::kThermal},
    {"Monitor", {}, WeaponFlag2::kMonitor},
    {"ViewLock", {}, WeaponFlag2::kViewLock},
    {"onlylockscoped", {}, WeaponFlag2::kOnlyLockScoped},
    {"NoAmmoTypes", {}, WeaponFlag2::kNoAmmoTypes},
    {"showhudpip", {}, WeaponFlag2::kShowHudPip},
    {"FixVerticalOfst", {}, WeaponFlag2::kFixVerticalOffset},
    {"Inset", {}, WeaponFlag2::kInset},
    {"NoAutoZero", {}, WeaponFlag2::kNoAutoZero},
};
