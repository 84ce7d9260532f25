// audio/mixer/sample.h
//
// A sample as the mixer reads it: mono, signed, 8 or 16 bits, and decoded whole when it is loaded.
#pragma once

#include <cstdint>

#include "audio/channels.h"
#include "core/byte_reader.h"

// What follows the last value, for the taps that reach past it.
inline constexpr int32_t kGuardBytes = 8;
inline constexpr int32_t kMostSampleValues = 4194303;

struct Sample {
    uint32_t serial;      // 26 bits, never 0: its half of a channel handle
    int32_t count;        // at least 1
    uint32_t rate;        // 16.16; 1.0 is 44,100 values in a second
    uint8_t value_bytes;  // 1 or 2
    uint8_t attenuation;  // its gains are shifted right by so many bits, up to 15
    uint8_t* data;
};

// The serials below this are those of the mixer's own samples.
inline constexpr uint32_t kFirstLoadedSerial = 32;

// From the bytes of an "AUD1" or a mono WAVE file. Null when they are damaged or of another kind.
Sample* snd_DecodeSample(ByteSpan file);

uint8_t snd_Attenuation(uint8_t stored);

// The state of an IMA ADPCM decoder. The predictor is the value decoded last.
struct ImaState {
    int16_t predictor;
    int32_t step_index;
};

// The four bytes that a block begins with.
ImaState mix_ReadImaState(ByteReader& in);
ImaState mix_ImaStep(int code, ImaState state);
