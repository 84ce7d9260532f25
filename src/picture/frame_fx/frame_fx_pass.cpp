// picture/frame_fx/frame_fx_pass.cpp
//
// Draws one pass of a post effect.
#include <cmath>
#include <cstdlib>

#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/render_target.h"
#include "picture/frame_fx/frame_fx_quads.h"
#include "picture/frame_fx/frame_fx_state.h"
#include "platform/gfx/device.h"
#include "render/context.h"

namespace {

// Carries out one FrameFxPass: it checks that everything needed is there, selects the target, sets
// up stream, texture and material, and draws one quad for each angle. The shader and the
// fixed-function entry points share Transfer and differ only in vertex type and quad builder. The
// entry point must match the mode in which the quad buffer was created, or nothing is drawn.
constexpr float kRadiansPerDegree = 0.01745328f;

template <class Vertex, size_t Count>
void Draw(const std::array<Vertex, Count>& vertices) {
    const std::optional<int> first = FrameFx.quads.Append<Vertex>(vertices);
    // With no room given in the buffer this quad is left out and the pass goes on.
    if (!first) return;
    // Four vertices make a strip of two triangles, six a fan of four.
    GLib::GetDevice()->Draw(Count == 4 ? gfx::Prim::TriangleStrip : gfx::Prim::TriangleFan, *first, Count - 2);
}

// The noise moves from frame to frame; by even rows only, so that the dark lines stand still.
FrameFxTiling RandomTiling() {
    // The mask leaves the even numbers from 0 to 62.
    const int dy = std::rand() & 0x3E;
    const int dx = std::rand() & 0xFF;
    // The texture is 64 texels wide but is laid over 256 pixels, so each speck of noise is four
    // pixels wide and one high.
    return {256, 64, dx, dy};
}

// The cross quad turns this step inwards at each corner by itself, so the pass's angle plays no
// part.
FrameFxStep DiagonalStep(const FrameFxPass& pass) { return {1, 1, pass.scale, pass.narrow}; }

void DrawShaderQuad(const FrameFxPass& pass, const FrameFxArea& area, const FrameFxStep& step) {
    switch (pass.quad) {
        case FrameFxQuad::kTap: return Draw(framefx_TapQuadPS11(area, step));
        case FrameFxQuad::kBlur: return Draw(framefx_BlurQuadPS11(area, step));
        case FrameFxQuad::kCross: return Draw(framefx_CrossQuadPS11(area, DiagonalStep(pass)));
        case FrameFxQuad::kOffset: return Draw(framefx_OffsetQuadPS11(area, RandomTiling(), pass.color));
    }
}

void DrawFixedQuad(const FrameFxPass& pass, const FrameFxArea& area, const FrameFxStep& step) {
    switch (pass.quad) {
        case FrameFxQuad::kTap: return Draw(framefx_TapQuadsFFP(area, step, pass.alpha, pass.color));
        case FrameFxQuad::kBlur: return Draw(framefx_BlurQuadsFFP(area, step));
        case FrameFxQuad::kCross: return Draw(framefx_CrossQuadsFFP(area, DiagonalStep(pass)));
        case FrameFxQuad::kOffset: return Draw(framefx_OffsetQuadsFFP(area, RandomTiling(), pass.color));
    }
}

template <class Vertex>
void Transfer(const FrameFxPass& pass, void (*draw_quad)(const FrameFxPass&, const FrameFxArea&, const FrameFxStep&)) {
    gfx::Device* device = GLib::GetDevice();
    const GMaterial* material = FrameFx.materials[static_cast<size_t>(pass.material)].Get();
    // The size tells which vertex type the buffer was made for.
    const bool buffer_fits = FrameFx.quads.Size() == FrameFx.quads.Capacity() * sizeof(Vertex);
    // All checks come before the target is selected, so no early return leaves it selected.
    if (!device || !material || !pass.source || !buffer_fits) return;
    if (pass.target && pass.target->Select(0, kMaxDepth) != GERR_OK) return;

    device->SetVertexShader(nullptr);
    device->SetVertexFormat(Vertex::kFormat);
    device->SetStream(FrameFx.quads.Native(), 0, sizeof(Vertex));
    GlobalTextures[kSlotMain] = pass.source;
    GLib::SelectMaterial(material, kMatNoDepth);

    // Read after the selection, so that the quad fills the small target and not the screen's
    // rectangle.
    const FrameFxArea area{GLib::GetViewportRect(), pass.base};  // a target's viewport is all of it
    for (int i = 0; i < pass.count; ++i) {
        const float radians = (pass.angle + i * pass.angle_step) * kRadiansPerDegree;
        // Sine goes to x and cosine to y: 0 degrees steps down the picture, 90 across it.
        draw_quad(pass, area, {std::sin(radians), std::cos(radians), pass.scale, pass.narrow});
    }
    if (pass.target) pass.target->Deselect();
}

}  // namespace

void GenericTransferPS11(const FrameFxPass& pass) { Transfer<FrameFxVertexPS>(pass, DrawShaderQuad); }
void GenericTransferFFP(const FrameFxPass& pass) { Transfer<FrameFxVertexFFP>(pass, DrawFixedQuad); }
