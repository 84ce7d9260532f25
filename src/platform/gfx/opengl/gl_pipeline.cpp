// platform/gfx/opengl/gl_pipeline.cpp
#include "platform/gfx/opengl/gl_pipeline.h"

namespace gfx {
namespace {

// Each table follows its enum, which begins at 1.
constexpr GLenum kComparisons[] = {GL_NEVER,   GL_LESS,     GL_EQUAL,  GL_LEQUAL,
                                   GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
constexpr GLenum kBlendFactors[] = {GL_ZERO,
                                    GL_ONE,
                                    GL_SRC_COLOR,
                                    GL_ONE_MINUS_SRC_COLOR,
                                    GL_SRC_ALPHA,
                                    GL_ONE_MINUS_SRC_ALPHA,
                                    GL_DST_ALPHA,
                                    GL_ONE_MINUS_DST_ALPHA,
                                    GL_DST_COLOR,
                                    GL_ONE_MINUS_DST_COLOR,
                                    GL_SRC_ALPHA_SATURATE};
constexpr GLenum kBlendEquations[] = {GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT, GL_MIN, GL_MAX};
constexpr GLenum kStencilOps[] = {GL_KEEP, GL_ZERO,   GL_REPLACE,   GL_INCR,
                                  GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};

GLenum Look(std::span<const GLenum> table, uint32_t value, GLenum otherwise) {
    return value - 1 < table.size() ? table[value - 1] : otherwise;
}

GLenum BlendFactor(const DeviceState& state, RS which, GLenum otherwise) {
    const GLenum factor = Look(kBlendFactors, state.Get(which), otherwise);
    if (state.target->Desc().format != Format::X8R8G8B8) return factor;
    // Such a target has an alpha channel all the same, which must count as 1.
    return factor == GL_DST_ALPHA ? GL_ONE : factor == GL_ONE_MINUS_DST_ALPHA ? GL_ZERO : factor;
}

}  // namespace

void GlPipeline::Switch::Set(bool on) {
    sent.Set([this](bool enable) { enable ? glEnable(name) : glDisable(name); }, on);
}

void GlPipeline::Apply(const DeviceState& state, uint32_t changed, bool pre_transformed) {
    if (changed & (kChangedBlend | kChangedTarget)) ApplyBlend(state);
    if (changed & kChangedDepth) ApplyDepth(state);
    if (changed & kChangedStencil) ApplyStencil(state);
    if (changed & kChangedRaster) ApplyRaster(state);
    if (changed & (kChangedViewport | kChangedLayout)) ApplyViewport(state.viewport, pre_transformed);
}

void GlPipeline::ApplyBlend(const DeviceState& state) {
    const GLenum source = BlendFactor(state, RS::SrcBlend, GL_ONE), dest = BlendFactor(state, RS::DestBlend, GL_ZERO);
    const GLenum equation = Look(kBlendEquations, state.Get(RS::BlendOp), GL_FUNC_ADD);
    const bool blends =
        state.Get(RS::AlphaBlendEnable) && (source != GL_ONE || dest != GL_ZERO || equation != GL_FUNC_ADD);
    blend_.Set(blends);
    if (blends) {
        blend_factors_.Set(glBlendFunc, source, dest);
        blend_equation_.Set(glBlendEquation, equation);
    }
    SetColorMask(state.Get(RS::ColorWriteEnable));
}

void GlPipeline::ApplyDepth(const DeviceState& state) {
    depth_test_.Set(state.Get(RS::ZEnable));
    depth_function_.Set(glDepthFunc, Look(kComparisons, state.Get(RS::ZFunc), GL_LEQUAL));
    depth_mask_.Set(glDepthMask, state.Get(RS::ZWriteEnable) != 0);
}

void GlPipeline::ApplyStencil(const DeviceState& state) {
    stencil_test_.Set(state.Get(RS::StencilEnable));
    if (!state.Get(RS::StencilEnable)) return;
    const auto op = [&](RS which) { return Look(kStencilOps, state.Get(which), GL_KEEP); };
    stencil_function_.Set(glStencilFunc, Look(kComparisons, state.Get(RS::StencilFunc), GL_ALWAYS),
                          state.Get(RS::StencilRef) & 0xFF, state.Get(RS::StencilMask));
    stencil_ops_.Set(glStencilOp, op(RS::StencilFail), op(RS::StencilZFail), op(RS::StencilPass));
    stencil_mask_.Set(glStencilMask, state.Get(RS::StencilWriteMask));
}

void GlPipeline::ApplyRaster(const DeviceState& state) {
    // With y turned over, what runs clockwise on the screen is a front face to OpenGL.
    const Cull cull = static_cast<Cull>(state.Get(RS::CullMode));
    const bool culls = cull == Cull::Cw || cull == Cull::Ccw;
    cull_.Set(culls);
    if (culls) cull_face_.Set(glCullFace, cull == Cull::Cw ? GL_FRONT : GL_BACK);
    SetFill(static_cast<Fill>(state.Get(RS::FillMode)) == Fill::Wireframe ? GL_LINE : GL_FILL);
}

void GlPipeline::ApplyViewport(const Viewport& port, bool pre_transformed) {
    const Rect area = {port.x, port.y, port.x + port.width, port.y + port.height};
    SetViewport(area);
    SetScissor(area);
    depth_range_.Set(glDepthRange, pre_transformed ? 0 : port.min_z, pre_transformed ? 1 : port.max_z);
}

void GlPipeline::Clear(const Rect& area, uint32_t flags, Argb color, float z, uint32_t stencil) {
    SetScissor(area);
    GLbitfield buffers = 0;
    if (flags & kClearTarget) {
        const ColorF fill = ToColorF(color);
        SetColorMask(kWriteRgba);
        glClearColor(fill.r, fill.g, fill.b, fill.a);
        buffers |= GL_COLOR_BUFFER_BIT;
    }
    if (flags & kClearDepth) {
        depth_mask_.Set(glDepthMask, true);
        glClearDepth(z);
        buffers |= GL_DEPTH_BUFFER_BIT;
    }
    if (flags & kClearStencil) {
        stencil_mask_.Set(glStencilMask, ~0u);
        glClearStencil(stencil);
        buffers |= GL_STENCIL_BUFFER_BIT;
    }
    glClear(buffers);
}

void GlPipeline::MakeOpaque() {
    SetColorMask(kWriteAlpha);
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
}

void GlPipeline::PassEverything() {
    for (Switch* test : {&blend_, &depth_test_, &stencil_test_, &cull_, &scissor_test_}) test->Set(false);
    SetColorMask(kWriteRgba);
    SetFill(GL_FILL);
}

void GlPipeline::SetViewport(const Rect& area) {
    viewport_.Set(glViewport, area.left, area.top, area.right - area.left, area.bottom - area.top);
}

void GlPipeline::SetColorMask(uint32_t mask) {
    color_mask_.Set(glColorMask, (mask & kWriteRed) != 0, (mask & kWriteGreen) != 0, (mask & kWriteBlue) != 0,
                    (mask & kWriteAlpha) != 0);
}

void GlPipeline::SetScissor(const Rect& area) {
    scissor_test_.Set(true);
    scissor_.Set(glScissor, area.left, area.top, area.right - area.left, area.bottom - area.top);
}

void GlPipeline::SetFill(GLenum mode) {
    fill_.Set([](GLenum fill) { glPolygonMode(GL_FRONT_AND_BACK, fill); }, mode);
}

}  // namespace gfx
