// audio/positional.h
//
// Sounds that come from a place in the world. A null set plays nothing, and the source object may be null.
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;
struct SoundSet;

// Once, at full volume.
void sfx_Play3DFull(const DCB* source, const SoundSet* set, FixVec3 position);

// The same for what is heard from afar: it comes as late as the speed of sound has it.
void sfx_Play3DFar(FixVec3 position, const SoundSet* set, const DCB* source);

// Keeps a loop playing at an object, at full volume. It ends soon after it is no longer asked for.
void sfx_PlayAttached(const DCB& owner, const SoundSet* set);

enum class DelayedSound { kAtPosition, kWithoutPosition };
inline constexpr int32_t kMaxDelayedSounds = 128;

// Plays the set so many ticks from now. A full queue drops it.
void sfx_QueueDelayed(DelayedSound kind, FixVec3 position, int32_t ticks, const SoundSet* set);
