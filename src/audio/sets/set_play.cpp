// audio/sets/set_play.cpp
#include <algorithm>
#include <bit>
#include <utility>

#include "audio/mixer/mixer.h"
#include "audio/sets/bank.h"
#include "platform/time.h"

namespace {

constexpr uint32_t kViewModes = kSoundModeFirstPerson | kSoundModeOutside;
constexpr uint32_t kMasterLevel = 0xFF0000;

// Those who only pick leave a shuffled layer's place as it was.
enum class Purpose { kPlay, kPick };

uint32_t g_mode = kViewModes;
uint32_t g_random = 721897921;

uint32_t sndtrig_Random(uint32_t limit) {
    g_random = std::rotl(std::rotl(g_random, 11) + g_random, 3);
    return limit * (g_random & 0xFF) >> 8;
}

uint32_t Draw(RandomPitch pitch) { return pitch.base + sndtrig_Random(pitch.range); }

uint32_t Times(uint32_t a, uint32_t b) { return static_cast<uint32_t>(uint64_t{a} * b >> 16); }

uint32_t DrawPitch(const SoundSet& set, const LayerMember& member) {
    const uint32_t of_set = Draw(set.pitch);
    return Times(of_set, Draw(member.pitch));
}

bool MayPlay(const SoundSet& set, const SoundLayer& layer) {
    const bool modes_differ = (layer.flags.Bits() ^ g_mode) & static_cast<uint32_t>(LayerFlag::kMatchedMode);
    return !layer.members.empty() && (layer.flags.Bits() & g_mode & kViewModes) && !(set.matches_mode && modes_differ);
}

size_t NextInTurn(const SoundLayer& layer) {
    return std::exchange(layer.next, (layer.next + 1) % layer.members.size());
}

size_t NextShuffled(const SoundLayer& layer, Purpose purpose) {
    if (layer.shuffle_start) {
        const size_t index = NextInTurn(layer);
        if (layer.next == *layer.shuffle_start) layer.shuffle_start.reset();
        return index;
    }
    layer.shuffle_start = sndtrig_Random(layer.members.size());
    if (purpose == Purpose::kPlay) layer.next = *layer.shuffle_start;  // so the first plays twice, on purpose
    return *layer.shuffle_start;
}

const LayerMember* ChooseMember(const SoundSet& set, const SoundLayer& layer, Purpose purpose) {
    if (!MayPlay(set, layer)) return nullptr;
    const size_t index = layer.flags.Has(LayerFlag::kSequential) ? NextInTurn(layer)
                         : layer.flags.Has(LayerFlag::kShuffled) ? NextShuffled(layer, purpose)
                                                                 : sndtrig_Random(layer.members.size());
    return layer.members[index].entry ? &layer.members[index] : nullptr;
}

uint8_t VolumeOf(const SoundLayer& layer, const LayerMember& member, const SndTrigPlayParams& params) {
    if (layer.far_range == 0) return params.volume;
    int32_t volume = (params.volume + 1) * member.volume >> 8;
    if (layer.near_range != 0 && params.distance >> 16 < layer.near_range) {
        const int32_t near = layer.near_range << 16;
        volume = snd_DistanceVolume(near - params.distance, near, volume, member.maximum).volume;
    }
    return snd_DistanceVolume(params.distance, layer.far_range << 16, volume, member.maximum).volume;
}

std::optional<PickedSound> Pick(const SoundSet* set, bool load) {
    if (!set) return std::nullopt;
    for (const SoundLayer& layer : set->layers) {
        const LayerMember* member = ChooseMember(*set, layer, Purpose::kPick);
        if (!member) continue;
        return PickedSound{member->entry->file, load ? sndtrig_LoadEntry(member->entry) : nullptr,
                           load ? DrawPitch(*set, *member) : kNormalPitch, member->volume, layer.far_range << 16};
    }
    return std::nullopt;
}

}  // namespace

void sndtrig_PlaySet(const SoundSet* set, const SndTrigPlayParams& params) {
    if (!set) return;
    set->last_played = pl_Ticks();
    for (const SoundLayer& layer : set->layers) {
        const LayerMember* member = ChooseMember(*set, layer, Purpose::kPlay);
        if (!member) continue;
        const uint32_t pitch = Times(DrawPitch(*set, *member), params.pitch != 0 ? params.pitch : kNormalPitch);
        const uint8_t pan = layer.flags.Has(LayerFlag::kPositional) ? params.pan : 0;
        snd_Play(sndtrig_LoadEntry(member->entry), pan, VolumeOf(layer, *member, params), pitch, params.owner,
                 params.off_owner);
    }
}

void sndtrig_PlayByName(std::string_view name, const SndTrigPlayParams& params, const SndTrigFile& bank) {
    sndtrig_PlaySet(sndtrig_FindSet(name, bank), params);
}

std::optional<PickedSound> sndtrig_PickSample(const SoundSet* set) { return Pick(set, true); }

std::optional<PickedSound> sndtrig_PickEntry(const SoundSet* set) { return Pick(set, false); }

uint32_t sndtrig_SetMode(uint32_t mode) { return std::exchange(g_mode, mode); }

// The volume falls with the square of what is left of the range; the second one holds until half of it.
DistanceVolume snd_DistanceVolume(int32_t distance, int32_t range, int32_t volume, int32_t maximum) {
    distance = std::max(distance, 0);
    if (distance >= range) return {};
    const uint64_t most = std::clamp(maximum, 0, 255);
    const uint64_t left = 0xFFFF - (uint64_t{static_cast<uint32_t>(distance)} << 16) / range;
    const uint64_t first = std::min(left * left * (volume * kMasterLevel >> 24) >> 32, most);
    if (first == 0) return {};
    const uint64_t second = std::min(left * most >> 15, most);
    return {static_cast<uint8_t>(first >> sndtrig_UnderWater), static_cast<uint8_t>(second >> sndtrig_UnderWater)};
}
