// platform/gfx/effects/inout_arguments.h
//
// An `inout` argument may be given a variable of another type: a whole number where the function wants a fraction. The
// compiler converts it on its way in, and then falls over the way back. What an `in` and an `out` argument are given it
// converts rightly, so calls go to companions of the function, in which each `inout` one has become these two.
#pragma once

#include <string>

#include "platform/gfx/effects/high_level_compiler.h"

namespace gfx {

// Answers the source's text, changed so:
//
//     void Double(inout float v) { v *= 2; }
//     void own_0_Double(float own_0, out float own_0_) { own_0_=own_0; Double(own_0_); }
//
//     Double(whole);  own_0_Double(whole,whole);
//
// Each line stays where it was.
std::string WithWaysBack(const HighLevelSource& source);

}  // namespace gfx
