// platform/screen_cover.cpp
#include "platform/screen_cover.h"

#include <SDL.h>

#include <utility>

#include "platform/dialogs/box.h"
#include "platform/dialogs/side_window.h"
#include "platform/gl_context_keeper.h"
#include "platform/sdl_window.h"

namespace {

constexpr uint32_t kRaiseMs = 100;  // the desktop raises a window in its own time

SDL_Window* g_cover = nullptr;

void Paint() {
    const GlContextKeeper keeper;
    SDL_Surface* surface = SDL_GetWindowSurface(g_cover);
    if (!surface) return;
    SDL_FillRect(surface, nullptr, SDL_MapRGB(surface->format, 0, 0, 0));
    SDL_UpdateWindowSurface(g_cover);
}

}  // namespace

// Not a full-screen window: a desktop would keep that above the dialogs.
PlScreenCover::PlScreenCover() {
    SDL_Rect area;
    if (!pl_IsAttended() || !pl_StartVideo() || SDL_GetDisplayUsableBounds(0, &area) != 0) return;
    g_cover = SDL_CreateWindow("", area.x, area.y, area.w, area.h,
                               SDL_WINDOW_BORDERLESS | SDL_WINDOW_SKIP_TASKBAR | SDL_WINDOW_HIDDEN);
    if (!g_cover) return;
    Paint();  // the first time, SDL may destroy the window and make it anew: not while the desktop knows of it
    pl_ShowSideWindow(g_cover);
    Paint();
}

PlScreenCover::~PlScreenCover() { pl_CloseSideWindow(std::exchange(g_cover, nullptr)); }

void PlScreenCover::Restore() const {
    if (!g_cover) return;
    SDL_RaiseWindow(g_cover);
    SDL_Delay(kRaiseMs);
    Paint();
}

bool PlScreenCover::Take(const SDL_Event& event) {
    if (!g_cover || event.type != SDL_WINDOWEVENT || event.window.windowID != SDL_GetWindowID(g_cover)) return false;
    if (event.window.event == SDL_WINDOWEVENT_EXPOSED) Paint();
    return true;
}
