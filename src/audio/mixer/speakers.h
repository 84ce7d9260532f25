// audio/mixer/speakers.h
//
// The speaker modes, 2 to 8: how loud a sound from each direction is on each of the mixer's speaker buses.
#pragma once

#include <array>
#include <cstdint>

#include "audio/mixer/mixer.h"

using SpeakerGains = std::array<int16_t, kSpeakerBuses>;

struct SpeakerTables {
    int32_t channels = 0;                     // of the output; 0 = no sound
    std::array<SpeakerGains, 256> pans = {};  // a third of the full gain
    SpeakerGains ambience = {};
    SpeakerGains left_stream = {}, right_stream = {};
};

inline SpeakerTables Speakers;

// A mode that there is not gives no channels.
void snd_SetupSpeakers(int32_t mode);
