// picture/scene/player_view.h
//
// Who looks at the world through SceneCamera, and how. Whoever draws a view fills SceneView first; what is drawn then
// goes by that record, and asks neither the local player nor the follow camera.
//
//     SceneView = render_FindPlayerView();
//     render_SetUpView(render_ViewThrough(SceneView.optic));
#pragma once

#include "render/view.h"

struct DCB;

enum class Optic {
    kNone,
    kBinoculars,
    kSights,  // zoomed over iron sights
    kScope,   // that fills the screen
    kInset,   // a scope shown beside the plain view
};

// What cannot be seen from a room.
inline constexpr uint32_t kAreaNoTerrain = 0x2, kAreaNoSky = 0x4, kAreaNoWater = 0x8;
inline uint32_t AreaViewFlags = 0;  // from the one that the local player walks in; the tick finds it

struct PlayerView {
    const DCB* inside = nullptr;  // through whose eyes it is; his body is left out
    uint32_t hides = 0;           // the room around the eye: kAreaNoTerrain and its like
    Optic optic = Optic::kNone;
    bool thermal = false, monitor = false;  // the weapon's sight is one of these
    bool night_vision = false;              // he sees by his goggles
    bool shows_weapon = false;              // in his hands

    bool IsMagnified() const { return optic == Optic::kScope || optic == Optic::kBinoculars; }
};

inline PlayerView SceneView;

// As the local player sees just now.
PlayerView render_FindPlayerView();

// The follow camera's view over the whole screen, as the optic narrows and turns it.
ViewParams render_ViewThrough(Optic optic);

// What lies over the picture: the binoculars' frame, the sight marks, the scope's ring.
void render_DrawOpticOverlay(Optic optic);
