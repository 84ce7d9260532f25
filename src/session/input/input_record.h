// session/input/input_record.h
//
// What the local player holds down in this tick. It is cleared before the tick's key actions run; they fill it, and
// the control routine of what he steers turns it into that object's control bits.
#pragma once

#include <array>
#include <cstdint>

#include "core/flag_set.h"

enum class InputBit : uint32_t {
    kForward = 0x2,
    kBack = 0x4,
    kStrafeLeft = 0x8,
    kStrafeRight = 0x10,
    kLookUp = 0x20,
    kLookDown = 0x40,
    kTurnLeft = 0x100,
    kTurnRight = 0x200,
    kJump = 0x1000,
    kLeanLeft = 0x2000,
    kLeanRight = 0x4000,
    kFreeLook = 0x8000,
};

inline constexpr int16_t kFullAxis = 1023;

struct PlayerInput {
    FlagSet<InputBit> buttons = {};
    int16_t forward_axis = 0;  // -kFullAxis is full ahead
    int16_t strafe_axis = 0;
    int16_t turn_axis = 0;
    int16_t lean_axis = 0;
};
inline PlayerInput InputRecord;

enum class KeyEventBit : uint32_t {
    kCameraDown = 0x4,
    kCameraLeft = 0x10,
    kCameraRight = 0x40,
    kCameraIn = 0x80,
    kCameraUp = 0x100,
    kCameraOut = 0x200,
    kViewFirstPerson = 0x4000000,
    kViewChase = 0x8000000,
    kViewCockpit = 0x10000000,
};

// A bit for each of those keys that was pressed. The mission's triggers test and clear them.
inline uint32_t input_KeyEventMask = 0;

// The "use" key has opened a page and is still down. Meanwhile the player does not move.
inline bool inputHold = false;
