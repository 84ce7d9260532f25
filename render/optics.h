// render/optics.h
//
// The views through scopes and night-vision goggles.
#pragma once

void optics_CreateTargets();
void optics_FreeTargets();

// With their materials and images.
void optics_CreateShaders();
void optics_FreeShaders();
