// cine/events/markers.cpp
#include "cine/events/markers.h"

#include <cmath>

#include "cine/script/writing.h"
#include "core/math/math.h"

namespace {

// To the nearest, or an object would turn a little with every saving.
long WholeDegrees(int32_t angle) { return std::lround(cine_Degrees(angle)) % 360; }

void WritePlace(std::string& script, std::string_view key, const Placement& at) {
    cine_WriteLine(script, "%s%3.3f %3.3f %3.3f %.3d %.3d %.3d",
                   {key, math_FixToFloat(at.pos.x), math_FixToFloat(at.pos.y), math_FixToFloat(at.pos.z),
                    WholeDegrees(at.yaw), WholeDegrees(at.pitch), WholeDegrees(at.roll)});
}

}  // namespace

void CineMoveObject::Write(std::string& script) const {
    cine_WriteLine(script, "OBJECT_SSN     %.3d", {object_key});
    WritePlace(script, "OBJECT_BEGIN   ", from);
    WritePlace(script, "OBJECT_END     ", to);
}
