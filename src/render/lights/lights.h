// render/lights/lights.h
//
// World lights: the point lights of lamps, fires, flashes and glowing rounds. Anybody may create one, move it and free
// it; the tick counts them down. A frame shows them on models (render/lights/light_selection.h), on the ground
// (render/lights/light_passes.h) and as glows (picture/scene/coronas.h).
//
// Every operation ignores a handle that names no light, so a failed creation needs no care. But the record of an
// expired light is used again: who keeps a handle drops it when the effect ends.
#pragma once

#include <array>
#include <span>

#include "core/flag_set.h"
#include "core/types.h"

struct DCB;
struct GpmColorController;

using LightHandle = uint16_t;  // the record's index, with kLightHandleBit
inline constexpr LightHandle kNoLight = 0;
inline constexpr LightHandle kLightHandleBit = 0x8000;
inline constexpr int kMaxWorldLights = 4096;

constexpr LightHandle light_HandleOf(int index) { return static_cast<LightHandle>(index | kLightHandleBit); }
constexpr int light_IndexOf(LightHandle handle) { return handle & ~kLightHandleBit; }

enum class LightFlag : uint16_t {
    kInUse = 0x001,
    kDark = 0x002,       // kept, but gives no light
    kLowCorona = 0x100,  // half a radius below the light
    kNoCorona = 0x200,
    kSparesTerrain = 0x400,
    kSparesModels = 0x800,
};

enum class LightMode : int32_t {
    kPlain = 0,
    kSteady = 1,
    kFading = 2,
    kOneFrame = 3,      // dark once a frame has been drawn
    kFadeOnceSeen = 4,  // becomes kFadeAndStay once a frame has been drawn
    kFadeAndStay = 5,   // dark at the end, not freed
};

inline constexpr int32_t kLightForever = -1;  // as a lifetime
inline constexpr int kProjectorSlots = 4;
inline constexpr int kNoProjectorSlot = -1;

// What a projector light (render/lights/projectors.h) has besides.
struct LightProjection {
    Mat4 matrix;  // from the world to the clip space of its map
    Vec3 direction;
    float near_plane, far_plane;
};

struct WorldLight {
    FlagSet<LightFlag> flags;  // none: the record is free
    bool is_projector;
    FixVec3 position;
    FixVec3 box_min, box_max;
    int32_t radius;
    Vec3 color;  // red, green, blue
    float intensity;
    LightMode mode;
    int32_t remaining, total;            // ticks; a negative number never runs out
    const GpmColorController* animator;  // of a model: tints it; may be null
    const DCB* owner;                    // null: it shines on everything
    int32_t owner_room;                  // 0 when the owner carries it
    int projector_slot;
    LightProjection projection;

    bool Shines() const { return flags.Has(LightFlag::kInUse) && !flags.Has(LightFlag::kDark) && radius > 0; }
};

// One light

// kNoLight when the table is full, and on an adapter that cannot draw lights. The colour is 0x00RRGGBB.
LightHandle light_Create(int32_t radius, FixVec3 position, int32_t lifetime_ticks, Argb color, LightMode mode);
LightHandle light_CreateProjector(FixVec3 position, int32_t near_plane, int32_t far_plane, const Mat4& projection,
                                  Vec3 direction, Argb color, LightMode mode, int32_t lifetime_ticks);
void light_Free(LightHandle handle);

void light_Move(LightHandle handle, FixVec3 position);
void light_SetFlags(FlagSet<LightFlag> clear, LightHandle handle, FlagSet<LightFlag> set);
void light_SetTimer(LightHandle handle, LightMode mode, int32_t ticks);
void light_SetAnimator(LightHandle handle, const GpmColorController* animator);
void light_SetOwner(LightHandle handle, const DCB* owner, int32_t room);
void light_SetIntensity(LightHandle handle, float intensity);  // below 0.001 it turns dark, above it shines again

const WorldLight* light_Find(LightHandle handle);         // null when it names none
const WorldLight* light_FindShining(LightHandle handle);  // null also while it gives no light
std::span<const WorldLight> light_Records();              // by index; free ones may lie between

bool light_IsProjector(LightHandle handle);
bool light_LightsModels(LightHandle handle);
bool light_LightsTerrain(LightHandle handle);

// Its colour as drawn now: with its intensity, the environment's tint and its animator.
Vec3 light_CurrentColor(const WorldLight& light);

// Sets the register "FLICKER" as it stands at the light's place.
void light_PickFlicker(const WorldLight& light);

// Lamps next to each other don't flicker together: which of the last 256 ticks is seen at a place.
int light_FlickerPhase(FixVec3 at);

// What is being lit. A light with an owner shines only on that object, or only in one room of that building.

void light_SetOwnerContext(const DCB* object, int32_t sub_object);
void light_SetInteriorContext(const DCB* building, int32_t room);
void light_ClearContexts();
bool light_IsInContext(LightHandle handle);

// All lights

// While suppressed no light is selected, and no corona drawn.
void light_SetSuppressed(bool suppressed);
bool light_IsSuppressed();

void light_SetTint(Argb color);  // 0x40 is 1.0

// The factor for light on the ground, whose textures have a colour of their own; 0x80 is 1.0.
void light_SetTerrainCompensation(Argb color);
Vec3 light_TerrainCompensation();

// Missions switch four groups of lamps, which models read in the registers "LIGHTSWITCH0" to "LIGHTSWITCH3".
using LightSwitches = std::array<int32_t, 4>;   // 16.16
void light_SetGroupSwitch(bool on, int group);  // any other group is ignored
LightSwitches light_SaveSwitches();
void light_RestoreSwitches(const LightSwitches& switches);

// The same as one number, with a bit for each that is on.
int32_t light_SwitchMask();
void light_SetSwitchesByMask(int32_t mask);

void light_UpdateTimers();  // once a tick
void light_FrameUpdate();   // before each world scene
void light_EndFrame();      // after each frame
uint32_t light_FrameCount();

// Switches their device lights off and empties the table.
void light_ClearAll();
uint32_t light_TableAge();  // changes whenever the table is emptied: older handles then name nothing of their holder's

// With a level's resources: an empty table, and the textures and materials that lights are drawn with.
void light_InitTextures();
void light_ReleaseAll();
