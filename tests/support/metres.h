// tests/support/metres.h
#pragma once

#include "core/math/math.h"

// Metres(3, 4) gives fixed-point numbers with a height of 0.
constexpr FixVec3 Metres(double x, double y, double z = 0) {
    return {math_FloatToFix(x), math_FloatToFix(y), math_FloatToFix(z)};
}
