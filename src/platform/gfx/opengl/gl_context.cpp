// platform/gfx/opengl/gl_context.cpp
#include "platform/gfx/opengl/gl_context.h"

#include <SDL.h>
#include <epoxy/gl.h>

#include <algorithm>
#include <cstdio>

#include "platform/gfx/effects/text_cursor.h"
#include "platform/sdl_window.h"

namespace gfx {
namespace {

// Opens an OpenGL 3.3 core context on the program's SDL window, or on a hidden one if the caller
// accepts that, and describes its driver. Open shares one context among all who hold it and makes
// a new one once the last has let go. The helpers behind Describe ask whichever context is
// current, so this one has to be current by then; creating it makes it so.
constexpr PlSize kHiddenWindowSize = {640, 480};
constexpr int kMostSamples = 8;
constexpr std::string_view kSoftwareRenderers[] = {"llvmpipe", "softpipe"};

// Weak, so that this doesn't keep the context alive after its last owner.
std::weak_ptr<GlContext> g_context;

std::string_view GlText(GLenum name) {
    const GLubyte* text = glGetString(name);
    // Without a current context the answer is null, which a string_view can't be made from.
    return text ? reinterpret_cast<const char*>(text) : "";
}

int GlNumber(GLenum name) {
    GLint numbers[4] = {};  // some answers are longer than one
    glGetIntegerv(name, numbers);
    return numbers[0];
}

// The last dotted number of "4.5 (Core Profile) Driver 22.3.6".
std::array<uint16_t, 4> DriverVersion(std::string_view text) {
    // For the text above, "4.5" is stored first and "22.3.6" replaces it, giving {22, 3, 6, 0}.
    // Words like "(Core" yield a single 0 and don't count.
    std::array<uint16_t, 4> version = {};
    for (const std::string_view word : Split(text, ' ')) {
        TextCursor in{word};
        std::array<uint16_t, 4> numbers = {};
        int count = 0;
        do {
            numbers[count++] = in.TakeNumber<uint16_t>().value_or(0);
        } while (count < 4 && in.Take("."));
        if (count > 1) version = numbers;
    }
    return version;
}

uint32_t VideoMemory() {
    const uint64_t kilobytes =
        epoxy_has_gl_extension("GL_NVX_gpu_memory_info") ? GlNumber(GL_GPU_MEMORY_INFO_DEDICATED_VIDMEM_NVX) : 0;
    // Multiplied in 64 bits: 8388608 kilobytes are 2^33 bytes, too many for 32. An unknown size
    // counts as the maximum.
    return kilobytes ? std::min<uint64_t>(kilobytes * 1024, kMaxVideoMemory) : kMaxVideoMemory;
}

bool DrawsOnProcessor() {
    return std::ranges::count(kSoftwareRenderers, RendererWithoutVersions(GlText(GL_RENDERER))) != 0;
}

// On the processor even the least anisotropy makes a frame of the world take ten times as long.
int MaxAnisotropy() {
    if (DrawsOnProcessor()) return 1;
    const bool offered = epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic") ||
                         epoxy_has_gl_extension("GL_ARB_texture_filter_anisotropic");
    return offered ? std::max(GlNumber(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT), 1) : 1;
}

}  // namespace

std::shared_ptr<GlContext> GlContext::Open(bool hidden_window_will_do) {
    // A later caller gets the open context whatever its argument, even one on a hidden window.
    if (std::shared_ptr<GlContext> open = g_context.lock()) return open;

    // Held from the start, so the destructor tidies up a hidden window when a step below fails.
    auto gl = std::make_shared<GlContext>();
    if (SDL_Window* window = pl_SdlWindow(); window && (SDL_GetWindowFlags(window) & SDL_WINDOW_OPENGL)) {
        gl->window_ = window;
    } else if (hidden_window_will_do && pl_StartVideo()) {
        gl->window_ = SDL_CreateWindow("", 0, 0, kHiddenWindowSize.width, kHiddenWindowSize.height,
                                       SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
        gl->owns_window_ = gl->window_ != nullptr;
    } else {
        return nullptr;
    }

    // SDL reads these when it creates the context, so they come first.
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    if (gl->window_) gl->context_ = SDL_GL_CreateContext(gl->window_);
    if (!gl->context_) {
        std::fprintf(stderr, "OpenGL 3.3 is not available: %s\n", SDL_GetError());
        return nullptr;
    }
    // Kept only after success; a failed attempt leaves the next call free to try again.
    g_context = gl;
    return gl;
}

GlContext::~GlContext() {
    // The context goes before the window it was made for.
    if (context_) SDL_GL_DeleteContext(context_);
    if (owns_window_) SDL_DestroyWindow(window_);
}

void GlContext::MakeCurrent() {
    if (SDL_GL_GetCurrentContext() != context_) SDL_GL_MakeCurrent(window_, context_);
}

AdapterProfile GlContext::Describe() const {
    AdapterProfile profile;
    profile.id = {RendererWithoutVersions(GlText(GL_RENDERER)), "OpenGL " + std::string(GlText(GL_VERSION)),
                  DriverVersion(GlText(GL_VERSION))};
    profile.id.video_memory = VideoMemory();
    Caps& caps = profile.caps;
    // The profile's own limits are only ever lowered here, never raised.
    caps.max_texture_width = caps.max_texture_height = std::min(caps.max_texture_width, GlNumber(GL_MAX_TEXTURE_SIZE));
    caps.max_anisotropy = std::min(caps.max_anisotropy, MaxAnisotropy());
    caps.compressed_textures = epoxy_has_gl_extension("GL_EXT_texture_compression_s3tc");
    caps.compression_pays = !DrawsOnProcessor();  // which takes twice as long to draw with them
    profile.max_samples = std::min(kMostSamples, GlNumber(GL_MAX_SAMPLES));
    return profile;
}

PlSize GlContext::WindowSize() const {
    PlSize size;
    // In pixels, which on a high-density display can be more than the window's nominal size.
    SDL_GL_GetDrawableSize(window_, &size.width, &size.height);
    return size;
}

void GlContext::SwapBuffers(int refreshes_to_wait) {
    // The interval is remembered, so SDL is told only when it changes.
    if (swap_interval_ != refreshes_to_wait) SDL_GL_SetSwapInterval(swap_interval_ = refreshes_to_wait);
    SDL_GL_SwapWindow(window_);
}

std::string RendererWithoutVersions(std::string_view renderer) {
    const size_t bracket = renderer.find(" (");
    // Without a bracket the position is npos, and substr keeps the whole name.
    return std::string(renderer.substr(0, bracket));
}

}  // namespace gfx
