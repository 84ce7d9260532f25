// audio/sound_profiles.h
//
// Sound profiles: the sets of sounds that items share.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

struct SoundSet;

// Slots of a profile.
inline constexpr int kSoundSlotFirstLoop = 0;  // seven of them
inline constexpr int kSoundSlotDeath = 7;
inline constexpr int kSoundSlotDoorOpen = 9;
inline constexpr int kSoundSlotDoorClose = 10;
inline constexpr int kSoundSlotFirstShot = 11;  // dawn, day, dusk, night
inline constexpr int kSoundSlotCount = 51;

struct SoundSlot {
    const SoundSet* set;       // null = silent
    int32_t value_a, value_b;  // 16.16; of a shot, the shortest and the longest interval in seconds
    int32_t value_c;
};

struct SoundProfile {
    std::array<SoundSlot, kSoundSlotCount> slots;
};

// The profile of that name, without regard to case, or else the first one. Null when there is none at all.
const SoundProfile* sfx_FindProfile(std::string_view name);

void sfx_ClearProfiles();
void sfx_LoadProfiles(const char* file);
void sfx_FreeProfiles();
