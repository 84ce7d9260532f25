// audio/sets/game_banks.cpp
#include <algorithm>
#include <array>

#include "audio/named_sounds.h"
#include "audio/sets/bank.h"
#include "audio/sound_effects.h"
#include "audio/sound_profiles.h"
#include "audio/world/listener.h"

namespace {

std::array<SndTrigFile, kSoundBanks> g_banks;

}  // namespace

void sfx_LoadBank(std::string_view file, int bank) {
    if (bank >= 0 && bank < kSoundBanks) sndtrig_Load(file, g_banks[bank]);
}

const SoundSet* sfx_FindSound(std::string_view name) {
    for (const SndTrigFile& bank : g_banks) {
        if (const SoundSet* set = name.empty() ? nullptr : sndtrig_FindSet(name, bank)) return set;
    }
    return nullptr;
}

const SoundSet* sfx_FindSoundByHash(uint32_t hash) {
    for (const SndTrigFile& bank : g_banks) {
        if (!bank.contents) continue;
        const auto set = std::ranges::find(bank.contents->sets, hash, &SoundSet::name_hash);
        if (set != bank.contents->sets.end()) return &*set;
    }
    return nullptr;
}

void sfx_PurgeIdle(int32_t seconds) {
    for (SndTrigFile& bank : g_banks) sndtrig_PurgeIdle(bank, seconds);
}

void sfx_UnloadSamples() { std::ranges::for_each(g_banks, sndtrig_UnloadSamples); }

void sfx_FreeBanks() {
    sfx_StopTracked();
    sfx_ClearDelayed();
    std::ranges::for_each(g_banks, sndtrig_Free);
    NamedSounds = {};
    sfx_ResolveProfiles();
}
