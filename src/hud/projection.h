// hud/projection.h
//
// Where a point of the world lies on the screen, as SceneCamera sees it. A point outside the view is not dropped: it
// is pulled towards the local player until it meets the side that it left by.
#pragma once

#include <cstdint>

#include "core/types.h"
#include "glib/points.h"

// ScreenPoint::flags
inline constexpr uint32_t kPinnedLeft = 0x01, kPinnedRight = 0x02, kPinnedTop = 0x04, kPinnedBottom = 0x08;
inline constexpr uint32_t kBehindCamera = 0x10;  // then the pixel means nothing, but where a side has pinned it

struct ScreenPoint {
    GPoint pixel;
    uint32_t flags;

    bool InView() const { return flags == 0; }
};

// Once a frame, before anything is projected: where the local player is in the world.
void hud_BeginProjection(FixVec3 player);

// Both take a point in view space (render/view.h). The second pulls it straight, and does not pin it to the edge.
ScreenPoint hud_ProjectToScreen(FixVec3 point);
ScreenPoint hud_ClipToView(FixVec3 point);

ScreenPoint hud_ProjectWorldPoint(FixVec3 point);

// Between two points of the world; `fade` goes from 0, opaque, to 256. False when nothing of it is drawn.
bool hud_DrawWorldLine(FixVec3 from, FixVec3 to, Argb color, int32_t fade);
