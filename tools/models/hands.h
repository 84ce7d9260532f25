// tools/models/hands.h
//
// A gloved right hand round a grip, in the grip's frame (tools/models/view_rig.h has its joints). With 12 sides to a
// finger it can be looked at from close by; half of them will do on a soldier.
#pragma once

#include "tools/models/shapes.h"

namespace models {

inline constexpr int kCloseUpFingerSides = 12;

enum class FirstFinger { kOnGrip, kOnTrigger };
Mesh Fingers(FirstFinger first, int sides);

Mesh Palm(int sides);

enum class ThumbPlace { kRoundGrip, kAlongWeapon };
Mesh Thumb(ThumbPlace place, int sides);

}  // namespace models
