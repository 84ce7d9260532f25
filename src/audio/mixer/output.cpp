// audio/mixer/output.cpp
#include <algorithm>
#include <vector>

#include "audio/mixer/reverb.h"
#include "audio/mixer/speakers.h"
#include "audio/sound_system.h"
#include "core/sound_lock.h"
#include "core/sys.h"
#include "platform/audio_out.h"

namespace {

constexpr int32_t kDefaultRate = 22050;
constexpr int32_t kLowestRate = 4000, kHighestRate = 192000;
constexpr uint32_t kSmallestShare = 32;  // of the lead: less waits for the next tick
constexpr uint32_t kTimerTicksPerSecond = 30;

struct Output {
    SoundFormat format = {};
    uint32_t lead = 0;  // frames that are kept ready; the ring holds twice as many
    uint32_t written = 0;
    std::vector<int16_t> mixed;
    uint32_t ticks_unheard = 0;  // since the device was lost
};

Output g_output;

// 0 = no fewer are left to try.
int32_t FewerSpeakers(int32_t speakers) { return speakers > 6 ? 6 : speakers > 2 ? 2 : 0; }

// Not while the player is away. A device that refuses so many speakers plays for fewer. sfx_SoundOn is left to the
// game's thread.
bool snd_CreateDevice() {
    pl_CloseAudio();
    g_output.written = 0;
    if (!SysBlock.active) return false;
    for (int32_t speakers = g_output.format.channels; speakers != 0; speakers = FewerSpeakers(speakers)) {
        snd_SetupSpeakers(speakers);
        if (pl_OpenAudio(g_output.format.rate, Speakers.channels, 2 * g_output.lead)) return true;
    }
    return false;
}

void snd_ReleaseDevice() {
    sfx_SoundOn = sfx_MixerOn = false;
    pl_CloseAudio();
}

void snd_FillBuffer(uint32_t cursor) {
    const uint32_t ring = 2 * g_output.lead;
    uint32_t queued = (g_output.written + ring - cursor) % ring;
    if (queued > g_output.lead) {
        // The cursor has overtaken what was written.
        g_output.written = cursor;
        queued = 0;
    }
    const uint32_t missing = g_output.lead - queued;
    if (missing < g_output.lead / kSmallestShare) return;

    const std::span<int16_t> samples = std::span(g_output.mixed).first(missing * Speakers.channels);
    mix_Render(samples);
    pl_WriteAudio(g_output.written, samples);
    g_output.written = (g_output.written + missing) % ring;
}

// Sounds go on and end as if they were heard, since dialogs wait for that.
void PlayUnheard() {
    mix_Render(std::span(g_output.mixed).first(g_output.format.rate / kTimerTicksPerSecond * Speakers.channels));
}

// Opening a device is slow and holds the game's thread up, so it is tried only once a second.
bool ReopenLostDevice() {
    if (g_output.ticks_unheard++ % kTimerTicksPerSecond != 0 || !snd_CreateDevice()) return false;
    g_output.ticks_unheard = 0;
    return true;
}

}  // namespace

void snd_Start(SoundFormat format) {
    const auto lock = sys_LockSound();
    snd_ReleaseDevice();
    if (format.rate == 0) format.rate = kDefaultRate;
    snd_SetupSpeakers(format.channels);
    if (Speakers.channels == 0 || format.rate < kLowestRate || format.rate > kHighestRate) return;

    mix_Init(format.rate);
    snd_LoadReverbDef();
    g_output = {.format = format, .lead = static_cast<uint32_t>(format.rate / 5)};
    g_output.mixed.resize(g_output.lead * Speakers.channels);
    sfx_MixerOn = true;
    sfx_SoundOn = snd_CreateDevice();
}

void snd_Stop() {
    const auto lock = sys_LockSound();
    snd_StopAll();
    snd_ReleaseDevice();
}

// A start that was refused because the player was away is made good too; a device that is still lost is awaited.
void snd_RestoreDevice() {
    const auto lock = sys_LockSound();
    if (sfx_MixerOn && snd_CreateDevice()) sfx_SoundOn = true;
}

void snd_TimerTick() {
    const auto lock = sys_LockSound();
    if (!sfx_MixerOn) return;
    if (!SysBlock.has_focus) return PlayUnheard();
    if (const std::optional<uint32_t> cursor = pl_AudioCursor()) return snd_FillBuffer(*cursor);
    if (!sfx_SoundOn || !ReopenLostDevice()) PlayUnheard();
}

MixerReport snd_MixerReport() {
    const auto lock = sys_LockSound();
    MixerReport report = {.speaker_mode = g_output.format.channels, .quality = g_output.format.rate};
    const auto add_row = [&](const std::array<int16_t, kBuses>& buses) {
        for (int bus = 0; bus < kBuses; ++bus)
            (bus < kSpeakerBuses ? report.speakers : report.effects).push_back(buses[bus] >> 7);
    };
    add_row(mix_Meters());
    for (const MixerChannel& channel : snd_Channel) {
        if (channel.IsIdle()) continue;
        ++report.voices_on;
        add_row(channel.gains);
    }
    return report;
}
