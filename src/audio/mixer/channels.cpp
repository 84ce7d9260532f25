// audio/mixer/channels.cpp
#include <algorithm>
#include <numeric>

#include "audio/mixer/mixer.h"
#include "audio/sound_system.h"
#include "core/sound_lock.h"

namespace {

constexpr int kHandleChannelBits = 6;
constexpr uint32_t kRestingPitch = 256;
constexpr int kSilentValues = 10;

uint8_t g_silence[kSilentValues + kGuardBytes] = {};

bool CanPlay(int channel, const SndPlayRequest& request) {
    return channel >= 0 && channel < kMixerChannels && request.sample;
}

ChannelHandle HandleOf(int channel) {
    return snd_Channel[channel].active.sample->serial << kHandleChannelBits | channel;
}

int ChannelOf(ChannelHandle handle) { return handle & ((1 << kHandleChannelBits) - 1); }

SndPlayRequest AtVolume(SndPlayRequest request, uint8_t volume) {
    request.volume = request.low_volume = volume;
    request.sends.fill(volume);
    return request;
}

SndPlayRequest RequestFor(const Sample* sample, uint8_t pan, uint8_t volume, uint32_t pitch, const DCB* owner) {
    return AtVolume({.sample = sample, .pitch = pitch, .owner = owner, .pan = pan}, volume);
}

// A source that repeats a sound gives up its old one first.
int LoudnessAgainst(const SndPlayRequest& playing, const SndPlayRequest& next) {
    if (next.owner && playing.owner == next.owner && playing.sample == next.sample) return 0;
    return std::accumulate(playing.sends.begin(), playing.sends.end(), playing.volume + playing.low_volume);
}

}  // namespace

constinit const Sample kSilentSample = {1, kSilentValues, 0x400, 1, 8, g_silence};

ChannelHandle snd_Play(const Sample* sample, uint8_t pan, uint8_t volume, uint32_t pitch, const DCB* owner,
                       FixVec3 off_owner) {
    const auto lock = sys_LockSound();
    SndPlayRequest request = RequestFor(sample, pan, volume, pitch, owner);
    request.off_owner = off_owner;
    int chosen = -1, limit = 12 * volume;
    for (int channel = kFirstFreeChannel; channel < kMixerChannels; ++channel) {
        const int loudness = LoudnessAgainst(snd_Channel[channel].active, request);
        if (loudness >= limit) continue;
        chosen = channel;
        limit = loudness;
    }
    return snd_PlayOnce(chosen, request);
}

ChannelHandle snd_PlayOnChannel(int channel, Sample* sample, uint8_t pan, uint8_t volume, uint8_t, uint32_t pitch,
                                const DCB* owner) {
    return snd_PlayOnce(channel, RequestFor(sample, pan, volume, pitch, owner));
}

ChannelHandle snd_LoopOnChannel(int channel, const Sample* sample, uint8_t pan, uint8_t volume, uint32_t pitch) {
    return snd_PlayLooped(channel, RequestFor(sample, pan, volume, pitch, nullptr));
}

ChannelHandle snd_PlayOnce(int channel, const SndPlayRequest& request) {
    const auto lock = sys_LockSound();
    if (snd_PlayLooped(channel, request) == kNoChannel) return kNoChannel;
    snd_Channel[channel].idle = {.pitch = kRestingPitch};
    snd_QueueRequest(channel, request);
    return HandleOf(channel);
}

ChannelHandle snd_PlayLooped(int channel, const SndPlayRequest& request) {
    if (!CanPlay(channel, request)) return kNoChannel;
    const auto lock = sys_LockSound();
    MixerChannel& record = snd_Channel[channel];
    record.active = record.idle = request;
    record.write_index = record.read_index = 0;
    record.position = -1;
    return HandleOf(channel);
}

void snd_QueueRequest(int channel, const SndPlayRequest& request) {
    if (!CanPlay(channel, request)) return;
    const auto lock = sys_LockSound();
    MixerChannel& record = snd_Channel[channel];
    record.queue[record.write_index] = request;
    record.write_index = (record.write_index + 1) % kQueuedRequests;
    if (record.active.sample == &kSilentSample) record.position = -1;
}

ChannelHandle snd_UpdateChannel(int channel, const SndPlayRequest& request) {
    const auto lock = sys_LockSound();
    if (!CanPlay(channel, request) || request.sample != snd_Channel[channel].active.sample) return kNoChannel;
    MixerChannel& record = snd_Channel[channel];
    if (record.idle.sample != &kSilentSample) record.idle = request;
    record.active = request;
    mix_ChannelGains(channel);
    return HandleOf(channel);
}

ChannelHandle snd_SetChannel(ChannelHandle handle, uint8_t pan, uint8_t volume, uint8_t, uint32_t pitch) {
    const auto lock = sys_LockSound();
    if (snd_ChannelHandleValid(handle) == kNoChannel) return kNoChannel;
    SndPlayRequest request = AtVolume(snd_Channel[ChannelOf(handle)].active, volume);
    request.pan = pan;
    request.pitch = pitch;
    return snd_UpdateChannel(ChannelOf(handle), request);
}

// Without the mixer nothing moves a channel on, and whoever waits for its end would wait for ever.
ChannelHandle snd_ChannelHandleValid(ChannelHandle handle) {
    const auto lock = sys_LockSound();
    const int channel = ChannelOf(handle);
    return sfx_MixerOn && channel < kMixerChannels && HandleOf(channel) == handle ? handle : kNoChannel;
}

ChannelHandle snd_StopChannel(ChannelHandle handle) {
    const auto lock = sys_LockSound();
    if (snd_ChannelHandleValid(handle) == kNoChannel) return kNoChannel;
    snd_StopChannelIndex(ChannelOf(handle));
    return handle;
}

void snd_StopChannelIndex(int channel) { snd_PlayOnce(channel, {}); }

void snd_StopAll() {
    const auto lock = sys_LockSound();
    for (int channel = 0; channel < kMixerChannels; ++channel) snd_StopChannelIndex(channel);
}

int snd_CountSampleUsers(const Sample* sample) {
    const auto lock = sys_LockSound();
    return std::ranges::count(snd_Channel, sample, [](const MixerChannel& record) { return record.active.sample; });
}

void snd_StopSampleUsers(const Sample& sample) {
    const auto lock = sys_LockSound();
    for (int channel = 0; channel < kMixerChannels; ++channel) {
        if (snd_Channel[channel].active.sample == &sample) snd_StopChannelIndex(channel);
    }
}
