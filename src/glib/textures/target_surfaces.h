// glib/textures/target_surfaces.h
//
// What render targets and environment cubes have in common: their format and a depth surface of their own.
#pragma once

#include "glib/textures/pixel_format.h"
#include "platform/gfx/resources.h"

namespace GLib {

// Like FormatFromIndex, but it knows the back buffer's.
gfx::Format TargetFormat(GFormatIndex index);

// In the first format that the device accepts; null when it accepts none.
gfx::Ref<gfx::Surface> CreateTargetDepth(int width, int height);

}  // namespace GLib
