// terrain/water/water.cpp
#include "terrain/water/water.h"

#include <utility>

#include "characters/world_update.h"
#include "core/math/geometry.h"
#include "effects/effect_graphics.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/render_target.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/view.h"
#include "settings/game_cfg.h"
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

struct Sight {
    FixVec3 eye, ahead;
    int32_t field_of_view;
};

// Whether the surface was seen, as far as the card has told, and by which camera.
struct WaterSight {
    gfx::Ref<gfx::SightQuery> query;
    bool is_asked = false, was_seen = true;
    Sight asked = {}, answered = {};
    int surfaces = 0;  // drawn in this frame; a second view of the world may see what the first does not
};

WaterGraphics g_water;
WaterSight g_sight;
WaveField<uint8_t> g_phases;
WavePictures g_pictures;
uint32_t g_waves_tick;  // of the game's time, at which they last moved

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

Sight CurrentSight() {
    const auto& ahead = SceneCamera.view.m[0];
    return {SceneCamera.position, {ahead[0], ahead[1], ahead[2]}, SceneCamera.fov};
}

// So little that next to nothing can have come into sight.
bool HasHardlyMoved(const Sight& from, const Sight& to) {
    constexpr int32_t kStep = 2 * kFixOne, kTurn = kRotOne / 16;
    return from.field_of_view == to.field_of_view && math_WithinBox(to.eye - from.eye, kStep) &&
           math_WithinBox(to.ahead - from.ahead, kTurn);
}

// Once a tick however many views there are, and not where no water is seen. A diver sees them on the ground.
void MoveWaves(bool from_below) {
    if (!g_sight.was_seen && !from_below) return;
    if (std::exchange(g_waves_tick, WorldTicks) == WorldTicks) return;
    water_Animate(g_phases, WorldTicks, g_pictures);
    GLib::SetTextureBits(g_water.waves, g_pictures.waves);
    GLib::SetTextureBits(g_water.bumps, g_pictures.bumps);
}

void DrawSurface(WaterPass pass, bool shaded) {
    const bool asks = !pass.dark_pass && g_sight.surfaces++ == 0 && !g_sight.is_asked && g_sight.query;
    if (asks) {
        g_sight.is_asked = true;
        g_sight.asked = CurrentSight();
        g_sight.query->Begin();
    }
    if (shaded) {
        water_DrawSurfacePS(pass);
    } else {
        water_DrawSurfaceFF(pass.from_below, WorldTicks);
    }
    if (asks) g_sight.query->End();
}

}  // namespace

bool water_MayBeSeen() {
    const bool one_view = std::exchange(g_sight.surfaces, 0) == 1;
    if (g_sight.is_asked) {
        if (const std::optional<bool> answer = g_sight.query->WasSeen()) {
            g_sight.is_asked = false;
            g_sight.was_seen = *answer;
            g_sight.answered = g_sight.asked;
        }
    }
    return g_sight.was_seen || !one_view || !HasHardlyMoved(g_sight.answered, CurrentSight());
}

void water_Draw(WaterPass pass) {
    render_DefaultStates();
    render_ResetFogState();
    const Look& look = pass.dark_pass ? g_water.dark : g_water.normal;
    if (EnvDef.water_level == 0 || !EyeIsOnThatSide(pass) || !look.from_above) return;

    MoveWaves(pass.from_below);
    GLib::SetFogMode(kFogNear + (pass.dark_pass ? kFogBlack : kFogOwnColor));
    GLib::SelectMaterial(pass.from_below ? look.from_below : look.from_above, kMatNoCull);
    GLib::SetAlphaTest(0x20);
    DrawSurface(pass, look.shader != nullptr);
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

int water_Quality() { return GLib::GetDisplayCaps().Has(kCapsPixelShaders) ? GameCfg.quality.water_quality : 1; }

void water_CreateShaders() {
    water_FreeTextures();
    if (!GLib::GetDevice()) return;

    g_sight = {.query = GLib::GetDevice()->CreateSightQuery()};
    g_phases = water_InitWaves();
    water_Animate(g_phases, WorldTicks, g_pictures);
    g_water.waves = CreateWaveTexture("w2a", g_pictures.waves);
    g_water.bumps = CreateWaveTexture("w2b", g_pictures.bumps);
    const bool shaded = water_Quality() > 1;
    g_water.normal = shaded ? ShadedLook(kWaterPixelShader1) : PlainLook();
    if (shaded) g_water.dark = ShadedLook(kWaterPixelShader2);
}

void water_FreeTextures() {
    for (const Look* look : {&g_water.normal, &g_water.dark}) {
        GLib::FreeMaterial(look->from_above);
        GLib::FreeMaterial(look->from_below);
    }
    GLib::FreeTexture(g_water.waves);
    GLib::FreeTexture(g_water.bumps);
    g_water = {};
    g_sight = {};
}
