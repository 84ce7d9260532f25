// glib/textures/target_surfaces.cpp
#include "glib/textures/target_surfaces.h"

#include "glib/device/hardware.h"

// Translates a format index, taking the back buffer's from the current display settings, and makes
// depth surfaces, trying 24 bits with stencil first and plain 16 bits last.
gfx::Format GLib::TargetFormat(GFormatIndex index) {
    return index == GFormatIndex::BackBuffer ? Ghw::Hardware().display.params.color : FormatFromIndex(index);
}

gfx::Ref<gfx::Surface> GLib::CreateTargetDepth(int width, int height) {
    using enum gfx::Format;
    for (const gfx::Format format : {D24S8, D24X8, D32, D16})
        if (auto surface = GetDevice()->CreateDepthSurface(width, height, format)) return surface;
    return nullptr;
}
