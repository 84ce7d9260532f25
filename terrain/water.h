// terrain/water.h
//
// The water's surface.
#pragma once

struct WaterPass {
    bool dark_pass = false;  // for the bloom
    bool from_below = false;
};

void water_Draw(WaterPass pass);

// The target of its reflection.
void water_CreateTargets();
void water_FreeTarget();

// Its dynamic buffer of 1,000 vertices.
void water_CreateBuffer();
void water_ReleaseBuffer();

// Its textures, materials and shaders.
void water_CreateShaders();
void water_FreeTextures();
