// glib/textures/texture_reduce.h
//
// How a picture is made smaller on its way to the device: how often it is halved, how many mip levels it gets and
// which format it is kept in. `flags` are those of glib/textures/texture.h, `device_limit` the longest side the device
// takes.
#pragma once

#include <span>

#include "glib/device/caps.h"
#include "glib/textures/pixel_format.h"
#include "platform/gfx/pictures/picture_codec.h"

// The compressed formats that textures may take.
struct GCompression {
    bool dxt1 = false;
    bool dxt5 = false;
    bool keep_dxt5 = false;  // never DXT1 where the alpha matters
};

namespace GLib {

// For pixels the flags' halvings come on top of their size limit. For a file they count towards it.
int HalvingsOfPixels(GSize size, uint32_t flags, int device_limit);
int HalvingsOfFile(GSize size, uint32_t flags, int device_limit);

// Levels down to a shorter side of 4, within what the flags allow. 0 stands for all levels.
int MipLevelsOfPixels(GSize size, uint32_t flags);
int LimitLevels(int levels, uint32_t flags);

gfx::Format ChooseTextureFormat(GFormatIndex index, uint32_t flags, GCompression compression);

// Half as wide and as high, each pixel the average of four, rounded down. A side of 1 stays 1.
gfx::Picture Downsample2x2(gfx::PictureView source);

// Rewrites a wholly opaque DXT5 file as DXT1, in place. False, with the file untouched, for any other.
bool ConvertDXT5ToDXT1(std::span<uint8_t> dds_file);

}  // namespace GLib
