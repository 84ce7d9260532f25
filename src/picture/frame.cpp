// picture/frame.cpp
//
// The steps of a frame. The world's own order is in scene/world_scene.cpp.
#include "picture/frame.h"

#include "characters/chase_camera.h"
#include "characters/soldier/body.h"
#include "cine/cinematics.h"
#include "code/dcb.h"
#include "core/state.h"
#include "core/sys.h"
#include "effects/scars.h"
#include "glib/device/ghw.h"
#include "hud/hud.h"
#include "hud/hud_mode.h"
#include "hud/tips.h"
#include "menus/in_game_menu.h"
#include "menus/pages/death_page.h"
#include "mission/debug_page.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "netgame/status_icons.h"
#include "picture/optics/goggles.h"
#include "picture/optics/inset_scope.h"
#include "picture/scene/screen_effects.h"
#include "picture/scene/world_scene.h"
#include "platform/time.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "render/models/buffer_pool.h"
#include "session/game_flags.h"
#include "session/game_record.h"
#include "session/overlays.h"
#include "session/session.h"
#include "session/spectator.h"
#include "settings/game_cfg.h"
#include "terrain/draw.h"
#include "terrain/sky/sky.h"
#include "terrain/sky/time_of_day.h"
#include "weapons/local_player.h"

namespace {

constexpr uint32_t kLongestWaitMs = 500;

struct Frame {
    PlayerView view;
    ViewParams params;
};

bool IsDead() { return LocalPlayer.dcb->flags.Has(DcbFlag::kDead); }

void ResetForFrame() {
    drawlist_Reset(SceneDrawList);
    vbpool_FrameUpdate();
    Ghw::ResetStateCache();

    // The window may change its size in any frame.
    render_SetViewport(0, 0, HudScreen.width, HudScreen.height);
    render_SetAspect(GameCfg.quality.display_16x9 != 0);
}

Frame PlaceCamera() {
    const PlayerView view = SceneView = render_FindPlayerView();
    env_ApplyLighting(false, view.thermal);
    return {view, render_ViewThrough(view.optic == Optic::kInset ? Optic::kNone : view.optic)};
}

// What the view needs, and the ground's tiles or the goggles' picture.
void DrawIntoTargets(const Frame& frame) {
    if (frame.view.night_vision) return optics_RenderNightVision(frame.view);
    render_PrepareView(frame.params);
    // Binoculars make do with the ground that the naked eye gets, on purpose.
    if (!(frame.view.hides & kAreaNoTerrain)) polytrn_PrepareFrame(frame.view.optic == Optic::kScope);
}

void DrawPlainWorld(const Frame& frame) {
    const PlayerView& view = frame.view;
    render_ClearView(view.thermal ? kHeatSightFog : render_BackgroundColor());
    render_DrawWorldView({.draw_ground = view.IsMagnified() ? render_DrawMagnifiedGround : polytrn_DrawView,
                          .pass = {.main_view = true, .thermal = view.thermal}});
    render_DistortPicture();
    if (view.optic == Optic::kInset) {
        render_AddGlow();
        render_InsetScope();
        render_SetUpView(frame.params);
    }
    render_DisableLighting();
    render_FilterPicture(view);
    render_DrawOpticOverlay(view.optic);
}

void DrawWorld(const Frame& frame) {
    render_SetUpView(frame.params);
    if (frame.view.night_vision)
        optics_ShowNightVision(frame.view.optic);
    else
        DrawPlainWorld(frame);
    if (!Spectator.on) render_DrawWaypointLabels();
}

bool ShowsHud() {
    if (death_IsWaiting()) return false;
    if (!ChaseCamera.IsOutside() || Spectator.on) return !IsDead() && !OverlayState.help;
    return ChaseCamera.mode == kCameraChase && soldier_Steers(*LocalPlayer.dcb);
}

void DrawHud() {
    if (ShowsHud()) hud_Draw();
    // Not behind the HUD: its frame darkens what is there, so that texts can be read on it.
    if (HudLevel != 0 && NetGame.networked) hud_DrawMessageLog();
}

void DrawMapAndTips() {
    if (MissionRun.end_sequence) return;  // the result is drawn there, and one sees through its box
    if (HudMapMode == MapMode::kClosed) return hud_DrawTips(false);
    render_DisableLighting();
    hud_DrawMapView();
    hud_DrawTips(true);
}

bool DrawPlayersView(const Frame& frame) {
    DrawIntoTargets(frame);
    if (GLib::BeginScene() != GERR_OK) return false;
    if (GameCfg.reduce_mouselag) Ghw::IssueFrameQuery();
    DrawWorld(frame);
    DrawHud();
    if (!Spectator.on) render_DrawPlayerFlashes();
    sky_ApplyGlare();
    DrawMapAndTips();
    return true;
}

bool DrawCinematicView(const Frame& frame) {
    render_SetUpView(frame.params);
    cine_RenderExtraViewsHook();
    if (GLib::BeginScene() != GERR_OK) return false;
    cine_RenderMainViewHook();
    return true;
}

void DrawOverlays() {
    if (NetGame.has_local_player) client_DrawGameOverHook();
    render_DrawScreenBorder();
    cine_RenderOverlayHook();
    hud_DrawOverlays();
    if (menu_IsOpenInGame()) {
        if (NetGame.networked && menu_HasRoomForRoster()) hud_DrawTeamRoster();
        menu_DrawInGame();
    }
    hud_DrawOverlays2();
    debug_DrawPage();
    if (HudLevel != 0 && GameRecord.hud_detail == 0) net_DrawStatus();
}

// Left alone, a driver queues several frames, and the picture follows the mouse that much later.
void WaitForTheCard() {
    const uint32_t start = pl_Ticks();
    while (!Ghw::IsFrameQueryDone() && !sys_QuitFlag && pl_Ticks() - start < kLongestWaitMs) sys_PumpMessages();
}

void Present() {
    if (render_StartFrames > 0) {
        render_ClearView(0);
        --render_StartFrames;
        state_SkipDrawTime = true;
    }
    GLib::EndScene();
    GLib::Present();
    if (GameCfg.reduce_mouselag) WaitForTheCard();
}

}  // namespace

void render_Frame() {
    if (GLib::CheckDevice() != GERR_OK || !LocalPlayer.dcb) return;

    ResetForFrame();
    const Frame frame = PlaceCamera();
    render_PrepareWorldLights();
    scar_BeginFrame();

    const bool cinematic = cine_CoversScreen() || menu_CoversScreen();
    if (!(cinematic ? DrawCinematicView(frame) : DrawPlayersView(frame))) return;
    light_EndFrame();

    DrawOverlays();
    Present();
    drawlist_SaveState(SceneDrawList);
}
