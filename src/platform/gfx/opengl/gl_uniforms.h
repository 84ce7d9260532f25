// platform/gfx/opengl/gl_uniforms.h
//
// The device's numbers, on their way into the uniforms of glsl.cpp. Each program keeps its own copy of them,
// so a clock notes when each uniform last changed, and a program is sent those that changed since it last drew.
#pragma once

#include "platform/gfx/opengl/gl_geometry.h"
#include "platform/gfx/opengl/gl_programs.h"

namespace gfx {

class GlUniforms {
public:
    // To be told of every change, also when nothing is drawn.
    void NoteChanges(uint32_t changed);
    // The program is in use.
    void Send(GlProgram& program, const DeviceState& state, const VertexLayout& layout) const;

    // The draws of one call after its first, for a program that tells them apart. It is still in use.
    void AddDraw(const GlProgram& program, const DeviceState& state);
    void SendFurtherDraws(const GlProgram& program);

private:
    uint64_t clock_ = 0;
    std::array<uint64_t, kUniformNames.size()> changed_at_ = {};
    std::array<uint64_t, kConstantBlocks.size()> constants_changed_at_ = {};
    std::vector<std::array<float, 4>> further_draws_;
};

}  // namespace gfx
