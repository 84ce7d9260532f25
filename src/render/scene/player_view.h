// render/scene/player_view.h
//
// How the local player looks at the world just now: from where, through what, and how narrowly.
#pragma once

#include "render/view.h"

enum class Optic {
    kNone,
    kBinoculars,
    kSights,  // zoomed over iron sights
    kScope,   // that fills the screen
    kInset,   // a scope shown beside the plain view
};

struct PlayerView {
    Optic optic = Optic::kNone;
    bool thermal = false, monitor = false;  // the weapon's sight is one of these
    bool night_vision = false;              // he sees by his goggles
    bool shows_weapon = false;              // in his hands

    bool IsMagnified() const { return optic == Optic::kScope || optic == Optic::kBinoculars; }
};

PlayerView render_FindPlayerView();

// The follow camera's view over the whole screen, as the optic narrows and turns it.
ViewParams render_ViewThrough(Optic optic);

// What lies over the picture: the binoculars' frame, the sight marks, the scope's ring.
void render_DrawOpticOverlay(Optic optic);
