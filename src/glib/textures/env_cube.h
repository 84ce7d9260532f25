// glib/textures/env_cube.h
//
// Cube textures: what surrounds a model, looked up by direction. A cube is loaded from a file, rendered from the
// scene a face at a time, or computed. A loaded one never changes again; the others are empty after a device reset
// until their owner fills them anew.
#pragma once

#include "core/types.h"
#include "glib/textures/render_target.h"

struct EnvCubeLight {
    Vec3 direction;   // the way the light travels
    gfx::Argb color;  // alpha is not read
    float intensity;
    int32_t exponent;  // the higher, the smaller the highlight
    bool operator==(const EnvCubeLight&) const = default;
};

class GEnvCube : public GTexture {
public:
    // Clears and draws the scene for one face: 0 to 5 are +X, -X, +Y, -Y, +Z, -Z.
    using DrawFace = void (*)(const Mat4& view, int face, int edge);

    GEnvCube(int edge, GFormatIndex format, GDepth depth);

    // Makes the device's objects. After a failure the cube is empty, and filling it does nothing.
    GResult Create();

    // From a DDS cube file. The cube counts as loaded even when that fails.
    GResult LoadFromMemory(std::span<const uint8_t> file);
    bool IsLoaded() const { return loaded_; }

    // Every texel gets its own direction as a colour.
    void FillNormalize();
    // Every texel gets the highlights that a mirror would show in its direction.
    void FillFromLights(std::span<const EnvCubeLight> lights);

    // Draws the next face as seen from `eye`; six calls make a cube. Target, viewport and transforms are put back.
    void RenderFaces(const Vec3& eye, DrawFace draw_face);

    // Something has been drawn that mirrors it. Whoever fills it now and then may ask first, and clears this.
    bool was_mirrored = false;

    static void PreResetCB();
    static void PostResetCB();

private:
    bool IsFillable() const { return texture_ && !loaded_; }
    void Release();

    GFormatIndex format_index_;
    bool own_depth_;
    bool loaded_ = false;
    int next_face_ = 0;
    std::shared_ptr<gfx::Surface> depth_surface_;
};

namespace GLib {

// For the caller to Create or to load. GLib::FreeTexture frees it too.
GEnvCube* NewEnvCube(int edge, GFormatIndex format, GDepth depth);

// GERR_FAIL for what is not a live cube.
GResult FreeEnvCube(GTexture* cube);

}  // namespace GLib
