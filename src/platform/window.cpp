// platform/window.cpp
#include "platform/window.h"

#include <SDL.h>
#include <dlfcn.h>

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "platform/message.h"
#include "platform/mouse.h"
#include "platform/sdl_input.h"
#include "platform/sdl_window.h"

namespace {

constexpr char kWindowClass[] = "THGAMECLASS";
constexpr char kBlindDriver[] = "dummy";
constexpr PlSize kDesktopWithoutMonitor = {1024, 768};

SDL_Window* g_window = nullptr;
PlWindowProc g_proc = nullptr;
bool g_destroying = false;
PlSize g_picture;
bool g_left_full_screen = false;  // to be minimised, which has not happened yet

// An input-method editor keeps the letter keys to itself, and the player could not walk. SDL looks for one through the
// environment as its video part starts; without one, dead keys still make their accents. Afterwards the variables are
// as they were, for the desktop's browser inherits them.
class InputMethodsHidden {
public:
    InputMethodsHidden() {
        for (Variable& variable : variables_) {
            if (const char* value = std::getenv(variable.name)) variable.before = value;
            setenv(variable.name, variable.meanwhile, 1);
        }
    }
    ~InputMethodsHidden() {
        for (const Variable& variable : variables_)
            variable.before ? setenv(variable.name, variable.before->c_str(), 1) : unsetenv(variable.name);
    }

private:
    struct Variable {
        const char* name;
        const char* meanwhile;
        std::optional<std::string> before;
    };
    Variable variables_[3] = {{"XMODIFIERS", "@im=none"}, {"SDL_IM_MODULE", "none"}, {"IBUS_ADDRESS", "/dev/null"}};
};

bool IsSet(const char* variable) {
    const char* value = SDL_getenv(variable);
    return value != nullptr && *value != '\0';
}

// SDL asks where the window manager's frame lies, which may just have gone, as when the game closes. Xlib ends a
// program for that unless it has a handler of its own.
void OutliveLostFrames() {
    using Handler = int (*)(void* display, void* error);
    void* xlib = dlopen("libX11.so.6", RTLD_NOW | RTLD_NOLOAD);  // null without an X server
    void* set_handler = xlib ? dlsym(xlib, "XSetErrorHandler") : nullptr;
    if (set_handler) reinterpret_cast<Handler (*)(Handler)>(set_handler)([](void*, void*) { return 0; });
}

bool StartDriver(const char* name) {
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, name, SDL_HINT_OVERRIDE);
    return SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
}

int MonitorNumber() { return g_window != nullptr ? std::max(SDL_GetWindowDisplayIndex(g_window), 0) : 0; }

SDL_Rect MonitorArea() {
    SDL_Rect area = {0, 0, kDesktopWithoutMonitor.width, kDesktopWithoutMonitor.height};
    if (pl_StartVideo()) SDL_GetDisplayBounds(MonitorNumber(), &area);
    return area;
}

// A window that reaches beyond the desktop would hide the menus' lowest buttons. The picture is scaled down instead.
PlSize SizeOnDesktop(PlSize picture) {
    SDL_Rect room = MonitorArea();
    SDL_GetDisplayUsableBounds(MonitorNumber(), &room);
    int top = 0, left = 0, bottom = 0, right = 0;
    SDL_GetWindowBordersSize(g_window, &top, &left, &bottom, &right);
    const PlSize most = {room.w - left - right, room.h - top - bottom};
    const bool fits = picture.width <= most.width && picture.height <= most.height;
    return fits || !pl_HasDisplay() ? picture : pl_FitPicture(picture, most).size;
}

SDL_Window* OpenWindow(const char* caption, PlArea client, Uint32 flags) {
    const SDL_Rect monitor = MonitorArea();
    return SDL_CreateWindow(caption, monitor.x + client.origin.x, monitor.y + client.origin.y, client.size.width,
                            client.size.height, flags);
}

}  // namespace

bool pl_StartVideo() {
    if (SDL_WasInit(SDL_INIT_VIDEO) != 0) return true;

    SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0");        // the window's procedure decides that
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");  // the rest of the desktop keeps its looks
    SDL_SetHint(SDL_HINT_MOUSE_DOUBLE_CLICK_RADIUS, "3");           // pixels; SDL's 32 reach the next line of a list
    SDL_setenv("SDL_VIDEO_X11_WMCLASS", kWindowClass, 0);
    SDL_setenv("SDL_VIDEO_WAYLAND_WMCLASS", kWindowClass, 0);

    const InputMethodsHidden no_editor;

    // Left to itself on a server, SDL would take over the text console.
    const bool may_choose = IsSet("SDL_VIDEODRIVER") || IsSet("DISPLAY") || IsSet("WAYLAND_DISPLAY");
    const bool started = (may_choose && SDL_InitSubSystem(SDL_INIT_VIDEO) == 0) || StartDriver(kBlindDriver);
    OutliveLostFrames();
    return started;
}

SDL_Window* pl_SdlWindow() { return g_window; }

PlWindowProc pl_WindowProc() { return g_proc; }

bool pl_HasDisplay() {
    if (!pl_StartVideo()) return false;
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    return driver != kBlindDriver && driver != "offscreen";
}

PlSize pl_DesktopSize() {
    const SDL_Rect area = MonitorArea();
    return {area.w, area.h};
}

bool pl_CreateWindow(const char* caption, PlArea client, PlWindowProc proc) {
    if (g_window != nullptr || !pl_StartVideo()) return false;
    g_window = OpenWindow(caption, client, SDL_WINDOW_OPENGL);
    if (g_window == nullptr) g_window = OpenWindow(caption, client, 0);
    if (g_window == nullptr) return false;

    g_proc = proc;
    g_picture = client.size;
    SDL_RaiseWindow(g_window);
    return true;
}

void pl_DestroyWindow() {
    if (!pl_HasWindow()) return;
    g_destroying = true;
    pl_GrabMouse(false);
    SDL_HideWindow(g_window);
    pl_SendMessage({PlMessageId::kDestroy});
    g_proc = nullptr;
    g_destroying = false;
}

void pl_ReleaseWindow() {
    pl_DestroyWindow();
    if (g_window != nullptr) SDL_DestroyWindow(g_window);
    g_window = nullptr;
    SDL_Quit();
}

bool pl_HasWindow() { return g_proc != nullptr && !g_destroying; }

void pl_SetWindowMode(PlSize picture, PlWindowStyle style) {
    g_picture = picture;
    if (!pl_HasWindow()) return;

    // Where there is no desktop to fill, the picture is best shown as it is.
    if (style == PlWindowStyle::kFullScreen && pl_HasDisplay()) {
        SDL_SetWindowFullscreen(g_window, SDL_WINDOW_FULLSCREEN_DESKTOP);
        return;
    }
    SDL_SetWindowFullscreen(g_window, 0);
    const PlSize size = SizeOnDesktop(picture);
    SDL_SetWindowSize(g_window, size.width, size.height);
}

PlSize pl_PictureSize() { return g_picture; }

PlArea pl_FitPicture(PlSize picture, PlSize surface) {
    if (picture.width <= 0 || picture.height <= 0) return {{}, surface};
    PlSize size = surface;
    if (surface.width * picture.height > surface.height * picture.width) {
        size.width = surface.height * picture.width / picture.height;
    } else {
        size.height = surface.width * picture.height / picture.width;
    }
    return {{(surface.width - size.width) / 2, (surface.height - size.height) / 2}, size};
}

void pl_CentreWindow() {
    if (!pl_HasWindow() || (SDL_GetWindowFlags(g_window) & SDL_WINDOW_FULLSCREEN) != 0) return;
    PlSize size;
    PlPoint frame;
    SDL_GetWindowSize(g_window, &size.width, &size.height);
    SDL_GetWindowBordersSize(g_window, &frame.y, &frame.x, nullptr, nullptr);
    const SDL_Rect monitor = MonitorArea();
    SDL_SetWindowPosition(g_window, monitor.x + std::max((monitor.w - size.width) >> 1, frame.x),
                          monitor.y + std::max((monitor.h - size.height) >> 1, frame.y));
}

void pl_MinimiseWindow() {
    if (!pl_HasWindow()) return;
    g_left_full_screen = (SDL_GetWindowFlags(g_window) & SDL_WINDOW_FULLSCREEN) != 0;
    SDL_MinimizeWindow(g_window);
}

void pl_OnWindowMinimised() { g_left_full_screen = false; }

void pl_RestoreWindow() {
    const bool left_full_screen = std::exchange(g_left_full_screen, false);
    if (pl_IsWindowMinimised()) return pl_RaiseWindow();
    if (!pl_HasWindow() || !left_full_screen) return;
    SDL_SetWindowFullscreen(g_window, 0);  // where SDL believes that it still is
    SDL_SetWindowFullscreen(g_window, SDL_WINDOW_FULLSCREEN_DESKTOP);
}

bool pl_IsWindowMinimised() { return pl_HasWindow() && (SDL_GetWindowFlags(g_window) & SDL_WINDOW_MINIMIZED) != 0; }

void pl_RaiseWindow() {
    if (!pl_HasWindow()) return;
    if (pl_IsWindowMinimised()) SDL_RestoreWindow(g_window);
    SDL_RaiseWindow(g_window);
}
