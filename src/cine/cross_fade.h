// cine/cross_fade.h
//
// What the cinematics fade between two cameras with. The video system makes and frees it with a level's targets.
#pragma once

#include "glib/device/caps.h"
#include "glib/held.h"

class GTexRT;

inline constexpr GSize kCineTargetSize = {64, 32};

struct CineFadeTarget {
    GTexRT* target = nullptr;   // with a depth buffer of its own
    GHeld<GMaterial> material;  // without a texture; blends by the vertices' alpha
};

inline CineFadeTarget CineTarget;
