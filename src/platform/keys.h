// platform/keys.h
//
// The numbers of the keys, as key messages carry them and as "default.key" and the player's profile store them.
// Letters and digits are their capital ASCII characters ('A', '7'). Letters follow the keyboard's layout; every
// other key, and a letter that is not Latin, is named after its place on a US keyboard.
#pragma once

#include <cstdint>

enum PlKey : uint8_t {
    kKeyNone = 0x00,
    kKeyBackspace = 0x08,
    kKeyTab = 0x09,
    kKeyClear = 0x0C,
    kKeyEnter = 0x0D,
    kKeyShift = 0x10,
    kKeyCtrl = 0x11,
    kKeyAlt = 0x12,
    kKeyPause = 0x13,
    kKeyCapsLock = 0x14,
    kKeyEscape = 0x1B,
    kKeySpace = 0x20,
    kKeyPageUp = 0x21,
    kKeyPageDown = 0x22,
    kKeyEnd = 0x23,
    kKeyHome = 0x24,
    kKeyLeft = 0x25,
    kKeyUp = 0x26,
    kKeyRight = 0x27,
    kKeyDown = 0x28,
    kKeyPrintScreen = 0x2C,
    kKeyInsert = 0x2D,
    kKeyDelete = 0x2E,
    kKeyLeftSuper = 0x5B,
    kKeyRightSuper = 0x5C,
    kKeyMenu = 0x5D,
    kKeyPad0 = 0x60,  // to kKeyPad0 + 9
    kKeyPadMultiply = 0x6A,
    kKeyPadPlus = 0x6B,
    kKeyPadSeparator = 0x6C,  // the second point or comma of a Brazilian keypad
    kKeyPadMinus = 0x6D,
    kKeyPadPoint = 0x6E,
    kKeyPadDivide = 0x6F,
    kKeyF1 = 0x70,  // to kKeyF1 + 23
    kKeyF4 = 0x73,
    kKeyF10 = 0x79,
    kKeyNumLock = 0x90,
    kKeyScrollLock = 0x91,
    kKeyPadEquals = 0x92,
    kKeySemicolon = 0xBA,
    kKeyEquals = 0xBB,
    kKeyComma = 0xBC,
    kKeyMinus = 0xBD,
    kKeyPeriod = 0xBE,
    kKeySlash = 0xBF,
    kKeyBackquote = 0xC0,
    kKeyBesideRightShift = 0xC1,  // "/" on a Brazilian keyboard, "\" on a Japanese one
    kKeyBesideBackspace = 0xC2,   // the yen of a Japanese keyboard
    kKeyLeftBracket = 0xDB,
    kKeyBackslash = 0xDC,
    kKeyRightBracket = 0xDD,
    kKeyApostrophe = 0xDE,
    kKeyAngle = 0xE2,  // the extra key beside the left Shift
};

// A dead key that was pressed for something else puts no accent on the next letter. Call it where typing begins.
void pl_ForgetDeadKey();
