// picture/frame_fx/frame_fx_effects.cpp
//
// The six post effects, each a short list of passes.
#include <algorithm>
#include <cstdlib>

#include "effects/particle_system.h"
#include "effects/trails.h"
#include "glib/device/ghw.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/render_target.h"
#include "picture/frame_fx/frame_fx.h"
#include "picture/frame_fx/frame_fx_state.h"
#include "platform/gfx/device.h"
#include "platform/time.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "terrain/sky/sky.h"
#include "terrain/water/water.h"

namespace {

using Material = FrameFxMaterial;

// Builds each effect from passes that read one FrameFx picture and draw into a small target or,
// without a target, over the current one. The bloom fills target_a itself by way of the alt
// buffer; the distortion and the blurs expect the frame there already, and the green view reads
// the full copy in alt_texture. Passes that need a result of their own go back and forth between
// target_a and target_b, so both hold scratch pictures afterwards.
constexpr float kTexel = 1.0f / kFrameFxSmallSide;
constexpr float kNearlyOpaque = 0.99f;
constexpr float kFadedIn = 0.5f;  // the strength at which the fade blur covers the picture, and begins to widen

// The alpha of the materials that take it from pixel constant 0.
void SetConstantAlpha(float alpha) {
    const float constant[4] = {0, 0, 0, alpha};
    if (gfx::Device* device = GLib::GetDevice()) device->SetPixelConstants(0, constant, 1);
}

// The world's depth buffer stays, so what glows behind scenery stays hidden.
bool DrawGlowSources() {
    gfx::Device* device = GLib::GetDevice();
    // Taken before the alt buffer is selected, as that replaces the current target.
    gfx::Surface* frame = device ? device->GetTarget() : nullptr;
    if (!framefx_SelectAltBuffer()) return false;

    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Solid), kMatNoDepthWrite | kMatNoCull);
    const gfx::Rect screen = GLib::GetViewportRect();
    render_SetViewport(0, 0, screen.right, screen.bottom);
    drawlist_FlushSceneGlow();
    water_Draw({.dark_pass = true});
    render_ViewportSky(0, 0, screen.right, screen.bottom);
    sky_DrawSunMoon(true);
    sky_DrawSunHalo(false, false);
    // The device exists here, since framefx_SelectAltBuffer fails without one. The passes that
    // follow draw to the frame again.
    device->SetTarget(frame);
    return true;
}

// To both sides of the direction.
void BlurGlow(GTexRT* source, GTexRT* target, int angle, bool narrow) {
    GenericTransferPS11({.source = source,
                         .target = target,
                         .narrow = narrow,
                         .material = Material::kGlowBlur,
                         .quad = FrameFxQuad::kBlur,
                         .angle = angle,
                         .angle_step = 180,
                         .count = 2,
                         .scale = kTexel});
}

// From camera space to the texture coordinates of the same place in a small copy of the screen, to be divided by z.
Mat4 ScreenTextureProjection() {
    constexpr float kCentre = 0.5f + kTexel / 2;
    Mat4 matrix = RenderContext.projection;
    for (auto& [x, y, z, w] : matrix.m) {
        // Clip space runs from -1 to 1 and texture space from 0 to 1, with y turned over. After
        // the division the left edge lands at kTexel / 2 and the right edge at 1 + kTexel / 2. The
        // old w goes into z as the divisor.
        x = 0.5f * x + kCentre * w;
        y = -0.5f * y + kCentre * w;
        z = w;
    }
    return matrix;
}

void OfferBackground(GTexRT* picture, const Mat4& projection) {
    Ghw::ResetStateCache();
    GlobalTextures[kSlotDistortion] = picture;
    TexTransforms[kMatrixA] = projection;
}

// A small target takes the plain mean. Without a target the pass goes over the screen with the
// blending material, so the quad's alpha decides where the blur shows.
void BlurTowardsCentre(GTexRT* source, GTexRT* target, float texels) {
    GenericTransferPS11({.source = source,
                         .target = target,
                         .narrow = true,
                         .material = target ? Material::kMean : Material::kEdgeBlended,
                         .quad = FrameFxQuad::kCross,
                         .scale = texels * kTexel});
}

FrameFxPass FadePass(Material material, int angle, float strength, int alpha = 255) {
    // The taps coincide up to strength 0.5, lie one texel out at 1.5, and stop at two texels from
    // 2.5 on.
    const float texels = std::clamp(strength - kFadedIn, 0.0f, 2.0f);
    return {.source = FrameFx.target_a,
            .narrow = true,
            .material = material,
            .angle = angle,
            .scale = texels * kTexel,
            .alpha = alpha};
}

FrameFxPass GreenViewPass(int angle, float scale) {
    GTexRT* frame = FrameFx.alt_texture;
    // Half a texel of the shorter side: 0.5 / 512 for a copy of 1024 by 512. Without a copy it is
    // 0, and Transfer then refuses the pass for want of a source.
    const float base = frame ? 0.5f / std::min(frame->Width(), frame->Height()) : 0;
    return {.source = frame, .base = base, .material = Material::kGreenView, .angle = angle, .scale = scale};
}

// The default colour is neutral, because the material doubles the product. The base is half a
// texel of the 64-texel texture.
FrameFxPass ScanLinesPass(Argb color = 0x808080) {
    return {.source = FrameFx.scan_lines.Get(),
            .base = 1 / 128.0f,
            .material = Material::kScanLines,
            .quad = FrameFxQuad::kOffset,
            .color = color};
}

}  // namespace

void framefx_Bloom() {
    if (!DrawGlowSources() || framefx_ResolveAltBuffer() != FrameCopy::kDone) return;
    // Sideways into target_b, then upright back into target_a, which the last pass reads. Two rows
    // of taps give a square blur for far fewer samples than a full grid.
    BlurGlow(FrameFx.target_a, FrameFx.target_b, 90, true);
    BlurGlow(FrameFx.target_b, FrameFx.target_a, 0, false);
    SetConstantAlpha(0.5f);
    GenericTransferPS11(
        {.source = FrameFx.target_a, .material = Material::kMeanAdded, .angle = 45, .scale = 0.0027621093f});
}

void framefx_DistortParticles() {
    // The taps circle with time, which makes the haze shimmer.
    const int angle = static_cast<int>(pl_Ticks() / 2 % 360) + (std::rand() & 15);
    SetConstantAlpha(kNearlyOpaque);
    GenericTransferPS11({.source = FrameFx.target_a,
                         .target = FrameFx.target_b,
                         .narrow = true,
                         .angle = angle,
                         .scale = 0.0027617188f});

    const Mat4 projection = ScreenTextureProjection();
    // The particles bend the reduced frame, the trails its blurred copy, so the offer is made
    // afresh between them.
    OfferBackground(FrameFx.target_a, projection);
    ptl_DrawDistortion(projection);
    OfferBackground(FrameFx.target_b, projection);
    trail_DrawAll();

    render_DisableLighting();
    Ghw::ResetStateCache();
    render_DefaultStates();
}

// A wide blur is built up from narrower ones, or its four taps would show as four pictures.
void framefx_TimedBlurPS(float strength) {
    GTexRT* latest = FrameFx.target_a;
    GTexRT* spare = FrameFx.target_b;
    // Reads one target and writes the other, then swaps them, so `latest` is the newest picture
    // whether none, one or both of the steps below have run.
    const auto blur_small = [&](float texels) {
        BlurTowardsCentre(latest, spare, texels);
        std::swap(latest, spare);
    };
    // Strength 12 blurs by 0.75 texels, then by 3, and by 12 on the screen; strength 4 by 1 and
    // then 4; below 2 the screen pass does it alone.
    if (strength >= 8) blur_small(strength / 16);
    if (strength >= 2) blur_small(strength / 4);
    BlurTowardsCentre(latest, nullptr, strength);
}

void framefx_Type1FFP(float strength) {
    if (strength < kFadedIn) {
        // Alpha climbs with strength: 0.25 gives 127, and just under 0.5 it is 254, where the
        // opaque pass takes over.
        GenericTransferFFP(FadePass(Material::kMeanBlended, 0, strength, static_cast<int>(strength * 510)));
        return;
    }
    GenericTransferFFP(FadePass(Material::kMean, 60, strength));
    // Each fixed pass has only two taps. This second pair lies at right angles to the first and
    // covers it by half, so all four count about equally.
    GenericTransferFFP(FadePass(Material::kMeanBlended, 150, strength, 128));
}

void framefx_Type1PS(float strength) {
    const bool fading_in = strength < kFadedIn;
    // The same fade as in the fixed form, 0.25 giving 0.5, but four taps to a quad make one pass
    // enough.
    SetConstantAlpha(fading_in ? 2 * strength : kNearlyOpaque);
    GenericTransferPS11(fading_in ? FadePass(Material::kMeanBlended, 0, strength)
                                  : FadePass(Material::kMean, 60, strength));
}

void framefx_GreenTintFFP() {
    GLib::SetMaterialParam(0xFF502060);
    // With scale 0 both taps read the same place, so this form does not soften the picture.
    GenericTransferFFP(GreenViewPass(0, 0));
    // Red and blue of 0x30 are cut to about 38% while green at 0x80 stays whole, which tints the
    // grey picture below.
    GenericTransferFFP(ScanLinesPass(0x308030));
}

void framefx_GreenTintPS() {
    GenericTransferPS11(GreenViewPass(30, 1 / 1024.0f));
    framefx_OpticTintPS();
}

void framefx_OpticTintFFP() { GenericTransferFFP(ScanLinesPass()); }
void framefx_OpticTintPS() { GenericTransferPS11(ScanLinesPass()); }
