// session/input/bindings.cpp
#include "session/input/bindings.h"

#include <algorithm>
#include <bitset>
#include <utility>
#include <vector>

#include "core/math/math.h"
#include "core/sys.h"
#include "picture/optics/optics.h"
#include "session/input/joystick.h"
#include "session/input/key_actions.h"
#include "session/input/player_state.h"
#include "session/overlays.h"
#include "session/session.h"
#include "settings/profile.h"
#include "weapons/player/aim.h"
#include "weapons/player/troop_input.h"

namespace {

constexpr int32_t kMouseScalePerStep = 2048;  // of the sensitivity; 16.16
constexpr int kHatDirections = 4;

struct ButtonEvents {
    int16_t button;
    MouseEvent press, double_click;
};

constexpr ButtonEvents kButtonEvents[] = {
    {kBindLeftButton, MouseEvent::kLeftDown, MouseEvent::kLeftDoubleClick},
    {kBindRightButton, MouseEvent::kRightDown, MouseEvent::kRightDoubleClick},
    {kBindMiddleButton, MouseEvent::kMiddleDown, MouseEvent::kMiddleDoubleClick},
};

using ActionList = std::vector<const KeyAction*>;

// In each, the actions that have a modifier come first.
ActionList g_held, g_mouse, g_joystick;
std::bitset<kJoyAxes> g_axes_in_use;
std::bitset<512> g_pressed_keys;  // since the last tick; some are up again by now
uint32_t g_pressed_buttons = 0;   // the same of the mouse

// Whatever device raised them. They want to hear when they are let go.
std::bitset<kKeyActionSlots> g_awaiting_release;

const ControlOptions& Controls() { return profile_Active().controls; }

bool Allowed(const KeyAction& action) { return input_ActionAllowed(action.id); }
bool HasMouseModifier(const KeyAction& action) { return action.mouse_mod != 0; }

bool IsDrivenBy(const KeyAction& action, int axis) {
    return g_axes_in_use[axis] && action.flags.Has(static_cast<ActFlag>(static_cast<uint32_t>(ActFlag::kJoyX) << axis));
}

void QueueEvent(const KeyAction& action, int32_t marker) {
    input_QueueAction(
        {.id = action.id, .val3 = marker, .alternate = key_IsDown(kKeyShift) || action.flags.Has(ActFlag::kAlwaysAlt)});
}

void AwaitRelease(const KeyAction& action) {
    if (action.flags.HasAny({ActFlag::kKeyRelease, ActFlag::kMouseRelease, ActFlag::kKeyReleaseOnly}))
        g_awaiting_release[action.id] = true;
}

void QueuePressed(const KeyAction& action) {
    QueueEvent(action, 0);
    AwaitRelease(action);
}

ActionList Gather(auto belongs, auto has_modifier) {
    ActionList list;
    for (const KeyAction& action : KeyActions) {
        if (action.id != 0 && belongs(action)) list.push_back(&action);
    }
    std::ranges::stable_partition(list, [&](const KeyAction* action) { return has_modifier(*action); });
    return list;
}

bool IsJoystickAction(const KeyAction& action) {
    const bool on_hat = action.joy_button >= kFirstHatButton && action.joy_button < kFirstHatButton + kHatDirections;
    for (int axis = 0; axis < kJoyAxes; ++axis) {
        if (IsDrivenBy(action, axis)) return true;  // its axis works with or without the hat
    }
    return action.joy_button != 0 && (!on_hat || Controls().hat != 0);
}

int BindingCodeOf(const KeyEvent& event) { return key_IsKeypadEnter(event) ? kKeyPadEnter : event.key; }

bool TakesKeyPresses(const KeyAction& action) {
    if (action.flags.Has(input_IsPlayerDead() ? ActFlag::kNeedsLiving : ActFlag::kOnlyDown)) return false;
    return !action.flags.Has(ActFlag::kHeld) && Allowed(action);
}

// 0 when the event presses none.
int16_t ButtonPressedBy(MouseEvent event) {
    const auto row = std::ranges::find_if(
        kButtonEvents, [event](const ButtonEvents& e) { return event == e.press || event == e.double_click; });
    return row == std::end(kButtonEvents) ? int16_t{0} : row->button;
}

bool IsRaisedBy(const KeyAction& action, MouseEvent event) {
    if (event == MouseEvent::kWheelForward) return action.mouse == kBindWheelForward;
    if (event == MouseEvent::kWheelBack) return action.mouse == kBindWheelBack;
    return !action.flags.Has(ActFlag::kHeld) && action.mouse != 0 && action.mouse == ButtonPressedBy(event);
}

// Through a weapon's optic the hand moves the view as far on the screen as without; not through binoculars, on purpose.
int32_t MouseScale() {
    const int32_t scale = Controls().mouse_sensitivity * kMouseScalePerStep;
    const bool magnified = (player_GetWeaponZoom() || player_GetScopeZoom()) && render_IsOpticView();
    return magnified ? scale / std::max(player_GetZoomLevel(), 1) : scale;
}

void QueueMouseAxis(ActFlag axis, int32_t x, int32_t y) {
    const auto found = std::ranges::find_if(g_held, [&](const KeyAction* action) {
        return action->flags.Has(axis) && Allowed(*action) && input_IsModifierHeld(action->mouse_mod);
    });
    if (found != g_held.end()) input_QueueAction({(*found)->id, (*found)->flags.Has(ActFlag::kMouseX) ? x : y});
}

bool IsInverted(int axis) {
    if (axis == kJoyAxisY) return Controls().invert_joystick != 0;
    if (axis == kJoyAxisZ) return Controls().invert_z != 0;
    return axis == kJoyAxisR && Controls().invert_rotation != 0;
}

bool input_JoyAxisToAction(const KeyAction& action) {
    for (int axis = 0; axis < kJoyAxes; ++axis) {
        const int32_t value = JoyState.axes[axis];
        if (value == 0 || !IsDrivenBy(action, axis)) continue;
        input_QueueAction({action.id, IsInverted(axis) ? -value : value});
        return true;
    }
    return false;
}

void input_JoyButtonToAction(const KeyAction& action) {
    if (!joy_IsDown(action.joy_button) || (action.joy_button >= kFirstHatButton && Controls().hat == 0)) return;
    if (!action.flags.Has(ActFlag::kHeld)) {
        if (JoyState.latched[action.joy_button - 1]) return;
        JoyState.latched[action.joy_button - 1] = true;
    }
    input_QueueAction({action.id});
    AwaitRelease(action);
}

}  // namespace

void input_BuildActiveLists() {
    g_axes_in_use.set();
    g_axes_in_use[kJoyAxisZ] = profile_Active().z_axis != 0;
    g_axes_in_use[kJoyAxisR] = Controls().rotation_axis != 0;

    g_held = Gather([](const KeyAction& action) { return action.flags.Has(ActFlag::kHeld); },
                    [](const KeyAction& action) { return HasMouseModifier(action) || action.joy_mod != 0; });
    g_mouse = Gather([](const KeyAction& action) { return action.mouse != 0; }, HasMouseModifier);
    g_joystick = Gather(IsJoystickAction, [](const KeyAction& action) { return action.joy_mod != 0; });
}

void input_TakeMouse() {
    Mouse_SetCallback(player_MouseEvent);
    Mouse_ClipToWindow();
    input_PollMouse();
}

void input_KeyToAction(const KeyEvent& event) {
    const int key = BindingCodeOf(event);
    g_pressed_keys[key] = true;
    const auto first = [&](auto suits) {
        return std::ranges::find_if(KeyActions, [&](const KeyAction& action) {
            return action.AnyKey([&](int its_key, int modifier) { return its_key == key && suits(modifier); }) &&
                   TakesKeyPresses(action);
        });
    };
    const auto modified = first(key_IsDown);
    const bool is_modified = modified != KeyActions.end();
    const auto action = is_modified ? modified : first([](int modifier) { return modifier == 0; });
    if (action == KeyActions.end()) return;
    AwaitRelease(*action);
    if (action->flags.Has(ActFlag::kKeyReleaseOnly)) return;
    is_modified ? input_QueueAction({action->id}) : QueueEvent(*action, 0);
}

void input_ReleasedActions() {
    if (g_awaiting_release.none() || SessionClock.paused) return;  // what is let go in a pause is heard after it
    for (const KeyAction& action : KeyActions) {
        if (!g_awaiting_release[action.id] || input_GetActionKeyState(action.id)) continue;
        g_awaiting_release[action.id] = false;
        QueueEvent(action, kReleaseMarker);
    }
}

void input_MouseEventToAction(MouseEvent event) {
    g_pressed_buttons |= ButtonPressedBy(event);
    const auto action = std::ranges::find_if(g_mouse, [event](const KeyAction* action) {
        return Allowed(*action) && input_IsModifierHeld(action->mouse_mod) && IsRaisedBy(*action, event);
    });
    if (action != g_mouse.end()) QueuePressed(**action);
}

void input_HeldKeysToActions() {
    // On purpose also without the key's modifier.
    const auto is_held = [](int key, int) { return key_IsDown(key) || g_pressed_keys[key]; };
    for (const KeyAction* action : g_held) {
        if (action->AnyKey(is_held) && Allowed(*action)) input_QueueAction({action->id});
    }
    g_pressed_keys.reset();
}

void input_MouseToActions() {
    const uint32_t buttons = std::exchange(g_pressed_buttons, 0) | MouseState.buttons;
    if (!SysBlock.has_focus || !SysBlock.active || OverlayState.cursor_mode || Controls().mouse_enabled == 0) return;

    if (MouseState.dx != 0 || MouseState.dy != 0) {
        const int32_t scale = MouseScale();
        const int32_t x = math_MulFixRound(MouseState.dx, scale);
        const int32_t y = math_MulFixRound(Controls().invert_mouse != 0 ? MouseState.dy : -MouseState.dy, scale);
        if (x != 0 || y != 0) {
            QueueMouseAxis(ActFlag::kMouseY, x, y);
            QueueMouseAxis(ActFlag::kMouseX, x, y);
        }
    }
    for (const KeyAction* action : g_held) {
        if ((action->mouse & buttons) != 0 && input_IsModifierHeld(action->mouse_mod) && Allowed(*action))
            input_QueueAction({action->id});
    }
}

void key_HeldActions() {
    if (Controls().joystick_enabled == 0) return;
    joy_Read();
    for (const KeyAction* action : g_joystick) {
        if (Allowed(*action) && !input_JoyAxisToAction(*action)) input_JoyButtonToAction(*action);
    }
}
