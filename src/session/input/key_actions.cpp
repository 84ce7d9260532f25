// session/input/key_actions.cpp
#include "session/input/key_actions.h"

#include <deque>

#include "netgame/net_game.h"
#include "session/input/joystick.h"
#include "session/input/keyboard.h"
#include "session/input/mouse.h"
#include "session/spectator.h"

namespace {

constexpr size_t kQueueSize = 32;

std::deque<InputAction> g_queue, g_deferred;
bool g_locked = false;

}  // namespace

const KeyAction& input_Action(int32_t id) {
    static constexpr KeyAction kEmpty = {};
    return id >= 0 && id < kKeyActionSlots ? KeyActions[id] : kEmpty;
}

void input_QueueAction(const InputAction& action) {
    const FlagSet<ActFlag> flags = input_Action(action.id).flags;
    if (g_queue.size() == kQueueSize) return;
    if (g_locked && flags.Has(ActFlag::kLockable)) return;
    if (NetGame.networked && flags.Has(ActFlag::kNotNetworked)) return;
    g_queue.push_back(action);
}

std::optional<InputAction> input_PopAction() {
    if (g_queue.empty()) return std::nullopt;
    const InputAction oldest = g_queue.front();
    g_queue.pop_front();
    return oldest;
}

void input_DeferAction(const InputAction& action) {
    if (g_deferred.size() < kQueueSize && input_ActionAllowed(action.id)) g_deferred.push_back(action);
}

void input_DeferAction(int32_t action) { input_DeferAction(InputAction{action}); }

void input_FlushDeferred() {
    for (const InputAction& action : g_deferred)
        input_QueueAction({action.id, action.val1, action.val2, kDeferredMarker});
    g_deferred.clear();
}

void input_ClearActionQueues() {
    g_queue.clear();
    g_deferred.clear();
}

bool input_ActionAllowed(int32_t action) {
    return input_Action(action).modes.Has(Spectator.on ? ActMode::kSpectating : ActMode::kPlaying);
}

void input_SetActionLock(bool locked) { g_locked = locked; }
bool input_GetActionLock() { return g_locked && !NetGame.networked; }

bool input_IsModifierHeld(int modifier) { return modifier == 0 || key_IsDown(modifier); }

InputDevice input_ActionHeldBy(int32_t action) {
    const KeyAction& row = input_Action(action);
    if (key_IsDown(row.key1) || key_IsDown(row.key2)) return InputDevice::kKeyboard;
    if (row.mouse & MouseState.buttons) return InputDevice::kMouse;
    return joy_IsDown(row.joy_button) ? InputDevice::kJoystick : InputDevice::kNone;
}

bool input_GetActionKeyState(int32_t action) { return input_ActionHeldBy(action) != InputDevice::kNone; }
