// render/optics/optics.h
//
// The views through scopes and night-vision goggles.
#pragma once

// Whether the local player looks through a scope or a sight.
bool render_IsOpticView();

void optics_CreateTargets();
void optics_FreeTargets();

// With their materials and images.
void optics_CreateShaders();
void optics_FreeShaders();
