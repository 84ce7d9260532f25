// audio/sets/bank.cpp
#include "audio/sets/bank.h"

#include <algorithm>
#include <utility>

#include "audio/mixer/mixer.h"
#include "core/files/file.h"
#include "core/text/strings.h"
#include "platform/time.h"

namespace {

SampleEntry* sndtrig_FindSample(std::string_view name, const SndTrigFile& bank) {
    if (!bank.contents) return nullptr;
    for (SampleEntry& entry : bank.contents->entries) {
        if (entry.findable && str_EqualNoCase(entry.name, name)) return &entry;
    }
    return nullptr;
}

void Unload(SampleEntry& entry) { snd_FreeSample(std::exchange(entry.sample, nullptr)); }

void Purge(const SoundLayer& layer) {
    if (layer.flags.Has(LayerFlag::kKeep)) return;
    for (const LayerMember& member : layer.members) {
        if (member.entry && snd_CountSampleUsers(member.entry->sample) == 0) Unload(*member.entry);
    }
}

// A bank may come with a mission or a mod: its names must not lead out of the game's folder.
bool StaysInside(std::string_view file) {
    return !file.empty() && file.find("..") == file.npos && file.front() != '/' && file.front() != '\\';
}

}  // namespace

bool sndtrig_Load(std::string_view file, SndTrigFile& bank) {
    if (!bank.contents) bank.contents = sndtrig_ReadBank(file_Load(file));
    return bank.contents != nullptr;
}

void sndtrig_Free(SndTrigFile& bank) {
    sndtrig_UnloadSamples(bank);
    bank = {};
}

void sndtrig_UnloadSamples(SndTrigFile& bank) {
    if (bank.contents) std::ranges::for_each(bank.contents->entries, Unload);
}

void sndtrig_PurgeIdle(SndTrigFile& bank, int32_t seconds) {
    if (!bank.contents) return;
    for (const SoundSet& set : bank.contents->sets) {
        if (!set.last_played || pl_Ticks() - *set.last_played <= seconds * 1000u) continue;
        std::ranges::for_each(set.layers, Purge);
        set.last_played.reset();
    }
}

const SoundSet* sndtrig_FindSet(std::string_view name, const SndTrigFile& bank) {
    if (!bank.contents) return nullptr;
    for (const SoundSet& set : bank.contents->sets) {
        if (str_EqualNoCase(set.name, name)) return &set;
    }
    return nullptr;
}

Sample* sndtrig_LoadEntry(SampleEntry* entry) {
    if (entry && !entry->sample && StaysInside(entry->file)) entry->sample = snd_LoadSample(entry->file);
    return entry ? entry->sample : nullptr;
}

Sample* sndtrig_GetSample(std::string_view name, SndTrigFile& bank) {
    return sndtrig_LoadEntry(sndtrig_FindSample(name, bank));
}

void sndtrig_UnloadSample(std::string_view name, SndTrigFile& bank) {
    if (SampleEntry* entry = sndtrig_FindSample(name, bank)) Unload(*entry);
}

void sndtrig_PreloadSet(const SoundSet* set) {
    if (!set) return;
    for (const SoundLayer& layer : set->layers) {
        for (const LayerMember& member : layer.members) sndtrig_LoadEntry(member.entry);
    }
}

int32_t sndtrig_Range(const SoundSet& set) { return set.range; }
