// tests/platform/gfx/effects/shader_interpreter.h
//
// Runs a shader's text on the processor, for one vertex or one pixel. It shares nothing with the device's assembler,
// so that a mistake in reading shows as well as one in translating. It trusts the text.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "tests/platform/gfx/reference_color.h"

namespace test {

struct ShaderMachine {
    // By name: "r0", "c12", "oPos". To be filled beforehand: the constants; for a vertex shader its inputs, as
    // "dcl_position" and so on; for a pixel shader "v0", "v1" and the coordinates "coord0" to "coord5".
    std::map<std::string, Float4> registers;
    std::function<Float4(int stage, float u, float v)> sample;

    void Run(std::string_view text);
};

}  // namespace test
