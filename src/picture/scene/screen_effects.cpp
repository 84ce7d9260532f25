// picture/scene/screen_effects.cpp
#include "picture/scene/screen_effects.h"

#include <algorithm>

#include "characters/chase_camera.h"
#include "code/dcb_pool.h"
#include "effects/particle_system.h"
#include "effects/trails.h"
#include "glib/shapes/shapes.h"
#include "netgame/net_game.h"
#include "picture/frame_fx/frame_fx.h"
#include "render/context.h"
#include "render/drawing/screen_quads.h"
#include "session/screens/game_fonts.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kTicksBeforeBlurGrows = 30, kBlurringTicks = 200;
constexpr float kTicksPerBlurStep = 15;
constexpr float kHitFlashPerBlurStep = 120;
constexpr int32_t kStrongestHitFlash = 192;

constexpr Argb kPoleColor = 0xFFAFAFAF, kLabelColor = 0xFFAEAEAE;
constexpr int kLabelAbovePole = 15;  // pixels

bool IsDying() { return NetGame.networked && LocalPlayer.dcb->flags.Has(DcbFlag::kDead); }
bool FeelsHit() { return LocalPlayer.hit_flash > 0 && ChaseCamera.mode != kCameraFixedPoint; }

bool TakePicture(bool reduce) { return framefx_CopyBackBuffer(reduce) == FrameCopy::kDone; }

void Blur() {
    const bool shaders = framefx_HasPixelShaders();
    if (IsDying()) {
        const int32_t ticks = static_cast<int32_t>(gameTick) - LocalPlayer.death_tick - kTicksBeforeBlurGrows;
        if (shaders && TakePicture(true)) framefx_TimedBlurPS(std::clamp(ticks, 0, kBlurringTicks) / kTicksPerBlurStep);
    } else if (FeelsHit() && TakePicture(true)) {
        (shaders ? framefx_Type1PS : framefx_Type1FFP)(LocalPlayer.hit_flash / kHitFlashPerBlurStep);
    }
}

Argb WithAlpha(int32_t alpha, Argb color) { return static_cast<Argb>(std::min(alpha, 255)) << 24 | color; }

}  // namespace

void render_DistortPicture() {
    if (framefx_IsDisabled() || !framefx_LevelAbove1() || !framefx_HasPixelShaders() || IsDying() || FeelsHit()) return;
    if ((trail_AnyActive() || ptl_HasDistortSystem()) && TakePicture(true)) framefx_DistortParticles();
}

void render_AddGlow() {
    if (framefx_HasBloom()) framefx_Bloom();
}

void render_FilterPicture(const PlayerView& view) {
    if (framefx_IsDisabled()) return;
    const bool shaders = framefx_HasPixelShaders();
    if (framefx_Level() > 0) Blur();
    if (view.optic != Optic::kInset) render_AddGlow();
    if (view.thermal && TakePicture(false)) shaders ? framefx_GreenTintPS() : framefx_GreenTintFFP();
    if (view.monitor) shaders ? framefx_OpticTintPS() : framefx_OpticTintFFP();
}

void render_DrawPlayerFlashes() {
    if (LocalPlayer.whiteout > 0) render_DrawScreenFlash(WithAlpha(LocalPlayer.whiteout, 0xFFFFFF), FlashMode::kBlend);
    if (FeelsHit())
        render_DrawScreenFlash(WithAlpha(std::min(LocalPlayer.hit_flash, kStrongestHitFlash), 0xFF0000),
                               FlashMode::kDamage);
    if (LocalPlayer.fade_count > 0)  // takes red and green away
        render_DrawScreenFlash(0xFFFFFFFF - static_cast<Argb>(LocalPlayer.fade_count / 2) * 0x010100,
                               FlashMode::kMultiply);
}

void render_DrawWaypointLabels() {
    const FontRef small = {GameFonts.plain.font, GameFonts.plain.scale_x / 2, GameFonts.plain.scale_y / 2};
    for (const DCB& waypoint : dcb_Objects(PoolId::kWaypoints)) {
        if (waypoint.marker_mode == 0 || waypoint.name.empty()) continue;
        const FixVec3 in_view = math_TransformPoint(SceneCamera.view, waypoint.loc.pos);
        if (in_view.x < kViewNearDistance) continue;

        const double pixels_per_metre = SceneCamera.focal_length / double{math_FixToFloat(in_view.x)};
        const auto pixels = [&](int32_t length, float stretch) {
            return math_Trunc(std::clamp(math_FixToFloat(length) * pixels_per_metre / stretch, -30000.0, 30000.0));
        };
        const auto up = [&](int32_t length) { return pixels(length, RenderContext.aspect_scale); };
        const GPoint foot = {SceneCamera.centre_x - pixels(in_view.y, 1), SceneCamera.centre_y - up(in_view.z)};
        const GPoint top = {foot.x, foot.y - up(kFixOne)};
        hud_DrawClippedLine({foot, top}, kPoleColor);
        font_DrawCentre(small, {top.x, top.y - kLabelAbovePole}, kLabelColor, waypoint.name, kFontNoTags);
    }
}

void render_DrawScreenBorder() {
    const int right = HudScreen.width - 1, bottom = HudScreen.height - 1;
    GLib::SetLineMaterial(nullptr);
    GLib::SetDrawColor(0);
    GLib::SetDrawDepth(0.9f);
    GLib::MoveTo(0, 0);
    for (const GPoint corner : {GPoint{right, 0}, {right, bottom}, {0, bottom}, {0, 0}})
        GLib::LineTo(corner.x, corner.y);
}
