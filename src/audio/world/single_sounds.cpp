// audio/world/single_sounds.cpp
#include <algorithm>
#include <array>
#include <utility>

#include "audio/sets/bank.h"
#include "audio/sound_effects.h"
#include "audio/sound_system.h"
#include "audio/world/listener.h"
#include "code/dcb.h"
#include "core/math/geometry.h"
#include "session/session.h"

namespace {

constexpr int32_t kFullVolume = 255;
constexpr int32_t kNearestDelayed = 30;  // metres

struct Delayed {
    int32_t ticks;  // 0 = free
    DelayedSound kind;
    FixVec3 position;
    const SoundSet* set;
};

std::array<Delayed, kMaxDelayedSounds> g_delayed;

}  // namespace

void sfx_Play3D(FixVec3 position, const SoundSet* set, const DCB* source, int32_t volume) {
    const std::optional<int32_t> straight =
        sfx_SoundOn && set ? sfx_DistanceWithin(position, set->range) : std::nullopt;
    if (!straight) return;
    const int32_t distance = sfx_OcclusionPenalty(position, source, *straight);
    if (distance > set->range * kFixOne) return;
    sndtrig_PlaySet(set, {.pan = sfx_PanOf(position, source),
                          .volume = static_cast<uint8_t>(std::clamp(volume * sfx_EffectsVolume >> 8, 0, kFullVolume)),
                          .distance = distance,
                          .owner = source,
                          .off_owner = source ? position - source->loc.pos : FixVec3{}});
}

void sfx_Play3DFull(const DCB* source, const SoundSet* set, FixVec3 position) {
    sfx_Play3D(position, set, source, kFullVolume);
}

// The delay is a quarter of nature's.
void sfx_Play3DFar(FixVec3 position, const SoundSet* set, const DCB* source) {
    const int32_t metres = math_Distance(position, sfx_Listener.pos) / kFixOne;
    if (!set || metres > set->range) return;
    if (metres < kNearestDelayed || sfx_SpeedOfSound == 0) return sfx_Play3DFull(source, set, position);
    sfx_QueueDelayed(DelayedSound::kAtPosition, position, metres * kTicksPerSecond / sfx_SpeedOfSound / 4, set);
}

void sfx_QueueDelayed(DelayedSound kind, FixVec3 position, int32_t ticks, const SoundSet* set) {
    const auto free = std::ranges::find(g_delayed, 0, &Delayed::ticks);
    if (set && free != g_delayed.end()) *free = {std::max(ticks, 1), kind, position, set};
}

void sfx_TickDelayed() {
    for (Delayed& sound : g_delayed) {
        if (sound.ticks == 0 || --sound.ticks != 0) continue;
        if (sound.kind == DelayedSound::kWithoutPosition) sfx_PlayUI(sound.set);
        if (sound.kind == DelayedSound::kAtPosition) sfx_Play3DFull(nullptr, sound.set, sound.position);
    }
}

void sfx_ClearDelayed() { g_delayed = {}; }
