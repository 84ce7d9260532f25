// platform/joystick.cpp
#include "platform/joystick.h"

#include <SDL.h>

#include <algorithm>

#include "platform/joystick_axes.h"

namespace {

// Reads joysticks and plays force effects through SDL. pl_PadList opens the pads, and a pad number
// is an index into the list it built, so it comes before reading or opening haptics. One haptic
// device is open at a time; effects are created on it silent and given their force when played.
// Listing or closing the pads closes it too.
constexpr int kAxisMiddle = 32768;
constexpr Uint16 kWavePeriodMs = 50;

// Clockwise from ahead.
constexpr Uint8 kHatPositions[] = {SDL_HAT_UP,   SDL_HAT_RIGHTUP,  SDL_HAT_RIGHT, SDL_HAT_RIGHTDOWN,
                                   SDL_HAT_DOWN, SDL_HAT_LEFTDOWN, SDL_HAT_LEFT,  SDL_HAT_LEFTUP};

// The stick stays open until pl_PadClose. A negative axis entry means that the pad lacks that
// axis.
struct OpenPad {
    SDL_Joystick* stick;
    std::array<int, kPadAxes> axes;  // as SDL numbers them
};

bool g_started = false;
std::vector<OpenPad> g_pads;
std::vector<SDL_JoystickID> g_listed;
SDL_Haptic* g_haptic = nullptr;

// Each gets another whenever it is plugged in.
std::vector<SDL_JoystickID> PluggedIn() {
    std::vector<SDL_JoystickID> ids;
    for (int index = 0; index < SDL_NumJoysticks(); ++index) ids.push_back(SDL_JoystickGetDeviceInstanceID(index));
    return ids;
}

// In steps of 4500 from ahead, so right, at index 2, gives 9000. A position not in the table
// counts as centred.
uint16_t HatAngle(Uint8 position) {
    const auto found = std::ranges::find(kHatPositions, position);
    return found == std::end(kHatPositions) ? kPadHatCentred : static_cast<uint16_t>((found - kHatPositions) * 4500);
}

PlPad Describe(const OpenPad& open) {
    const auto& [stick, axes] = open;
    // Counts up to the last axis present, gaps included: with only 0, 1 and 5 there, the count is
    // 6.
    const auto last = std::find_if(axes.rbegin(), axes.rend(), [](int axis) { return axis >= 0; });
    PlPad pad = {.axis_count = static_cast<int>(last.base() - axes.begin()),
                 .hat_count = std::min(SDL_JoystickNumHats(stick), kPadHats),
                 .has_forces = SDL_JoystickIsHaptic(stick) == SDL_TRUE};
    std::ranges::copy(SDL_JoystickGetGUID(stick).data, pad.id.begin());
    return pad;
}

// SDL has no square wave, so a sine stands in for it.
SDL_HapticEffect EffectOf(PlWave wave, const PlForce& force) {
    // Fills the fields that both kinds of effect share and returns the strength, whose field has a
    // different name in each.
    const auto fill = [&](auto& kind, Uint16 type) {
        kind.type = type;
        kind.direction = {SDL_HAPTIC_CARTESIAN, {force.x, force.y, 0}};
        // Microseconds become milliseconds; 400 would round down to 0, so at least 1 is kept.
        kind.length = force.duration_us == kForever ? SDL_HAPTIC_INFINITY : std::max(force.duration_us / 1000, 1);
        kind.fade_length = static_cast<Uint16>(std::min(force.fade_us / 1000, INT16_MAX));
        // Full force gives 32767, the top of SDL's range.
        return static_cast<Sint16>(force.magnitude * INT16_MAX / kFullForce);
    };
    SDL_HapticEffect effect = {};
    if (wave == PlWave::kConstant) {
        effect.constant = {};
        effect.constant.level = fill(effect.constant, SDL_HAPTIC_CONSTANT);
    } else {
        effect.periodic = {.period = kWavePeriodMs};
        effect.periodic.magnitude = fill(effect.periodic, SDL_HAPTIC_SINE);
    }
    return effect;
}

}  // namespace

std::vector<PlPad> pl_PadList() {
    pl_PadClose();
    g_started = SDL_InitSubSystem(SDL_INIT_JOYSTICK) == 0;
    if (!g_started) return {};
    SDL_JoystickEventState(SDL_IGNORE);  // they are polled
    // Pads that fail to open are listed too, or they would look like a change at each check.
    g_listed = PluggedIn();

    std::vector<PlPad> pads;
    for (int index = 0; index < SDL_NumJoysticks(); ++index) {
        SDL_Joystick* stick = SDL_JoystickOpen(index);
        // A skipped device shifts the numbers: if device 0 fails, device 1 becomes pad 0.
        if (!stick) continue;
        g_pads.push_back({stick, pl_AxesOfDevice(index, SDL_JoystickNumAxes(stick))});
        pads.push_back(Describe(g_pads.back()));
    }
    return pads;
}

bool pl_PadsHaveChanged() {
    if (!g_started) return false;
    SDL_JoystickUpdate();
    // Comparing ids rather than counts also notices a pad that was unplugged and put back.
    return PluggedIn() != g_listed;
}

std::optional<PlPadState> pl_PadRead(int pad) {
    if (pad < 0 || pad >= std::ssize(g_pads)) return std::nullopt;
    // With joystick events off, the state is only fresh after this call.
    SDL_JoystickUpdate();
    const auto& [stick, axes] = g_pads[pad];
    if (!SDL_JoystickGetAttached(stick)) return std::nullopt;

    PlPadState state = {};
    for (int axis = 0; axis < kPadAxes; ++axis) {
        const int value = axes[axis] >= 0 ? SDL_JoystickGetAxis(stick, axes[axis]) : 0;
        // Moves SDL's signed range to unsigned: -32768 becomes 0, 0 becomes 32768 and 32767
        // becomes 65535. A missing axis rests in the middle.
        state.axes[axis] = static_cast<uint16_t>(kAxisMiddle + value);
    }
    for (int hat = 0; hat < kPadHats; ++hat)
        state.hats[hat] = hat < SDL_JoystickNumHats(stick) ? HatAngle(SDL_JoystickGetHat(stick, hat)) : kPadHatCentred;
    for (int button = 0; button < std::min<int>(SDL_JoystickNumButtons(stick), state.buttons.size()); ++button)
        state.buttons[button] = SDL_JoystickGetButton(stick, button) != 0;
    return state;
}

void pl_PadClose() {
    // The haptic device was opened from one of these sticks, so it must go before they are closed.
    pl_HapticClose();
    for (const OpenPad& pad : g_pads) SDL_JoystickClose(pad.stick);
    g_pads.clear();
    if (g_started) SDL_QuitSubSystem(SDL_INIT_JOYSTICK);
    g_started = false;
}

bool pl_HapticOpen(int pad) {
    pl_HapticClose();
    if (pad < 0 || pad >= std::ssize(g_pads) || SDL_InitSubSystem(SDL_INIT_HAPTIC) != 0) return false;
    g_haptic = SDL_HapticOpenFromJoystick(g_pads[pad].stick);
    if (!g_haptic) {
        // SDL counts the starts of a subsystem, so a failed open has to give its own back.
        SDL_QuitSubSystem(SDL_INIT_HAPTIC);
        return false;
    }
    SDL_HapticSetGain(g_haptic, 100);
    SDL_HapticSetAutocenter(g_haptic, 100);
    return true;
}

void pl_HapticClose() {
    // Without an open device there is no start to undo, so a second call does nothing.
    if (!g_haptic) return;
    SDL_HapticClose(g_haptic);
    g_haptic = nullptr;
    SDL_QuitSubSystem(SDL_INIT_HAPTIC);
}

std::optional<int> pl_HapticCreate(PlWave wave) {
    // The wave is settled here, because SDL cannot change an effect's type later; pl_HapticPlay
    // needs the same one.
    SDL_HapticEffect silent = EffectOf(wave, {});
    const int effect = g_haptic ? SDL_HapticNewEffect(g_haptic, &silent) : -1;
    return effect < 0 ? std::nullopt : std::optional(effect);
}

void pl_HapticPlay(int effect, PlWave wave, const PlForce& force) {
    SDL_HapticEffect wanted = EffectOf(wave, force);
    // The effect runs once, and only if the device took the new values.
    if (g_haptic && SDL_HapticUpdateEffect(g_haptic, effect, &wanted) == 0) SDL_HapticRunEffect(g_haptic, effect, 1);
}

void pl_HapticPause(bool paused) {
    if (g_haptic) paused ? SDL_HapticPause(g_haptic) : SDL_HapticUnpause(g_haptic);
}
