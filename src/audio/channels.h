// audio/channels.h
//
// Samples, and the mixer's channels that play them. Most sounds go through sound sets (audio/sound_effects.h,
// audio/positional.h); this is for those who own a channel: the script's voice and the radio dialogs.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

struct DCB;
struct Sample;

// Null when the file is missing or damaged.
Sample* snd_LoadSample(std::string_view file);

// Stops the channels that still play it. Nothing for null.
void snd_FreeSample(Sample* sample);

struct SampleLength {
    int32_t count;        // of samples
    int32_t rate_factor;  // 16.16; 1.0 is 44,100 samples in a second
};
SampleLength snd_SampleLength(const Sample& sample);
int32_t snd_SampleTicks(const Sample& sample);  // of the game; 0 when its rate is damaged

// Names a sound for as long as its channel plays that sample.
using ChannelHandle = uint32_t;
inline constexpr ChannelHandle kNoChannel = 0;

inline constexpr int kScriptVoiceChannel = 0;
inline constexpr int kDialogueChannel = 3;

inline constexpr uint32_t kNormalPitch = 0x10000;  // 16.16

// A pan of 0 is ahead, 64 left, 128 behind, 192 right. kNoChannel for a null sample.
ChannelHandle snd_PlayOnChannel(int channel, Sample* sample, uint8_t pan, uint8_t volume, uint8_t second_volume,
                                uint32_t pitch, const DCB* owner);

// These answer the handle, or kNoChannel when its sound has ended.
ChannelHandle snd_SetChannel(ChannelHandle handle, uint8_t pan, uint8_t volume, uint8_t second_volume, uint32_t pitch);
ChannelHandle snd_ChannelHandleValid(ChannelHandle handle);
ChannelHandle snd_StopChannel(ChannelHandle handle);

// How loud the script's voice is just now, smoothed: 0 to 1,023. Mouths move with it.
int32_t sfx_VoiceLevel();
int32_t sfx_QuickVoiceLevel();  // less smoothed: the speaker's name tag flickers with it

// For the debug page.
struct MixerReport {
    int32_t speaker_mode, quality, voices_on;
    std::vector<int32_t> speakers;  // eight volumes for each channel
    std::vector<int32_t> effects;   // four values for each channel
};
MixerReport snd_MixerReport();

// The setting of the local player's surroundings.
void snd_SetReverbLevel(int32_t level);
int32_t snd_GetReverbLevel();
