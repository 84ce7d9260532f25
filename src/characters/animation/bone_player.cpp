// characters/animation/bone_player.cpp
#include "characters/animation/bone_player.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/math/math.h"

using enum TrackFlag;

namespace {

// Moves tracks through their files and reads root keys and events at the time they have reached.
// Starting a track or a blend sets the phase, one step a tick advances it, and the samplers then
// read it. While a blend runs both tracks move, and at its end the incoming one takes the place of
// the current one. The last phase stays short of 1, so that 100 frames end within frame 99.
constexpr float kLastPhase = 0.99999f;

AnimTrack TrackOf(const BoneFile& file, float phase) {
    // A rate of 31 and 50 frames give 31 / 62 / 50 = 0.01, or 100 ticks; a rate of 0 gives no
    // step. The flags are a copy, so the state bits stay in the track.
    return {&file, phase, static_cast<float>(file.rate / double{bone_TicksPerSecond} / file.frames), file.flags};
}

// True when it has come round to its start.
bool StepTrack(AnimTrack& track) {
    if (track.flags.Has(kHeld)) return false;
    track.phase += track.step;
    if (track.phase < 1) return false;

    if (track.flags.Has(kLoop) && !track.flags.Has(kFinishAsked)) {
        // Keeps the remainder, so the loop's length stays true: 1.05 goes on at 0.05.
        track.phase -= std::floor(track.phase);
        return true;
    }
    track.phase = kLastPhase;
    // A loop that was asked to finish stops here too but is not held, so its root keys still
    // count.
    if (!track.flags.Has(kLoop)) track.flags.Set(kHeld);
    if (track.flags.Has(kFinishAsked)) track.flags.Set(kFinished);
    return false;
}

// It has the markers of `a`.
RootSample Mix(const RootSample& a, const RootSample& b, float share_of_b) {
    const auto mix = [&](float of_a, float of_b) { return (1 - share_of_b) * of_a + share_of_b * of_b; };
    return {mix(a.x, b.x), mix(a.y, b.y), mix(a.z, b.z), mix(a.h, b.h), mix(a.p, b.p), a.markers};
}

RootSample SampleTrack(const AnimTrack& track) {
    const BoneFile& file = *track.file;
    const double place = double{track.phase} * file.frames / file.frames_per_root_key;
    const uint32_t key = math_Trunc(place);
    // With 30 frames, a key every 10 and phase 0.5 the place is 1.5, halfway between keys 1 and 2.
    // A key past the end reads the last one.
    const RootSample sample = Mix(file.root_keys[key], file.root_keys[key + 1], static_cast<float>(place - key));
    // The heights stay, or the body would drop; motion and markers go, or the last key's would
    // repeat every tick.
    return track.flags.Has(kHeld) ? RootSample{0, 0, 0, sample.h, sample.p, {}} : sample;
}

}  // namespace

void bone_StartTrack(BonePlayer& player, const BoneFile& file, float phase) {
    player.current = TrackOf(file, phase);
    // Counts the starting row as reported, so its events do not fire.
    player.event_frame = anim_FrameAtTime(player.current);
}

void bone_BeginBlend(BonePlayer& player, const BoneFile& file, int32_t blend_ticks, uint32_t start_ticks) {
    player.incoming = TrackOf(file, 0);
    if (start_ticks < file.frames) player.incoming.phase = static_cast<float>(start_ticks) * player.incoming.step;
    player.blend_ticks = blend_ticks;
    player.weight = 0;
    // Four ticks give steps of 0.25. The lower limit of 1 keeps a blend of no ticks from dividing
    // by zero; it ends at the next step.
    player.weight_step = 1.0f / static_cast<float>(std::max(blend_ticks, 1));
    player.event_frame = anim_FrameAtTime(player.incoming);
}

void bone_SkipToHeight(AnimTrack& track, float height) {
    // A still pose has no step and would loop here without end.
    while (track.step > 0 && track.phase < kLastPhase && SampleTrack(track).h > height)
        track.phase = std::min(track.phase + track.step, kLastPhase);
}

void bone_ResetPlayer(BonePlayer& player) {
    // Has to go first: with a file still in it the player would count as blending. The old weight
    // is then not read.
    player.incoming = {};
    bone_StartTrack(player, *player.current.file);
}

bool bone_StepPlayer(BonePlayer& player) {
    if (!player.IsBlending()) return StepTrack(player.current);

    StepTrack(player.incoming);
    StepTrack(player.current);
    player.weight += player.weight_step;
    // The incoming track keeps its phase, and emptying it is what ends the blend.
    if (--player.blend_ticks <= 0) player.current = std::exchange(player.incoming, {});
    return false;
}

RootSample bone_SamplePlayer(const BonePlayer& player) {
    const RootSample current = SampleTrack(player.current);
    if (!player.IsBlending()) return current;

    const RootSample incoming = SampleTrack(player.incoming);
    RootSample mixed = Mix(current, incoming, player.weight);
    // The mix took those of the current track, which is fading out.
    mixed.markers = incoming.markers;
    return mixed;
}

int32_t anim_FrameAtTime(const AnimTrack& track) {
    const BoneFile& file = *track.file;
    if (file.events.empty()) return kNoEventFrame;
    const uint32_t row = math_Trunc(double{track.phase} * file.frames / file.frames_per_event);
    // The limit covers a file with fewer rows than its frames call for.
    return static_cast<int32_t>(std::min<size_t>(row, file.events.size() - 1));
}

BoneTable<uint16_t> bone_FireFrameEvents(BonePlayer& player) {
    const AnimTrack& track = player.Leading();
    const int32_t row = anim_FrameAtTime(track);
    // The new row is stored in either case, so a row fires once when it is reached. One that a
    // step jumps over is not made up for.
    if (std::exchange(player.event_frame, row) == row || row == kNoEventFrame) return {};
    return track.file->events[row];
}
