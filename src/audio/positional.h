// audio/positional.h
//
// Sounds that come from a place in the world. A null set plays nothing, and the source object may be null.
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;
struct SoundSet;

// Where all is heard from.
inline Placement sfx_Listener = {};

// Once a frame: the listener, then the loops and the sounds that follow their sources.
void sfx_SetListener(const Placement& camera);
void sfx_Update(uint32_t tick);

// Sounds that play once

void sfx_Play3D(FixVec3 position, const SoundSet* set, const DCB* source, int32_t volume);  // 0 to 255
void sfx_Play3DFull(const DCB* source, const SoundSet* set, FixVec3 position);              // at full volume

// The same for what is heard from afar: it comes as late as the speed of sound has it.
void sfx_Play3DFar(FixVec3 position, const SoundSet* set, const DCB* source);

enum class DelayedSound { kAtPosition, kWithoutPosition };
inline constexpr int32_t kMaxDelayedSounds = 128;

// Plays the set so many ticks from now. A full queue drops it.
void sfx_QueueDelayed(DelayedSound kind, FixVec3 position, int32_t ticks, const SoundSet* set);

// Loops. One plays for as long as its owner keeps asking for it.

struct AttachedLoop {
    FixVec3 position = {};
    FixVec3 velocity = {};        // in a tick
    uint8_t key = 0;              // tells the loops of one owner apart
    uint16_t lifetime = 15;       // ticks that it goes on unasked
    uint32_t pitch = 0x10000;     // 16.16; 0 ends the loop
    uint16_t volume = 0xFFFF;     // 0 ends the loop
    uint8_t doppler_divisor = 0;  // above 1 it weakens the effect
    bool has_side = false;        // also for its owner, who hears his others all round him
};

void sfx_PlayAttachedEx(const DCB& owner, const SoundSet* set, const AttachedLoop& loop);

// At the object, at full volume.
void sfx_PlayAttached(const DCB& owner, const SoundSet* set);

void sfx_RemoveAttached(const DCB& owner, uint8_t key);
void sfx_ForgetObject(const DCB& object);  // all its loops: it is being freed

// The idle, medium and cruise loops of a rotor or a jet, by its profile. The throttle is in percent.
void sfx_SpeedLoops(int32_t throttle, const DCB& object, int32_t speed, int32_t top_speed);

// An engine with gears. With every number 0 its loops stop.
void sfx_VehicleLoop(int32_t speed, const DCB& object, int32_t second_speed, int32_t pitch_offset, int32_t top_speed,
                     bool stopped, int32_t extra_volume);
