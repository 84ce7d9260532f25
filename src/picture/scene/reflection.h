// picture/scene/reflection.h
//
// The world's objects as the water mirrors them, seen by SceneCamera.
#pragma once

// Collects what is to be drawn: vehicles only, unless `all_objects`.
void render_VisibilityReflection(bool all_objects);

// Draws it into the current target, cut off at the water.
void render_ReflectionScene(bool camera_under_water);
