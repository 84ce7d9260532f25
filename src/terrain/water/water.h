// terrain/water/water.h
//
// The water: one endless plane at EnvDef.water_level; a level of 0 means that the map has none.
// Before a frame's scene begins, the mirrored world is drawn into a target. Within the scene the surface is built in
// screen space and shows that picture, broken by waves. From a `water_quality` of 2 on it does so with a pixel shader.
#pragma once

#include "core/types.h"

class GTex2D;

struct WaterPass {
    bool dark_pass = false;  // for the bloom
    bool from_below = false;
};

// In the view that is set. Draws nothing when the eye is on the other side.
void water_Draw(WaterPass pass);

// False while hills or walls hide all of the surface from SceneCamera, so that nobody would see the mirror image. To be
// asked once a frame, before its water is drawn. It follows from the last frames, and so is true after a sudden turn.
bool water_MayBeSeen();

// The mirror image for SceneCamera, which it leaves as it was. It replaces the terrain's choice of patches.
void water_RenderReflection();

// As last drawn; under water it lays its pattern on the ground. Null without a level's resources.
GTex2D* water_GetWaveTexture();

// Since the last call.
struct WaterStats {
    int triangles, strip_vertices;
};
WaterStats water_TakeStats();

// For the debug pages.
void water_DrawTargetDebug();
void water_DrawHorizonDebug();

// The setting `water_quality`, or 1 without pixel shaders. The setting itself stays, for when they are on again.
int water_Quality();

// With a level's other graphics.

// The target of its reflection.
void water_CreateTargets();
void water_FreeTarget();

// Its dynamic buffer of 1,000 vertices.
void water_CreateVB();
void water_ReleaseVB();

// Its textures, materials and shaders; after the target.
void water_CreateShaders();
void water_FreeTextures();
