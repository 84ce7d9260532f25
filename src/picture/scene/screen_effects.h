// picture/scene/screen_effects.h
//
// What the frame does to the finished picture of the world, and what it writes into it.
#pragma once

#include "picture/scene/player_view.h"

// Heat haze under the particles and trails that cause it.
void render_DistortPicture();

// The bloom of the view that was drawn last. To call only before an inset scope's picture, through which the sun behind
// it would shine.
void render_AddGlow();

// The blur of dying and of being hit, the bloom without an inset scope, and the look of a heat or monitor sight.
void render_FilterPicture(const PlayerView& view);

// The white of a blast, the red of a hit, and the shade that the host asks for.
void render_DrawPlayerFlashes();

// A pole and a name at each waypoint that a player has set.
void render_DrawWaypointLabels();

// One pixel of black round the screen, which hides the edges of the effects above.
void render_DrawScreenBorder();
