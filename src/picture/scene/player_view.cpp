// picture/scene/player_view.cpp
#include "picture/scene/player_view.h"

#include <algorithm>

#include "characters/chase_camera.h"
#include "characters/soldier/body.h"
#include "code/dcb.h"
#include "code/weapons/weapondef.h"
#include "glib/screen.h"
#include "picture/optics/lens.h"
#include "picture/optics/optics.h"
#include "session/game_flags.h"
#include "session/spectator.h"
#include "terrain/sky/env_def.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/view_model.h"

namespace {

constexpr int32_t kBinocularFov = 20 * kFixOne;

// Of a weapon that has both, the eye looks through the sights, and goggles through the scope, on purpose.
Optic WeaponOptic(bool night_vision) {
    const bool scoped = player_GetWeaponZoom();
    if (scoped && player_UsesInsetSight()) return Optic::kInset;
    if (player_WeaponFlagCheck()) return Optic::kNone;  // the model itself stays before his eye
    if (player_GetScopeZoom() && !(scoped && night_vision)) return Optic::kSights;
    return scoped ? Optic::kScope : Optic::kNone;
}

// His walk has told what his own room hides from him. A camera outside of him may stand in another one, and so may a
// seat, or who flies about as a watcher.
uint32_t HiddenByRoom() {
    const bool walks = !ChaseCamera.IsOutside() && ChaseCamera.target == LocalPlayer.dcb && !Spectator.on &&
                       !soldier_IsSeated(*LocalPlayer.dcb);
    const uint32_t hidden = walks ? AreaViewFlags : collide_TestPoint(ChaseCamera.view.pos).view_flags;
    return game_DebugFlags & kDebugNoTerrain ? hidden | kAreaNoTerrain : hidden;
}

// The sight looks below the barrel by as much as it is set to.
void ApplyZero(Placement& eye, const InvSlot* slot) {
    if (!slot) return;
    eye.yaw += slot->zero_angle;
    eye.pitch -= slot->zero_range;
}

}  // namespace

PlayerView render_FindPlayerView() {
    const bool own_eyes = !ChaseCamera.IsOutside();
    PlayerView view = {.inside = own_eyes ? ChaseCamera.target : nullptr,
                       .hides = HiddenByRoom(),
                       .night_vision = LocalPlayer.nvg && own_eyes};
    if (Spectator.on) return view;

    if (LocalPlayer.binocular_view) {
        view.optic = Optic::kBinoculars;
    } else if (render_IsOpticView()) {
        view.optic = WeaponOptic(view.night_vision);
        view.thermal = player_UsesHeatSight();
        view.monitor = player_UsesMonitorSight();
    }
    view.shows_weapon = view.inside == LocalPlayer.dcb && (view.optic == Optic::kNone || view.optic == Optic::kInset);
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
            view.fov = player_ZoomedFov();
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
