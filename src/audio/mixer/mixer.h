// audio/mixer/mixer.h
//
// The mixer's 26 channels, for the rest of audio/. Each plays one request after the other: what is queued, and then its
// idle request again and again, which is silence or a loop.
//
//     0 the script's voice   1, 2 the music   3 dialogs   4 to 11 the loops of objects   12 to 25 all else
//
// The snd_ operations take sys_LockSound themselves. Whoever calls the others, or looks at a record, holds it.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "audio/mixer/sample.h"
#include "core/types.h"

inline constexpr int kMixerChannels = 26;
inline constexpr int kLeftStreamChannel = 1, kRightStreamChannel = 2;
inline constexpr int kFirstLoopChannel = 4, kLoopChannels = 8;
inline constexpr int kFirstFreeChannel = 12;
inline constexpr int kQueuedRequests = 16;
inline constexpr int32_t kFullRate = 44100;

// Eight buses for the speakers, of which number 3 is the low-frequency one, then four sends.
inline constexpr int kSpeakerBuses = 8, kSendBuses = 4, kBuses = kSpeakerBuses + kSendBuses;
inline constexpr int kLowBus = 3;

extern const Sample kSilentSample;

// Volumes are applied squared.
struct SndPlayRequest {
    const Sample* sample = &kSilentSample;
    uint32_t pitch = 0x1000;  // 16.16
    const DCB* owner = nullptr;
    FixVec3 off_owner = {};  // where it comes from, seen from the owner: a wall is struck far from its house's middle
    uint8_t volume = 0, low_volume = 0;
    uint8_t pan = 0;
    uint8_t spread = 0;    // to both sides of the pan; the game's own sounds have neither this
    uint8_t ambience = 0;  // nor this: 255 comes from all round
    std::array<uint8_t, kSendBuses> sends = {};
};

// Positions and steps count 1/512 of a value.
inline constexpr int kPositionBits = 9;

struct MixerChannel {
    SndPlayRequest active, idle;
    std::array<SndPlayRequest, kQueuedRequests> queue;
    int write_index = 0, read_index = 0;

    std::array<int16_t, kBuses> gains = {};
    uint32_t step = 1;
    int64_t position = -1;  // from the sample's end. At -1 the next frame takes the next request

    bool IsIdle() const { return active.sample == &kSilentSample && read_index == write_index; }
};

inline std::array<MixerChannel, kMixerChannels> snd_Channel;

// Starting. Each answers kNoChannel, and changes nothing, for a null sample or a channel that there is not.

// On the quietest free channel; not at all when each plays something twice as loud.
ChannelHandle snd_Play(const Sample* sample, uint8_t pan, uint8_t volume, uint32_t pitch, const DCB* owner,
                       FixVec3 off_owner = {});
ChannelHandle snd_LoopOnChannel(int channel, const Sample* sample, uint8_t pan, uint8_t volume, uint32_t pitch);

ChannelHandle snd_PlayOnce(int channel, const SndPlayRequest& request);
ChannelHandle snd_PlayLooped(int channel, const SndPlayRequest& request);
void snd_QueueRequest(int channel, const SndPlayRequest& request);  // follows what is queued without a gap

// New volumes, pan and pitch for what plays; it goes on where it is.
ChannelHandle snd_UpdateChannel(int channel, const SndPlayRequest& request);

void snd_StopChannelIndex(int channel);
int snd_CountSampleUsers(const Sample* sample);
void snd_StopSampleUsers(const Sample& sample);

// Rendering

// For the speakers that were set up last. Every channel falls silent.
void mix_Init(int32_t output_rate);

// Fills as many whole frames as fit, and answers their number.
size_t mix_Render(std::span<int16_t> output);

void mix_ChannelGains(int channel);  // and its step

// For each bus, the largest drift from zero in the last 16,384 frames.
std::array<int16_t, kBuses> mix_Meters();
