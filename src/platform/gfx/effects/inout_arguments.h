// platform/gfx/effects/inout_arguments.h
//
// An `inout` argument may be given a variable of another type: a whole number where the function wants a fraction. The
// compiler converts it on its way in, and then falls over the way back. What an `in` and an `out` argument are given it
// converts rightly, so such a call is given to a companion of the function, which takes these.
#pragma once

#include <string>

namespace gfx {

// "Double(whole)" becomes "own_Double(whole, whole)", and behind "void Double(inout float v) { v *= 2; }" stands "void
// own_Double(float own_0, out float v) { v = own_0; Double(v); }". All else stays as it is, and in its line.
std::string WithWaysBack(const std::string& text);

}  // namespace gfx
