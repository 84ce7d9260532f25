// audio/world/loops.cpp
//
// Objects ask for their loops; each frame the eight loudest get a channel, and keep it while they stay among them.
#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "audio/mixer/mixer.h"
#include "audio/sets/bank.h"
#include "audio/sound_effects.h"
#include "audio/sound_system.h"
#include "audio/world/listener.h"
#include "code/dcb.h"
#include "core/sound_lock.h"
#include "platform/time.h"
#include "session/session.h"

namespace {

constexpr size_t kMostAttached = 767, kMostCandidates = 64;
constexpr int32_t kLoopVolume = 255;

// One layer of a loop.
struct Attached {
    const DCB* owner;
    size_t layer;
    const SoundSet* set;
    AttachedLoop loop;
    bool refreshed;
};

// Tells a loop from frame to frame.
struct LoopIdentity {
    const DCB* owner;
    uint8_t key;
    size_t layer;
    uint32_t sample_serial;

    bool operator==(const LoopIdentity&) const = default;
};

struct Candidate {
    const Attached* entry;
    Sample* sample;
    int32_t volume;
    bool placed = false;

    LoopIdentity Identity() const { return {entry->owner, entry->loop.key, entry->layer, sample->serial}; }
};

struct LoopChannel {
    ChannelHandle handle = kNoChannel;
    LoopIdentity plays = {};
};

std::vector<Attached> g_attached;
std::array<LoopChannel, kLoopChannels> g_channels;
uint32_t g_last_update = 0;

bool IsAlive(const DCB& object) { return object.type_index != 0; }

// False when it is over.
bool Age(Attached& entry, uint32_t elapsed) {
    if (!IsAlive(*entry.owner)) return false;
    if (std::exchange(entry.refreshed, false)) return true;
    const uint16_t lifetime = entry.loop.lifetime;
    entry.loop.lifetime -= std::min<uint32_t>(lifetime, elapsed);
    return lifetime != 0;
}

// A layer is loudest at its near range.
int32_t VolumeAt(const SoundLayer& layer, int32_t distance, int32_t asked) {
    const LayerMember& member = layer.members.front();
    const int32_t beyond = distance - layer.near_range * kFixOne;
    const int32_t span = (beyond >= 0 ? layer.far_range - layer.near_range : layer.near_range) * kFixOne;
    const DistanceVolume left =
        snd_DistanceVolume(std::abs(beyond), span, asked * member.volume >> 8, asked * member.maximum >> 8);
    return kLoopVolume * left.volume >> 8;
}

std::optional<Candidate> Audible(Attached& entry) {
    const SoundLayer& layer = entry.set->layers[entry.layer];
    const std::optional<int32_t> straight = sfx_DistanceWithin(entry.loop.position, layer.far_range);
    if (!straight || layer.members.empty()) return std::nullopt;
    const int32_t distance = sfx_OcclusionPenalty(entry.loop.position, entry.owner, *straight);
    const int32_t volume = VolumeAt(layer, distance, entry.loop.volume >> 8);
    if (volume == 0) return std::nullopt;

    Sample* sample = sndtrig_LoadEntry(layer.members.front().entry);
    if (!sample) {
        entry.loop.lifetime = 0;
        return std::nullopt;
    }
    entry.set->last_played = pl_Ticks();
    return Candidate{&entry, sample, volume};
}

std::vector<Candidate> Loudest() {
    std::vector<Candidate> candidates;
    for (Attached& entry : g_attached) {
        if (const std::optional<Candidate> candidate = Audible(entry)) candidates.push_back(*candidate);
        if (candidates.size() == kMostCandidates) break;
    }
    std::ranges::stable_sort(candidates, std::greater(), &Candidate::volume);
    if (candidates.size() > kLoopChannels) candidates.erase(candidates.begin() + kLoopChannels, candidates.end());
    return candidates;
}

// 65535, and not kFixOne, on purpose.
double Metres(FixVec3 v) { return std::hypot(double{1} * v.x, double{1} * v.y, double{1} * v.z) / 65535; }

uint32_t DopplerPitch(const AttachedLoop& loop) {
    const FixVec3 apart = sfx_Listener.pos - loop.position;
    const double closing =
        (Metres(apart) - Metres(apart + sfx_ListenerMovement - loop.velocity)) / std::max<int>(loop.doppler_divisor, 1);
    const double sound = sfx_SpeedOfSound / double{kTicksPerSecond};
    if (closing == 0) return loop.pitch;
    if (closing >= sound / 2) return loop.pitch * 2;
    if (closing <= -sound / 2) return loop.pitch / 2;
    return static_cast<uint32_t>(static_cast<uint64_t>(loop.pitch * (closing + sound) / sound));
}

struct Heard {
    uint8_t pan, volume;
    uint32_t pitch;
};

Heard HeardAs(const Candidate& candidate) {
    const Attached& entry = *candidate.entry;
    return {sfx_PanOf(entry.loop.position, entry.loop.has_side ? nullptr : entry.owner),
            static_cast<uint8_t>(candidate.volume * sfx_EffectsVolume >> 8), DopplerPitch(entry.loop)};
}

void KeepOrStop(LoopChannel& channel, std::span<Candidate> candidates) {
    const auto same = std::ranges::find(candidates, channel.plays, &Candidate::Identity);
    if (same != candidates.end()) {
        same->placed = true;
        const Heard heard = HeardAs(*same);
        if (snd_SetChannel(channel.handle, heard.pan, heard.volume, 0, heard.pitch) != kNoChannel) return;
    }
    snd_StopChannel(channel.handle);
    channel = {};
}

void Start(const Candidate& candidate) {
    const auto free = std::ranges::find(g_channels, kNoChannel, &LoopChannel::handle);
    if (free == g_channels.end()) return;
    const Heard heard = HeardAs(candidate);
    const int channel = kFirstLoopChannel + static_cast<int>(free - g_channels.begin());
    *free = {snd_LoopOnChannel(channel, candidate.sample, heard.pan, heard.volume, heard.pitch), candidate.Identity()};
}

// What plays once keeps coming from its source, as that or the listener moves.
void FollowSources() {
    const auto lock = sys_LockSound();
    for (int channel = 0; channel < kMixerChannels; ++channel) {
        SndPlayRequest request = snd_Channel[channel].active;
        if (!request.owner || !IsAlive(*request.owner)) continue;
        const FixVec3 position = request.owner->loc.pos + request.off_owner;
        if (sfx_IsAtListener(position)) continue;
        request.pan = sfx_PanOf(position, request.owner);
        snd_UpdateChannel(channel, request);
    }
}

}  // namespace

void sfx_Update(uint32_t tick) {
    const uint32_t elapsed = tick - std::exchange(g_last_update, tick);
    if (!sfx_SoundOn) return;
    // Frames come faster than ticks, and nobody can ask anew between two of the same tick.
    if (elapsed != 0) std::erase_if(g_attached, [&](Attached& entry) { return !Age(entry, elapsed); });

    std::vector<Candidate> candidates = Loudest();
    for (LoopChannel& channel : g_channels) {
        if (channel.handle != kNoChannel) KeepOrStop(channel, candidates);
    }
    for (const Candidate& candidate : candidates) {
        if (!candidate.placed) Start(candidate);
    }
    FollowSources();
}

void sfx_PlayAttachedEx(const DCB& owner, const SoundSet* set, const AttachedLoop& loop) {
    if (!sfx_SoundOn) return;
    if (loop.pitch == 0 || loop.volume == 0) return sfx_RemoveAttached(owner, loop.key);
    for (size_t layer = 0; set && layer < set->layers.size(); ++layer) {
        const Attached entry = {&owner, layer, set, loop, true};
        const auto old = std::ranges::find_if(g_attached, [&](const Attached& each) {
            return each.owner == &owner && each.loop.key == loop.key && each.layer == layer;
        });
        if (old != g_attached.end()) {
            *old = entry;
        } else if (g_attached.size() < kMostAttached) {
            g_attached.push_back(entry);
        }
    }
}

void sfx_PlayAttached(const DCB& owner, const SoundSet* set) {
    sfx_PlayAttachedEx(owner, set, {.position = owner.loc.pos});
}

void sfx_RemoveAttached(const DCB& owner, uint8_t key) {
    std::erase_if(g_attached, [&](const Attached& entry) { return entry.owner == &owner && entry.loop.key == key; });
}

// What it has begun plays to its end, and must not follow the next object in its slot.
void sfx_ForgetObject(const DCB& object) {
    std::erase_if(g_attached, [&](const Attached& entry) { return entry.owner == &object; });
    const auto lock = sys_LockSound();
    for (MixerChannel& channel : snd_Channel) {
        if (channel.active.owner == &object) channel.active.owner = channel.queue[0].owner = nullptr;
    }
}

void sfx_StopTracked() {
    for (LoopChannel& channel : g_channels) snd_StopChannel(std::exchange(channel, {}).handle);
    g_attached.clear();
}

void sfx_StopAll() {
    snd_StopAll();
    g_channels = {};
}
