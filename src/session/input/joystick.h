// session/input/joystick.h
//
// The joystick: the first that is attached when the program starts. Once a tick it is read into JoyState, from which
// the key actions take its axes and buttons. Without one, and when it is pulled out, all lies at rest.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>

struct PlPad;

enum JoyAxis { kJoyAxisX, kJoyAxisY, kJoyAxisZ, kJoyAxisR, kJoyAxisU, kJoyAxisV, kJoyAxisAux1, kJoyAxisAux2, kJoyAxes };

// Bindings number the buttons from 1. After the real ones come up, down, left and right of each hat.
inline constexpr int kFirstHatButton = 129;
inline constexpr int kJoyButtons = 160;

struct JoystickState {
    std::array<int16_t, kJoyAxes> axes = {};  // -1,023 to 1,023; the last two as the device gives them
    std::bitset<kJoyButtons> down;            // button n is bit n - 1
    std::bitset<kJoyButtons> latched;         // has acted since it went down
};
inline JoystickState JoyState;

inline bool joy_IsDown(int button) { return button >= 1 && button <= kJoyButtons && JoyState.down[button - 1]; }

// Looks for joysticks anew.
void joy_Init();
void joy_Shutdown();

// Its number in the machine's list; and its name, identity and parts, or null without one.
inline constexpr int kSelectedPad = 0;
const PlPad* joy_Selected();

// Whether that one has the axis; false without one.
bool joy_HasAxis(JoyAxis axis);

void joy_Read();
