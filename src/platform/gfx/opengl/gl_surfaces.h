// platform/gfx/opengl/gl_surfaces.h
//
// Pixels in OpenGL: textures and surfaces, the framebuffers that draw into them, and the copies between them.
// Work on a texture goes through a unit of its own, so the stages' bindings stay as they are.
#pragma once

#include <epoxy/gl.h>

#include <map>
#include <unordered_map>

#include "platform/gfx/device.h"

namespace gfx {

// A level of a texture, or a renderbuffer.
struct GlImage {
    GLuint name = 0;
    GLenum target = GL_TEXTURE_2D;  // a face, for a cube
    int level = 0;
    int width = 0, height = 0;
    bool filled = false;  // its pixels have been given a value
};

using SamplerKey = std::pair<uint64_t, Argb>;  // all that a sampler does, and the colour of its border

class GlSurfaces {
public:
    explicit GlSurfaces(int max_anisotropy);
    ~GlSurfaces();

    bool Create(Texture& texture);
    bool Create(Surface& surface);
    void Destroy(Texture& texture);
    void Destroy(Surface& surface);

    void ReadPixels(Surface& surface, std::span<uint8_t> pixels);
    void WritePixels(Surface& surface, std::span<const uint8_t> pixels);

    // A missing texture reads as white, or as black for a pixel shader, and so does one that is not of the kind which
    // the program reads there.
    void BindTexture(int stage, TextureKind kind, const DeviceState& state);
    void BindSampler(int stage, const DeviceState& state);

    // Leaves out a depth surface that does not fit the target.
    void BindTarget(Surface& target, Surface* depth);
    void BindWindow() { BindForDrawing(0); }

    // The caller has switched the scissor test off for these.
    // A flat texture with the surface's picture: its own, or one into which its samples are resolved.
    const GlImage& Resolved(Surface& surface);
    // Into the bound target; `to` may be upside down.
    void Blit(const GlImage& from, const Rect& to, Filter filter);

    // For those who draw outside the stages: binds without a sampler, past all stages.
    static constexpr int kWorkUnit = kStageCount, kSecondWorkUnit = kStageCount + 1;
    void BindForWork(GLenum target, GLuint name, int unit = kWorkUnit);

private:
    GLuint MakeTexture(GLenum target, Format format, int levels);
    GLuint MakeFlatTexture(int width, int height, Format format, const void* pixels);
    void Fill(Surface& surface);
    GLuint Framebuffer(const GlImage& color, const GlImage* depth);
    void ForgetFramebuffers(const GlImage& image);
    void DeleteTexture(GLuint name);
    void BindForDrawing(GLuint framebuffer);
    void Activate(int unit);

    int max_anisotropy_;
    GLuint white_ = 0, black_ = 0;
    GlImage resolved_;
    std::map<std::pair<const GlImage*, const GlImage*>, GLuint> framebuffers_;
    std::map<SamplerKey, GLuint> samplers_;

    // As OpenGL has them.
    int active_unit_ = 0;
    GLuint draw_framebuffer_ = 0;
    std::array<GLuint, kStageCount> bound_textures_ = {};
    std::array<SamplerKey, kStageCount> bound_samplers_ = {};
};

}  // namespace gfx
