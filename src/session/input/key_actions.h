// session/input/key_actions.h
//
// Everything that a key, a mouse button or a joystick can be bound to is a key action: one row of KeyActions, found by
// its id. Devices turn into queued actions (session/input/bindings.h), and once a tick the queue is carried out
// (session/input/input_frame.h).
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "core/fixed_text.h"
#include "core/flag_set.h"
#include "session/input/action_ids.h"

// Profiles store this word. Bits that have no name here travel with it unread.
enum class ActFlag : uint32_t {
    kNeedsLiving = 1u << 0,  // refused while dead or paused
    kHeld = 1u << 2,         // raised in every tick while its input is held, and never by a press
    kHidden = 1u << 4,       // refused in a networked game, and told to the chat
    kOnlyDown = 1u << 6,     // only while dead
    kAlwaysAlt = 1u << 9,
    kBlockStateA = 1u << 10,  // refused while the server's player-state value is set
    kJoyX = 1u << 12,         // to kJoyAux2: the joystick's eight axes, in their order
    kJoyY = 1u << 13,
    kJoyZ = 1u << 14,
    kJoyR = 1u << 15,
    kJoyU = 1u << 16,
    kJoyV = 1u << 17,
    kJoyAux1 = 1u << 18,
    kJoyAux2 = 1u << 19,
    kMouseX = 1u << 20,
    kMouseY = 1u << 21,
    kMouseRelease = 1u << 22,  // raised again when its button is let go
    kKeyReleaseOnly = 1u << 23,
    kLockable = 1u << 24,  // refused under the action lock
    kNotNetworked = 1u << 25,
    kBindable = 1u << 26,     // the player may choose its keys
    kBlockStateB = 1u << 27,  // refused while the server's player-state flag is set
    kKeyRelease = 1u << 31,   // raised again when its key is let go
};

enum class ActMode : uint32_t { kPlaying = 1, kSpectating = 2 };

enum class ActCategory : uint8_t {
    kNone = 0,
    kMovement = 1,
    kWeapons = 2,
    kCamera = 3,
    kMap = 4,
    kCommunications = 5,
    kServer = 6,
    kTharbonic = 7,
    kCheat = 9,
    kSystem = 10,
    kDebug = 11,
    kTeammateMenu = 12,
    kSpectator = 13,
};

// In KeyAction::mouse.
inline constexpr int16_t kBindLeftButton = 1, kBindRightButton = 2, kBindMiddleButton = 16;
inline constexpr int16_t kBindWheelForward = 1024, kBindWheelBack = 2048;

struct KeyAction {
    int16_t id;  // 0: an empty slot
    FlagSet<ActFlag> flags;
    FlagSet<ActMode> modes;
    ActCategory category;
    int32_t help_order;  // within the category; 0 comes last

    // 0 is "none" in all of these. A modifier is a key that must be held too, for that key or that button alone; a
    // kHeld action's keys need none.
    int16_t key1, key2;
    int16_t mouse;
    uint8_t joy_button;  // from 1; 129 to 132 are the hat's up, down, left and right
    int16_t key1_mod, key2_mod, mouse_mod;
    uint8_t joy_mod;  // a button of the joystick; it need not be held

    FixedText<39> label;        // shown when the key help table has no text for `config_name`
    FixedText<32> config_name;  // in "default.key" and on the console; empty for a cheat
    uint32_t phrase_crc;        // of the console phrase that raises a cheat

    // Whether one of its keys suits, with the modifier of that key.
    bool AnyKey(auto suits) const { return suits(key1, key1_mod) || suits(key2, key2_mod); }
};

inline constexpr int kKeyActionSlots = 768;

// By id. The profile's bindings overwrite the defaults; call key_Init after that.
inline std::array<KeyAction, kKeyActionSlots> KeyActions;

// The row of any number: an empty one for what is no id.
const KeyAction& input_Action(int32_t id);

// Fills the table with the defaults, each in the slot of its id.
void input_OrderActionsById();

struct InputAction {
    int32_t id = 0;
    int32_t val1 = 0, val2 = 0, val3 = 0;  // the first is an axis's amount, and 0 for a key
    bool alternate = false;                // Shift was held: step the other way

    bool operator==(const InputAction&) const = default;
};

// In val3: the action comes from the deferred queue, from letting go, or from a cinematic.
inline constexpr int32_t kDeferredMarker = -4370;
inline constexpr int32_t kReleaseMarker = -4371;
inline constexpr int32_t kCinematicMarker = 0x43494E45;

// Has the action carried out with the next input frame, or with the running one. Each queue holds 32 and drops the
// rest.
void input_QueueAction(const InputAction& action);
std::optional<InputAction> input_PopAction();

// Has it carried out with the next input frame, never with the running one.
void input_DeferAction(const InputAction& action);
void input_DeferAction(int32_t action);
void input_FlushDeferred();

void input_ClearActionQueues();

// Whether the action is one for a player who plays, or who watches, as the local player does.
bool input_ActionAllowed(int32_t action);

// While locked, the queue refuses the kLockable actions. A networked game is never locked.
void input_SetActionLock(bool locked);
bool input_GetActionLock();

enum class InputDevice { kNone = 0, kKeyboard = 1, kMouse = 2, kJoystick = 3 };

// True for 0, which is none.
bool input_IsModifierHeld(int modifier);

// What holds the action down now, whatever its modifiers.
InputDevice input_ActionHeldBy(int32_t action);
bool input_GetActionKeyState(int32_t action);
