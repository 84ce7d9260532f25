// characters/face/face_slots.cpp
//
// Who has which face, and how expressions and eyes move. The drawing is in face_draw.cpp.
#include "characters/face/face_slots.h"

#include <algorithm>

#include "code/dcb.h"
#include "core/random.h"
#include "core/text/strings.h"
#include "platform/time.h"

namespace {

constexpr FaceHandle kHandleBit = 0x8000;
constexpr float kProgressPerTick = 0.125f;
constexpr uint32_t kFramesPerGlance = 64;
constexpr uint32_t kMsPerRandomState = 1024;

constexpr float kEyeSpeed = 0.25f;  // share of the way in a tick
constexpr float kDeadEyeSpeed = 0.05f;
constexpr GPointF kDeadEyes = {0, -2.2f};  // rolled up

// Eyes are no part of the game's rules, and must not draw from its streams.
uint32_t g_random_state = 1;

float RandomDeflection() { return static_cast<float>(math_RandStep(g_random_state) - 0x8000) / 0x8000; }

FaceState NextState(FaceSlot& slot) {
    if (slot.owner->flags.Has(DcbFlag::kDead)) return FaceState::kSurprise;
    const FaceState state = slot.queued.value_or(slot.usual);
    if (slot.queued && --slot.queued_count < 0) slot.queued.reset();
    return state == FaceState::kRandom ? static_cast<FaceState>(pl_Ticks() / kMsPerRandomState % kFaceStates) : state;
}

void MoveExpression(FaceSlot& slot) {
    slot.progress += kProgressPerTick;
    if (slot.progress >= 1) {
        slot.progress = 0;
        slot.previous = slot.current;
        slot.current = NextState(slot);
    }
    if (slot.previous == slot.current) slot.progress = 1;  // a steady face may change in any tick
}

void MoveEyes(FaceSlot& slot) {
    const auto towards = [&slot](GPointF goal, float share) {
        slot.eyes = {slot.eyes.x + (goal.x - slot.eyes.x) * share, slot.eyes.y + (goal.y - slot.eyes.y) * share};
    };
    if (Faces.frames % kFramesPerGlance == 0) slot.wander = {RandomDeflection(), RandomDeflection()};
    if (slot.owner->flags.Has(DcbFlag::kDead)) return towards(kDeadEyes, kDeadEyeSpeed);
    if (slot.fixed_ticks <= 0) return towards(slot.wander, kEyeSpeed);
    --slot.fixed_ticks;
    towards(slot.fixed, kEyeSpeed);
}

}  // namespace

FaceSlot* face_Slot(FaceHandle handle) {
    const size_t index = handle & ~kHandleBit;
    return handle & kHandleBit && index < Faces.slots.size() ? &Faces.slots[index] : nullptr;
}

int face_LoadGrm(std::string_view model_name) {
    const std::string file = face_FileName(model_name, "GRM");
    const auto loaded =
        std::ranges::find_if(Faces.records, [&](const FaceRecord& face) { return str_EqualNoCase(face.file, file); });
    if (loaded != Faces.records.end()) return static_cast<int>(loaded - Faces.records.begin());

    std::optional<GrmFace> mesh = Faces.records.size() < kMaxFaces ? grm_Load(file) : std::nullopt;
    if (!mesh) return -1;
    Faces.records.push_back({file, std::move(*mesh), std::nullopt});
    return static_cast<int>(Faces.records.size()) - 1;
}

FaceHandle face_LoadGrmForModel(DCB& owner, std::string_view model_name) {
    auto slot = std::ranges::find(Faces.slots, nullptr, &FaceSlot::owner);
    if (slot == Faces.slots.end() && Faces.slots.size() == kMaxFaceSlots) return kNoFace;
    const int number = face_LoadGrm(model_name);
    if (number < 0) return kNoFace;
    if (slot == Faces.slots.end()) slot = Faces.slots.insert(slot, FaceSlot{});
    *slot = {.owner = &owner, .face = &Faces.records[number], .x = owner.loc.pos.x, .y = owner.loc.pos.y};
    return static_cast<FaceHandle>((slot - Faces.slots.begin()) | kHandleBit);
}

void face_DetachFromDcb(DCB& owner) {
    if (FaceSlot* slot = face_Slot(owner.face_id); slot && slot->owner == &owner) *slot = {};
    owner.face_id = kNoFace;
}

void face_SetPosition(FaceHandle handle, const DCB& owner) {
    FaceSlot* slot = face_Slot(handle);
    if (!slot) return;
    slot->x = owner.loc.pos.x;
    slot->y = owner.loc.pos.y;
}

void face_SetAnimState(FaceHandle handle, FaceState state) {
    if (FaceSlot* slot = face_Slot(handle)) slot->usual = state;
}

void face_QueueState(FaceHandle handle, FaceState state, int32_t ticks) {
    FaceSlot* slot = face_Slot(handle);
    if (!slot) return;
    slot->queued = state == FaceState::kRandom ? std::nullopt : std::optional(state);
    slot->queued_count = ticks;
}

void face_FixEyes(FaceHandle handle, float x, float y, int32_t ticks) {
    FaceSlot* slot = face_Slot(handle);
    if (!slot) return;
    slot->fixed = {x, y};
    slot->fixed_ticks = ticks;
}

void face_Update() {
    for (FaceSlot& slot : Faces.slots) {
        if (!slot.owner) continue;
        MoveExpression(slot);
        MoveEyes(slot);
    }
}

void face_ClearSlots() { Faces.slots.clear(); }

void face_ClearAll() {
    face_ClearSlots();
    face_ReleaseGfxAll();
    Faces.records.clear();
}

std::string face_FileName(std::string_view name, std::string_view extension) {
    name.remove_prefix(name.find_last_of("\\/") + 1);
    return std::string(name.substr(0, name.find('.'))).append(".").append(extension);
}

std::optional<FaceState> face_ShownState(FaceHandle handle) {
    const FaceSlot* slot = face_Slot(handle);
    return slot ? std::optional(slot->current) : std::nullopt;
}
