// audio/sets/loop_curves.h
//
// How a rotor's or a jet's loops follow its speed: the part of a sound profile that only audio/ reads.
#pragma once

#include <cstdint>

struct SoundProfile;

// 16.16: shares of the top speed, and pitches.
struct LoopCurves {
    int32_t medium_in_start, medium_in_end, medium_out_start, medium_out_end;
    int32_t medium_pitch_start, medium_pitch_end, medium_first_pitch, medium_last_pitch;
    int32_t cruise_in_start, cruise_in_end, cruise_first_pitch, cruise_last_pitch;
};

// All zero for null.
LoopCurves sfx_LoopCurves(const SoundProfile* profile);
