// glib/held.cpp
#include "glib/held.h"

#include "glib/materials/material.h"
#include "glib/textures/texture.h"

GSheet GSheet::Make(std::string_view name, const GPixels& pixels, uint32_t material_flags) {
    GTex2D* texture =
        GLib::CreateTextureFromMemory(name, pixels.data, pixels.format, pixels.width, pixels.height, pixels.flags);
    return {texture, texture ? GLib::CreateMaterial(texture, material_flags) : nullptr};
}

void GSheet::Free() {
    GLib::FreeMaterial(material.Get());
    GLib::FreeTexture(texture.Get());
    *this = {};
}

bool GSheet::Select(uint32_t extra_flags) const { return GLib::SelectMaterial(material.Get(), extra_flags) == GERR_OK; }
