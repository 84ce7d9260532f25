// glib/textures/pixel_format.h
//
// The pixel formats in which textures are asked for, their sizes and their names.
#pragma once

#include <cstdint>

#include "platform/gfx/states.h"

// One without a name means Argb. No device makes the last four.
enum class GFormatIndex : int32_t {
    BackBuffer = 0,  // for render targets and cubes
    Argb = 1,
    Alpha8 = 2,
    Grey8 = 3,
    GreyAlpha8 = 4,
    GreenRed16 = 5,
    RedFloat16 = 6,
    RedFloat32 = 7,
    ArgbFloat16 = 8,
};

namespace GLib {

gfx::Format FormatFromIndex(GFormatIndex index);
int BytesPerPixelOfIndex(GFormatIndex index);
int BytesPerPixel(gfx::Format format);

// Of one level, also in the compressed formats.
int64_t TextureBytes(int width, int height, gfx::Format format);

// For the log; "<Unknown>" for a format without a name.
const char* FormatName(gfx::Format format);

}  // namespace GLib
