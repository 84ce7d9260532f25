// session/input/force_feedback.h
//
// Force feedback: five effects on the joystick, and above them a block of game events that sets them off and that
// other programs may read. Without a current device every effect does nothing. Times are microseconds or kForever,
// forces go up to kFullForce.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "platform/joystick.h"

enum FfEffectKind { kFfSteady, kFfKick, kFfShake, kFfRumble, kFfBuzz, kFfEffects };

struct FfEffect {
    std::optional<int> number;  // the machine's; none when the joystick cannot play it
    PlForce force = {};         // as last started
    int32_t starts = 0;
};

struct FfDevice {
    PlPadId id = {};
    std::array<FfEffect, kFfEffects> effects;
};

// Prepares the selected joystick and makes it current. False when it plays no forces.
bool ff_Init();
void ff_Shutdown();

// Makes the prepared device of that id current. Any other id, and null, leave none current and answer false.
bool ff_SelectDevice(const PlPadId* id);
void ff_UseDevice(FfDevice* device);

// Effects rest while the window is inactive.
void ff_OnActivate(bool inactive);

void ff_SetConstantForce(int32_t x, int32_t y);

// Pushes for half of the time. The shake fades over all of it.
void ff_Kick(int32_t x, int32_t y, int32_t duration, bool shake);

void ff_SetRumble(int32_t magnitude);
void ff_Buzz(int32_t magnitude, int32_t duration);
void ff_StopAll();

// The game sets an event's timer to this, and the next frame plays its kick.
inline constexpr uint8_t kFfRaised = 255;

struct FfStatusBlock {
    std::array<uint8_t, 16> spare1;
    int32_t hit_strength;
    int32_t hit_direction;
    std::array<uint8_t, 4> spare2;
    int32_t rumble_share;  // 16.16
    uint8_t hit_timer, timer2, timer3, timer4, timer5;
    uint8_t rumble1, rumble2;  // not 0: it holds
    uint8_t timer6;
    uint8_t rumble3;
    uint8_t timer7;
    std::array<uint8_t, 2> spare3;
};
static_assert(sizeof(FfStatusBlock) == 44);
inline FfStatusBlock FfStatus;

// The shared copy of FfStatus, which is named like the game.
void ffb_Init();
void ffb_Shutdown();

// Forgets all events, and stops the effects.
void ffb_Clear();

// Call once a frame.
void ffb_Frame(uint32_t tick);

// If the player wants forces. The duration is in tenths of a millisecond.
void ffb_Kick(int32_t angle, int32_t duration, int32_t strength, bool shake);
