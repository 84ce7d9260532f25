// picture/optics/goggles.h
//
// Night vision. The world is drawn into a small target with its light amplified, and that picture is then laid on the
// screen in green, with a blurred copy of it as a soft glow.
#pragma once

#include "picture/scene/player_view.h"

// Before the frame's scene begins.
void optics_RenderNightVision(const PlayerView& view);

// Within the scene, in place of the world: over the whole screen, or through the lens of a scope.
void optics_ShowNightVision(Optic optic);
