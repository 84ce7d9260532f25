// audio/sound_banks.h
//
// The loaded sound banks. Definition files name their sounds by sound set: the layers and variants that make one
// heard event.
#pragma once

#include <cstdint>
#include <string_view>

struct SoundSet;

// The first set of that name in the loaded banks, without regard to case; null when there is none.
const SoundSet* sfx_FindSound(std::string_view name);

// Loads the samples of a set ahead of its first playing. Nothing for null.
void sndtrig_PreloadSet(const SoundSet* set);

// How far the set is heard, in whole metres.
int32_t sndtrig_Range(const SoundSet& set);
