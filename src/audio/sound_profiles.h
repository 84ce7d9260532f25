// audio/sound_profiles.h
//
// Sound profiles ("SndProf.def"): the sets of sounds that items share. And the soldiers' voices.
//
//     sfx_Play3DFull(&truck, sfx_ProfileSound(truck, SoundSlotNamed("enginestart")), truck.loc.pos);
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "core/listed_name.h"

struct DCB;
struct SoundSet;

// A keyword's place in this list is the number of its slot.
inline constexpr int kSoundSlotCount = 51;
// clang-format off
inline constexpr std::array<std::string_view, kSoundSlotCount> kSoundSlotNames = {
    "Soundloop_1", "Soundloop_2", "Soundloop_3", "Soundloop_4", "Soundloop_5", "Soundloop_6", "Soundloop_7",
    "sounddeath", "SSNightDead", "door_open_sound_id", "door_close_sound_id", "dawnshot", "dayshot", "duskshot",
    "nightshot", "SSFallDead", "SSFallAlive", "SSLFootGND", "SSRFootGND", "SSLFootSnow", "SSRFootSnow", "SSLFootOBJ",
    "SSRFootOBJ", "SSFootWater", "SSAudio1", "SSAudio2", "SSAudio3", "SSAudio4", "SSAudio5", "SSAudio6",
    "enginestart", "enginestop", "enginereverse", "enginehighrev", "warning", "sound_impact", "sound_land",
    "sound_rollover", "sound_impactorganic", "sound_impactwater", "rotor_impact", "ChuteOpen", "ChuteClose",
    "ChuteFlap", "FreeFall", "drive_repeat", "swivel_shift", "tumble_hithard", "tumble_hitmed", "tumble_hitsoft",
    "tumble_skid",
};
// clang-format on

constexpr int SoundSlotNamed(ListedName<kSoundSlotNames> keyword) { return keyword.index; }

inline constexpr int kSoundSlotFirstLoop = SoundSlotNamed("Soundloop_1");  // seven of them
inline constexpr int kSoundSlotDeath = SoundSlotNamed("sounddeath");
inline constexpr int kSoundSlotDoorOpen = SoundSlotNamed("door_open_sound_id");
inline constexpr int kSoundSlotDoorClose = SoundSlotNamed("door_close_sound_id");
inline constexpr int kSoundSlotFirstShot = SoundSlotNamed("dawnshot");  // dawn, day, dusk, night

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

void sfx_LoadProfiles(const char* file);
void sfx_ResolveProfiles();  // finds their sets, once the banks are loaded
void sfx_FreeProfiles();

// Of the object's item, or of its female profile for a woman. Null without one.
const SoundSet* sfx_ProfileSound(const DCB& object, int slot);

// Voices

enum class VoiceKey {
    kDeath,
    kMedicRequest,
    kSurfaceBreath,
    kSurfaceGasp,
    kWaterGag,
    kDeathByKnife,
    kRecruitAccept,
    kRecruit,
    kTankCommand,
};

// What the names of the soldier's voice sets begin with; "BM1" for null.
std::string_view sfx_VoiceSetName(const DCB* soldier);
const SoundSet* sfx_VoiceSound(const DCB* soldier, VoiceKey key);
