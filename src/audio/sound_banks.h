// audio/sound_banks.h
//
// Sound banks (".lwf"). Definition files name their sounds by sound set: the layers and variants that make one heard
// event. The game keeps five banks loaded and searches them in order; the menus and the radio dialogs own one each.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "core/types.h"

struct DCB;
struct Sample;
struct SoundBankContents;
struct SoundSet;

// The game's banks

inline constexpr int kSoundBanks = 5;

// Nothing happens when the file does not exist.
void sfx_LoadBank(std::string_view file, int bank);

// The first set of that name in the loaded banks, without regard to case; null when there is none.
const SoundSet* sfx_FindSound(std::string_view name);
const SoundSet* sfx_FindSoundByHash(uint32_t hash);  // the sys_NameHash of its name

void sfx_PurgeIdle(int32_t seconds);  // unloads the samples of sets that were not played for so long
void sfx_UnloadSamples();
void sfx_FreeBanks();  // every set that was found in them is gone

// A bank of one's own

struct SndTrigFile {
    std::shared_ptr<SoundBankContents> contents;  // null until loaded
};

// True when it is loaded now, or was before.
bool sndtrig_Load(std::string_view file, SndTrigFile& bank);
void sndtrig_Free(SndTrigFile& bank);

const SoundSet* sndtrig_FindSet(std::string_view name, const SndTrigFile& bank);

// By the name of a sample's entry. The sample is loaded when needed and stays the bank's; null when it cannot be had.
Sample* sndtrig_GetSample(std::string_view name, SndTrigFile& bank);
void sndtrig_UnloadSample(std::string_view name, SndTrigFile& bank);

// Sets. All operations take a null set, and do nothing.

// Loads the samples of a set ahead of its first playing.
void sndtrig_PreloadSet(const SoundSet* set);

// How far the set is heard, in whole metres.
int32_t sndtrig_Range(const SoundSet& set);

struct SndTrigPlayParams {
    uint32_t pitch = 0x10000;  // 16.16
    uint8_t pan = 0;
    uint8_t volume = 255;
    int32_t distance = 0;  // from the listener, 16.16
    const DCB* owner = nullptr;
    FixVec3 off_owner = {};  // from the owner to where it sounds
};

void sndtrig_PlaySet(const SoundSet* set, const SndTrigPlayParams& params);
void sndtrig_PlayByName(std::string_view name, const SndTrigPlayParams& params, const SndTrigFile& bank);

// What a set would play next, for those who play it on a channel of their own.
struct PickedSound {
    std::string_view file;
    Sample* sample;  // the bank's; null from sndtrig_PickEntry, which loads nothing
    uint32_t pitch;
    int32_t volume;
    int32_t range;  // 16.16
};
std::optional<PickedSound> sndtrig_PickSample(const SoundSet* set);
std::optional<PickedSound> sndtrig_PickEntry(const SoundSet* set);

// Which layers may play: a shot has others for the one who fires it. Answers the mode before.
inline constexpr uint32_t kSoundModeFirstPerson = 0x2, kSoundModeOutside = 0x4;
uint32_t sndtrig_SetMode(uint32_t mode);

struct DistanceVolume {
    uint8_t volume, second_volume;  // the mixer ignores the second
};

// What is left of a volume at a distance; silence from the range on. Both are 16.16.
DistanceVolume snd_DistanceVolume(int32_t distance, int32_t range, int32_t volume, int32_t maximum);
