// terrain/water/water.cpp
#include "terrain/water/water.h"

#include "characters/world_update.h"
#include "effects/effect_graphics.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/render_target.h"
#include "menus/game_cfg.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/view.h"
#include "terrain/shader_texts.h"
#include "terrain/sky/env_def.h"
#include "terrain/water/water_reflection.h"
#include "terrain/water/water_rows.h"
#include "terrain/water/water_surface.h"
#include "terrain/water/water_waves.h"

namespace {

// How one pass looks from either side.
struct Look {
    GMaterial *from_above = nullptr, *from_below = nullptr;
    gfx::Ref<gfx::Shader> shader;
};

struct WaterGraphics {
    GTex2D *waves = nullptr, *bumps = nullptr;
    Look normal, dark;  // there is a dark one only with shaders
};

WaterGraphics g_water;
WaveField<uint8_t> g_phases;
WavePictures g_pictures;

// The water's light is added; its alpha is what remains of the ground below.
constexpr GBlend kOverTheGround = BlendWith(gfx::Blend::One, gfx::Blend::SrcAlpha);

constexpr GStageSetup kMirrorTimesWaves = {
    .stage_count = 2,
    .blend = kOverTheGround,
    .stages = {{.alpha = Combine(gfx::TexOp::SelectArg1, gfx::kArgTexture, gfx::kArgDiffuse),
                .color = Combine(gfx::TexOp::Modulate2x, gfx::kArgTexture, gfx::kArgDiffuse)},
               {.alpha = Combine(gfx::TexOp::Modulate, gfx::kArgTexture, gfx::kArgDiffuse),
                .color = Combine(gfx::TexOp::Modulate2x, gfx::kArgTexture, gfx::kArgCurrent)}},
};

Look PlainLook() {
    GTexRT* mirror = water_ReflectionTarget();
    return {
        GLib::CreateCustomMaterial(mirror, g_water.waves, kMirrorTimesWaves, kMatClampStage0 | kMatFog | kMatSpecular),
        GLib::CreateMaterial2(mirror, g_water.waves, kMatClampStage0 | kMatFog | kMatTinted, kSecondOwnAlpha)};
}

Look ShadedLook(std::string_view shader_text) {
    Look look = {.shader = GLib::GetDevice()->CreateShader(shader_text)};
    const auto material = [&](GBlend blend, uint32_t flags) {
        return GLib::CreateShaderMaterialTex({g_water.bumps, nullptr, water_ReflectionTarget(), g_water.waves},
                                             {.blend = blend, .pixel_shader = look.shader.get()}, flags);
    };
    look.from_above = material(kOverTheGround, kMatFog | kMatSpecular);
    look.from_below = material(kBlendOff, kMatFog);
    return look;
}

GTex2D* CreateWaveTexture(const char* name, const WaveField<Argb>& pixels) {
    return GLib::CreateTextureFromMemory(name, pixels, GFormatIndex::Argb, kWaveSide, kWaveSide, kTexOneLevel);
}

bool EyeIsOnThatSide(WaterPass pass) {
    return pass.from_below ? SceneCamera.position.z < EnvDef.water_level : SceneCamera.position.z > EnvDef.water_level;
}

}  // namespace

void water_Draw(WaterPass pass) {
    render_DefaultStates();
    render_ResetFogState();
    const Look& look = pass.dark_pass ? g_water.dark : g_water.normal;
    if (EnvDef.water_level == 0 || !EyeIsOnThatSide(pass) || !look.from_above) return;

    water_Animate(g_phases, WorldTicks, g_pictures);
    GLib::SetTextureBits(g_water.waves, g_pictures.waves);
    GLib::SetTextureBits(g_water.bumps, g_pictures.bumps);

    GLib::SetFogMode(kFogNear + (pass.dark_pass ? kFogBlack : kFogOwnColor));
    GLib::SelectMaterial(pass.from_below ? look.from_below : look.from_above, kMatNoCull);
    GLib::SetAlphaTest(0x20);
    if (look.shader) {
        water_DrawSurfacePS(pass);
    } else {
        water_DrawSurfaceFF(pass.from_below, WorldTicks);
    }
    if (!pass.from_below && !pass.dark_pass) ripple_DrawAll();
}

GTex2D* water_GetWaveTexture() { return g_water.waves; }

void water_DrawTargetDebug() {
    GTexRT* target = water_ReflectionTarget();
    if (!target) return;
    GMaterial* material = GLib::CreateMaterialStaged(target, kMatTintedBlended);
    const auto far_corner = static_cast<float>(32 + target->Width());
    GLib::SetDrawColor(0xE0808080);
    GLib::SetDrawDepth(0.5f);
    GLib::SelectMaterial(material, kMatNoDepth);
    GLib::DrawRect(kWholeTexture, {32, 32, far_corner, far_corner});
    GLib::FreeMaterial(material);
}

void water_DrawHorizonDebug() {
    const std::optional<ScreenLine> line = water_FindHorizon(math_FixToFloat(EnvDef.water_level));
    if (!line) return;
    const int x0 = math_Trunc(line->left.x), y0 = math_Trunc(line->left.y), x1 = math_Trunc(line->right.x) - 1,
              y1 = math_Trunc(line->right.y);
    GLib::SetDrawColor(0xFFFF0000);
    GLib::SetDrawDepth(0.9f);
    GLib::DrawLine(x0, y0, x1, y1);
    GLib::DrawLine(x0, y0 - 4, x0, y0 + 4);
    GLib::DrawLine(x1, y1 - 4, x1, y1 + 4);
}

void water_CreateShaders() {
    water_FreeTextures();
    if (!GLib::GetDevice()) return;
    int32_t& quality = GameCfg.quality.water_quality;
    if (quality > 1 && !GLib::GetDisplayCaps().Has(kCapsPixelShaders)) quality = 1;

    g_phases = water_InitWaves();
    water_Animate(g_phases, WorldTicks, g_pictures);
    g_water.waves = CreateWaveTexture("w2a", g_pictures.waves);
    g_water.bumps = CreateWaveTexture("w2b", g_pictures.bumps);
    g_water.normal = quality > 1 ? ShadedLook(kWaterPixelShader1) : PlainLook();
    if (quality > 1) g_water.dark = ShadedLook(kWaterPixelShader2);
}

void water_FreeTextures() {
    for (const Look* look : {&g_water.normal, &g_water.dark}) {
        GLib::FreeMaterial(look->from_above);
        GLib::FreeMaterial(look->from_below);
    }
    GLib::FreeTexture(g_water.waves);
    GLib::FreeTexture(g_water.bumps);
    g_water = {};
}
