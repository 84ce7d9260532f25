// render/lights/light_textures.cpp
#include "render/lights/light_textures.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/drawing/shader_texts.h"

namespace {

constexpr int kFalloffSize = 64;
constexpr int kRampWidth = 64, kRampHeight = 8;
constexpr int kCoronaSize = 128;
constexpr int kShaderPassTextures = 4;

gfx::Ref<gfx::Shader> g_terrain_shader;

Argb Byte(double share) { return static_cast<Argb>(std::clamp(255 * share, 0.0, 255.0)); }
Argb Grey(Argb value, Argb alpha = 255) { return alpha << 24 | value * 0x010101; }

bool IsEdge(int at, int size) { return at == 0 || at == size - 1; }

// 0 at the centre, 1 in the middle of a side. The border lies beyond.
double SquaredReach(int row, int column) {
    const auto across = [](int at) { return (2.0 * (at - 1) + 1) / (kFalloffSize - 2) - 1; };
    return across(row) * across(row) + across(column) * across(column);
}

Argb FalloffPixel(int row, int column) {
    if (IsEdge(row, kFalloffSize) || IsEdge(column, kFalloffSize)) return 0;
    return Grey(Byte(std::exp(-4 * SquaredReach(row, column))));
}

Argb DiscPixel(int row, int column) { return Byte(1 - SquaredReach(row, column)) * 0x01010101; }

Argb SpotRampPixel(int row, int column) { return Grey(IsEdge(column, kRampWidth) ? 255 : (row + 1) * column / 2); }

Argb DepthWritePixel(int, int column) { return Grey(0, 4 * column); }

Argb DepthTestPixel(int, int column) {
    return column == 0 ? 0 : Grey(Byte(1 - column / (kRampWidth - 1.0)), 4 * column);
}

Argb CoronaPixel(int row, int column) {
    constexpr double kHalf = kCoronaSize / 2;
    if (IsEdge(row, kCoronaSize) || IsEdge(column, kCoronaSize)) return 0;
    return Grey(Byte(0.4 - 0.45 * std::hypot(row / kHalf - 1, column / kHalf - 1)));
}

constexpr uint32_t kLookUpFlags = kTexClamp | kTexOneLevel;

constexpr struct {
    GHeld<GTex2D> LightGraphicsState::*texture;
    const char* name;
    int width, height;
    uint32_t flags;
    Argb (*pixel)(int row, int column);
} kTextures[] = {
    {&LightGraphicsState::falloff, "texlight2d", kFalloffSize, kFalloffSize, kLookUpFlags, FalloffPixel},
    {&LightGraphicsState::spot_disc, "texlightspot2d", kFalloffSize, kFalloffSize, kLookUpFlags, DiscPixel},
    {&LightGraphicsState::spot_ramp, "texlightspot1d", kRampWidth, kRampHeight, kLookUpFlags, SpotRampPixel},
    {&LightGraphicsState::depth_write_ramp, "texdepthgradw", kRampWidth, kRampHeight, kLookUpFlags, DepthWritePixel},
    {&LightGraphicsState::depth_test_ramp, "texdepthgradt", kRampWidth, kRampHeight, kLookUpFlags, DepthTestPixel},
    {&LightGraphicsState::corona_glow, "texlightcrn", kCoronaSize, kCoronaSize, kTexClamp, CoronaPixel},
};

void MakeTextures() {
    for (const auto& recipe : kTextures) {
        std::vector<Argb> pixels;
        for (int row = 0; row < recipe.height; ++row) {
            for (int column = 0; column < recipe.width; ++column) pixels.push_back(recipe.pixel(row, column));
        }
        LightGraphics.*recipe.texture = GLib::CreateTextureFromMemory(recipe.name, pixels, GFormatIndex::Argb,
                                                                      recipe.width, recipe.height, recipe.flags);
    }
}

void ProjectFalloff(GMaterial& material, int first_stage) {
    material.SetStageModes(first_stage, GTexGen::Position2D, kMatrixLightAcross);
    material.SetStageModes(first_stage + 1, GTexGen::Position2D, kMatrixLightUp);
}

GMaterial* MakeFixedPass(uint32_t blend) {
    GMaterial* material = GLib::CreateShaderMaterialStaged(kSlotLightFalloff, kSlotLightFalloff,
                                                           kMatColorTextureDiffuse | blend, kSecondMultiply);
    if (!material) return nullptr;
    material->SetLighting(true);
    ProjectFalloff(*material, 0);
    return material;
}

GMaterial* MakeShaderPass(const GBlend& blend) {
    GMaterial* material = GLib::CreateShaderMaterial({kSlotLightCube, kSlotBump, kSlotLightFalloff, kSlotLightFalloff},
                                                     {.blend = blend, .pixel_shader = g_terrain_shader.get()}, 0);
    if (!material) return nullptr;
    material->SetStageModes(0, GTexGen::Position3D, kMatrixLightVector);
    ProjectFalloff(*material, 2);
    return material;
}

void MakeShaderPasses(gfx::Device& device) {
    const GDisplayCaps caps = GLib::GetDisplayCaps();
    if (!caps.Has(kCapsPixelShaders) || caps.max_simultaneous_textures < kShaderPassTextures) return;
    g_terrain_shader = device.CreateShader(kTerrainLightPixelShader);
    if (!g_terrain_shader) return;
    LightGraphics.shader_pass = {MakeShaderPass(kBlendOff),
                                 MakeShaderPass(BlendWith(gfx::Blend::One, gfx::Blend::One))};
}

void MakeMaterials(gfx::Device& device) {
    constexpr uint32_t kAdded = kMatColorTextureDiffuse | kMatBlendAdd;
    LightGraphicsState& graphics = LightGraphics;
    graphics.fixed_pass = {MakeFixedPass(kMatBlendNone), MakeFixedPass(kMatBlendAdd)};
    MakeShaderPasses(device);
    graphics.spot = GLib::CreateShaderMaterialFlags(kSlotLightFalloff, kSlotLightSpot, kAdded, kSecondSubtract);
    graphics.cone_mask =
        GLib::CreateShaderMaterialKey(kSlotMain, kMatColorTexture | kMatAlphaTexture | kMatBlendMultiply);
    graphics.map_view = GLib::CreateShaderMaterialKey(kSlotMain, kMatColorTexture);
    graphics.corona = GLib::CreateMaterialStaged(graphics.corona_glow.Get(), kAdded | kMatFog);
    if (GMaterial* corona = graphics.corona.Get()) corona->SetLighting(false);
}

}  // namespace

void light_BuildTextures() {
    light_FreeTextures();
    if (!GLib::GetDevice()) return;
    MakeTextures();
    MakeMaterials(*GLib::GetDevice());
    light_FillTextureSlots();
}

void light_FreeTextures() {
    const LightGraphicsState& old = LightGraphics;
    for (const GHeld<GMaterial>& material :
         {old.fixed_pass.first, old.fixed_pass.following, old.shader_pass.first, old.shader_pass.following, old.spot,
          old.corona, old.cone_mask, old.map_view}) {
        if (material.Get()) GLib::FreeMaterial(material.Get());
    }
    for (const auto& recipe : kTextures) {
        if (GTex2D* texture = (old.*recipe.texture).Get()) GLib::FreeTexture(texture);
    }
    LightGraphics = {};
    g_terrain_shader.reset();
    RenderContext.textures_changed = true;
}

void light_FillTextureSlots() {
    GlobalTextures[kSlotLightSpot] = LightGraphics.spot_ramp.Get();
    GlobalTextures[kSlotLightFalloff] = LightGraphics.falloff.Get();
}
