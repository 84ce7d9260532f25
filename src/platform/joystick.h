// platform/joystick.h
//
// Joysticks, and the forces that one of them can play. They are numbered by the list, which holds until the next.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <optional>
#include <vector>

using PlPadId = std::array<uint8_t, 16>;

inline constexpr int kPadAxes = 8;
inline constexpr int kPadHats = 4;
inline constexpr uint16_t kPadHatCentred = 0xFFFF;

struct PlPad {
    PlPadId id;  // of the product; two of a kind have the same
    int axis_count;
    int hat_count;
    bool has_forces;
};

// The first four axes are X, Y, throttle and twist.
struct PlPadState {
    std::array<uint16_t, kPadAxes> axes;  // 32,768 is the middle, where those lie that it does not have
    std::array<uint16_t, kPadHats> hats;  // hundredths of a degree, clockwise from ahead
    std::bitset<128> buttons;
};

std::vector<PlPad> pl_PadList();

// Whether one was plugged in or pulled out since the list was made.
bool pl_PadsHaveChanged();

// Nothing once it has been pulled out.
std::optional<PlPadState> pl_PadRead(int pad);

// Lets go of them all. Harmless without a list.
void pl_PadClose();

enum class PlWave { kConstant, kSquare, kSine };

inline constexpr int32_t kFullForce = 10000;
inline constexpr int32_t kForever = -1;

struct PlForce {
    int32_t x = 0, y = 0;   // its direction
    int32_t magnitude = 0;  // up to kFullForce
    int32_t duration_us = 0;
    int32_t fade_us = 0;  // at the end of it

    bool operator==(const PlForce&) const = default;
};

// Makes that pad the one that plays forces, with its spring on. False when it cannot.
bool pl_HapticOpen(int pad);
void pl_HapticClose();

// An effect's number; nothing when the pad cannot play that wave. Waves swing twenty times a second.
std::optional<int> pl_HapticCreate(PlWave wave);

// Starts the effect anew.
void pl_HapticPlay(int effect, PlWave wave, const PlForce& force);
void pl_HapticPause(bool paused);
