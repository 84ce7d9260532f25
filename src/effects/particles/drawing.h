// effects/particles/drawing.h
//
// Draws the effects of one pass from far to near. Systems that are apart on the screen or in depth are drawn one after
// the other; only those that overlap in every way have their particles sorted together.
#pragma once

#include "core/types.h"

struct ParticleManager;

// By where the emitter is. Those that distort are drawn only by the last.
enum class ParticlePass { kBelowWater, kAboveWater, kDistortion };

struct ParticleView {
    ParticlePass pass;
    bool heat_sight = false;
    Mat4 screen_projection = kMat4Identity;  // from camera space into the picture that is distorted
};

// With the device's view and projection.
void ptl_DrawAll(ParticleManager& manager, const ParticleView& view);

bool ptl_HasSystemsFor(const ParticleManager& manager, ParticlePass pass);
