// render/lights/light_selection.h
//
// Which world lights reach a model, a patch of ground or a shadow, and how the device learns of them.
// Once a frame light_SetD3DLights describes all lights to the device; before each thing is drawn, a selection finds the
// few that matter to it. A selection holds until the next one.
#pragma once

#include <optional>
#include <span>

#include "platform/gfx/states.h"
#include "render/lights/lights.h"

inline constexpr int kFirstWorldLightSlot = 6;  // of the device's; those below are the scene's
inline constexpr int kMaxEnabledLights = 4;

// Selects the lights that touch the box, and leaves only the nearest four of them switched on.
void light_SelectForBox(FixVec3 box_min, FixVec3 box_max);

// Selects without touching the device, and answers the nearest `maximum`.
std::span<const LightHandle> light_FindInBox(FixVec3 box_min, FixVec3 box_max, int maximum);

// Nearest first. Of a crowd, only the first 63 or 64 in the table are looked at.
std::span<const LightHandle> light_Selected();
void light_ClearSelection();

// Leaves only the nearest four switched on that are selected and in context.
void light_FilterSelected();

void light_SetD3DLights();
void light_EnableOne(LightHandle handle);
void light_DisableD3DLights();  // all of them
void light_DisableEnabled();    // the same, and ends the selection

// Nothing for a light that does not shine.
std::optional<gfx::Light> light_GetDeviceLight(int index);

struct LightShaderParams {
    Vec4 position;  // w: 1 / radius
    Vec4 color;
    Vec4 attenuation;  // the light is divided by x + y d + z d^2
};
std::optional<LightShaderParams> light_GetShaderParams(LightHandle handle);
