// platform/message.h
//
// The window's messages: keys, mouse, focus and closing, each an id and two words. They wait in one queue
// until the game takes them (pl_PeekMessage) and hands them to the window's procedure (pl_SendMessage).
#pragma once

#include <cstdint>
#include <optional>

#include "platform/window.h"

// The input layer hands these numbers on to its callbacks, and takes the mouse's by their range.
enum class PlMessageId : uint32_t {
    kDestroy = 0x002,
    kActivate = 0x006,  // word: 0 when the window is no longer the active one
    kSetFocus = 0x007,
    kKillFocus = 0x008,
    kClose = 0x010,
    kQuit = 0x012,
    kEraseBackground = 0x014,
    kActivateApp = 0x01C,  // word: 0 when the player has gone to another program

    // word: the key (platform/keys.h), or for kChar a character of code page 1252; detail: the kKeyDetail bits.
    // A kChar comes directly after the kKeyDown that typed it. With Alt held, and for F10, keys come as kSysKey.
    kKeyDown = 0x100,
    kKeyUp = 0x101,
    kChar = 0x102,
    kSysKeyDown = 0x104,
    kSysKeyUp = 0x105,

    kCommand = 0x111,
    kSysCommand = 0x112,  // word: a PlSysCommand

    // word: the kMouseWord bits; detail: the position (pl_MousePosition). A second press comes as kDoubleClick.
    kMouseMove = 0x200,
    kLeftDown = 0x201,
    kLeftUp = 0x202,
    kLeftDoubleClick = 0x203,
    kRightDown = 0x204,
    kRightUp = 0x205,
    kRightDoubleClick = 0x206,
    kMiddleDown = 0x207,
    kMiddleUp = 0x208,
    kMiddleDoubleClick = 0x209,
    kMouseWheel = 0x20A,  // the word's high 16 bits: signed, kWheelNotch for each notch away from the player
    kCaptureChanged = 0x215,

    kUser = 0x400,  // word: a `void (*)(intptr_t)` to run on the window's thread; detail: its argument
};

enum PlSysCommand : uint32_t {
    kSysCommandMinimise = 0xF020,
    kSysCommandClose = 0xF060,
    kSysCommandKeyMenu = 0xF100,
    kSysCommandRestore = 0xF120,
    kSysCommandScreenSaver = 0xF140,
};
inline constexpr uint32_t kSysCommandMask = 0xFFF0;

inline constexpr uint32_t kKeyDetailOnce = 1;             // the low 16 bits count repeats
inline constexpr uint32_t kKeyDetailExtended = 1u << 24;  // right Ctrl and Alt, keypad Enter, the keys by the arrows
inline constexpr uint32_t kKeyDetailAltHeld = 1u << 29;
inline constexpr uint32_t kKeyDetailWasDown = 1u << 30;

inline constexpr uint32_t kMouseWordLeft = 1;
inline constexpr uint32_t kMouseWordRight = 2;
inline constexpr uint32_t kMouseWordShift = 4;
inline constexpr uint32_t kMouseWordCtrl = 8;
inline constexpr uint32_t kMouseWordMiddle = 16;
inline constexpr int kWheelNotch = 120;

struct PlMessage {
    PlMessageId id;
    uintptr_t word = 0;
    intptr_t detail = 0;
    bool operator==(const PlMessage&) const = default;
};

// Where a mouse message happened, in pixels of the picture. It can lie outside it.
constexpr PlPoint pl_MousePosition(const PlMessage& message) {
    return {static_cast<int16_t>(message.detail), static_cast<int16_t>(message.detail >> 16)};
}

// Takes the oldest waiting message, or the oldest whose id lies in the range. Nothing when none waits.
std::optional<PlMessage> pl_PeekMessage();
std::optional<PlMessage> pl_PeekMessage(PlMessageId first, PlMessageId last);

// Runs the window's procedure now and returns its answer; 0 without a window.
intptr_t pl_SendMessage(const PlMessage& message);

// Puts a message at the end of the queue. Any thread may call this.
void pl_PostMessage(const PlMessage& message);

// What a message does when the procedure has no use for it: Alt+F4 closes, system commands act.
intptr_t pl_DefaultProc(const PlMessage& message);
