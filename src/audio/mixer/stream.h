// audio/mixer/stream.h
//
// The music's way into the mixer: blocks of stereo at 22,050 Hz, which follow each other without a gap.
#pragma once

#include <cstdint>

#include "core/byte_reader.h"

inline constexpr int32_t kMostAdpcmBlockValues = 4068;  // for each side

// Queue nothing while so many blocks wait: the ring would overwrite one that plays.
inline constexpr int kFullStream = 7;
int mix_StreamPending();

// Blocks of 1,024 bytes of IMA ADPCM. What the bytes do not hold of `count` is silence.
void mix_QueueStreamAdpcm(ByteSpan source, int32_t count);

// 4 to 2,048 pairs of unsigned bytes. The two low bytes of `shifts` attenuate the left and the right side.
void mix_QueueStreamPcm8(ByteSpan source, uint32_t byte_count, uint32_t shifts);

void mix_StopStream();
void snd_SetStreamVolume(uint32_t volume);  // of the blocks from now on
