// tests/support/virtual_joystick.h
//
// A joystick that the machine takes for a real one, with twelve buttons and a hat. Attach it before joy_Init.
#pragma once

#include <SDL.h>

class VirtualJoystick {
public:
    // A gamepad has a bit for each SDL_GameControllerAxis that is there.
    explicit VirtualJoystick(int axes, uint16_t gamepad_axes = 0) {
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");  // a window that is not shown has no focus
        SDL_InitSubSystem(SDL_INIT_JOYSTICK);
        SDL_VirtualJoystickDesc kind = {.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION};
        kind.type = gamepad_axes != 0 ? SDL_JOYSTICK_TYPE_GAMECONTROLLER : SDL_JOYSTICK_TYPE_FLIGHT_STICK;
        kind.naxes = static_cast<Uint16>(axes);
        kind.nbuttons = 12;
        kind.nhats = 1;
        kind.axis_mask = gamepad_axes;
        index_ = SDL_JoystickAttachVirtualEx(&kind);
        stick_ = SDL_JoystickOpen(index_);
    }
    VirtualJoystick(const VirtualJoystick&) = delete;
    VirtualJoystick& operator=(const VirtualJoystick&) = delete;
    ~VirtualJoystick() { SDL_QuitSubSystem(SDL_INIT_JOYSTICK); }

    void SetAxis(int axis, int position) { SDL_JoystickSetVirtualAxis(stick_, axis, static_cast<Sint16>(position)); }
    void SetButton(int number, bool down) { SDL_JoystickSetVirtualButton(stick_, number - 1, down); }
    void SetHat(Uint8 position) { SDL_JoystickSetVirtualHat(stick_, 0, position); }
    void PullOut() { SDL_JoystickDetachVirtual(index_); }

private:
    int index_;
    SDL_Joystick* stick_;
};
