// platform/dialogs/side_window.cpp
#include "platform/dialogs/side_window.h"

#include <SDL.h>

#include <string_view>

#include "platform/gl_context_keeper.h"

void pl_CloseSideWindow(SDL_Window* window) {
    if (!window) return;
    const GlContextKeeper keeper;
    // On Wayland the title bar outlives its window (SDL 2.26), and the desktop's news that it has lost the focus then
    // reaches freed memory. A hidden window can still hear that; SDL frees it when it quits.
    if (std::string_view(SDL_GetCurrentVideoDriver()) == "wayland") {
        SDL_HideWindow(window);
    } else {
        SDL_DestroyWindow(window);
    }
}
