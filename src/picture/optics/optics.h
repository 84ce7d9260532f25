// picture/optics/optics.h
//
// The views through scopes, binoculars and night-vision goggles, as the rest of the game meets them.
#pragma once

#include <cstdint>

#include "core/types.h"

inline constexpr int32_t kUnaidedFov = 80 * kFixOne;

// Whether the local player looks through a scope or a sight.
bool render_IsOpticView();

// At start-up: the size of the targets, by whether there are pixel shaders.
void optics_InitSizes();

void optics_CreateTargets();
void optics_FreeTargets();

// With their materials and images.
void optics_CreateShaders();
void optics_FreeShaders();
