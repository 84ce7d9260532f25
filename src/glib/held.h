// glib/held.h
//
// Between levels the library frees all images, materials and textures at one sweep, whoever points at them.
// Owners that outlive a sweep (fonts, panel boxes, the loading screen) hold theirs through GHeld, which then reads null
// instead of pointing at whatever has taken the place.
#pragma once

#include <cstdint>
#include <string_view>

class GMaterial;
class GTex2D;
struct GPixels;

namespace GLib {
inline uint32_t SweepCount = 0;
}

template <class T>
class GHeld {
public:
    GHeld() = default;
    GHeld(T* object) : object_(object), sweep_(GLib::SweepCount) {}

    T* Get() const { return sweep_ == GLib::SweepCount ? object_ : nullptr; }

private:
    T* object_ = nullptr;
    uint32_t sweep_ = 0;
};

// A texture with the material that draws it: a font's page, an image's tile, a part of a panel.
struct GSheet {
    GHeld<GTex2D> texture;
    GHeld<GMaterial> material;

    // The name must be one that no other texture has. A material is made only when the texture could be.
    static GSheet Make(std::string_view name, const GPixels& pixels, uint32_t material_flags);
    void Free();

    // False when there is nothing to draw with.
    bool Select(uint32_t extra_flags = 0) const;
};
