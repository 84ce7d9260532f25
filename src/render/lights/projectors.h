// render/lights/projectors.h
//
// The shadow maps of projector lights (light_CreateProjector, render/lights/lights.h). In each frame the first four
// such lights have a map; an effect's projector pass looks up there whether the light reaches a point.
#pragma once

#include "render/lights/light_selection.h"

class GTexture;

inline constexpr int kProjectorMapSize = 512;

void light_CreateProjectorTargets();
void light_FreeProjectorTargets();

// Draws whatever casts shadows, into the current target and with the render context's view.
using DrawCasters = void (*)(const Vec4& depth_plane);

// Call after light_FrameUpdate. The render target is put back; the view is not.
void light_RenderProjectorMaps(DrawCasters draw_casters);

struct ProjectorParams {
    LightShaderParams light;
    Mat4 texture_matrix;  // from the world to the map, projective
    Vec4 depth_plane;     // gives a point of the world 0 at the light's near distance, and 1 at its far one
    GTexture* map;
};

// Nothing for a light that does not shine or has no map.
std::optional<ProjectorParams> light_GetProjectorParams(LightHandle handle);

// For inspection: the maps in a row on the screen, each `spacing` pixels wide.
void light_DrawProjectorTargets(int x, int y, int spacing);
