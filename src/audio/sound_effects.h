// audio/sound_effects.h
//
// Playing sound sets. A null set plays nothing.
#pragma once

#include <cstdint>

struct SoundSet;

// Without a place in the world, at the interface's volume, as if from that side and distance (16.16).
void sfx_PlayUIParam(int32_t pan, const SoundSet* sound, int32_t distance);
