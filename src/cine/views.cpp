// cine/views.cpp
#include "cine/views.h"

#include <utility>

#include "characters/chase_camera.h"
#include "cine/cinematics.h"
#include "cine/cross_fade.h"
#include "cine/editor/edit_mode.h"
#include "cine/player.h"
#include "glib/device/ghw.h"
#include "glib/textures/render_target.h"
#include "picture/frame.h"
#include "picture/scene/player_view.h"
#include "picture/scene/screen_effects.h"
#include "picture/scene/world_scene.h"
#include "render/context.h"
#include "terrain/draw.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/time_of_day.h"

namespace {

// The first camera looks through the player's eyes, without his goggles and sights. The others see him from outside,
// and what his own room hides from him.
PlayerView ViewOf(int32_t camera) {
    if (camera != 0 || CineEditor.mode_on) return {};
    PlayerView view = render_FindPlayerView();
    view.night_vision = view.thermal = false;
    return view;
}

// The other camera's picture, small and soft, which the cross-fade lays over the current one's.
void RenderCrossFade() {
    GTexRT* target = CineTarget.target;
    const GRectF& picture = CinePlayer.screen.picture;
    if (!target || picture.right <= picture.left) return;

    // The shape that the view has on this screen, so that nothing jumps when it takes the other's place.
    const float shape = (picture.bottom - picture.top) / (picture.right - picture.left) * RenderContext.aspect_scale;
    SceneView = ViewOf(CinePlayer.cross_fade.other_camera);
    const ScopedScreen screen(kCineTargetSize.width, kCineTargetSize.height, shape);
    render_SetUpView(view_WholeScreen(CinePlayer.views[CinePlayer.cross_fade.other_camera], HudScreen.width,
                                      HudScreen.height, CinePlayer.cross_fade.other_fov));
    polytrn_PrepareFrame(false);
    if (target->Select(render_BackgroundColor(), kMaxDepth) != GERR_OK) return;
    if (GLib::BeginScene() == GERR_OK) {
        render_DrawWorldView({.draw_ground = [] { polytrn_DrawViewLit(1, RenderContext.aspect_scale); }});
        GLib::EndScene();
    }
    target->Deselect();
    Ghw::ResetStateCache();
}

}  // namespace

void cine_PrepareView(const ViewParams& view) {
    SceneView = ViewOf(CinePlayer.camera);
    env_ApplyLighting(false, false);
    render_PrepareView(view);
    if (!(SceneView.hides & kAreaNoTerrain)) polytrn_PrepareFrame(false);
}

void cine_DrawWorld() {
    render_ClearView(render_BackgroundColor());
    render_DrawWorldView({.draw_ground = polytrn_DrawView, .pass = {.main_view = true}});
    render_DisableLighting();
}

void cine_PrepareOutput(ViewParams area) {
    CinePlayer.views[0] = ChaseCamera.view;
    if (CinePlayer.cross_fade.on) RenderCrossFade();
    area.eye = CinePlayer.views[CinePlayer.camera];
    area.fov = CinePlayer.fov;
    cine_PrepareView(area);
}

void cine_RenderExtraViewsHook() {
    if (cine_IsPlaying()) cine_PrepareOutput(view_WholeScreen({}, HudScreen.width, HudScreen.height, 0));
}

void cine_RenderMainViewHook() {
    if (!cine_IsPlaying() || CinePlayer.views_off) return;
    cine_DrawWorld();
    render_DistortPicture();
    render_FilterPicture({});
}

void cine_RenderOverlayHook() {
    if (cine_IsPlaying()) cine_DrawOverlays();
    if (CineEditor.mode_on) cine_EditModeDraw();
}
