// render/context.h
//
// The render context: what the world's renderers share about the camera, and the few textures that all of them use.
// A pass sets a viewport, then a view, then the default states; the context sends them to the device and keeps them,
// with what follows from them, in `RenderContext` for everybody to read.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "core/types.h"
#include "glib/device/caps.h"
#include "glib/held.h"
#include "platform/gfx/states.h"

class GEnvCube;
class GTexture;

// Stands wherever 1.0 might: the far end of the viewports, and the depth that is cleared to.
inline constexpr float kMaxDepth = 0.999969482421875f;

struct RenderContextState {
    gfx::Viewport viewport;
    float near_plane = 0.2f;  // both count from the next render_SetViewProj on
    float far_plane = 1000;
    float screen_shape = 0.75f;  // height / width of the picture
    float aspect_scale = 1;      // makes that shape of the viewport's

    Mat4 view = kMat4Identity;          // world to camera
    Mat4 inverse_view = kMat4Identity;  // camera to world
    Mat4 projection = kMat4Identity;
    Mat4 view_projection = kMat4Identity;
    Mat4 camera_rotation = kMat4Identity;  // inverse_view without the camera's position

    float fog_start = 0;  // as last handed to the graphics library
    float fog_end = 0;
    float fog_density = 0;  // 0 unless the fog is exponential

    // What the environment says of the view, in the device's axes and metres but for the distance.
    Vec3 to_light = {0, 1, 0};  // towards the sun or the moon
    float water_level = 0;
    int32_t view_distance = INT32_MAX;      // 16.16
    std::array<int32_t, 256> flicker = {};  // of lamps and fires, through the last ticks
    int32_t flicker_index = 0;              // the newest

    Vec4 color_gain = {1, 1, 1, 1};        // the materials' colour scale: the effects' ColorSrcGlobalGain
    GTexture* override_texture = nullptr;  // takes the place of every model's diffuse textures

    // What the effects have not been told yet. Whoever tells them clears the flag.
    bool view_changed = true;
    bool textures_changed = true;
    bool fog_changed = true;
    void MarkAllChanged() { view_changed = textures_changed = fog_changed = true; }

    GDisplayCaps caps;    // as of the last render_ResetTransforms
    int cube_detail = 1;  // 0 to 2; set it before render_CreateCubeMaps

    // Null while they do not exist.
    GEnvCube* reflection_cube = nullptr;  // the surroundings
    GEnvCube* highlight_cube = nullptr;   // a sun's highlight, towards +Z
    GEnvCube* normalize_cube = nullptr;   // each texel is its own direction
    GHeld<GTex2D> clip_texture;           // transparent where u < 0.5, opaque beyond
    GHeld<GTex2D> gray_texture;
    GHeld<GTex2D> phong_texture;  // red, green, blue: u to the powers 4, 16, 64; alpha: v
};

extern RenderContextState RenderContext;

// Call at the start of a mission. The far plane is at least 1.
void render_ResetTransforms(float far_plane);

// Takes the shape of the device's viewport, for a picture of 16:9 when `wide`, else of 4:3.
void render_SetAspect(bool wide);

// Viewports. They differ in their share of the depth buffer.

void render_SetViewport(int x, int y, int width, int height);   // the world
void render_ViewportSky(int x, int y, int width, int height);   // behind it
void render_ViewportNear(int x, int y, int width, int height);  // before it: first-person and HUD models

// Views

// The field of view is the horizontal one of a picture (viewport width x scale_x) by (viewport height x scale_y).
void render_SetViewProj(const Mat4& view, float fov_degrees, float scale_x, float scale_y);

// A 4:3 or 16:9 picture, as render_SetAspect has chosen.
void render_SetViewProjDefault(const Mat4& view, float fov_degrees);

void render_SetViewProjMatrices(const Mat4& view, const Mat4& projection);

// For painting shadows on terrain tiles: the ground from above, `tile_size` to each side of the origin, with everything
// that stands on it slid down along the direction. Depth is 0.0005 x height.
void render_SetTileViewProj(Vec3 direction, float tile_size);

void render_SetWorldMatrix(const Mat4& world);

// States

// Plain texture coordinates, lighting on with a white material, built-in material 1.
void render_DefaultStates();
void render_DisableLighting();

// Fog kinds, as environment files and scripts give them. Any other is linear from start to end.
inline constexpr int kFogExponential = 0;
inline constexpr int kFogLinear = 1;
inline constexpr int kFogFromHalf = 2;     // begins at half the end distance, nearer as `fade` goes from 0 to 1
inline constexpr int kFogFromQuarter = 3;  // likewise, from a quarter

// The range reaches the device with the next GLib::SetFogMode.
void render_SetFog(int kind, float start, float end, float fade);

// Sends the fog range again, and marks everything as unknown to the effects.
void render_ResetFogState();

// The cubes. One that cannot be made is left without a texture.

void render_CreateCubeMaps();
void render_InitCubeLighting();                      // fills two of them; again after every device reset
void render_LoadEnvCubeFile(std::string_view path);  // a fixed reflection; a missing file changes nothing
void render_ReleaseCubeMaps();

// Darkens the current target, a cube face with the sky drawn into it, to 38 %.
void render_DrawCubeFaceBackground(int width, int height);

// The three small textures

void render_LoadGsys();
void render_ReleaseGlibObjects();
