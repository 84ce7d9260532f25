// picture/optics/goggles.h
//
// Night vision. The world is drawn into a small target with its light amplified, and that picture is then laid on the
// screen in green, with a glow round what is bright.
#pragma once

#include "picture/scene/player_view.h"

// Before the frame's scene begins. `switched_on`: in this frame; the goggles then flare up.
void optics_RenderNightVision(const PlayerView& view, bool switched_on);

// Within the scene, in place of the world: over the whole screen, or through the lens of a scope.
void optics_ShowNightVision(Optic optic);
