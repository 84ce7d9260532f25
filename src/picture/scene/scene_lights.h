// picture/scene/scene_lights.h
//
// The light that all models of the world share: the sun or the moon, the sky and the ground.
#pragma once

enum class SceneLighting { kNormal, kHeat };  // in the heat sight persons are lit evenly

// Hands the environment's light to SceneDrawList, as the local player's night vision or optic shows it.
void render_SetSceneLights(SceneLighting lighting);
