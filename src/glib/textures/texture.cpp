// glib/textures/texture.cpp
//
// What all textures share, and the lists of the flat and the layered ones.
#include "glib/textures/texture.h"

#include "core/text/strings.h"
#include "glib/device/ghw.h"
#include "glib/materials/material.h"
#include "glib/textures/env_cube.h"

namespace {

// Two lists own the flat and the volume textures, and the functions here find, make and free them.
// The loaders go through FindOrMake, which returns a known texture as it is, so pixels and flags
// matter only for a new name. GTexture keeps the memory figures in step with what each texture
// holds, through SetBytes and Drop. Freeing calls ForgetTexture first, while the object still
// exists, and then takes it out of its list.
GObjectList<GTex2D> g_flat;
GObjectList<GTexVolume> g_volumes;

template <class Texture>
Texture* FindIn(const GObjectList<Texture>& list, std::string_view name) {
    for (const auto& texture : list)
        if (str_EqualNoCase(std::string_view(texture->Name()), name)) return texture.get();
    return nullptr;
}

template <class Init>
GTex2D* FindOrMake(std::string_view name, uint32_t flags, Init init) {
    if (GTex2D* known = GLib::FindTexture(name)) return known;
    GTex2D* texture = GLib::NewTexture(name);
    // A failed texture leaves the list again; otherwise the next call with this name would find
    // the empty one and never try to load it.
    if (init(*texture) != GERR_OK) {
        g_flat.Free(texture);
        return nullptr;
    }
    texture->SetFlags(flags);
    return texture;
}

}  // namespace

GTexture::GTexture(GObjectKind kind, GMemoryUse use) : GObject(kind), use_(use) {}

// Dropping here also takes the bytes out of the memory figures, which would otherwise keep
// counting a texture that is gone.
GTexture::~GTexture() { Drop(); }

void GTexture::CountUse() {
    // Before the first use the optional is empty and equals no frame number, so even frame 0 is
    // counted.
    if (counted_in_frame_ == Ghw::FrameNumber()) return;
    counted_in_frame_ = Ghw::FrameNumber();
    GLib::AddTextureUse(bytes_, bytes32_);
}

void GTexture::SetBytes(int64_t bytes, int64_t bytes32) {
    // The old booking goes out before the new one comes in: from 1000 bytes to 400, the figure
    // falls by 600.
    GLib::SubMemoryUse(use_, bytes_);
    GLib::AddMemoryUse(use_, bytes);
    bytes_ = bytes;
    bytes32_ = bytes32;
}

void GTexture::Drop() {
    texture_.reset();
    SetBytes(0, 0);
}

GTex2D* GTex2D::FindByName(std::string_view name) { return FindIn(g_flat, name); }

GTex2D* GLib::CreateTextureFromMemory(std::string_view name, GPixelBytes pixels, GFormatIndex format, int width,
                                      int height, uint32_t flags) {
    const GPixels record = {pixels, format, width, height, flags};
    return FindOrMake(name, flags, [&](GTex2D& texture) { return texture.InitFromPixels(record); });
}

GTex2D* GLib::LoadTexture(std::string_view name, std::span<const uint8_t> file, uint32_t flags) {
    return FindOrMake(name, flags, [&](GTex2D& texture) { return texture.InitFromMemory(file, flags); });
}

GTex2D* GLib::NewTexture(std::string_view name) { return g_flat.Add(name); }

GTexVolume* GLib::NewVolumeTexture(std::string_view name) { return g_volumes.Add(name); }

GTex2D* GLib::FindTexture(std::string_view name) { return GTex2D::FindByName(name); }

GTexVolume* GLib::FindVolumeTexture(std::string_view name) { return FindIn(g_volumes, name); }

bool GLib::IsTexture(const GTexture* texture) { return g_flat.Contains(texture); }

GResult GLib::SetTextureBits(GTex2D* texture, std::span<const gfx::Argb> pixels) {
    return IsTexture(texture) ? texture->UploadPixels(pixels, GFormatIndex::Argb) : GERR_BAD_OBJECT;
}

GResult GLib::ReadTexturePixels(const GTex2D* texture, std::span<gfx::Argb> pixels, int level) {
    return IsTexture(texture) ? texture->ReadPixels(pixels, level) : GERR_BAD_OBJECT;
}

std::optional<GSize> GLib::GetTextureSize(const GTex2D* texture) {
    if (!IsTexture(texture)) return std::nullopt;
    return texture->GetSize();
}

GResult GLib::FreeTexture(GTexture* texture) {
    if (!texture) return GERR_BAD_OBJECT;
    // Must come before the lists are tried, since a successful Free ends the object that the
    // pointer names.
    ForgetTexture(texture);
    if (g_flat.Free(texture) || g_volumes.Free(texture)) return GERR_OK;
    return FreeRenderTarget(texture) == GERR_OK || FreeEnvCube(texture) == GERR_OK ? GERR_OK : GERR_BAD_OBJECT;
}

void GLib::FreeAllTextures() {
    for (const auto& texture : g_flat) ForgetTexture(texture.get());
    for (const auto& texture : g_volumes) ForgetTexture(texture.get());
    g_flat.FreeAll();
    g_volumes.FreeAll();
}

void GLib::CountTextureUse(GTexture* texture) {
    if (texture) texture->CountUse();
}
