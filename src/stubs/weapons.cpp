// stubs/weapons.cpp
//
// Stands in for weapons, ballistics and collision: nothing is in anything's way.
#include "core/math/math.h"
