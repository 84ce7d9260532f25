// platform/dialogs/side_window.cpp
#include "platform/dialogs/side_window.h"

#include <SDL.h>

#include <string_view>
#include <vector>

#include "platform/gl_context_keeper.h"
#include "platform/sdl_window.h"
#include "platform/window.h"

namespace {

std::vector<SDL_Window*> g_shown;

}  // namespace

SDL_Window* pl_FrontWindow() {
    SDL_Window* const game = pl_HasWindow() ? pl_SdlWindow() : nullptr;
    SDL_Window* const front = g_shown.empty() ? game : g_shown.back();
    return front && (SDL_GetWindowFlags(front) & SDL_WINDOW_MINIMIZED) == 0 ? front : nullptr;
}

void pl_ShowSideWindow(SDL_Window* window) {
    SDL_ShowWindow(window);
    if (SDL_Window* const owner = pl_FrontWindow()) SDL_SetWindowModalFor(window, owner);
    SDL_RaiseWindow(window);
    g_shown.push_back(window);
}

void pl_CloseSideWindow(SDL_Window* window) {
    if (!window) return;
    std::erase(g_shown, window);
    const GlContextKeeper keeper;
    // On Wayland the title bar outlives its window (SDL 2.26), and the desktop's news that it has lost the focus then
    // reaches freed memory. A hidden window can still hear that; SDL frees it when it quits.
    if (std::string_view(SDL_GetCurrentVideoDriver()) == "wayland") {
        SDL_HideWindow(window);
    } else {
        SDL_DestroyWindow(window);
    }
}
