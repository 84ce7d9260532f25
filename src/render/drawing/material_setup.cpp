// render/drawing/material_setup.cpp
#include "render/drawing/material_setup.h"

#include <algorithm>
#include <utility>

#include "core/math/math_float.h"
#include "glib/textures/env_cube.h"
#include "render/context.h"
#include "render/drawing/effect_library.h"
#include "render/lights/light_textures.h"
#include "render/models/control_drivers.h"
#include "render/models/controllers.h"
#include "render/models/gpm_material.h"

namespace {

constexpr uint32_t kBlinkBit = 1024;  // of the clock

void SetTexture(const FxEffect& fx, FxParam slot, GTexture* texture) {
    // Leaves before the count, so a texture that the effect has no slot for is not counted as
    // used. A null texture still empties the slot.
    if (!fx.Has(slot)) return;
    GLib::CountTextureUse(texture);
    fx.Set(slot, texture ? texture->Native() : nullptr);
}

void SetColor(const FxEffect& fx, GpmColorSlot slot, const Vec4& color) {
    if (slot == GpmColorSlot::kReflect) fx.Set(FxParam::kReflectColor, color);
    if (slot == GpmColorSlot::kSelfLum) fx.Set(FxParam::kSelfLumColor, color);
}

// Writes the material's own values into the effect. Colours from controllers are sent after the
// constant ones, so a controller wins where both name the same slot.
void SetMaterial(const FxEffect& fx, const GpmMaterial& material, GTexture* override_texture) {
    // Taken once, so that all animated stages show the same frame. Stages that belong to another
    // frame are skipped below, which lets several of them share one slot.
    const int frame = mdltex_CurrentFrame(material);
    for (const GpmStage& stage : material.Stages()) {
        if (stage.kind == GpmStageKind::kNone || (stage.is_frame && stage.frame != frame)) continue;
        // The caller's texture replaces only stages marked for it, whereas the one in the render
        // context replaces both diffuse slots, in mdltex_SetupStages.
        GTexture* texture = stage.takes_override && override_texture ? override_texture : stage.texture;
        SetTexture(fx, static_cast<FxParam>(stage.kind), texture);
    }

    for (size_t i = 0; i < material.constant_colors.size(); ++i) {
        const gfx::ColorF color = gfx::ToColorF(material.constant_colors[i]);
        // The stored alpha is dropped and 1 sent in its place; colours from controllers go out as
        // evaluated.
        SetColor(fx, material.constant_color_slots[i], {color.r, color.g, color.b, 1});
    }
    for (size_t i = 0; i < material.color_controllers.size(); ++i)
        SetColor(fx, material.color_controller_slots[i], modelgpm_EvalColorCtrl(material.color_controllers[i]));
    fx.Set(FxParam::kAlphaGenValue, modelgpm_EvalScalarCtrl(material.scalar));

    // Spares the matrix calculation for effects that do not transform their texture coordinates.
    if (!fx.Has(FxParam::kMatTexCoord1)) return;
    fx.Set(FxParam::kMatTexCoord1,
           modelgpm_CalcTexMatrix(material.texture_u, modelgpm_ControllerTime(), material.texture_v));
}

void SetSceneTextures(const FxEffect& fx) {
    const std::pair<FxParam, GTexture*> textures[] = {
        {FxParam::kTexCubeNormalize, RenderContext.normalize_cube},
        {FxParam::kTexCubeEnvironment, RenderContext.reflection_cube},
        {FxParam::kTexCubeRotSpecular, RenderContext.highlight_cube},
        {FxParam::kTexPhongMap, RenderContext.phong_texture.Get()},
        {FxParam::kTexClip1D, RenderContext.clip_texture.Get()},
        {FxParam::kTexSpot2D, LightGraphics.spot_disc.Get()},
        {FxParam::kTexDepthGradWrite, LightGraphics.depth_write_ramp.Get()},
        {FxParam::kTexDepthGradTest, LightGraphics.depth_test_ramp.Get()},
        {FxParam::kTexAngleMap, LightGraphics.spot_ramp.Get()},
    };
    for (const auto& [slot, texture] : textures) SetTexture(fx, slot, texture);
}

void SetView(const FxEffect& fx) {
    const RenderContextState& context = RenderContext;
    // Matrices here multiply row vectors, so the last row of the inverse view is the camera's
    // position in the world.
    const auto& eye = context.inverse_view.m[3];
    fx.Set(FxParam::kMatViewProj, context.view_projection);
    fx.Set(FxParam::kMatCamToWorldRot, context.camera_rotation);
    // The order matters: the camera's rotation is applied first, then that of the light.
    fx.Set(FxParam::kMatRotSpecular, math_Mat4MulF(context.camera_rotation, math_MatFromDir(context.to_light)));
    fx.Set(FxParam::kCameraPos, Vec4{eye[0], eye[1], eye[2], 1});
}

void SetFog(const FxEffect& fx) {
    const float range = RenderContext.fog_end - RenderContext.fog_start;
    fx.Set(FxParam::kFogStart, RenderContext.fog_start);
    // From 100 to 300 this gives 1/200 = 0.005. When the end does not lie beyond the start it is
    // 0, which avoids a division by zero.
    fx.Set(FxParam::kFogRangeRecip, range > 0 ? 1 / range : 0);
    fx.Set(FxParam::kFogDensity, RenderContext.fog_density);
}

void SetWorld(const FxEffect& fx, const Mat4& world) {
    fx.Set(FxParam::kMatWorld, world);
    // Each product is worked out only when the effect has a slot for it, since this runs for every
    // batch that brings a matrix.
    if (fx.Has(FxParam::kMatWorldView)) fx.Set(FxParam::kMatWorldView, math_Mat4MulF(world, RenderContext.view));
    if (fx.Has(FxParam::kMatWorldViewProj))
        fx.Set(FxParam::kMatWorldViewProj, math_Mat4MulF(world, RenderContext.view_projection));
    if (fx.Has(FxParam::kMatWorldInvTrans))
        fx.Set(FxParam::kMatWorldInvTrans, math_Mat4TransposeF(math_Mat3InverseF(world)));
}

}  // namespace

int mdltex_CurrentFrame(const GpmMaterial& material) {
    const int frames = material.frame_count;
    if (frames == 0) return 0;
    // With a period of 100 and 8 frames, a clock of 1250 gives 12, and 12 % 8 shows frame 4. The
    // period must not be zero.
    if (material.frame_source == GpmFrameSource::kTime) return ControllerClock / material.frame_period_ms % frames;
    if (material.frame_source != GpmFrameSource::kRegister) return 0;

    const auto [value, mode] = ControlRegisters[material.frame_register];
    // Half of kFixOne with 8 frames gives frame 4. A full kFixOne would give 8, one too many, so
    // the clamp holds it at 7; negative values show frame 0. The product is taken in 64 bits so
    // that it cannot overflow.
    if (mode == RegisterMode::kFraction) return std::clamp<int64_t>(int64_t{frames} * value / kFixOne, 0, frames - 1);
    // The remainder of a negative number is negative in C++, hence the second step: -1 with 8
    // frames becomes 7, the last frame. Other modes show frame 0.
    return mode == RegisterMode::kCount ? (value % frames + frames) % frames : 0;
}

void mdltex_SetupStages(const GpmMaterial& material, const FxEffect& fx, bool with_material, const Mat4* world,
                        GTexture* override_texture) {
    RenderContextState& context = RenderContext;
    if (with_material) SetMaterial(fx, material, override_texture);
    // Comes after the material so that it replaces the diffuse textures just set, and applies even
    // when the material is left out.
    if (context.override_texture) {
        SetTexture(fx, FxParam::kTexDiffuse1, context.override_texture);
        SetTexture(fx, FxParam::kTexDiffuse2, context.override_texture);
    }

    // Each flag is cleared as it is read, so shared values go out once, through whichever effect
    // is set up first after a change.
    if (std::exchange(context.textures_changed, false)) SetSceneTextures(fx);
    if (std::exchange(context.view_changed, false)) SetView(fx);
    if (std::exchange(context.fog_changed, false)) SetFog(fx);
    fx.Set(FxParam::kColorSrcGlobalGain, context.color_gain);
    if (world) SetWorld(fx, *world);
    // The bit flips every 1024 steps of the clock: off from 0 to 1023, on from 1024 to 2047, and
    // so on.
    if (gfx::EffectParameter* blink = fx_TestRelay()) blink->SetBool(ControllerClock & kBlinkBit);
}
