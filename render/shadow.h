// render/shadow.h
//
// The shadows that soldiers and vehicles throw on the ground.
#pragma once

// Takes the setting `shadow_quality` and the direction of the light, and forgets all casters.
void shadow_SetQuality(int level);
