// glib/textures/pixel_format.cpp
#include "glib/textures/pixel_format.h"

#include <algorithm>
#include <iterator>

namespace {

using enum gfx::Format;

constexpr gfx::Format Numbered(uint32_t number) { return static_cast<gfx::Format>(number); }

constexpr gfx::Format Lettered(const char (&code)[5]) {
    return Numbered(code[0] | code[1] << 8 | code[2] << 16 | code[3] << 24);
}

struct NamedFormat {
    gfx::Format format;
    const char* name;
};

constexpr NamedFormat kFormatNames[] = {
    {R8G8B8, "D3DFMT_R8G8B8"},
    {A8R8G8B8, "D3DFMT_A8R8G8B8"},
    {X8R8G8B8, "D3DFMT_X8R8G8B8"},
    {R5G6B5, "D3DFMT_R5G6B5"},
    {X1R5G5B5, "D3DFMT_X1R5G5B5"},
    {A1R5G5B5, "D3DFMT_A1R5G5B5"},
    {A4R4G4B4, "D3DFMT_A4R4G4B4"},
    {Numbered(27), "D3DFMT_R3G3B2"},
    {A8, "D3DFMT_A8"},
    {Numbered(29), "D3DFMT_A8R3G3B2"},
    {X4R4G4B4, "D3DFMT_X4R4G4B4"},
    {Numbered(40), "D3DFMT_A8P8"},
    {Numbered(41), "D3DFMT_P8"},
    {L8, "D3DFMT_L8"},
    {A8L8, "D3DFMT_A8L8"},
    {Numbered(52), "D3DFMT_A4L4"},
    {V8U8, "D3DFMT_V8U8"},
    {Numbered(61), "D3DFMT_L6V5U5"},
    {Numbered(62), "D3DFMT_X8L8V8U8"},
    {Numbered(63), "D3DFMT_Q8W8V8U8"},
    {Numbered(64), "D3DFMT_V16U16"},
    {Numbered(70), "D3DFMT_D16_LOCKABLE"},
    {D32, "D3DFMT_D32"},
    {D15S1, "D3DFMT_D15S1"},
    {D24S8, "D3DFMT_D24S8"},
    {D24X8, "D3DFMT_D24X8"},
    {D24X4S4, "D3DFMT_D24X4S4"},
    {D16, "D3DFMT_D16"},
    {Numbered(100), "D3DFMT_VERTEXDATA"},
    {Numbered(101), "D3DFMT_INDEX16"},
    {Numbered(102), "D3DFMT_INDEX32"},
    {Dxt1, "D3DFMT_DXT1"},
    {Dxt2, "D3DFMT_DXT2"},
    {Dxt3, "D3DFMT_DXT3"},
    {Dxt4, "D3DFMT_DXT4"},
    {Dxt5, "D3DFMT_DXT5"},
    {Lettered("YUY2"), "D3DFMT_YUY2"},
    {Lettered("UYVY"), "D3DFMT_UYVY"},
};

}  // namespace

gfx::Format GLib::FormatFromIndex(GFormatIndex index) {
    switch (index) {
        case GFormatIndex::Alpha8: return A8;
        case GFormatIndex::Grey8: return L8;
        case GFormatIndex::GreyAlpha8: return A8L8;
        case GFormatIndex::GreenRed16: return G16R16;
        case GFormatIndex::RedFloat16: return R16F;
        case GFormatIndex::RedFloat32: return R32F;
        case GFormatIndex::ArgbFloat16: return A16B16G16R16F;
        default: return A8R8G8B8;
    }
}

int GLib::BytesPerPixelOfIndex(GFormatIndex index) { return GLib::BytesPerPixel(FormatFromIndex(index)); }

int GLib::BytesPerPixel(gfx::Format format) {
    if (format == A8 || format == L8) return 1;
    if (format == A8L8 || format == R16F) return 2;
    return format == A16B16G16R16F ? 8 : 4;
}

int64_t GLib::TextureBytes(int width, int height, gfx::Format format) {
    const int64_t pixels = int64_t{width} * height;
    if (format == Dxt1) return pixels / 2;
    if (format == Dxt2 || format == Dxt3 || format == Dxt4 || format == Dxt5) return pixels;
    return pixels * GLib::BytesPerPixel(format);
}

const char* GLib::FormatName(gfx::Format format) {
    const NamedFormat* found = std::ranges::find(kFormatNames, format, &NamedFormat::format);
    return found != std::end(kFormatNames) ? found->name : "<Unknown>";
}
