// terrain/sky.h
//
// The sky: its dome with the clouds, the sun and the moon, and the sphere that lights the environment cube.
#pragma once

// The two discs. For the bloom they fade to black in the fog, and the moon is dimmer.
void sky_DrawSunMoon(bool for_bloom);

// The glare around the sun. With `sample_visibility` it follows how much of the sun the camera can see.
void sky_DrawSunHalo(bool sample_visibility, bool ignore_depth);

void sky_CreateDomeBuffers();
void sky_BuildDome();  // at the environment's sky height; again after a device reset
void sky_ReleaseDomeBuffers();

// The dome's textures, materials and shaders.
void sky_CreateShaders();
void sky_Release();

// The light sphere.
void sky_CreateObjectBuffers();
void sky_FillObjectGeometry();  // again after a device reset
void sky_ReleaseObjectBuffers();
void sky_CreateObjectMaterial();
