// characters/face.h
//
// Soldiers' animated faces. Each soldier whose model has a ".GRM" file gets a slot, in which his expression and his
// eyes move every tick. Every frame the three nearest faces are drawn into small render targets, which their heads
// then wear. Every operation ignores a handle that names no slot.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

class GTexture;
struct DCB;

enum class FaceState : int32_t {
    kRandom = -1,  // another one every second
    kNormal,
    kHappy,
    kSad,
    kSmirk,
    kAngry,
    kSurprise,
    kDisgust,
    kFear,
    kAggressive,
};
inline constexpr int kFaceStates = 9;

// "HAPPY" and "FACEANIM_HAPPY", without regard to case.
std::optional<FaceState> face_StateByName(std::string_view name);
std::optional<FaceState> face_StateByLongName(std::string_view name);
std::string_view face_StateName(FaceState state);  // empty for kRandom
std::string_view face_StateLongName(FaceState state);

// The face that goes with an animation action.
FaceState face_StateByAction(int32_t action);

// Slots

using FaceHandle = uint16_t;  // as in DCB::face_id
inline constexpr FaceHandle kNoFace = 0;

// Loads the face of a model ahead of its use. Answers its number, or -1 without a file or room for it.
int face_LoadGrm(std::string_view model_name);

// kNoFace when the model has no face, or all 256 slots are handed out.
FaceHandle face_LoadGrmForModel(DCB& owner, std::string_view model_name);
void face_DetachFromDcb(DCB& owner);

void face_SetPosition(FaceHandle handle, const DCB& owner);  // each tick
void face_SetAnimState(FaceHandle handle, FaceState state);  // what it shows when nothing is queued

// Shown in place of that for about so many ticks.
void face_QueueState(FaceHandle handle, FaceState state, int32_t ticks);

// Nothing for a handle that names no slot.
std::optional<FaceState> face_ShownState(FaceHandle handle);

// Holds the eyes at a deflection, -1 to 1 each way, for so many ticks.
void face_FixEyes(FaceHandle handle, float x, float y, int32_t ticks);

// Once a tick.
void face_Update();

void face_ClearSlots();  // once their owners are gone
void face_ClearAll();    // at a mission's end: the slots and the loaded faces

// Drawing

// Once a frame, before the scene begins, with SceneCamera set.
void face_Draw();

// What the head that is about to be drawn wears. Both null unless its face is one of the three nearest.
struct FaceTextures {
    GTexture* color = nullptr;
    GTexture* second_map = nullptr;  // for a head's effect; the game's own have no use for it
};
inline FaceTextures CurrentFace;

void face_SetCurrent(FaceHandle handle);
inline void face_ClearCurrent() { CurrentFace = {}; }

// Three pairs of square targets: 256, 128 and 64 pixels.
void face_CreateRenderTargets();
void face_FreeRenderTargets();
void face_ForgetPictures();  // after a device reset, which leaves the targets empty

// The graphics of every loaded face.
void face_CreateGfxAll();
void face_ReleaseGfxAll();
