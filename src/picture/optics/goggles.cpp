// picture/optics/goggles.cpp
#include "picture/optics/goggles.h"

#include "glib/images/image.h"
#include "glib/materials/material.h"
#include "hud/hud_mode.h"
#include "picture/frame_fx/frame_fx_quads.h"
#include "picture/optics/lens.h"
#include "picture/optics/optic_graphics.h"
#include "picture/optics/optics.h"
#include "picture/scene/world_scene.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "terrain/draw.h"
#include "terrain/patches/patch_selection.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/view_model.h"

namespace {

constexpr int32_t kLensFov = 60 * kFixOne;                               // over the zoom
constexpr float kLensGroundDetail = 1.66f, kGogglesGroundDetail = 0.5f;  // level-of-detail multipliers

constexpr int kRimPasses = 8;

using Taps = std::array<FrameFxTap, 4>;

// Runs `draw` in a scene of its own within the target.
void DrawInto(GTexRT* target, Argb clear_color, auto draw) {
    if (!target || target->Select(clear_color, kMaxDepth) != GERR_OK) return;
    if (GLib::BeginScene() == GERR_OK) {
        draw();
        GLib::EndScene();
    }
    target->Deselect();
}

void RenderWorld(const PlayerView& view) {
    const bool through_lens = view.optic == Optic::kScope;
    const GSize size = OpticGraphics.size;
    const ScopedScreen screen(size.width, size.height, through_lens ? 1 : RenderContext.screen_shape);

    const bool plain = view.optic == Optic::kNone || view.optic == Optic::kInset;
    ViewParams params = render_ViewThrough(plain ? Optic::kNone : view.optic);
    if (plain) params.fov = kUnaidedFov;
    if (through_lens) params.fov = kLensFov / player_GetZoomLevel();
    render_PrepareView(params);
    if (!(view.hides & kAreaNoTerrain))
        polytrn_UpdateTiles(polytrn_CameraView(through_lens ? kLensGroundDetail : kGogglesGroundDetail));

    DrawInto(OpticGraphics.full, render_BackgroundColor(), [&] {
        render_DrawWorldView({.draw_ground = through_lens ? render_DrawMagnifiedGround : polytrn_DrawView});
        if (view.optic == Optic::kSights) player_DrawSights();
    });
}

// Each column of the target is the mean of the picture's outer parts in one direction.
void SmearRim() {
    if (!optics_SelectPicture(OpticGraphics.blended, OpticGraphics.full)) return;
    const GSize size = OpticGraphics.edge->GetSize();
    for (int pass = 0; pass < kRimPasses; ++pass) {
        const Argb color = static_cast<Argb>(255 / (pass + 1)) << 24 | 0x3F3F3F;
        optics_DrawBand([&](int step, bool outer) {
            const GPointF from =
                optics_OnCircle({0.5f, 0.5f}, outer ? 0.5f - 0.005f * pass : 0.48f - 0.01f * pass, step);
            return GVertex2D{static_cast<float>(size.width * step / kCircleSteps) - 0.5f,
                             outer ? size.height - 0.5f : -0.5f,
                             kOverlayDepth,
                             1,
                             color,
                             kSpecularNoFog,
                             from.x,
                             from.y};
        });
    }
}

void DrawTapped(GSize size, const Taps& taps) {
    std::array<FrameFxVertexPS, 4> corners;
    for (size_t corner = 0; corner < corners.size(); ++corner) {
        const float u = corner & 1 ? 1 : 0, v = corner & 2 ? 1 : 0;
        corners[corner] = {.x = u * size.width - 0.5f, .y = v * size.height - 0.5f, .taps = taps};
        for (FrameFxTap& tap : corners[corner].taps) tap = {tap.u + u, tap.v + v};
    }
    gfx::Device& device = *GLib::GetDevice();
    device.SetVertexShader(nullptr);
    device.SetVertexFormat(FrameFxVertexPS::kFormat);
    device.DrawUp(gfx::Prim::TriangleStrip, 2, corners.data(), sizeof corners[0]);
}

void BlurToHalf() {
    if (!optics_SelectPicture(OpticGraphics.average, OpticGraphics.full)) return;
    const float reach = 3.0f / OpticGraphics.size.width;
    DrawTapped(OpticGraphics.half->GetSize(), {{{-reach, 0}, {reach, 0}, {0, -reach}, {0, reach}}});
}

void CoverScreen(const GHeld<GMaterial>& material, GTexture* picture, Argb color) {
    if (optics_SelectPicture(material, picture)) optics_DrawRect(GLib::GetViewportRect(), color);
}

void optics_DrawNightVisionFrame() {
    optics_DrawFrame(OpticGraphics.goggles_frame, GLib::GetViewportRect());
    const GImage* scale = OpticGraphics.gain_scale.Get();
    const int height = HudScreen.height;
    const gfx::Rect area = {hud_ScaleX(960), (height + 12) * 32 / kVirtualHeight, hud_ScaleX(1008),
                            (height + 6) * 64 / kVirtualHeight};
    if (scale) scale->DrawStretched(area, kNeutralTint, LocalPlayer.nvg_gain);
}

void optics_DrawNightVision() {
    if (OpticGraphics.has_shaders) {
        CoverScreen(OpticGraphics.green, OpticGraphics.full, 0xFF408040);
        CoverScreen(OpticGraphics.added, OpticGraphics.half, 0xFF808080);
    } else {
        render_ClearView(0xFF084808);
        CoverScreen(OpticGraphics.green, OpticGraphics.full, 0xFF30FF30);
    }
    if (HudLevel != 0) optics_DrawNightVisionFrame();
}

}  // namespace

void optics_RenderNightVision(const PlayerView& view) {
    RenderWorld(view);
    if (view.optic == Optic::kScope) DrawInto(OpticGraphics.edge, 0xFFFF0000, SmearRim);
    if (OpticGraphics.has_shaders) DrawInto(OpticGraphics.half, kKeepTargetColor, BlurToHalf);
}

void optics_ShowNightVision(Optic optic) {
    render_ClearView(0);
    render_DisableLighting();
    if (optic == Optic::kScope) return optics_DrawLens();
    optics_DrawNightVision();
    if (optic == Optic::kBinoculars) optics_DrawBinocularFrame();
}
