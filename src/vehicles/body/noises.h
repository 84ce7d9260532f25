// vehicles/body/noises.h
//
// A vehicle's single sounds. Most are played once for as long as their cause lasts, which its AI record remembers.
#pragma once

#include "ai/ai_record.h"
#include "audio/named_sounds.h"
#include "audio/positional.h"
#include "audio/sound_profiles.h"
#include "code/dcb.h"

// The bits of AiRecord::sound_flags.
enum class Noise : uint8_t {
    kEngine = 0x1,
    kReversing = 0x2,
    kHorn = 0x4,  // of a helicopter, its flares
    kSkid = 0x8,
    kCrash = 0x10,
    kSwivel = 0x20,
    kHardTumble = 0x40,
    kTumble = 0x80,
};

inline bool aiveh_IsLatched(const DCB& vehicle, Noise noise) {
    return vehicle.ai->sound_flags & static_cast<uint8_t>(noise);
}

// Both are true when that changed it.
inline bool aiveh_Latch(DCB& vehicle, Noise noise) {
    const bool was = aiveh_IsLatched(vehicle, noise);
    vehicle.ai->sound_flags |= static_cast<uint8_t>(noise);
    return !was;
}
inline bool aiveh_Unlatch(DCB& vehicle, Noise noise) {
    const bool was = aiveh_IsLatched(vehicle, noise);
    vehicle.ai->sound_flags &= ~static_cast<uint8_t>(noise);
    return was;
}

// A hidden one makes none: they would come out of nothing.
inline void aiveh_Play(const DCB& vehicle, int slot) {
    if (vehicle.flags.Has(DcbFlag::kHidden)) return;
    sfx_Play3DFull(&vehicle, sfx_ProfileSound(vehicle, slot), vehicle.loc.pos);
}

// The named sound stands in where its profile has none.
inline void aiveh_Play(const DCB& vehicle, int slot, NamedSoundName otherwise) {
    if (vehicle.flags.Has(DcbFlag::kHidden)) return;
    sfx_ProfileSound(vehicle, slot) ? aiveh_Play(vehicle, slot)
                                    : sfx_Play3DFar(vehicle.loc.pos, sfx_NamedSound(otherwise), &vehicle);
}

inline void aiveh_Skid(DCB& vehicle) {
    if (aiveh_Latch(vehicle, Noise::kSkid)) aiveh_Play(vehicle, SoundSlotNamed("SSAudio2"), "TIRE_SKID");
}
