// characters/animation/bone_player.h
//
// Playing bone files. A track plays one; a player has a current track, and fades over to an incoming one. Both are
// stepped once a tick. The animator counts 62 ticks to the second, so a file plays a little faster than its rate says.
#pragma once

#include "characters/animation/bone_file.h"

inline constexpr float bone_TicksPerSecond = 62;

struct AnimTrack {
    const BoneFile* file = nullptr;
    float phase = 0;  // from 0 to just under 1 over the whole file
    float step = 0;   // in a tick
    FlagSet<TrackFlag> flags = {};

    bool operator==(const AnimTrack&) const = default;
};

inline constexpr int32_t kNoEventFrame = -1;

struct BonePlayer {
    AnimTrack current;
    AnimTrack incoming;  // has no file unless a blend runs
    int32_t blend_ticks = 0;
    float weight = 0;  // of the incoming track
    float weight_step = 0;
    const BoneFile* skeleton = nullptr;   // gives the reference rotations; null = the current file
    int32_t event_frame = kNoEventFrame;  // the row that was reported last

    bool IsBlending() const { return incoming.file != nullptr; }
    AnimTrack& Leading() { return IsBlending() ? incoming : current; }
    bool operator==(const BonePlayer&) const = default;
};

using RootSample = RootKey;

// Restarts the current track on a file. A blend that runs goes on.
void bone_StartTrack(BonePlayer& player, const BoneFile& file, float phase = 0);

// Fades over to a file, `start_ticks` into it.
void bone_BeginBlend(BonePlayer& player, const BoneFile& file, int32_t blend_ticks, uint32_t start_ticks);

// Goes on to where the pelvis has come down to that height, in metres; to the end when it never does.
void bone_SkipToHeight(AnimTrack& track, float height);

// Back to the start of the current track, without a blend.
void bone_ResetPlayer(BonePlayer& player);

// One tick. True when the current track has come round to its start again and no blend runs.
bool bone_StepPlayer(BonePlayer& player);

// The root keys at the player's time. A track that is held moves nothing and has no markers.
RootSample bone_SamplePlayer(const BonePlayer& player);

// The row of events at a track's time; kNoEventFrame when its file has none.
int32_t anim_FrameAtTime(const AnimTrack& track);

// The ids of the row of events that the player has reached since the last call; else none.
BoneTable<uint16_t> bone_FireFrameEvents(BonePlayer& player);
