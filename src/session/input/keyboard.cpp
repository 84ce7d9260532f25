// session/input/keyboard.cpp
#include "session/input/keyboard.h"

#include <array>
#include <bitset>

#include "session/input/callback_list.h"

namespace {

constexpr size_t kRingSize = 128;

struct Keyboard {
    std::array<KeyEvent, kRingSize> ring;
    size_t read = 0, write = 0;
    KeyEvent* newest = nullptr;
    std::bitset<256> down, extended_down;
    std::bitset<256> toggled;  // only the lock keys' bits are read
};

Keyboard g_keyboard;
CallbackList<KeyCallback> g_callbacks;

void SetDown(const PlMessage& message, bool down) {
    const uint8_t key = static_cast<uint8_t>(message.word);
    g_keyboard.down[key] = down;
    if (message.detail & kKeyDetailExtended) g_keyboard.extended_down[key] = down;
}

}  // namespace

std::optional<KeyEvent> key_GetEvent() {
    if (g_keyboard.read == g_keyboard.write) return std::nullopt;
    const KeyEvent event = g_keyboard.ring[g_keyboard.read];
    g_keyboard.read = (g_keyboard.read + 1) % kRingSize;
    return event;
}

void key_ClearEvents() { g_keyboard.read = g_keyboard.write; }

bool key_IsDown(int key) {
    if (key == kKeyPadEnter) return g_keyboard.extended_down[kKeyEnter];
    return key > 0 && key < std::ssize(g_keyboard.down) && g_keyboard.down[key];
}

void key_ClearDownState() {
    g_keyboard.down.reset();
    g_keyboard.extended_down.reset();
}

void key_SetCallBack(KeyCallback routine, int& slot) { g_callbacks.Set(routine, slot); }
void key_FreeCallbacks() { g_callbacks.Clear(); }

bool key_IsScrollLockOn() { return g_keyboard.toggled[kKeyScrollLock]; }
bool key_IsCapsLockOn() { return g_keyboard.toggled[kKeyCapsLock]; }
bool key_IsNumLockOn() { return g_keyboard.toggled[kKeyNumLock]; }
void key_SetNumLock(bool on) { g_keyboard.toggled[kKeyNumLock] = on; }
void key_ForceLockKeys() { g_keyboard.toggled[kKeyScrollLock] = false; }
void key_CapsLockOff() { g_keyboard.toggled[kKeyCapsLock] = false; }

void key_InitQueue() { g_keyboard = {.toggled = g_keyboard.toggled}; }

void key_OnKeyDown(const PlMessage& message) {
    SetDown(message, true);
    const KeyEvent event = {.key = static_cast<uint8_t>(message.word),
                            .ctrl = key_IsDown(kKeyCtrl),
                            .shift = key_IsDown(kKeyShift),
                            .extended = (message.detail & kKeyDetailExtended) != 0,
                            .repeat = (message.detail & kKeyDetailWasDown) != 0};
    if (!event.repeat) g_keyboard.toggled.flip(event.key);
    g_keyboard.newest = &(g_keyboard.ring[g_keyboard.write] = event);
    g_keyboard.write = (g_keyboard.write + 1) % kRingSize;
    g_callbacks.Call(message);
}

void key_OnKeyUp(const PlMessage& message) {
    SetDown(message, false);
    g_callbacks.Call(message);
}

void key_OnChar(const PlMessage& message) {
    if (g_keyboard.newest) g_keyboard.newest->character = static_cast<uint8_t>(message.word);
    g_callbacks.Call(message);
}
