// glib/shapes/panel_box.h
//
// Framed panels of any size for messages, tips and briefings. The frame's picture is a grid of 4 x 4 cells:
//
//     top left      top edge      top right      the centre's fill
//     left edge     centre        right edge
//     bottom left   bottom edge   bottom right
//     title's left  title         title's right
//
// A second picture may be tiled over the frame, and a third, such as a monogram, glows faintly in the middle.
#pragma once

#include <string>
#include <string_view>

#include "glib/glib.h"
#include "glib/held.h"

enum class BoxCentre {
    kTiled = 0,      // the fill cell, repeated
    kStretched = 1,  // the centre cell
};

struct PanelBox {
    std::string name;
    GSheet frame;
    GHeld<GTex2D> tile;
    GSheet centre;
    GSheet picture;
    BoxCentre centre_mode = BoxCentre::kTiled;
    GSize frame_size;  // of the pictures, in pixels
    GSize tile_size;
    float picture_aspect = 0;
};

// TGA files. The last two may be empty.
struct BoxPictures {
    std::string_view frame;
    std::string_view tile = {};
    std::string_view picture = {};
};

inline constexpr int kMaxPanelBoxes = 8;

// A new, empty box of the table; null when it is full. Boxes may also be kept elsewhere.
PanelBox* box_Add(std::string_view name);

// Without regard to case; null when there is none.
PanelBox* box_Find(std::string_view name);

// Builds the box anew. False, with a box that draws nothing, when the frame's picture is unreadable or below 4 x 4.
bool box_Create(PanelBox* box, const BoxPictures& pictures, BoxCentre centre_mode);

struct BoxLook {
    uint8_t alpha = 0xFF;
    int title_width = 0;  // pixels; 0: no title bar
    float scale = 1;      // of the frame
};

// `area` is in pixels. Nothing happens for null.
void box_Draw(const PanelBox* box, const gfx::Rect& area, const BoxLook& look);

// Empties the table.
void box_FreeAll();
