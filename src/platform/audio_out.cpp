// platform/audio_out.cpp
#include "platform/audio_out.h"

#include <SDL.h>

#include <algorithm>
#include <array>
#include <mutex>
#include <string_view>
#include <utility>
#include <vector>

namespace {

constexpr uint16_t kDeviceFrames = 512;
constexpr int kMostChannels = 8;
constexpr int kSilent = -1;

// Which of our channels each of SDL's takes.
struct Wiring {
    int ours, theirs;  // none of theirs = the driver cannot play them
    std::array<int, kMostChannels> source;
    std::string_view driver = {};  // any, if none is named
};
constexpr Wiring kOddWirings[] = {
    // SDL tells PulseAudio that the last two of four are the centre and the low frequencies, and that those of eight
    // stand in front. It is the same with PipeWire in PulseAudio's place.
    {4, 6, {0, 1, kSilent, kSilent, 2, 3}, "pulseaudio"},
    {8, 0, {}, "pulseaudio"},
    // With ALSA it plays more than six on the default device, which mostly has two channels and drops the others.
    {7, 0, {}, "alsa"},
    {8, 0, {}, "alsa"},
    {5, 6, {0, 1, 2, kSilent, 3, 4}},
    {7, 7, {0, 1, 2, 3, 6, 4, 5}},
};

// Shared with the device's thread.
std::mutex g_mutex;
std::vector<int16_t> g_ring;
size_t g_cursor = 0;  // in samples
bool g_audible = true;

Wiring g_wiring = {};
SDL_AudioDeviceID g_device = 0;
bool g_by_hand = false;

Wiring WiringFor(int channels, std::string_view driver) {
    for (const Wiring& wiring : kOddWirings) {
        if (wiring.ours == channels && (wiring.driver.empty() || wiring.driver == driver)) return wiring;
    }
    return {channels, channels, {0, 1, 2, 3, 4, 5, 6, 7}};
}

// The device's own buffer is large enough for our frames, which are spread out from the last to the first.
void Feed(void*, Uint8* stream, int bytes) {
    int16_t* const samples = reinterpret_cast<int16_t*>(stream);
    const size_t frames = bytes / sizeof(int16_t) / g_wiring.theirs;
    pl_PullAudio({samples, frames * g_wiring.ours});
    for (size_t frame = frames; frame-- > 0;) {
        std::array<int16_t, kMostChannels> ours;
        std::copy_n(samples + frame * g_wiring.ours, g_wiring.ours, ours.begin());
        for (int channel = 0; channel < g_wiring.theirs; ++channel) {
            const int source = g_wiring.source[channel];
            samples[frame * g_wiring.theirs + channel] = source == kSilent ? 0 : ours[source];
        }
    }
}

bool OpenDevice(int32_t rate, int32_t channels) {
    if (SDL_WasInit(SDL_INIT_AUDIO) == 0 && SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return false;
    g_wiring = WiringFor(channels, SDL_GetCurrentAudioDriver());
    if (g_wiring.theirs == 0) return false;
    const SDL_AudioSpec wanted = {.freq = rate,
                                  .format = AUDIO_S16SYS,
                                  .channels = static_cast<Uint8>(g_wiring.theirs),
                                  .samples = kDeviceFrames,
                                  .callback = Feed};
    g_device = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    return g_device != 0;
}

}  // namespace

bool pl_OpenAudio(int32_t rate, int32_t channels, uint32_t ring_frames) {
    pl_CloseAudio();
    if (channels < 1 || channels > kMostChannels || ring_frames == 0) return false;
    g_wiring = {channels, channels, {}};
    if (!g_by_hand && !OpenDevice(rate, channels)) return false;
    {
        const std::lock_guard lock(g_mutex);
        g_ring.assign(size_t{ring_frames} * channels, 0);
        g_cursor = 0;
    }
    if (g_device != 0) SDL_PauseAudioDevice(g_device, 0);
    return true;
}

void pl_CloseAudio() {
    if (g_device != 0) SDL_CloseAudioDevice(std::exchange(g_device, 0));
    const std::lock_guard lock(g_mutex);
    g_ring = {};
}

std::optional<uint32_t> pl_AudioCursor() {
    if (g_device != 0 && SDL_GetAudioDeviceStatus(g_device) == SDL_AUDIO_STOPPED) return std::nullopt;
    const std::lock_guard lock(g_mutex);
    if (g_ring.empty()) return std::nullopt;
    return static_cast<uint32_t>(g_cursor / g_wiring.ours);
}

void pl_WriteAudio(uint32_t frame, std::span<const int16_t> samples) {
    const std::lock_guard lock(g_mutex);
    if (samples.size() > g_ring.size() || g_ring.empty()) return;
    const size_t start = size_t{frame} * g_wiring.ours % g_ring.size();
    const size_t before_end = std::min(samples.size(), g_ring.size() - start);
    std::ranges::copy(samples.first(before_end), g_ring.begin() + start);
    std::ranges::copy(samples.subspan(before_end), g_ring.begin());
}

void pl_SetAudible(bool audible) {
    const std::lock_guard lock(g_mutex);
    g_audible = audible;
}

void pl_SetAudioByHand(bool by_hand) { g_by_hand = by_hand; }

void pl_PullAudio(std::span<int16_t> samples) {
    const std::lock_guard lock(g_mutex);
    if (!g_audible || g_ring.empty()) return std::fill(samples.begin(), samples.end(), 0);
    for (int16_t& sample : samples) {
        sample = std::exchange(g_ring[g_cursor], 0);
        if (++g_cursor == g_ring.size()) g_cursor = 0;
    }
}
