// platform/gl_context_keeper.h
//
// SDL may draw a side window through an OpenGL context of its own, and leaves that one current.
// This puts the game's context back at the end of its scope.
#pragma once

#include <SDL.h>

class GlContextKeeper {
public:
    GlContextKeeper() = default;
    GlContextKeeper(const GlContextKeeper&) = delete;
    GlContextKeeper& operator=(const GlContextKeeper&) = delete;
    ~GlContextKeeper() {
        if (context_) SDL_GL_MakeCurrent(window_, context_);
    }

private:
    SDL_Window* window_ = SDL_GL_GetCurrentWindow();
    SDL_GLContext context_ = SDL_GL_GetCurrentContext();
};
