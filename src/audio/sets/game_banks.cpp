// audio/sets/game_banks.cpp
#include <algorithm>
#include <array>

#include "audio/named_sounds.h"
#include "audio/sets/bank.h"
#include "audio/sound_effects.h"
#include "audio/sound_profiles.h"
#include "audio/world/listener.h"

namespace {

constexpr int kPreviewPause = 5;

struct Preview {
    size_t bank = 0, set = 0;
    int pause = 0;
};

std::array<SndTrigFile, kSoundBanks> g_banks;
std::optional<Preview> g_preview;

void StepPreview(Preview& preview) {
    if (preview.pause > 0) {
        --preview.pause;
        return;
    }
    const SoundBankContents* bank = g_banks[preview.bank].contents.get();
    if (bank && preview.set < bank->sets.size()) {
        sfx_PlayUIParam(0, &bank->sets[preview.set++], 0);
        preview.pause = kPreviewPause;
    } else {
        preview = {.bank = preview.bank + 1};
    }
}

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

void sfx_PreviewStep(PreviewStep step) {
    if (step == PreviewStep::kStart) g_preview = Preview{};
    if (step == PreviewStep::kGoOn && g_preview) StepPreview(*g_preview);
    if (step == PreviewStep::kEnd || (g_preview && g_preview->bank == g_banks.size())) g_preview.reset();
}
