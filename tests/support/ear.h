// tests/support/ear.h
//
// Listens to the mixer: the sound runs, and the test takes the device's place.
#pragma once

#include <cmath>
#include <numbers>
#include <vector>

#include "audio/mixer/mixer.h"
#include "audio/sound_system.h"
#include "platform/audio_out.h"
#include "tools/sounds/sound_files.h"

struct Recording {
    int channels;
    std::vector<int16_t> samples;

    // The root of the mean square.
    double Loudness(int channel) const {
        double sum = 0;
        for (size_t i = channel; i < samples.size(); i += channels) sum += samples[i] * samples[i];
        return std::sqrt(sum * channels / samples.size());
    }

    // Of a plain tone at 44,100 Hz.
    double Frequency() const {
        int rises = 0;
        for (size_t i = channels; i < samples.size(); i += channels)
            rises += samples[i - channels] < 0 && samples[i] >= 0;
        return rises * 44100.0 * channels / samples.size();
    }
};

class Ear {
public:
    explicit Ear(int mode = 2) : channels_(mode == 3 ? 2 : mode) {
        pl_SetAudioByHand(true);
        snd_Start({mode, 44100});
    }
    ~Ear() {
        snd_Stop();
        pl_SetAudioByHand(false);
    }

    // Straight from the mixer.
    Recording Hear(size_t frames) const {
        Recording heard = {channels_, std::vector<int16_t>(frames * channels_)};
        mix_Render(heard.samples);
        return heard;
    }

    // Once what was changed has come through the filters.
    Recording HearSettled(size_t frames = 4410) const { return Hear(1024), Hear(frames); }

private:
    int channels_;
};

// At 44,100 Hz. 882 Hz and its multiples come round in 50 values.
inline Signal Tone(float frequency, size_t count) {
    Signal signal(count);
    for (size_t i = 0; i < count; ++i) signal[i] = 0.5f * std::sin(2 * std::numbers::pi * frequency * i / 44100 + 1);
    return signal;
}

struct LoadedSample {
    explicit LoadedSample(ByteSpan file) : sample(snd_DecodeSample(file)) {}
    explicit LoadedSample(const Signal& signal) : LoadedSample(EncodeWave(signal, 44100)) {}
    ~LoadedSample() { snd_FreeSample(sample); }

    Sample* sample;
};
