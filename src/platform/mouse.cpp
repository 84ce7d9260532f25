// platform/mouse.cpp
#include "platform/mouse.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <iterator>

#include "platform/message.h"
#include "platform/sdl_input.h"
#include "platform/sdl_window.h"

namespace {

struct Button {
    Uint8 number;
    uint32_t bit;
    PlMessageId down, up, double_click;
};

constexpr Button kButtons[] = {
    {SDL_BUTTON_LEFT, kMouseWordLeft, PlMessageId::kLeftDown, PlMessageId::kLeftUp, PlMessageId::kLeftDoubleClick},
    {SDL_BUTTON_RIGHT, kMouseWordRight, PlMessageId::kRightDown, PlMessageId::kRightUp, PlMessageId::kRightDoubleClick},
    {SDL_BUTTON_MIDDLE, kMouseWordMiddle, PlMessageId::kMiddleDown, PlMessageId::kMiddleUp,
     PlMessageId::kMiddleDoubleClick},
};

constexpr int kMostNotches = INT16_MAX / kWheelNotch;

bool g_grabbed = false;
bool g_focused = true;
uint32_t g_buttons_down = 0;
PlPoint g_position;  // in the picture

PlArea PictureInWindow() {
    PlSize window;
    SDL_GetWindowSize(pl_SdlWindow(), &window.width, &window.height);
    return pl_FitPicture(pl_PictureSize(), window);
}

// The pixel, of `to` in a row, under the middle of one of `from`.
int Rescale(int pixel, int from, int to) {
    return static_cast<int>(std::floor((pixel + 0.5) * to / std::max(from, 1)));
}

PlPoint WindowToPicture(PlPoint point) {
    const PlArea area = PictureInWindow();
    const PlSize picture = pl_PictureSize();
    return {Rescale(point.x - area.origin.x, area.size.width, picture.width),
            Rescale(point.y - area.origin.y, area.size.height, picture.height)};
}

void WarpToPosition() {
    if (!pl_HasWindow() || !g_focused) return;
    const PlArea area = PictureInWindow();
    const PlSize picture = pl_PictureSize();
    SDL_WarpMouseInWindow(pl_SdlWindow(), area.origin.x + Rescale(g_position.x, picture.width, area.size.width),
                          area.origin.y + Rescale(g_position.y, picture.height, area.size.height));
}

void ApplyGrab() {
    if (pl_SdlWindow() != nullptr) SDL_SetRelativeMouseMode(g_grabbed && g_focused ? SDL_TRUE : SDL_FALSE);
}

// A message has 16 bits for each coordinate.
void SetPosition(PlPoint position) {
    g_position = {std::clamp(position.x, INT16_MIN, INT16_MAX), std::clamp(position.y, INT16_MIN, INT16_MAX)};
}

void Post(PlMessageId id, int wheel = 0) {
    const SDL_Keymod held = SDL_GetModState();
    const uint32_t word = g_buttons_down | ((held & KMOD_SHIFT) != 0 ? kMouseWordShift : 0) |
                          ((held & KMOD_CTRL) != 0 ? kMouseWordCtrl : 0) | static_cast<uint32_t>(wheel) << 16;
    pl_PostMessage({id, word, g_position.y * 0x10000 | (g_position.x & 0xFFFF)});
}

void TakeMotion(const SDL_MouseMotionEvent& event) {
    if (g_grabbed && !g_focused) return;  // a pointer crossing the window must not turn the player round
    SetPosition(g_grabbed ? PlPoint{g_position.x + event.xrel, g_position.y + event.yrel}
                          : WindowToPicture({event.x, event.y}));
    Post(PlMessageId::kMouseMove);
}

void TakeButton(const SDL_MouseButtonEvent& event) {
    const auto button = std::ranges::find(kButtons, event.button, &Button::number);
    if (button == std::end(kButtons)) return;
    if (!g_grabbed) SetPosition(WindowToPicture({event.x, event.y}));

    if (event.type == SDL_MOUSEBUTTONUP) {
        g_buttons_down &= ~button->bit;
        Post(button->up);
    } else {
        g_buttons_down |= button->bit;
        Post(event.clicks % 2 == 0 ? button->double_click : button->down);
    }
}

}  // namespace

void pl_TakeMouseEvent(const SDL_Event& event) {
    if (event.type == SDL_MOUSEMOTION) TakeMotion(event.motion);
    if (event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEBUTTONUP) TakeButton(event.button);
    if (event.type == SDL_MOUSEWHEEL && event.wheel.y != 0) {
        Post(PlMessageId::kMouseWheel, std::clamp(event.wheel.y, -kMostNotches, kMostNotches) * kWheelNotch);
    }
}

void pl_SetMouseFocus(bool focused) {
    g_focused = focused;
    if (!focused) g_buttons_down = 0;  // their release goes to another window
    ApplyGrab();
}

void pl_ShowCursor(bool shown) {
    if (pl_SdlWindow() != nullptr) SDL_ShowCursor(shown ? SDL_ENABLE : SDL_DISABLE);
}

void pl_GrabMouse(bool grabbed) {
    const bool let_go = g_grabbed && !grabbed;
    g_grabbed = grabbed;
    ApplyGrab();
    if (let_go) WarpToPosition();  // the pointer comes back where the game last put it
}

void pl_MoveMouse(PlPoint position) {
    SetPosition(position);
    if (!g_grabbed) WarpToPosition();
}
