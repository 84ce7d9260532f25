// terrain/sky/sky.h
//
// The sky: its dome with the clouds, the sun and the moon with their glare, and the sphere that lights the environment
// cube. All of it is drawn round SceneCamera, in the view that is set, with the colours of EnvDef.
// The video system makes and releases the device's objects with a level's others; what is missing is not drawn.
#pragma once

#include <optional>

#include "core/types.h"

// The dome (sky_dome.cpp)

struct SkyPass {
    bool monochrome = false;  // for the heat sight
    bool depth_test = false;  // leaves what is drawn already
};

// With the two discs behind its clouds. It fades into the fog colour that is set.
void sky_Draw(SkyPass pass);

// The same with the sky's own fog colour; leaves the world's, and the default states.
void sky_DrawFromFrame(SkyPass pass);

// A half-bright colour as the dome's shaders take it, and as the local player's night vision shows it.
Vec4 sky_ColorToFloat4(Argb color);

void sky_CreateDomeBuffers();
void sky_BuildDome();  // at the environment's sky height; again after a device reset
void sky_ReleaseDomeBuffers();

// The dome's textures, materials and shaders.
void sky_CreateShaders();
void sky_Release();

// Sun and moon (sky_objects.cpp)

// At a mission's start, and at its end before the model cache lets go of them.
void sky_LoadModels();
void sky_ForgetModels();

// The two discs. For the bloom they fade to black in the fog, and the moon is dimmer.
void sky_DrawSunMoon(bool for_bloom);

// While the moon is the light: a field of twinkling stars, fading in with it and out with the overcast. After the dome.
void sky_DrawStars();

// The glare around the sun. With `sample_visibility` it follows, over some frames, how much of the sun can be seen.
void sky_DrawSunHalo(bool sample_visibility, bool ignore_depth);

// The glare of the sun's mirror image in the water. Call once a frame.
void sky_DrawSunGlare();

// Where the camera, raised by `drop`, sees that image on the water; nothing from under the water.
std::optional<FixVec3> sky_SunReflectionPoint(int32_t drop);

struct GlareAmount {
    int32_t flash;  // the alpha of a white veil
    int32_t dim;    // 0 to 40: how far the eye closes
};
GlareAmount sky_GlareAmount(bool reflected);

// After the world is drawn: who looks into the sun is dazzled.
void sky_ApplyGlare();

// Once a tick: his eye closes by as much as the last picture has dazzled him, and he sees darker for a while.
void sky_ShieldEye();

// The light sphere (light_sphere.cpp)

// Adds a highlight of that colour, where the main light stands, to the cube face that is being drawn.
void sky_DrawIntoCubeFace(Argb color);

void sky_CreateObjectBuffers();
void sky_FillObjectGeometry();  // again after a device reset
void sky_ReleaseObjectBuffers();
void sky_CreateObjectMaterial();
