// cine/views.h
//
// The world as the cinematic's cameras see it. What the player's own room hides from him, a camera elsewhere sees.
#pragma once

#include "render/view.h"

// Before the scene begins: shadows, reflections, faces and the ground for this view.
void cine_PrepareView(const ViewParams& view);

// The same for the cinematic's current camera, in the viewport of `area`, and for the one that it fades to.
void cine_PrepareOutput(ViewParams area);

// Within the scene: clears the view that was prepared, and draws the world into it.
void cine_DrawWorld();
