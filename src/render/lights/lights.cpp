// render/lights/lights.cpp
#include "render/lights/lights.h"

#include <algorithm>

#include "core/math/math.h"
#include "core/math/math_float.h"
#include "glib/device/caps.h"
#include "render/context.h"
#include "render/lights/light_selection.h"
#include "render/lights/light_textures.h"
#include "render/lights/projectors.h"
#include "render/models/control_drivers.h"
#include "render/models/controllers.h"

namespace {

constexpr float kLeastIntensity = 0.001f;
constexpr LightSwitches kAllSwitchesOn = {kFixOne, kFixOne, kFixOne, kFixOne};

struct LightContext {
    const DCB* object = nullptr;
    int32_t number = 0;
};

// What a level load starts over.
struct LevelState {
    int used = 0;  // no record from here on is in use
    LightSwitches switches = kAllSwitchesOn;
    bool suppressed = false;
    uint32_t frames = 0;
    LightContext owner;     // the object being lit, and its sub-object
    LightContext interior;  // the building that it is in, and the room
};

std::array<WorldLight, kMaxWorldLights> g_lights;
LevelState g_level;
uint32_t g_table_age = 0;
Vec3 g_terrain_compensation = {1, 1, 1};

std::span<WorldLight> Records() { return std::span(g_lights).first(g_level.used); }

WorldLight* Find(LightHandle handle) {
    if (!(handle & kLightHandleBit) || light_IndexOf(handle) >= g_level.used) return nullptr;
    WorldLight& light = g_lights[light_IndexOf(handle)];
    return light.flags.Has(LightFlag::kInUse) ? &light : nullptr;
}

Vec3 Channels(Argb color, float one) {
    return {(color >> 16 & 0xFF) / one, (color >> 8 & 0xFF) / one, (color & 0xFF) / one};
}

void Place(WorldLight& light, FixVec3 position) {
    const FixVec3 reach = {light.radius, light.radius, light.radius};
    light.position = position;
    light.box_min = position - reach;
    light.box_max = position + reach;
}

bool CanDrawLights() {
    const GDisplayCaps caps = GLib::GetDisplayCaps();
    return caps.Has(kCapsPretransformed | kCapsDriverLevel6 | kCapsDriverLevel7) && !caps.multilight_workaround;
}

// A flash ends unseen while no frames are drawn. Whoever keeps it for his next one then still has it.
bool StaysAtItsEnd(const WorldLight& light) {
    return light.mode == LightMode::kFadeAndStay || light.mode == LightMode::kFadeOnceSeen;
}

void CountDown(WorldLight& light) {
    if (light.remaining > 0 && --light.remaining == 0) {
        if (StaysAtItsEnd(light)) {
            light.flags.Set(LightFlag::kDark);
        } else {
            light = {};
        }
    }
    if (light.mode == LightMode::kFading || light.mode == LightMode::kFadeAndStay)
        light.intensity = light.total != 0 ? static_cast<float>(light.remaining) / light.total : 0;
}

}  // namespace

LightHandle light_Create(int32_t radius, FixVec3 position, int32_t lifetime_ticks, Argb color, LightMode mode) {
    if (!CanDrawLights()) return kNoLight;
    int index = 0;
    while (index < g_level.used && !g_lights[index].flags.Empty()) ++index;
    if (index == kMaxWorldLights) return kNoLight;
    g_level.used = std::max(g_level.used, index + 1);

    g_lights[index] = {.flags = LightFlag::kInUse,
                       .radius = radius,
                       .color = Channels(color, 256),
                       .intensity = 1,
                       .mode = mode,
                       .remaining = lifetime_ticks,
                       .total = lifetime_ticks,
                       .projector_slot = kNoProjectorSlot};
    Place(g_lights[index], position);
    return light_HandleOf(index);
}

LightHandle light_CreateProjector(FixVec3 position, int32_t near_plane, int32_t far_plane, const Mat4& projection,
                                  Vec3 direction, Argb color, LightMode mode, int32_t lifetime_ticks) {
    const LightHandle handle = light_Create(far_plane, position, lifetime_ticks, color, mode);
    if (WorldLight* light = Find(handle)) {
        light->is_projector = true;
        light->projection = {projection, vec_Normalize(direction), math_FixToFloat(near_plane),
                             math_FixToFloat(far_plane)};
    }
    return handle;
}

void light_Free(LightHandle handle) {
    if (WorldLight* light = Find(handle)) *light = {};
}

void light_Move(LightHandle handle, FixVec3 position) {
    if (WorldLight* light = Find(handle)) Place(*light, position);
}

void light_SetFlags(FlagSet<LightFlag> clear, LightHandle handle, FlagSet<LightFlag> set) {
    WorldLight* light = Find(handle);
    if (!light) return;
    light->flags.Clear(clear);
    light->flags.Set(set);
    if (!light->flags.Has(LightFlag::kInUse)) *light = {};
}

void light_SetTimer(LightHandle handle, LightMode mode, int32_t ticks) {
    WorldLight* light = Find(handle);
    if (!light) return;
    light->mode = mode;
    light->remaining = light->total = ticks;
}

void light_SetAnimator(LightHandle handle, const GpmColorController* animator) {
    if (WorldLight* light = Find(handle)) light->animator = animator;
}

void light_SetOwner(LightHandle handle, const DCB* owner, int32_t room) {
    WorldLight* light = Find(handle);
    if (!light) return;
    light->owner = owner;
    light->owner_room = room;
}

void light_SetIntensity(LightHandle handle, float intensity) {
    WorldLight* light = Find(handle);
    if (!light) return;
    light->intensity = intensity;
    light->flags.SetIf(intensity < kLeastIntensity, LightFlag::kDark);
}

const WorldLight* light_Find(LightHandle handle) { return Find(handle); }

const WorldLight* light_FindShining(LightHandle handle) {
    const WorldLight* light = Find(handle);
    return light && light->Shines() ? light : nullptr;
}

std::span<const WorldLight> light_Records() { return Records(); }

bool light_IsProjector(LightHandle handle) {
    const WorldLight* light = Find(handle);
    return light && light->is_projector;
}

bool light_LightsModels(LightHandle handle) {
    const WorldLight* light = Find(handle);
    return light && !light->flags.Has(LightFlag::kSparesModels);
}

bool light_LightsTerrain(LightHandle handle) {
    const WorldLight* light = Find(handle);
    return light && !light->flags.Has(LightFlag::kSparesTerrain);
}

Vec3 light_CurrentColor(const WorldLight& light) {
    const auto tinted = [](Vec3 color, const Vec4& by) { return Vec3{color.x * by.x, color.y * by.y, color.z * by.z}; };
    const Vec3 color = tinted(light.color * light.intensity, RenderContext.color_gain);
    if (!light.animator) return color;
    light_PickFlicker(light);
    return tinted(color, modelgpm_EvalColorCtrl(*light.animator));
}

void light_PickFlicker(const WorldLight& light) {
    ControlRegisters[ControlDriver("FLICKER")].value = RenderContext.flicker[light_FlickerPhase(light.position)];
}

int light_FlickerPhase(FixVec3 at) {
    // Height counts half as much, on purpose.
    return ((at.x >> 14) + (at.y >> 14) + (at.z >> 15) + RenderContext.flicker_index) & 255;
}

void light_SetOwnerContext(const DCB* object, int32_t sub_object) { g_level.owner = {object, sub_object}; }
void light_SetInteriorContext(const DCB* building, int32_t room) { g_level.interior = {building, room}; }
void light_ClearContexts() { g_level.owner = g_level.interior = {}; }

bool light_IsInContext(LightHandle handle) {
    const WorldLight* light = Find(handle);
    if (!light) return false;
    if (!light->owner) return true;
    const LightContext &owner = g_level.owner, &interior = g_level.interior;
    if (light->owner != interior.object) return light->owner == owner.object;

    // Without a room it is the building itself that is being drawn, and its sub-objects are its rooms.
    return light->owner_room == (interior.number != 0 ? interior.number : owner.number);
}

void light_SetSuppressed(bool suppressed) { g_level.suppressed = suppressed; }
bool light_IsSuppressed() { return g_level.suppressed; }

void light_SetTint(Argb color) {
    const Vec3 tint = Channels(color, 64);
    RenderContext.color_gain = {tint.x, tint.y, tint.z, 1};
}

void light_SetTerrainCompensation(Argb color) { g_terrain_compensation = Channels(color, 128); }
Vec3 light_TerrainCompensation() { return g_terrain_compensation; }

void light_SetGroupSwitch(bool on, int group) {
    if (group >= 0 && group < std::ssize(g_level.switches)) g_level.switches[group] = on ? kFixOne : 0;
}

LightSwitches light_SaveSwitches() { return g_level.switches; }
void light_RestoreSwitches(const LightSwitches& switches) { g_level.switches = switches; }

int32_t light_SwitchMask() {
    int32_t mask = 0;
    for (size_t group = 0; group < g_level.switches.size(); ++group) mask |= (g_level.switches[group] != 0) << group;
    return mask;
}

void light_SetSwitchesByMask(int32_t mask) {
    for (int group = 0; group < std::ssize(g_level.switches); ++group) light_SetGroupSwitch(mask >> group & 1, group);
}

void light_UpdateTimers() {
    while (g_level.used > 0 && Records().back().flags.Empty()) --g_level.used;
    for (WorldLight& light : Records()) CountDown(light);
}

void light_FrameUpdate() {
    ++g_level.frames;
    int slots_taken = 0;
    for (WorldLight& light : Records())
        light.projector_slot = light.is_projector && slots_taken < kProjectorSlots ? slots_taken++ : kNoProjectorSlot;

    for (size_t group = 0; group < g_level.switches.size(); ++group)
        ControlRegisters[ControlDriver("LIGHTSWITCH0") + group].value = g_level.switches[group];
    light_FillTextureSlots();
}

void light_EndFrame() {
    for (WorldLight& light : Records()) {
        if (light.mode == LightMode::kOneFrame) {
            light.flags.Set(LightFlag::kDark);
            light.intensity = 0;
        } else if (light.mode == LightMode::kFadeOnceSeen) {
            light.mode = LightMode::kFadeAndStay;
            light.total = light.remaining;
        }
    }
}

uint32_t light_FrameCount() { return g_level.frames; }

uint32_t light_TableAge() { return g_table_age; }

void light_ClearAll() {
    ++g_table_age;
    light_DisableEnabled();
    g_level = {};
}

void light_InitTextures() {
    light_ClearAll();
    light_BuildTextures();
}

void light_ReleaseAll() {
    light_DisableEnabled();
    light_FreeProjectorTargets();
    light_FreeTextures();
    g_level.used = 0;
    ++g_table_age;
}
