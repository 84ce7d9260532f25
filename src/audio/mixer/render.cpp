// audio/mixer/render.cpp
//
// All is 16-bit arithmetic that saturates. A stretch of frames is mixed channel by channel into the buses, then each
// frame is freed of its drift and dealt out to the speakers.
#include <algorithm>
#include <atomic>
#include <bitset>
#include <utility>

#if defined(__SSE2__)
#include <emmintrin.h>
#endif

#include "audio/mixer/mixer.h"
#include "audio/mixer/speakers.h"

namespace {

constexpr size_t kStretchFrames = 256;
constexpr uint32_t kWindowFrames = 256;  // of the moving average, and of the delay of the stereo back
constexpr uint32_t kMeterFrames = 16384, kVoiceFrames = 1024;
constexpr int32_t kVoiceStep = 16, kVoiceFloor = 1024, kLoudestVoice = 1023;

// Two vectors of eight; the last four lanes stay empty.
struct alignas(16) Buses : std::array<int16_t, 16> {};

struct Stretch {
    std::array<Buses, kStretchFrames> buses;
    std::array<int16_t, kStretchFrames> voice;  // the values of channel 0
    size_t frames;
};

struct Mixer {
    uint32_t rate_ratio = 0x10000;  // 16.16: the full rate to that of the output
    uint32_t frame = 0;
    std::array<Buses, kWindowFrames> window = {};
    std::array<int32_t, kBuses> sums = {};
    std::array<std::array<int16_t, 2>, kWindowFrames> back = {};
    std::array<int16_t, kBuses> peaks = {}, meters = {};
    int32_t voice_rise = 0;
};

Mixer g_mixer;
std::atomic<int32_t> g_quick_voice_level = 0, g_voice_level = 0;

int16_t Saturate(int32_t value) { return static_cast<int16_t>(std::clamp(value, -32768, 32767)); }
int16_t Add(int16_t a, int16_t b) { return Saturate(a + b); }
int16_t MulHigh(int16_t a, int16_t b) { return static_cast<int16_t>(a * b >> 16); }
int16_t Twice(int16_t value) { return Add(value, value); }

int16_t Linear(uint8_t byte) { return static_cast<int16_t>(byte * 257 >> 1); }
int16_t Squared(uint8_t byte) { return Twice(MulHigh(Linear(byte), Linear(byte))); }

int16_t DirectionGain(int channel, const SndPlayRequest& request, int bus) {
    if (channel == kLeftStreamChannel) return Speakers.left_stream[bus];
    if (channel == kRightStreamChannel) return Speakers.right_stream[bus];
    const auto at = [&](int offset) { return Speakers.pans[(request.pan + offset) & 255][bus]; };
    const int16_t directed = Add(Add(at(0), at(request.spread)), at(-request.spread));
    return Twice(Add(MulHigh(directed, Linear(255 - request.ambience)),
                     MulHigh(Speakers.ambience[bus], Linear(request.ambience))));
}

void mix_ChannelStart(int channel) {
    MixerChannel& record = snd_Channel[channel];
    mix_ChannelGains(channel);
    record.position = -(int64_t{record.active.sample->count} << kPositionBits) - record.step;
}

void mix_ChannelAdvance(int channel) {
    MixerChannel& record = snd_Channel[channel];
    if (record.read_index == record.write_index) {
        record.active = record.idle;
    } else {
        record.active = record.queue[record.read_index];
        record.read_index = (record.read_index + 1) % kQueuedRequests;
    }
    mix_ChannelStart(channel);
}

void Accumulate(Buses& buses, int16_t value, const Buses& gains) {
#if defined(__SSE2__)
    // What the loop below says, four times as fast as a compiler makes it of that.
    __m128i* const lanes = reinterpret_cast<__m128i*>(buses.data());
    const __m128i* const gain_lanes = reinterpret_cast<const __m128i*>(gains.data());
    const __m128i values = _mm_set1_epi16(value);
    for (int i = 0; i < 2; ++i) lanes[i] = _mm_adds_epi16(lanes[i], _mm_mulhi_epi16(values, gain_lanes[i]));
#else
    for (int bus = 0; bus < kBuses; ++bus) buses[bus] = Add(buses[bus], MulHigh(value, gains[bus]));
#endif
}

// Until the sample or the stretch ends; answers the frame that it came to. A value is the mean of four taps.
template <class Value>
size_t MixSample(MixerChannel& record, Stretch& stretch, size_t frame, bool is_voice) {
    const Value* const end = reinterpret_cast<const Value*>(record.active.sample->data) + record.active.sample->count;
    const auto tap = [end](int64_t position) {
        const int64_t index = position >> kPositionBits;
        return index < int64_t{kGuardBytes / sizeof(Value)} ? end[index] : 0;
    };
    const int64_t step = record.step, spacing = std::max<int64_t>(step / 2, 256);
    Buses gains = {};
    std::ranges::copy(record.gains, gains.begin());

    int64_t at = record.position;
    for (; frame < stretch.frames && at + step < 0; ++frame) {
        at += step;
        const int32_t sum = tap(at) + tap(at + spacing / 2) + tap(at + spacing) + tap(at + spacing + spacing / 2);
        const int16_t value = static_cast<int16_t>(sizeof(Value) == 2 ? sum >> 2 : sum * 64);
        if (is_voice) stretch.voice[frame] = value;
        Accumulate(stretch.buses[frame], value, gains);
    }
    record.position = at;
    return frame;
}

void MixChannel(int channel, Stretch& stretch) {
    MixerChannel& record = snd_Channel[channel];
    for (size_t frame = 0; frame < stretch.frames;) {
        if (record.position + record.step >= 0) mix_ChannelAdvance(channel);
        const auto mix = record.active.sample->value_bytes == 2 ? MixSample<int16_t> : MixSample<int8_t>;
        frame = mix(record, stretch, frame, channel == kScriptVoiceChannel);
    }
}

// Each bus half a window late, less its mean over the window. The low-frequency bus becomes that mean.
Buses RemoveDrift(const Buses& buses) {
    Buses& oldest = g_mixer.window[g_mixer.frame % kWindowFrames];
    const Buses& middle = g_mixer.window[(g_mixer.frame + kWindowFrames / 2) % kWindowFrames];
    Buses steady;
    for (int bus = 0; bus < kBuses; ++bus) {
        g_mixer.sums[bus] += buses[bus] - oldest[bus];
        const int16_t mean = Saturate((g_mixer.sums[bus] + 128) >> 8);
        steady[bus] = bus == kLowBus ? mean : Saturate(middle[bus] - mean);
        g_mixer.peaks[bus] = std::max<int16_t>(g_mixer.peaks[bus], mean ^ (mean >> 15));
    }
    oldest = buses;
    if (g_mixer.frame % kMeterFrames == 0) g_mixer.meters = std::exchange(g_mixer.peaks, {});
    return steady;
}

void FollowVoice(int16_t value) {
    if (value > g_mixer.voice_rise) g_mixer.voice_rise += kVoiceStep;
    if (g_mixer.frame % kVoiceFrames != 0) return;
    const int32_t energy = std::clamp((g_mixer.voice_rise * g_mixer.voice_rise >> 15) - kVoiceFloor, 0, kLoudestVoice);
    g_quick_voice_level = (energy + g_quick_voice_level) >> 1;
    g_voice_level = (g_quick_voice_level + g_voice_level) >> 1;
    g_mixer.voice_rise = 0;
}

void WriteStereo(const Buses& y, int16_t* out) {
    auto& older = g_mixer.back[g_mixer.frame % kWindowFrames];
    const auto& newer = g_mixer.back[(g_mixer.frame + 1) % kWindowFrames];
    for (int side = 0; side < 2; ++side)
        out[side] = Add(Add(Add(y[side], older[side] >> 1), newer[side] >> 1), y[kLowBus]);
    older = {y[4], y[5]};
}

void WriteFrame(const Buses& y, int16_t* out) {
    if (Speakers.channels == 2) return WriteStereo(y, out);
    const int16_t low = y[kLowBus];
    const std::array<int16_t, kSpeakerBuses> all = {Add(y[0], low), Add(y[1], low), Add(y[2], low), low,
                                                    y[4],           y[5],           y[6],           y[7]};
    for (int speaker = 0; speaker < Speakers.channels; ++speaker) {
        const bool past_missing_woofer = Speakers.channels == 5 && speaker >= kLowBus;
        out[speaker] =
            Speakers.channels == 4 ? Add(all[speaker], all[speaker + 4]) : all[speaker + past_missing_woofer];
    }
}

}  // namespace

void mix_Init(int32_t output_rate) {
    g_mixer = {.rate_ratio = static_cast<uint32_t>(int64_t{kFullRate} * 65536 / output_rate)};
    g_quick_voice_level = g_voice_level = 0;
    for (int channel = 0; channel < kMixerChannels; ++channel) {
        snd_StopChannelIndex(channel);
        mix_ChannelAdvance(channel);
    }
}

size_t mix_Render(std::span<int16_t> output) {
    if (Speakers.channels == 0) return 0;
    std::bitset<kMixerChannels> busy;
    for (int channel = 0; channel < kMixerChannels; ++channel) busy[channel] = !snd_Channel[channel].IsIdle();

    const size_t frames = output.size() / Speakers.channels;
    for (size_t done = 0; done < frames; done += kStretchFrames) {
        Stretch stretch = {.frames = std::min(kStretchFrames, frames - done)};
        for (int channel = 0; channel < kMixerChannels; ++channel) {
            if (busy[channel]) MixChannel(channel, stretch);
        }
        for (size_t frame = 0; frame < stretch.frames; ++frame, ++g_mixer.frame) {
            FollowVoice(stretch.voice[frame]);
            WriteFrame(RemoveDrift(stretch.buses[frame]), &output[(done + frame) * Speakers.channels]);
        }
    }
    return frames;
}

void mix_ChannelGains(int channel) {
    MixerChannel& record = snd_Channel[channel];
    const SndPlayRequest& request = record.active;
    for (int bus = 0; bus < kBuses; ++bus) {
        const int16_t volume = Squared(bus == kLowBus ? request.low_volume : request.volume);
        const int16_t gain = bus < kSpeakerBuses ? Twice(MulHigh(DirectionGain(channel, request, bus), volume))
                                                 : Squared(request.sends[bus - kSpeakerBuses]);
        record.gains[bus] = static_cast<int16_t>(gain >> request.sample->attenuation);
    }
    const uint64_t pitch = static_cast<uint32_t>(uint64_t{request.pitch} * g_mixer.rate_ratio >> 16);
    record.step = std::max<uint32_t>(static_cast<uint32_t>((pitch * request.sample->rate + (1 << 22)) >> 23), 1);
}

std::array<int16_t, kBuses> mix_Meters() { return g_mixer.meters; }

int32_t sfx_VoiceLevel() { return g_voice_level; }

int32_t sfx_QuickVoiceLevel() { return g_quick_voice_level; }
