// characters/animation/anim_layer.cpp
//
// The tick of a layer: it notices a new request, blends the next variant of that action in, and moves the body.
#include <algorithm>
#include <utility>

#include "characters/animation/map_rings.h"
#include "code/dcb.h"
#include "core/math/math.h"

namespace {

constexpr int32_t kBlendTicks = 10, kSlowBlendTicks = 15, kVariantBlendTicks = 8;
constexpr double kRootUnit = kFixOne / 2;  // root keys count in half metres
constexpr int32_t kEyeAboveKey = kFixOne / 8;
constexpr double kTicksPerSecond = 62.5;
constexpr int32_t kDeathSides = 4, kHitFromBehind = 2;
constexpr int32_t kShortFall = kFixOne / 8;

// What a soldier in motion does on his way down, where his map has it.
constexpr struct {
    int32_t from, to, by;
} kTransitions[] = {
    {kAnimWalkForward, kAnimProneForward, kAnimRunToProne},
    {kAnimWalkForward, kAnimCrouchForward, kAnimRunToCrouch},
    {kAnimWalkForwardRight, kAnimCrouchForwardRight, kAnimRunRightToCrouch},
    {kAnimWalkForwardLeft, kAnimCrouchForwardLeft, kAnimRunLeftToCrouch},
};

// The object's two words for one of its layers.
struct Wishes {
    int32_t& request;
    int32_t& queued;
};

void BlendTo(AnimLayer& layer, const AnimEntry& entry, int32_t blend_ticks, uint32_t start_ticks) {
    bone_BeginBlend(layer.player, *entry.file, blend_ticks, start_ticks);
    layer.entry = &entry;
    layer.file = entry.file;
}

void InsertTransition(const AnimLayer& layer, Wishes wishes) {
    const bool runs = layer.action == kAnimRun2 || layer.action == kAnimRun3 || layer.action == kAnimRunForward;
    const int32_t from = runs ? kAnimWalkForward : layer.action;
    for (const auto& way : kTransitions) {
        if (way.from != from || way.to != wishes.request || !anim_HasAction(layer, way.by)) continue;
        wishes.request = way.by;
        wishes.queued = way.to;
        return;
    }
}

bool IsSeat(int32_t action) { return action >= kAnimEmplaced && action < kAnimBurn; }
bool IsBulletDeath(int32_t action) { return action >= kAnimDeathBullet && action < kAnimWeaponReset; }

// Who lies on his face dies as if he was hit from behind, or he would turn over.
int32_t ShownFor(const AnimLayer& layer, int32_t action, int32_t before) {
    if (!IsBulletDeath(action) || !anim_Flags(before).Has(AnimFlag::kProne)) return action;
    const int32_t forwards = action - (action - kAnimDeathBullet) % kDeathSides + kHitFromBehind;
    return anim_HasAction(layer, forwards) ? forwards : action;
}

void StartRequest(AnimLayer& layer, Wishes wishes, uint32_t start_ticks) {
    const int32_t blend_ticks = anim_Flags(wishes.request).Has(AnimFlag::kSlowBlend) ? kSlowBlendTicks : kBlendTicks;
    if (wishes.queued == kAnimReset) InsertTransition(layer, wishes);
    const int32_t before = std::exchange(layer.action, wishes.request);
    BlendTo(layer, layer.map->TakeNext(ShownFor(layer, layer.action, before)), blend_ticks, start_ticks);

    // Nobody gets up to die: his fall begins about as low as he is. From a seat he has to come first.
    if (IsBulletDeath(layer.action) && !IsSeat(before) && start_ticks == 0 && layer.last_height > 0)
        bone_SkipToHeight(layer.player.incoming, math_FixToFloat(layer.last_height + kShortFall));
}

// A queued action waits for the end of the loop or the file. A file may have ended before anything was queued.
void WaitForQueued(AnimLayer& layer, Wishes wishes) {
    AnimTrack& track = layer.player.Leading();
    if (!track.flags.HasAny({TrackFlag::kFinished, TrackFlag::kHeld})) return track.flags.Set(TrackFlag::kFinishAsked);
    wishes.request = std::exchange(wishes.queued, kAnimReset);
    track.flags = track.file->flags;
}

// These rise by their root keys' y. All others rise as their pelvis does.
bool RisesByItself(int32_t action) {
    return (action >= kAnimClimbIdle && action <= kAnimClimbTop) ||
           (action >= kAnimDeathGrenade && action < kAnimDeathGrenade + kDeathSides);
}

void UpdateLayer(AnimLayer& layer, Wishes wishes, uint32_t start_ticks) {
    wishes.request = anim_ValidAction(wishes.request);
    if (RisesByItself(wishes.request)) layer.last_height = 0;
    if (wishes.request != layer.action) StartRequest(layer, wishes, start_ticks);
    if (wishes.queued != kAnimReset) WaitForQueued(layer, wishes);
    anim_StepLayer(layer);
}

AnimMotion MotionOf(AnimLayer& layer) {
    const RootSample root = bone_SamplePlayer(layer.player);
    const int32_t height = math_FloatToFix(root.h);
    const int32_t before = std::exchange(layer.last_height, height);
    return {.x = math_Trunc(root.z * kRootUnit),
            .y = math_Trunc(root.x * kRootUnit),
            .z = before != 0 ? height - before : math_Trunc(root.y * kRootUnit),
            .h = height,
            .p = kEyeAboveKey + math_FloatToFix(root.p),
            .markers = root.markers};
}

}  // namespace

AnimMotion anim_UpdateDcb(DCB& object) {
    if (object.anim_upper) UpdateLayer(*object.anim_upper, {object.anim_upper_request, object.anim_upper_queued}, 0);
    if (!object.anim_main) return {};

    PersonDcb* person = AsPerson(&object);
    const uint32_t start_ticks = person ? std::exchange(person->anim_start_offset, 0) : 0;
    UpdateLayer(*object.anim_main, {object.anim_request, object.anim_queued}, start_ticks);
    return MotionOf(*object.anim_main);
}

bool anim_HasAction(const AnimLayer& layer, int32_t action) {
    return action > kAnimReset && action < kAnimActionCount && !layer.map->rings[action].entries.empty();
}

bool anim_HasAction(const DCB& object, int32_t action) {
    return object.anim_main && anim_HasAction(*object.anim_main, action);
}

int32_t anim_ActionTicks(AnimLayer& layer, int32_t action) {
    if (action == kAnimReset) return 0;
    const BoneFile& file = *layer.map->TakeNext(action).file;
    if (file.rate == 0) return 0;
    return math_Trunc(std::min<double>(file.frames * kTicksPerSecond / file.rate + 0.5, INT32_MAX - 1)) + 1;
}

void anim_StartSlot(AnimLayer& layer, int32_t action) {
    if (action == kAnimReset) return;
    layer.action = anim_ValidAction(action);
    layer.entry = &layer.map->TakeNext(action);
    layer.file = layer.entry->file;
    bone_StartTrack(layer.player, *layer.file);
}

void anim_RestartLayer(AnimLayer& layer) { bone_StartTrack(layer.player, *layer.map->Reset().file); }

// At each loop an action with several variants goes on to the next.
void anim_StepLayer(AnimLayer& layer) {
    if (!bone_StepPlayer(layer.player)) return;
    const AnimEntry& next = layer.map->TakeNext(layer.action);
    if (&next != layer.entry) BlendTo(layer, next, kVariantBlendTicks, 0);
}
