// platform/gfx/opengl/gl_context.h
//
// The OpenGL 3.3 context, in the game's window or in a hidden one. There is at most one; all who open it share it.
#pragma once

#include <memory>

#include "platform/gfx/adapters.h"
#include "platform/window.h"

struct SDL_Window;

namespace gfx {

class GlContext {
public:
    // Null, after a line on stderr, when the machine has no OpenGL 3.3. Also null when the game has no window
    // that can show it, unless a hidden one will do.
    static std::shared_ptr<GlContext> Open(bool hidden_window_will_do);
    ~GlContext();

    // For the times when somebody else, such as a dialog, may have drawn with a context of their own.
    void MakeCurrent();
    AdapterProfile Describe() const;

    PlSize WindowSize() const;  // in pixels
    void SwapBuffers(int refreshes_to_wait);

    bool serves_a_device = false;

private:
    SDL_Window* window_ = nullptr;
    bool owns_window_ = false;
    void* context_ = nullptr;
    int swap_interval_ = -1;
};

// "Rex 9 (drm 3.49, 6.1.0-13)" becomes "Rex 9": what a driver adds in brackets at the end changes with its updates.
std::string RendererWithoutVersions(std::string_view renderer);

}  // namespace gfx
