// platform/gfx/effects/inout_arguments.h
//
// An `inout` argument may be given a variable of another type: a whole number where the function wants a fraction. The
// compiler converts it on its way in, and then falls over the way back. What an `in` and an `out` argument are given it
// converts rightly, so each `inout` one becomes these two.
#pragma once

#include <string>

#include "platform/gfx/effects/high_level_compiler.h"

namespace gfx {

// Answers the source's text, changed so:
//
//     void Double(inout float v) { v *= 2; }                      Double(whole);
//     void Double(float own_v, out float v) { v=own_v; v *= 2; }  Double(whole,whole);
//
// Each line stays where it was.
std::string WithWaysBack(const HighLevelSource& source);

}  // namespace gfx
