// browser/appearance.h
//
// The looks that a page gives to a window, to the rows of a list or to a button of a scroll bar: one for each state,
// each made of a colour, a picture, an outline or a drawing of the game's own, in any combination.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "browser/markup/markup.h"
#include "browser/text_colors.h"
#include "browser/window_messages.h"
#include "glib/device/caps.h"

struct WndLook {
    bool defined = false;
    bool has_color = false, has_image = false, has_outline = false;
    bool custom = false;  // the owner's listener draws it
    Argb color = 0;
    Argb outline = 0;
    int image = 0;  // of the image cache
    int image_frame = 0;
};

// Whether a document may name files anywhere (the game's own), or only by their bare names (one from the network).
enum class PageOrigin { kLocal, kRemote };

struct WndLooks {
    WndLook states[kWndStates];
    int widest = 0, tallest = 0;  // of the pictures; a window without a size of its own takes it

    WndLook& operator[](WndState state) { return states[static_cast<int>(state)]; }
    const WndLook& operator[](WndState state) const { return states[static_cast<int>(state)]; }

    // What is drawn in that state: its look, else the normal one, else nothing (null).
    const WndLook* Shown(WndState state) const;

    // Adds one APPEARANCE element (or another one with its attributes). False when its STATE is missing or unknown.
    bool Read(const MarkupNode& element, PageOrigin origin);
};

// JUSTIFY and VJUSTIFY of a text.
struct WndLayout {
    enum Side : uint8_t { kStart, kCenter, kEnd };  // left or top, the middle, right or bottom
    Side across = kStart, down = kStart;
    int x_offset = 0, y_offset = 0;  // page units

    // False when it is another attribute.
    bool Read(const MarkupAttr& attribute);

    // The top left corner of something of that size in the area.
    GPoint Place(const WndRect& area, GSize size) const;
};

// The names of FLAGS, joined: "STANDARD+ALPHATEST". An unknown name adds nothing.
uint32_t wnd_ParseRenderFlags(std::string_view names);
inline constexpr uint32_t kStandardTransparent = 0x300651;

// The file that an element or an attribute names; nothing when the document may not name it.
std::string wnd_FileName(std::string named, PageOrigin origin);
