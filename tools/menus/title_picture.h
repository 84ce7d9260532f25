// tools/menus/title_picture.h
//
// The picture of the title page.
#pragma once

#include "tools/screens/scene.h"

// It is the middle of the scene: pages are stretched to the screen, and this is in proportion on a wide one.
inline constexpr int kTitleSkippedRows = 116 * kSceneDetail;

Picture PaintTitle();
