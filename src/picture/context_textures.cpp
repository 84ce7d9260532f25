// picture/context_textures.cpp
//
// The render context's cubes and small textures.
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "core/files/file.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/env_cube.h"
#include "platform/gfx/device.h"
#include "render/context.h"

namespace {

constexpr int kHighlightCubeEdge = 128;
constexpr int kCubeStages = 4;  // the texture stages that a cube may be bound to

constexpr EnvCubeLight kHighlights[] = {
    {{0, 0, -1}, 0xFFFFFF, 1.4f, 800},  // the sun itself
    {{0, 0, -1}, 0xFFF8F0, 0.08f, 40},  // and its glow
};

GEnvCube* MakeCube(int edge, GFormatIndex format, GDepth depth) {
    GEnvCube* cube = GLib::NewEnvCube(edge, format, depth);
    cube->Create();
    return cube;
}

template <class PixelAt>
GTex2D* MakeTexture(const char* name, int side, uint32_t flags, PixelAt pixel_at) {
    std::vector<Argb> pixels;
    for (int row = 0; row < side; ++row) {
        for (int column = 0; column < side; ++column) pixels.push_back(pixel_at(column, row));
    }
    return GLib::CreateTextureFromMemory(name, pixels, GFormatIndex::Argb, side, side, flags);
}

Argb PhongColor(int column) {
    const auto power = [column](int exponent) { return static_cast<Argb>(255 * std::pow(column / 255.0, exponent)); };
    return power(4) << 16 | power(16) << 8 | power(64);
}

}  // namespace

void render_CreateCubeMaps() {
    render_ReleaseCubeMaps();  // a menu page may have made its own
    RenderContextState& context = RenderContext;
    const int detail = context.cube_detail;
    const int reflection_edge = detail == 0 ? 64 : detail == 2 ? 256 : 128;
    const int normalize_edge = detail == 0 ? 64 : detail == 1 ? 128 : 256;
    context.reflection_cube = MakeCube(reflection_edge, GFormatIndex::BackBuffer, GDepth::Own);
    context.highlight_cube = MakeCube(kHighlightCubeEdge, GFormatIndex::Argb, GDepth::None);
    context.normalize_cube = MakeCube(normalize_edge, GFormatIndex::Argb, GDepth::None);
    render_InitCubeLighting();
}

void render_InitCubeLighting() {
    RenderContextState& context = RenderContext;
    context.textures_changed = true;
    if (!context.caps.Has(kCapsHardwareTransform) || !context.caps.cube_maps) return;
    if (context.normalize_cube) context.normalize_cube->FillNormalize();
    if (context.highlight_cube) context.highlight_cube->FillFromLights(kHighlights);
}

void render_LoadEnvCubeFile(std::string_view path) {
    if (!RenderContext.reflection_cube) return;
    const MemBytes file = file_Load(path);
    if (!file) return;
    RenderContext.reflection_cube->LoadFromMemory(file);
    RenderContext.textures_changed = true;
}

void render_ReleaseCubeMaps() {
    if (gfx::Device* device = GLib::GetDevice()) {
        for (int stage = 0; stage < kCubeStages; ++stage) device->SetTexture(stage, nullptr);
    }
    for (GEnvCube** cube :
         {&RenderContext.reflection_cube, &RenderContext.highlight_cube, &RenderContext.normalize_cube}) {
        if (*cube) GLib::FreeEnvCube(std::exchange(*cube, nullptr));
    }
}

void render_DrawCubeFaceBackground(int width, int height) {
    gfx::Device* device = GLib::GetDevice();
    if (!device) return;
    const auto corner = [&](float u, float v) {
        return GVertex2D{
            .x = u * width, .y = v * height, .z = 0.5f, .rhw = 0.5f, .diffuse = 0xFF606060, .u0 = u, .v0 = v};
    };
    const GVertex2D quad[] = {corner(0, 0), corner(1, 0), corner(0, 1), corner(1, 1)};

    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), kMatNoDepth);
    device->SetRenderState(gfx::RS::SrcBlend, gfx::Blend::DestColor);
    device->SetRenderState(gfx::RS::DestBlend, gfx::Blend::Zero);
    GLib::DrawPrimitive(gfx::Prim::TriangleStrip, quad);
    // Back to what the material cache believes the device has.
    device->SetRenderState(gfx::RS::SrcBlend, gfx::Blend::SrcAlpha);
    device->SetRenderState(gfx::RS::DestBlend, gfx::Blend::InvSrcAlpha);
}

void render_LoadGsys() {
    RenderContextState& context = RenderContext;
    context.clip_texture = MakeTexture("GSysClip", 4, kTexNoEffect | kTexOneLevel | kTexPointFilter | kTexClamp,
                                       [](int column, int) -> Argb { return column < 2 ? 0x007F7F7F : 0xFF7F7F7F; });
    context.gray_texture = MakeTexture("GSysGray", 4, 0, [](int, int) -> Argb { return 0xFF808080; });
    std::array<Argb, 256> phong;
    for (int column = 0; Argb & color : phong) color = PhongColor(column++);
    context.phong_texture = MakeTexture("gsys_phong", phong.size(), kTexNoEffect | kTexClamp, [&](int column, int row) {
        return static_cast<Argb>(row) << 24 | phong[column];
    });
    context.textures_changed = true;
}

void render_ReleaseGlibObjects() {
    for (GHeld<GTex2D>* texture :
         {&RenderContext.clip_texture, &RenderContext.gray_texture, &RenderContext.phong_texture}) {
        GLib::FreeTexture(std::exchange(*texture, {}).Get());
    }
}
