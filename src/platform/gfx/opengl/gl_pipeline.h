// platform/gfx/opengl/gl_pipeline.h
//
// OpenGL's own switches: blending, depth, stencil, culling, viewport. Each is remembered as it was sent, so that
// asking for it again costs no call.
#pragma once

#include <epoxy/gl.h>

#include <optional>
#include <tuple>

#include "platform/gfx/backend.h"

namespace gfx {

class GlPipeline {
public:
    void Apply(const DeviceState& state, uint32_t changed, bool pre_transformed);

    // The rest leave the switches as no draw wants them: the groups of kDisturbed must be applied again.
    static constexpr uint32_t kDisturbed =
        kChangedBlend | kChangedDepth | kChangedStencil | kChangedRaster | kChangedViewport;
    // Into the bound target.
    void Clear(const Rect& area, uint32_t flags, Argb color, float z, uint32_t stencil);
    // Nothing tests, blends, culls or cuts: for copies.
    void PassEverything();
    // After PassEverything: sets the alpha of the whole bound target to 1.
    void MakeOpaque();
    void SetViewport(const Rect& area);

private:
    // Calls `send` with the values unless they are those of the last call.
    template <class... Values>
    struct Sent {
        std::optional<std::tuple<Values...>> last;

        template <class Send>
        void Set(Send send, std::type_identity_t<Values>... values) {
            if (last == std::tuple(values...)) return;
            last.emplace(values...);
            send(values...);
        }
    };
    struct Switch {
        GLenum name;
        Sent<bool> sent;
        void Set(bool on);
    };

    void ApplyBlend(const DeviceState& state);
    void ApplyDepth(const DeviceState& state);
    void ApplyStencil(const DeviceState& state);
    void ApplyRaster(const DeviceState& state);
    void ApplyViewport(const Viewport& port, bool pre_transformed);
    void SetColorMask(uint32_t mask);
    void SetScissor(const Rect& area);
    void SetFill(GLenum mode);

    Switch blend_{GL_BLEND}, depth_test_{GL_DEPTH_TEST}, stencil_test_{GL_STENCIL_TEST}, cull_{GL_CULL_FACE},
        scissor_test_{GL_SCISSOR_TEST};
    Sent<GLenum, GLenum> blend_factors_;
    Sent<GLenum> blend_equation_;
    Sent<bool, bool, bool, bool> color_mask_;
    Sent<GLenum> depth_function_, cull_face_, fill_;
    Sent<bool> depth_mask_;
    Sent<GLenum, GLint, GLuint> stencil_function_;
    Sent<GLenum, GLenum, GLenum> stencil_ops_;
    Sent<GLuint> stencil_mask_;
    Sent<int, int, int, int> viewport_, scissor_;
    Sent<float, float> depth_range_;
};

}  // namespace gfx
