// browser/window_messages.h
//
// What windows tell their parents and their listeners. Bits 24 to 28 of a code are its class, and a listener names the
// classes that it wants: AddListener(WndMask(kWndActivate) | WndMask(kWndItemPressed), ...).
#pragma once

#include <cstdint>
#include <string_view>

#include "glib/points.h"
#include "platform/gfx/states.h"

class _Window;
struct _WindowAction;

using WndRect = gfx::Rect;  // right and bottom lie outside

enum WndCode : uint32_t {
    kWndCustomDraw = 1,  // RectMsg, in pixels: the look is CUSTOM, so the listener draws it
    kWndCreated = 2,     // RectMsg, in page units; no listener hears it, for none can be there yet
    kWndFilterText = 4,  // FilterMsg
    kWndFilterNumber = 5,

    kWndMouseMove = 0x1000001,  // MouseMsg, as all of these
    kWndLeftDown,
    kWndLeftUp,
    kWndLeftDouble,
    kWndRightDown,
    kWndRightUp,
    kWndRightDouble,
    kWndMiddleDown,
    kWndMiddleUp,
    kWndMiddleDouble,
    kWndWheel,

    kWndKeyDown = 0x2000001,  // KeyMsg
    kWndChar,

    kWndActivate = 0x3000001,      // WndMsg: clicked
    kWndScrolled = 0x4000001,      // ItemMsg: the value is the new position
    kWndItemPressed = 0x5000001,   // ItemMsg, from lists and tables
    kWndItemChosen,                // ItemMsg: by a double click or in another way
    kWndSpinChanged = 0x6000001,   // ItemMsg
    kWndTextChanged = 0x7000001,   // TextMsg
    kWndTextEntered,               // TextMsg
    kWndCellEvent = 0x8000001,     // CellMsg
    kWndDrawCell,                  // CellMsg
    kWndGopherRequest = 0xB000001  // ActionMsg
};

constexpr uint32_t WndMask(WndCode code) { return 1u << ((code >> 24) & 31); }

// Every record begins with who sends it. The code tells which record it is: static_cast<const ItemMsg&>(message).
// They tell all that a page may want to know; the game's own pages don't ask for everything.
struct WndMsg {
    _Window* from = nullptr;
    std::string_view name;  // of the sender
};

struct RectMsg : WndMsg {
    WndRect rect;
};

struct FilterMsg : WndMsg {
    int field;
    std::string_view text;  // of kWndFilterText
    int number;             // of kWndFilterNumber, and
    int test;               // its _WindowAction::Test
};

struct MouseMsg : WndMsg {
    GPoint at;    // page units, from the page's corner
    int buttons;  // a wheel's direction: 1 forward, -1 back
};

struct KeyMsg : WndMsg {
    int key;     // a virtual key, or a character of code page 1252
    int repeat;  // at least 1
    int flags;   // the high word of the key data
};

struct ItemMsg : WndMsg {
    int index;
    int state;
    intptr_t value;
};

struct TextMsg : WndMsg {
    std::string_view text;
};

struct CellMsg : WndMsg {
    int row;     // -1 is the header
    int column;  // -1 is none
    int state;
    intptr_t value;
    WndRect pixels;  // of kWndDrawCell
    WndCode mouse;   // of kWndCellEvent: what the mouse did
};

struct ActionMsg : WndMsg {
    const _WindowAction* action;
};

// Listeners of windows and of the browser have one form, so that a page registers both in the same way.
using WndHandler = void (*)(WndCode code, const WndMsg& message, intptr_t context);
