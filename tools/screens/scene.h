// tools/screens/scene.h
//
// The island at sunrise, seen from a headland with a watchtower: the picture behind the loading screens and the menus.
#pragma once

#include "tools/picture.h"

inline constexpr int kSceneDetail = 2;  // the scene is composed as 800 x 600, and painted so many times finer

inline constexpr Vec3 kSceneLettering = {246, 238, 222};
inline constexpr Vec3 kSceneSunrise = {250, 178, 104};
inline constexpr Vec3 kSceneShadow = {9, 12, 16};

const Picture& PaintScene();  // it is painted once

// The game stretches some pictures to the screen. They are composed for a wide one, 1066 x 600, and then squeezed.
inline constexpr int kWideWidth = 1066, kWideHeight = 600;
Picture WideBackdrop();
Picture Squeezed(const Picture& wide);  // 800 x 600

Picture AtDusk(Picture picture);

Picture Halved(const Picture& picture);
