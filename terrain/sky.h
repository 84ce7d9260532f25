// terrain/sky.h
//
// The sky: its dome, and the sun and the moon.
#pragma once

// The two discs. For the bloom they fade to black in the fog, and the moon is dimmer.
void sky_DrawSunMoon(bool for_bloom);

// The glare around the sun. With `sample_visibility` it follows how much of the sun the camera can see.
void sky_DrawSunHalo(bool sample_visibility, bool ignore_depth);
