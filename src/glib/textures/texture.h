// glib/textures/texture.h
//
// Textures: flat ones made from pixels or from a picture file in memory, and the layered ones of horizon maps.
// They are shared by name, without regard to case, and live through device resets. GLib owns them: they go with
// GLib::FreeTexture, or all together between levels.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "glib/device/caps.h"
#include "glib/object.h"
#include "glib/result.h"
#include "glib/textures/pixel_format.h"

namespace gfx {
class Texture;
}

// A texture's flag word. How materials sample it:
inline constexpr uint32_t kTexClamp = 0x1;
inline constexpr uint32_t kTexPointFilter = 0x2;
inline constexpr uint32_t kTexMipFilter = 0x8;  // as the player's filter setting says
// How it is made:
inline constexpr uint32_t kTexCompress = 0x100;       // where the device keeps compressed textures
inline constexpr uint32_t kTexCompressAlpha = 0x200;  // the same, and the alpha matters
inline constexpr uint32_t kTexCompressHard = 0x400000;
inline constexpr uint32_t kTexLimit512 = 0x1000;
inline constexpr uint32_t kTexLimit256 = 0x2000;
inline constexpr uint32_t kTexLimit128 = 0x4000;
inline constexpr uint32_t kTexHalve = 0x10000;
inline constexpr uint32_t kTexHalveTwice = 0x20000;  // twice in all, also together with kTexHalve
inline constexpr uint32_t kTexOneLevel = 0x40000;
inline constexpr uint32_t kTexThreeLevels = 0x80000;
inline constexpr uint32_t kTexNoEffect = 0x100000;       // passed by most loaders, read by none
inline constexpr uint32_t kTexMakeNothing = 0x10000000;  // a name without pixels
inline constexpr uint32_t kTexReadBack = 0x40000000;     // a DDS file as it is, only to read its pixels
inline constexpr uint32_t kTexDdsFile = 0x80000000;

// Pixels in the caller's memory, row after row without padding: made from any array, vector or span.
struct GPixelBytes : std::span<const std::byte> {
    GPixelBytes() = default;
    template <class Range>
    requires requires(const Range& range) { std::span(range); }
    GPixelBytes(const Range& pixels) : std::span<const std::byte>(std::as_bytes(std::span(pixels))) {}
};

struct GPixels {
    GPixelBytes data;
    GFormatIndex format = GFormatIndex::Argb;
    int width = 0;
    int height = 0;
    uint32_t flags = 0;
};

// Whatever a material can sample: GTex2D, GTexVolume, GTexRT (render_target.h), GEnvCube (env_cube.h).
class GTexture : public GObject {
public:
    gfx::Texture* Native() const { return texture_.get(); }  // null while the device holds nothing for it
    int Width() const { return width_; }                     // after any reduction
    int Height() const { return height_; }
    GSize GetSize() const { return {width_, height_}; }
    gfx::Format Format() const { return format_; }

    uint32_t Flags() const { return flags_; }
    void SetFlags(uint32_t flags) { flags_ = flags; }

    // The sum of the first half of the bytes that its loader made it from; 0 when the loader gave none.
    uint32_t Checksum() const { return checksum_; }
    void SetChecksum(uint32_t checksum) { checksum_ = checksum; }

    // Adds it to this frame's figures, once a frame.
    void CountUse();

protected:
    GTexture(GObjectKind kind, GMemoryUse use);
    ~GTexture();

    // Books what the texture takes, in place of what it took before. `bytes32` is its size as 32-bit pixels.
    void SetBytes(int64_t bytes, int64_t bytes32);
    // Lets go of the device's texture, and of its booking.
    void Drop();

    std::shared_ptr<gfx::Texture> texture_;
    int width_ = 0;
    int height_ = 0;
    gfx::Format format_ = gfx::Format::Unknown;

private:
    GMemoryUse use_;
    uint32_t flags_ = 0;
    uint32_t checksum_ = 0;
    int64_t bytes_ = 0;
    int64_t bytes32_ = 0;
    std::optional<uint32_t> counted_in_frame_;
};

// The Init operations replace what the texture held, and leave it empty when they fail. They do not store the flags.
class GTex2D : public GTexture {
public:
    explicit GTex2D(std::string_view name);

    static GTex2D* FindByName(std::string_view name);
    const std::string& Name() const { return name_; }

    // Halves the picture as its flags ask and makes mip levels down to 4 pixels. Fails for too few pixels.
    GResult InitFromPixels(const GPixels& pixels);

    // The same, but the smaller levels fade into a second picture of the same size. Both have 32 bits a pixel.
    GResult InitFromPixelsEx(const GPixels& pixels, GPixelBytes far_pixels);

    // From a DDS file (kTexDdsFile) with its own levels, or from a JPEG or PNG file.
    GResult InitFromMemory(std::span<const uint8_t> file, uint32_t flags);

    // New contents in the texture's own size, for all levels.
    GResult UploadPixels(GPixelBytes pixels, GFormatIndex format);

    // One level as 32-bit pixels. Fails for a level that does not exist or does not fit.
    GResult ReadPixels(std::span<gfx::Argb> pixels, int level = 0) const;

private:
    bool Allocate(GSize size, int levels, gfx::Format format, gfx::Pool pool = gfx::Pool::Managed);
    GResult InitFromDds(std::span<const uint8_t> file, uint32_t flags);

    std::string name_;
};

class GTexVolume : public GTexture {
public:
    explicit GTexVolume(std::string_view name);

    const std::string& Name() const { return name_; }
    int Depth() const { return depth_; }

    // `depth` layers, one after the other.
    GResult InitFromPixels(const GPixels& pixels, int depth);

    // 0 stands for all levels.
    static int ComputeLevels(int width, int height, int depth, uint32_t flags);

private:
    std::string name_;
    int depth_ = 0;
};

namespace GLib {

// The texture of that name if there is one, else a new one, which keeps the flags. Null when none can be made.
GTex2D* CreateTextureFromMemory(std::string_view name, GPixelBytes pixels, GFormatIndex format, int width, int height,
                                uint32_t flags);
GTex2D* LoadTexture(std::string_view name, std::span<const uint8_t> file, uint32_t flags);

// An empty texture, for the caller to Init.
GTex2D* NewTexture(std::string_view name);
GTexVolume* NewVolumeTexture(std::string_view name);

GTex2D* FindTexture(std::string_view name);
GTexVolume* FindVolumeTexture(std::string_view name);

// Whether it is a live flat texture. The next three refuse what is not.
bool IsTexture(const GTexture* texture);
GResult SetTextureBits(GTex2D* texture, std::span<const gfx::Argb> pixels);
GResult ReadTexturePixels(const GTex2D* texture, std::span<gfx::Argb> pixels, int level = 0);
std::optional<GSize> GetTextureSize(const GTex2D* texture);

// Any kind of texture. Materials that used it go on without. GERR_BAD_OBJECT for what is not a live texture.
GResult FreeTexture(GTexture* texture);
void FreeAllTextures();  // flat and volume

// For textures bound past the materials. Null is ignored.
void CountTextureUse(GTexture* texture);

}  // namespace GLib
