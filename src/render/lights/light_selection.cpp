// render/lights/light_selection.cpp
#include "render/lights/light_selection.h"

#include <algorithm>
#include <vector>

#include "core/math/math.h"
#include "core/math/math_float.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"

namespace {

constexpr size_t kMaxSelected = 64;
constexpr float kDeviceLightGain = 1.5f;
constexpr float kRangePerRadius = 1.25f;  // though it is looked for only within its radius, on purpose
constexpr float kDimmingAtRange = 15;     // there a light is divided by 1 + this

std::array<LightHandle, kMaxSelected> g_selected;
size_t g_selected_count = 0;
std::vector<LightHandle> g_enabled;  // exactly those that are switched on

bool Touches(const WorldLight& light, FixVec3 min, FixVec3 max) {
    return light.box_min.x <= max.x && light.box_max.x >= min.x && light.box_min.y <= max.y &&
           light.box_max.y >= min.y && light.box_min.z <= max.z && light.box_max.z >= min.z;
}

// 16.16.
uint64_t SquaredDistanceToCentre(FixVec3 point, FixVec3 min, FixVec3 max) {
    const auto along = [](int64_t at, int64_t low, int64_t high) {
        const uint64_t distance = std::abs(at - ((low + high) >> 1));
        return (distance * distance + kFixOne / 2) >> 16;
    };
    return along(point.x, min.x, max.x) + along(point.y, min.y, max.y) + along(point.z, min.z, max.z);
}

void Select(FixVec3 min, FixVec3 max, size_t most_candidates) {
    struct Candidate {
        uint64_t distance;
        LightHandle handle;
        auto operator<=>(const Candidate&) const = default;
    };
    std::array<Candidate, kMaxSelected> candidates;
    size_t count = 0;

    const std::span<const WorldLight> lights = light_Records();
    for (size_t index = 0; index < lights.size() && count < most_candidates; ++index) {
        if (!lights[index].Shines() || !Touches(lights[index], min, max)) continue;
        candidates[count++] = {SquaredDistanceToCentre(lights[index].position, min, max), light_HandleOf(index)};
    }
    std::sort(candidates.begin(), candidates.begin() + count);
    for (size_t i = 0; i < count; ++i) g_selected[i] = candidates[i].handle;
    g_selected_count = count;
}

void SwitchOnDevice(LightHandle handle, bool on) {
    if (gfx::Device* device = GLib::GetDevice()) device->EnableLight(kFirstWorldLightSlot + light_IndexOf(handle), on);
}

void DisableOne(LightHandle handle) {
    SwitchOnDevice(handle, false);
    std::erase(g_enabled, handle);
}

float RangeOf(const WorldLight& light) { return math_FixToFloat(light.radius) * kRangePerRadius; }
float QuadraticDimming(const WorldLight& light) { return kDimmingAtRange / (RangeOf(light) * RangeOf(light)); }

}  // namespace

void light_SelectForBox(FixVec3 box_min, FixVec3 box_max) {
    light_ClearSelection();
    if (light_IsSuppressed()) return;
    Select(box_min, box_max, kMaxSelected - 1);  // one fewer than light_FindInBox, on purpose
    light_DisableD3DLights();
    for (size_t i = 0; i < g_selected_count && i < kMaxEnabledLights; ++i) light_EnableOne(g_selected[i]);
}

std::span<const LightHandle> light_FindInBox(FixVec3 box_min, FixVec3 box_max, int maximum) {
    light_ClearSelection();
    if (!light_IsSuppressed()) Select(box_min, box_max, kMaxSelected);
    return light_Selected().first(std::clamp<int>(maximum, 0, g_selected_count));
}

std::span<const LightHandle> light_Selected() { return std::span(g_selected).first(g_selected_count); }
void light_ClearSelection() { g_selected_count = 0; }

void light_FilterSelected() {
    int switched_on = 0;
    for (const LightHandle handle : light_Selected()) {
        if (switched_on < kMaxEnabledLights && light_IsInContext(handle)) {
            light_EnableOne(handle);
            ++switched_on;
        } else {
            DisableOne(handle);
        }
    }
}

void light_SetD3DLights() {
    gfx::Device* device = GLib::GetDevice();
    if (!device) return;
    for (int index = 0; index < std::ssize(light_Records()); ++index) {
        if (const auto light = light_GetDeviceLight(index)) device->SetLight(kFirstWorldLightSlot + index, *light);
    }
}

void light_EnableOne(LightHandle handle) {
    if (!light_Find(handle)) return;
    SwitchOnDevice(handle, true);
    if (std::ranges::find(g_enabled, handle) == g_enabled.end()) g_enabled.push_back(handle);
}

void light_DisableD3DLights() {
    for (const LightHandle handle : g_enabled) SwitchOnDevice(handle, false);
    g_enabled.clear();
}

void light_DisableEnabled() {
    light_DisableD3DLights();
    light_ClearSelection();
}

std::optional<gfx::Light> light_GetDeviceLight(int index) {
    const WorldLight* light = light_FindShining(light_HandleOf(index));
    if (!light) return std::nullopt;
    const Vec3 color = light_CurrentColor(*light) * kDeviceLightGain;
    const Vec3 at = math_VecToD3D(light->position);
    return gfx::Light{.type = gfx::LightType::Point,
                      .diffuse = {color.x, color.y, color.z, 0},
                      .position = {at.x, at.y, at.z},
                      .direction = {0, 0, 0},
                      .range = RangeOf(*light),
                      .attenuation = {1, 0, QuadraticDimming(*light)}};
}

std::optional<LightShaderParams> light_GetShaderParams(LightHandle handle) {
    const WorldLight* light = light_FindShining(handle);
    if (!light) return std::nullopt;
    const Vec3 color = light_CurrentColor(*light);
    const Vec3 at = math_VecToD3D(light->position);
    return LightShaderParams{{at.x, at.y, at.z, 1 / math_FixToFloat(light->radius)},
                             {color.x, color.y, color.z, 1},
                             {1, 0, QuadraticDimming(*light), 1}};
}
