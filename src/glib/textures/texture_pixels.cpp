// glib/textures/texture_pixels.cpp
//
// How flat and layered textures get their pixels.
#include <algorithm>
#include <bit>

#include "glib/device/hardware.h"
#include "glib/textures/texture.h"
#include "glib/textures/texture_reduce.h"

namespace {

// Raw pixels, picture files and DDS files become device textures with their smaller levels. The
// public Init operations first answer kTexMakeNothing, then Drop the old texture, and create the
// new one once the final size is known. Flat textures are created through Allocate, which sets
// size, format and booking together; volumes do this themselves. Pictures are passed as views,
// into the caller's bytes or into a `room` that holds converted pixels, so a room must live as
// long as its view.
constexpr int kLevelsOfPictureFile = 4;
constexpr int kMostVolumeLevels = 4;

// Of the far picture in a fading texture. The slope is steep enough to reach it before the last level.
constexpr int kFullWeight = 256;
constexpr int kFadeSlope = 320;

GSize SizeOf(gfx::PictureView picture) { return {picture.width, picture.height}; }

GCompression DeviceCompression() {
    const GHardware& hardware = Ghw::Hardware();
    return {hardware.dxt1, hardware.dxt5, hardware.workarounds.keep_dxt5};
}

// V8U8 counts as kept without asking the hardware's flags; the DXT formats each need theirs.
bool DeviceKeeps(gfx::Format format) {
    const GHardware& hardware = Ghw::Hardware();
    return format == gfx::Format::V8U8 || (format == gfx::Format::Dxt1 && hardware.dxt1) ||
           (format == gfx::Format::Dxt3 && hardware.dxt3) || (format == gfx::Format::Dxt5 && hardware.dxt5);
}

// Nothing for a format that cannot be read, an empty size, or too few bytes.
std::optional<std::vector<gfx::Argb>> Unpack(GPixelBytes bytes, GFormatIndex index, GSize size, int layers = 1) {
    const gfx::Format format = GLib::FormatFromIndex(index);
    if (!gfx::IsColorFormat(format) || size.width < 1 || size.height < 1 || layers < 1) return std::nullopt;
    const size_t layer_bytes = GLib::TextureBytes(size.width, size.height, format);
    // Dividing avoids the overflow that multiplying by the layers could bring before the size is
    // known to be sane. Two layers of 64 bytes need 128: with 127 bytes the quotient is 63, and
    // the call fails.
    if (bytes.size() / layers < layer_bytes) return std::nullopt;
    return gfx::UnpackPixels({reinterpret_cast<const uint8_t*>(bytes.data()), layer_bytes * layers}, format);
}

// The caller's own bytes when they are 32-bit pixels already, else those that `room` then holds.
std::optional<gfx::PictureView> ToPicture(GPixelBytes bytes, GFormatIndex index, GSize size, gfx::Picture& room) {
    const size_t count = static_cast<size_t>(std::max(size.width, 0)) * std::max(size.height, 0);
    const bool aligned = reinterpret_cast<uintptr_t>(bytes.data()) % alignof(gfx::Argb) == 0;
    // The bytes may come from any array, so they are used in place only when aligned for 32-bit
    // access. Everything else, also a negative or empty size, goes on to Unpack, which converts or
    // refuses it.
    if (index == GFormatIndex::Argb && aligned && count > 0 && bytes.size() / sizeof(gfx::Argb) >= count)
        return gfx::PictureView(size.width, size.height, {reinterpret_cast<const gfx::Argb*>(bytes.data()), count});

    std::optional<std::vector<gfx::Argb>> pixels = Unpack(bytes, index, size);
    if (!pixels) return std::nullopt;
    room.pixels = std::move(*pixels);
    return gfx::PictureView(size.width, size.height, room.pixels);
}

gfx::Picture Halved(gfx::Picture picture, int halvings) {
    for (; halvings > 0; --halvings) picture = GLib::Downsample2x2(picture);
    return picture;
}

// The same, as small as their flags and the device want them.
std::optional<gfx::PictureView> ReducePixels(const GPixels& pixels, gfx::Picture& room) {
    const GSize size = {pixels.width, pixels.height};
    std::optional<gfx::PictureView> picture = ToPicture(pixels.data, pixels.format, size, room);
    if (!picture) return std::nullopt;
    int halvings = GLib::HalvingsOfPixels(size, pixels.flags, Ghw::Hardware().max_texture_side);
    // The right side is worked out first: the smaller picture is finished before it replaces the
    // pixels in `room` that the old view may point to. The view is then renewed from `room`.
    for (; halvings > 0; --halvings) picture = room = GLib::Downsample2x2(*picture);
    return picture;
}

void WriteAllLevels(gfx::Texture& texture, gfx::PictureView picture) {
    gfx::Picture half;
    for (int level = 0; level < texture.LevelCount(); ++level) {
        // Each level is made from the one before, so the picture's size stays in step with the
        // level being written.
        if (level > 0) picture = half = gfx::HalvePicture(picture);
        texture.Level(level)->WriteArgb(picture.pixels);
    }
}

// The alpha stays the near picture's.
std::vector<gfx::Argb> Mix(gfx::PictureView near, gfx::PictureView far, uint32_t far_weight) {
    std::vector<gfx::Argb> mixed(near.pixels.size());
    std::ranges::transform(near.pixels, far.pixels, mixed.begin(), [far_weight](gfx::Argb a, gfx::Argb b) {
        // Red and blue share one multiplication, with 8 free bits above each to take the product;
        // green goes alone. As the two weights add up to 256, nothing spills over, but a far
        // weight above 256 would break this. For example, 200 and 100 with weight 64 give (200 *
        // 192 + 100 * 64) / 256 = 175.
        const auto part = [&](uint32_t mask) {
            return ((a & mask) * (kFullWeight - far_weight) + (b & mask) * far_weight) / kFullWeight & mask;
        };
        return (a & 0xFF000000) | part(0x00FF00FF) | part(0x0000FF00);
    });
    return mixed;
}

bool IsBlockFile(const gfx::DdsInfo& info) {
    return info.format != gfx::Format::A8R8G8B8 && info.format != gfx::Format::V8U8;
}

// How many of a DDS file's largest levels are left out. A file that the device keeps as it is is taken whole
// unless the flags halve it and it has the levels to spare.
int LevelsToSkip(const gfx::DdsInfo& info, uint32_t flags) {
    if (flags & kTexReadBack) return 0;
    const GSize size = {info.width, info.height};
    const int device_limit = Ghw::Hardware().max_texture_side;
    const int skip = GLib::HalvingsOfFile(size, flags, device_limit);
    // Such a file is decoded to 32-bit pixels in any case, so it can be halved beyond its own
    // levels and the flags apply in full.
    if (IsBlockFile(info) && !DeviceKeeps(info.format)) return skip;
    // With a skip of 1 the file needs at least 3 levels. With 2, the flags are passed over and
    // only the device's largest side counts.
    const bool halves = (flags & (kTexHalve | kTexHalveTwice)) && skip + 1 < info.levels;
    return halves ? skip : GLib::HalvingsOfFile(size, 0, device_limit);
}

// The next level of a layered picture: each pixel is the mean of two by two by two.
std::vector<gfx::Argb> HalveLayers(std::span<const gfx::Argb> pixels, const gfx::SurfaceDesc& size) {
    const auto layer = [&](int index) {
        gfx::Picture picture(size.width, size.height);
        const size_t count = picture.pixels.size();
        // The index is held to the last layer, so a picture one layer deep is averaged with
        // itself. With an odd depth the last layer is left out: 5 layers give 2, made from the
        // first four.
        std::ranges::copy(pixels.subspan(std::min(index, size.depth - 1) * count, count), picture.pixels.begin());
        return gfx::HalvePicture(picture).pixels;
    };
    // Averages all four channels at once without overflow: the common bits plus half of the
    // differing ones. The mask removes the bit that the shift pushes into the neighbouring
    // channel. 0x10 and 0x13 give 0x10 + 0x01 = 0x11, rounded down.
    const auto mean = [](gfx::Argb a, gfx::Argb b) { return (a & b) + ((a ^ b) >> 1 & 0x7F7F7F7F); };

    std::vector<gfx::Argb> half;
    for (int index = 0; index < std::max(size.depth / 2, 1); ++index)
        std::ranges::transform(layer(2 * index), layer(2 * index + 1), std::back_inserter(half), mean);
    return half;
}

}  // namespace

GTex2D::GTex2D(std::string_view name) : GTexture(GObjectKind::Texture, GMemoryUse::Textures), name_(name) {}

bool GTex2D::Allocate(GSize size, int levels, gfx::Format format, gfx::Pool pool) {
    if (!GLib::GetDevice()) return false;
    // The number of levels down to a single pixel: a 256 by 64 texture has 9. More than that is
    // never asked for.
    const int most_levels = std::bit_width(static_cast<unsigned>(std::max(size.width, size.height)));
    texture_ =
        GLib::GetDevice()->CreateTexture(size.width, size.height, std::min(levels, most_levels), 0, format, pool);
    // Size, format and booking change only once the device has given a texture.
    if (!texture_) return false;
    width_ = size.width;
    height_ = size.height;
    format_ = format;
    SetBytes(GLib::TextureBytes(width_, height_, format), GLib::TextureBytes(width_, height_, gfx::Format::A8R8G8B8));
    return true;
}

GResult GTex2D::InitFromPixels(const GPixels& pixels) {
    // Returns before Drop, so a texture that already has pixels keeps them.
    if (pixels.flags & kTexMakeNothing) return GERR_OK;
    Drop();
    gfx::Picture room;
    const std::optional<gfx::PictureView> picture = ReducePixels(pixels, room);
    if (!picture) return GERR_FAIL;

    const gfx::Format format = GLib::ChooseTextureFormat(pixels.format, pixels.flags, DeviceCompression());
    if (!Allocate(SizeOf(*picture), GLib::MipLevelsOfPixels(SizeOf(*picture), pixels.flags), format)) return GERR_FAIL;
    WriteAllLevels(*texture_, *picture);
    return GERR_OK;
}

GResult GTex2D::InitFromPixelsEx(const GPixels& pixels, GPixelBytes far_pixels) {
    if (pixels.flags & kTexMakeNothing) return GERR_OK;
    Drop();
    if (pixels.format != GFormatIndex::Argb)
        Ghw::Printf("Unsupported texture format %d\n", static_cast<int>(pixels.format));
    gfx::Picture near_room, far_room;
    // Both pictures get the same size and flags, so they are halved equally often and Mix can pair
    // them pixel by pixel.
    auto near = ReducePixels({pixels.data, GFormatIndex::Argb, pixels.width, pixels.height, pixels.flags}, near_room);
    auto far = ReducePixels({far_pixels, GFormatIndex::Argb, pixels.width, pixels.height, pixels.flags}, far_room);
    if (!near || !far) return GERR_FAIL;

    const gfx::Format format = GLib::ChooseTextureFormat(GFormatIndex::Argb, pixels.flags, DeviceCompression());
    if (!Allocate(SizeOf(*near), GLib::MipLevelsOfPixels(SizeOf(*near), pixels.flags), format)) return GERR_FAIL;
    for (int level = 0, levels = texture_->LevelCount(); level < levels; ++level) {
        // With 5 levels the far weights are 0, 64, 128, 192 and 256, so the first level is purely
        // near and the last purely far. With 10 levels, level 9 would come to 288 and is held to
        // 256.
        texture_->Level(level)->WriteArgb(Mix(*near, *far, std::min(kFadeSlope * level / levels, kFullWeight)));
        near = near_room = GLib::Downsample2x2(*near);
        far = far_room = GLib::Downsample2x2(*far);
    }
    return GERR_OK;
}

GResult GTex2D::InitFromMemory(std::span<const uint8_t> file, uint32_t flags) {
    if (flags & kTexMakeNothing) return GERR_OK;
    Drop();
    if (flags & kTexDdsFile) return InitFromDds(file, flags);

    std::optional<gfx::Picture> picture = gfx::DecodePicture(file);
    if (!picture) return GERR_FAIL;
    // The flags are given as 0 here, so for JPEG and PNG files the size flags have no effect and
    // only the device's largest side reduces the picture. The flags still count for the number of
    // levels.
    const int halvings = GLib::HalvingsOfFile(SizeOf(*picture), 0, Ghw::Hardware().max_texture_side);
    picture = Halved(std::move(*picture), halvings);
    if (!Allocate(SizeOf(*picture), GLib::LimitLevels(kLevelsOfPictureFile, flags), gfx::Format::A8R8G8B8))
        return GERR_FAIL;
    WriteAllLevels(*texture_, *picture);
    return GERR_OK;
}

// What the device keeps goes to it as the file holds it; every other level is decoded.
GResult GTex2D::InitFromDds(std::span<const uint8_t> file, uint32_t flags) {
    std::optional<gfx::DdsInfo> info = gfx::ReadDdsInfo(file);
    if (!info) {
        Ghw::Printf("GTex2D::InitFromMemory failed: \"%s\" is no DDS file, or is cut short\n", name_.c_str());
        return GERR_FAIL;
    }
    const bool read_back = flags & kTexReadBack;
    const GCompression compression = DeviceCompression();
    std::vector<uint8_t> converted;
    if (info->format == gfx::Format::Dxt5 && compression.dxt1 && !compression.keep_dxt5 && !read_back) {
        // The conversion works in place, so it gets a copy and the caller's file stays as it was.
        // `file` points into this copy afterwards, which is why `converted` is declared outside
        // the block.
        converted.assign(file.begin(), file.end());
        if (GLib::ConvertDXT5ToDXT1(converted)) {
            file = converted;
            info->format = gfx::Format::Dxt1;
        }
    }

    // A file with too few levels has its last one halved further.
    const int skip = LevelsToSkip(*info, flags);
    // For a file 256 wide with 3 levels and a skip of 4, `first` is 2: reading starts at the level
    // 64 wide, and the 2 halvings left over bring it to 16.
    const int first = std::min(skip, info->levels - 1);
    const auto side = [&](int whole) { return std::max(whole >> first, 1); };
    const GSize size = {side(info->width), side(info->height)};
    // Stored data cannot be halved further without decoding, so the file's own levels must cover
    // the whole skip.
    const bool as_stored = skip == first && !read_back && DeviceKeeps(info->format);
    // When the device refuses the stored format after all, the code below decodes the file
    // instead.
    if (as_stored && Allocate(size, info->levels - first, info->format)) {
        for (int level = 0; level < texture_->LevelCount(); ++level) {
            const gfx::LockedPixels locked = texture_->Level(level)->Lock(gfx::kLockDiscard);
            std::ranges::copy(gfx::StoredDdsLevel(file, first + level), locked.bits);
            texture_->Level(level)->Unlock();
        }
        return GERR_OK;
    }

    // Halvings are left over only when `first` is the file's last level. The texture then has a
    // single level, so the loop below never mixes a halved top with unhalved smaller levels.
    const gfx::Picture top = Halved(gfx::DecodeDds(file, first).value(), skip - first);
    const gfx::Pool pool = read_back ? gfx::Pool::System : gfx::Pool::Managed;
    if (!Allocate(SizeOf(top), info->levels - first, gfx::Format::A8R8G8B8, pool)) return GERR_FAIL;
    texture_->Level(0)->WriteArgb(top.pixels);
    for (int level = 1; level < texture_->LevelCount(); ++level)
        texture_->Level(level)->WriteArgb(gfx::DecodeDds(file, first + level).value().pixels);
    return GERR_OK;
}

GResult GTex2D::UploadPixels(GPixelBytes pixels, GFormatIndex format) {
    // A texture without pixels, such as one made with kTexMakeNothing, takes the call as a success
    // and stays empty.
    if (!texture_) return GERR_OK;
    gfx::Picture room;
    // The size is the one after reduction: a 512 by 512 picture that was halved once now needs 256
    // by 256 pixels.
    const std::optional<gfx::PictureView> picture = ToPicture(pixels, format, GetSize(), room);
    if (!picture) return GERR_FAIL;
    WriteAllLevels(*texture_, *picture);
    return GERR_OK;
}

GResult GTex2D::ReadPixels(std::span<gfx::Argb> pixels, int level) const {
    gfx::Surface* surface = texture_ ? texture_->Level(level) : nullptr;
    // A larger span is fine; what lies beyond the level's pixels is left alone.
    if (!surface || pixels.size() < surface->PixelCount()) return GERR_FAIL;
    std::ranges::copy(surface->ReadArgb(), pixels.begin());
    return GERR_OK;
}

GTexVolume::GTexVolume(std::string_view name)
    : GTexture(GObjectKind::Volume, GMemoryUse::VolumeTextures), name_(name) {}

GResult GTexVolume::InitFromPixels(const GPixels& pixels, int depth) {
    if (pixels.flags & kTexMakeNothing) return GERR_OK;
    Drop();
    auto layers = Unpack(pixels.data, pixels.format, {pixels.width, pixels.height}, depth);
    if (!layers || !GLib::GetDevice()) return GERR_FAIL;

    width_ = pixels.width;
    height_ = pixels.height;
    depth_ = depth;
    format_ = GLib::FormatFromIndex(pixels.format);
    const int levels = ComputeLevels(width_, height_, depth_, pixels.flags);
    texture_ = GLib::GetDevice()->CreateVolume(width_, height_, depth_, levels, format_, gfx::Pool::Managed);
    if (!texture_) return GERR_FAIL;

    const int64_t bytes = GLib::TextureBytes(width_, height_, format_) * depth_;
    SetBytes(bytes, bytes);
    for (int level = 0; level < texture_->LevelCount(); ++level) {
        // HalveLayers needs the size that the current pixels have, which is that of the level
        // above, not of the one about to be written.
        if (level > 0) layers = HalveLayers(*layers, texture_->Level(level - 1)->Desc());
        texture_->Level(level)->WriteArgb(*layers);
    }
    return GERR_OK;
}

int GTexVolume::ComputeLevels(int width, int height, int depth, uint32_t flags) {
    // Counts the levels whose shortest side keeps at least 3 pixels. For 16 it is 16 / 3 = 5,
    // which has 3 bits: levels of 16, 8 and 4. For 64 it would be 5 levels, which the next line
    // cuts to 4. A side below 3 gives 0.
    const int to_three_pixels = std::bit_width(static_cast<unsigned>(std::min({width, height, depth}) / 3));
    return GLib::LimitLevels(std::min(to_three_pixels, kMostVolumeLevels), flags);
}
