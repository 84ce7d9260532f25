// characters/animation/actions.h
//
// The fixed vocabulary of animation: 252 actions, each with a name that animation maps and scripts use, and attributes
// that tell the soldier's code what the body is doing meanwhile. The ids travel in messages and saved games, and the
// rules count with them (a walk plus its direction), so they are plain numbers.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/flag_set.h"

// Where an action is the first of a row, the comment says what follows it.
enum AnimAction : int32_t {
    kAnimReset = 0,        // also "nothing" in a queue, and what plays for an action that a map leaves out
    kAnimWalkForward = 1,  // eight directions, clockwise
    kAnimWalkForwardRight = 2,
    kAnimWalkForwardLeft = 8,
    kAnimRun2 = 9,
    kAnimRun3 = 10,
    kAnimCrouchForward = 11,  // eight directions
    kAnimCrouchForwardRight = 12,
    kAnimCrouchForwardLeft = 18,
    kAnimProneForward = 19,  // eight directions
    kAnimWashIdle = 27,      // under a rotor
    kAnimWashWalk = 28,
    kAnimWashRun = 29,
    kAnimJumpStart = 30,
    kAnimJumpLoop = 31,
    kAnimClimbIdle = 32,
    kAnimClimbUp = 33,
    kAnimClimbDown = 34,
    kAnimClimbTop = 35,
    kAnimSwimIdle = 36,
    kAnimSwimForward = 37,
    kAnimSwimLeft = 38,
    kAnimSwimRight = 39,
    kAnimSwimBack = 40,
    kAnimRollLeft = 41,
    kAnimRollRight = 42,
    kAnimIdle = 43,
    kAnimIdle2 = 44,
    kAnimIdleCrouch = 45,
    kAnimIdleMortar = 46,
    kAnimParachute = 47,
    kAnimIdleProne = 48,
    kAnimIdle3 = 49,  // with the weapon at the eye

    // The upper body's holds and attacks.
    kAnimHoldKnife = 50,
    kAnimHoldPistol = 51,
    kAnimHoldGrenade = 52,
    kAnimHoldLauncher = 53,
    kAnimHoldDesignator = 54,  // this and the next three are followed by their aimed forms
    kAnimHoldCompactGun = 56,
    kAnimHoldMachinePistol = 58,
    kAnimHoldMissile = 60,
    kAnimFirstAttack = 62,  // with the knife; the throw follows it
    kAnimGrenadeAttack = 63,
    kAnimBinoculars = 64,
    kAnimReload = 65,
    kAnimReload2 = 66,

    kAnimEmplaced = 67,  // nine poses
    kAnimSit = 76,       // and thirty more
    kAnimSit24 = 100,    // astride
    kAnimSit24Stop = 107,
    kAnimSit24Back = 108,
    kAnimSit24Left = 109,
    kAnimSit24Right = 110,
    kAnimBurn = 111,   // four reactions to a hit
    kAnimEmote = 115,  // ten
    kAnimIdleLook = 125,
    kAnimIdle2Look = 126,
    kAnimIdle4 = 127,  // up to "idle_12"
    kAnimHover = 136,
    kAnimDraggerIdle = 137,
    kAnimDraggerWalk = 138,
    kAnimDraggee = 139,
    kAnimGuard = 140,
    kAnimGuardLook = 141,
    kAnimGuardAttack = 142,
    kAnimGuardCover = 143,
    kAnimGuardLeave = 144,
    kAnimWoundedWalk = 145,
    kAnimWoundedRun = 146,
    kAnimStop = 147,
    kAnimJogForward = 148,
    kAnimRunForward = 149,
    kAnimHoldRope = 150,
    kAnimPostAttack = 151,
    kAnimPreAttack = 152,
    kAnimOutOfGround = 153,
    kAnimSwimAttack = 154,
    kAnimAttack = 155,
    kAnimAttack2 = 156,
    kAnimAttack3 = 157,
    kAnimAttack4 = 158,
    kAnimGrenade1Right = 159,  // then 2 right, 1 left, 2 left
    kAnimCoverIdle = 163,
    kAnimCoverRun = 164,
    kAnimCoverAttack = 165,
    kAnimCoverAttack2 = 166,
    kAnimRunAttack = 167,
    kAnimRunAway = 168,
    kAnimRunToCrouch = 169,
    kAnimRunLeftToCrouch = 170,
    kAnimRunRightToCrouch = 171,
    kAnimRunToProne = 172,

    kAnimDeathFire = 173,
    kAnimDeathPungi = 174,
    kAnimDeathDrown = 175,
    kAnimDeathGrenade = 176,  // four sides: forward, right, back, left
    kAnimDeathBullet = 180,   // the four sides for each of fifteen parts of the body
    kAnimLastDeath = 239,

    // Of a weapon's first-person model.
    kAnimWeaponReset = 240,
    kAnimWeaponIdle = 241,
    kAnimWeaponEmptyIdle = 242,
};
inline constexpr int32_t kAnimActionCount = 252;

enum class AnimFlag : uint32_t {
    kLocomotion = 0x1,
    kLying = 0x2,
    kPlaysToEnd = 0x4,      // a new request is queued meanwhile
    kFiresFreely = 0x8,     // a computer soldier may shoot at any time ...
    kAims = 0x10,           // ... or he aims, and shoots at the animation's markers
    kEmote = 0x20,          // only locomotion interrupts it
    kUpperBodyFree = 0x40,  // the upper layer may take over arms and head
    kHandTurnsItem = 0x80,  // of an upper action: what he holds follows the hand, not the aim
    kCrouched = 0x100,
    kProne = 0x200,
    kSlowBlend = 0x400,  // into it
};

// Ids come from messages and scripts too: one that names no action stands for "idle".
constexpr int32_t anim_ValidAction(int32_t action) {
    return action >= 0 && action < kAnimActionCount ? action : kAnimIdle;
}

// Both take any id.
FlagSet<AnimFlag> anim_Flags(int32_t action);
std::string_view anim_ActionName(int32_t action);

// The action of a name behind any five characters, such as "anim_reload"; -1 when there is none.
int32_t anim_FindActionName(std::string_view name);
