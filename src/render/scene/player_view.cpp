// render/scene/player_view.cpp
#include "render/scene/player_view.h"

#include <algorithm>

#include "characters/chase_camera.h"
#include "characters/soldier/body.h"
#include "code/dcb.h"
#include "code/weapons/weapondef.h"
#include "glib/screen.h"
#include "netgame/net_game.h"
#include "render/optics/lens.h"
#include "render/optics/optics.h"
#include "session/game_record.h"
#include "session/session.h"
#include "session/spectator.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/view_model.h"

namespace {

constexpr int32_t kBinocularFov = 20 * kFixOne;

Optic WeaponOptic() {
    if (player_GetWeaponZoom() && player_UsesInsetSight()) return Optic::kInset;
    if (player_WeaponFlagCheck()) return Optic::kNone;  // the model itself stays before his eye
    if (player_GetScopeZoom()) return Optic::kSights;
    return player_GetWeaponZoom() ? Optic::kScope : Optic::kNone;
}

// The sight looks below the barrel by as much as it is set to.
void ApplyZero(Placement& eye, const InvSlot* slot) {
    if (!slot) return;
    eye.yaw += slot->zero_angle;
    eye.pitch -= slot->zero_range;
}

}  // namespace

PlayerView render_FindPlayerView() {
    PlayerView view = {.night_vision = LocalPlayer.nvg && !ChaseCamera.IsOutside()};
    if (Spectator.on) return view;

    if (render_IsOpticView()) {
        view.optic = WeaponOptic();
        view.thermal = player_UsesHeatSight();
        view.monitor = player_UsesMonitorSight();
    }
    if (LocalPlayer.binocular_view) view.optic = Optic::kBinoculars;
    view.shows_weapon = ChaseCamera.target == LocalPlayer.dcb && !ChaseCamera.IsOutside() &&
                        (view.optic == Optic::kNone || view.optic == Optic::kInset);
    return view;
}

ViewParams render_ViewThrough(Optic optic) {
    ViewParams view =
        view_WholeScreen(ChaseCamera.view, HudScreen.width, HudScreen.height, EnvDef.field_of_view.current);
    const InvSlot* slot = player_HeldSlot();
    switch (optic) {
        case Optic::kNone: break;
        case Optic::kBinoculars:
            view.fov = kBinocularFov;
            view.eye.yaw += LocalPlayer.jitter[0];
            view.eye.pitch += LocalPlayer.jitter[1];
            break;
        case Optic::kSights:
            view.fov = kUnaidedFov / player_GetZoomLevel();
            if (slot && slot->weapon->zero_steps != 0) ApplyZero(view.eye, slot);
            break;
        case Optic::kScope:
        case Optic::kInset:
            view.fov /= player_GetZoomLevel();
            ApplyZero(view.eye, slot);
            break;
    }
    return view;
}

void render_DrawOpticOverlay(Optic optic) {
    if (optic == Optic::kBinoculars) optics_DrawBinocularFrame();
    if (optic == Optic::kSights) player_DrawSights();
    if (optic == Optic::kScope) optics_DrawRing(!player_DrawSights());
}
