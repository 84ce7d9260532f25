// platform/gfx/pictures/picture_dds.cpp
//
// A DDS file is a header of 128 bytes, then face after face, each with all of its levels, largest first.
#include <algorithm>
#include <array>
#include <bit>

#include "core/byte_reader.h"
#include "platform/gfx/pictures/picture_codec.h"

namespace gfx {
namespace {

// Puts the first character in the lowest byte, so that the tag can be compared with a number read
// from the file: "DDS " becomes 0x20534444.
constexpr uint32_t FourCc(const char (&text)[5]) { return text[0] | text[1] << 8 | text[2] << 16 | text[3] << 24; }

constexpr size_t kHeaderBytes = 128;
constexpr uint32_t kHeaderHasLevelCount = 0x20000;
constexpr uint32_t kCapsHasLevels = 0x400000;
constexpr uint32_t kShapeCube = 0x200;
constexpr uint32_t kShapeAllFaces = 0xFC00;
constexpr uint32_t kShapeVolume = 0x200000;

constexpr uint32_t kPixelsHaveAlpha = 0x1;
constexpr uint32_t kPixelsAlphaOnly = 0x2;
constexpr uint32_t kPixelsCompressed = 0x4;
constexpr uint32_t kPixelsRgb = 0x40;
constexpr uint32_t kPixelsLuminance = 0x20000;
constexpr uint32_t kPixelsRelief = 0x80000;

constexpr uint32_t kOpaque = 0xFF000000;
using Block = std::array<uint32_t, kBlockSide * kBlockSide>;

// Where a plain pixel keeps its channels. A mask of 0: the channel is absent.
struct PlainLayout {
    int bytes = 0;  // 0 in a compressed file
    uint32_t red = 0, green = 0, blue = 0, alpha = 0;
};

struct Header {
    DdsInfo info;
    PlainLayout plain;
};

// Halves round down and stop at 1, so level 3 of a 16 x 4 picture is 2 x 1.
int LevelSide(int side, int level) { return std::max(side >> level, 1); }

// Dxt2 and Dxt4 are laid out like the formats after them.
Format LayoutOf(Format format) {
    return format == Format::Dxt2 ? Format::Dxt3 : format == Format::Dxt4 ? Format::Dxt5 : format;
}

// Plain rows are taken to follow one another without padding, whatever pitch the header gives: 5 x
// 3 pixels of 3 bytes take 45 bytes. Compressed levels are counted in whole blocks.
size_t LevelBytes(const Header& header, int level) {
    const size_t width = LevelSide(header.info.width, level);
    const size_t height = LevelSide(header.info.height, level);
    if (header.plain.bytes != 0) return width * height * header.plain.bytes;
    return BytesPerImage(LayoutOf(header.info.format), width, height);
}

// The level numbered `levels` is not included. The same sum therefore gives the offset of a level
// within its face and, for the full count, the size of a face.
size_t BytesOfFirstLevels(const Header& header, int levels) {
    size_t bytes = 0;
    for (int level = 0; level < levels; ++level) bytes += LevelBytes(header, level);
    return bytes;
}

// Consumes 32 bytes of the header. After false the header may be half filled, and ReadHeader drops
// it.
bool ReadPixelFormat(ByteReader& in, Header& header) {
    in.Skip(4);  // the size of this record
    const uint32_t flags = in.U32();
    const uint32_t code = in.U32();
    const uint32_t bits = in.U32();
    const uint32_t red = in.U32(), green = in.U32(), blue = in.U32(), alpha = in.U32();

    // These returns leave plain.bytes at 0, which is how LevelBytes and DecodeDds tell blocks from
    // plain pixels.
    if (flags & kPixelsCompressed) {
        switch (code) {
            case FourCc("DXT1"): header.info.format = Format::Dxt1; return true;
            case FourCc("DXT2"): header.info.format = Format::Dxt2; return true;
            case FourCc("DXT3"): header.info.format = Format::Dxt3; return true;
            case FourCc("DXT4"): header.info.format = Format::Dxt4; return true;
            case FourCc("DXT5"): header.info.format = Format::Dxt5; return true;
            default: return false;
        }
    }
    // Plain pixels take 1 to 4 whole bytes, because PlainPixel works on 32 bits.
    if (bits == 0 || bits > 32 || bits % 8 != 0) return false;
    const int bytes = static_cast<int>(bits / 8);
    if (flags & kPixelsRelief) {
        header.info.format = Format::V8U8;
        header.plain.bytes = bytes;
        return bytes == BytesPerPixel(Format::V8U8);
    }
    // The alpha mask counts only if a flag vouches for it. Otherwise it becomes 0, and Channel
    // makes the pixel opaque.
    const uint32_t used_alpha = flags & (kPixelsHaveAlpha | kPixelsAlphaOnly) ? alpha : 0;
    if (flags & kPixelsRgb) {
        header.plain = {bytes, red, green, blue, used_alpha};
    } else if (flags & kPixelsLuminance) {
        // The one grey channel is described by the red mask and is read three times.
        header.plain = {bytes, red, red, red, used_alpha};
    } else {
        // With no colour at all, the pixels are black with an alpha, and the file must say that
        // this is meant.
        header.plain = {bytes, 0, 0, 0, used_alpha};
        return flags & kPixelsAlphaOnly;
    }
    return true;
}

// All checks on sizes happen here. Whoever holds a Header may compute the place of any of its
// levels and faces without asking again whether the file is long enough.
std::optional<Header> ReadHeader(std::span<const uint8_t> file) {
    if (file.size() < kHeaderBytes) return std::nullopt;
    ByteReader in(file);
    // The size field does not count the four bytes of the tag before it, hence 124.
    if (in.U32() != FourCc("DDS ") || in.U32() != kHeaderBytes - 4) return std::nullopt;
    const uint32_t flags = in.U32();
    const uint32_t height = in.U32();
    const uint32_t width = in.U32();
    in.Skip(8);  // pitch, depth
    const uint32_t level_count = in.U32();
    // The pixel format begins after this, at byte 76.
    in.Skip(44);  // reserved
    Header header;
    if (!ReadPixelFormat(in, header)) return std::nullopt;
    const uint32_t caps = in.U32();
    const uint32_t shape = in.U32();

    // Must come before the casts to int and the products of sides below, which rely on small
    // values.
    if (width == 0 || height == 0 || width > kMaxPictureSide || height > kMaxPictureSide) return std::nullopt;
    if (shape & kShapeVolume) return std::nullopt;
    const bool cube = shape & kShapeCube;
    // Offsets are computed as face number times face size, which holds only if no face is left
    // out.
    if (cube && ((shape & kShapeAllFaces) != kShapeAllFaces || width != height)) return std::nullopt;
    // Both flags must announce the levels, or there is just one. An announced count of 0 is read
    // as 1.
    const uint32_t levels = flags & kHeaderHasLevelCount && caps & kCapsHasLevels ? std::max(level_count, 1u) : 1;
    // A chain ends at 1 x 1: a longer side of 256 allows nine levels, 256 down to 1.
    if (levels > static_cast<uint32_t>(std::bit_width(std::max(width, height)))) return std::nullopt;

    header.info.width = static_cast<int>(width);
    header.info.height = static_cast<int>(height);
    header.info.levels = static_cast<int>(levels);
    header.info.faces = cube ? 6 : 1;
    // The subtraction cannot wrap, since the length was compared with the header's at the top.
    // Bytes left over at the end are accepted.
    if (header.info.faces * BytesOfFirstLevels(header, header.info.levels) > file.size() - kHeaderBytes) {
        return std::nullopt;
    }
    return header;
}

// The first byte is the lowest: 0x34, 0x12 gives 0x1234. Up to 8 bytes fit.
uint64_t ReadBits(ByteReader& in, int bytes) {
    uint64_t bits = 0;
    for (int i = 0; i < bytes; ++i) bits |= uint64_t{in.U8()} << 8 * i;
    return bits;
}

// The masked channel, stretched to 0..255.
uint32_t Channel(uint32_t pixel, uint32_t mask, uint32_t when_absent = 0) {
    if (mask == 0) return when_absent;
    // Dividing by the mask spares the shift, as pixel and mask are shifted alike. Mask 0xF800 and
    // pixel 0x8000 mean 16 of 31, which gives 132. A mask in the top bits times 255 needs the 64
    // bits.
    return static_cast<uint32_t>((uint64_t{pixel & mask} * 255 + mask / 2) / mask);
}

uint32_t PlainPixel(uint32_t bits, const PlainLayout& layout) {
    return Channel(bits, layout.alpha, 255) << 24 | Channel(bits, layout.red) << 16 | Channel(bits, layout.green) << 8 |
           Channel(bits, layout.blue);
}

// Of two end values, the point `step` of `steps` on the way from the first to the second.
uint32_t Between(uint32_t first, uint32_t second, uint32_t step, uint32_t steps) {
    // Half of `steps` is added to round to the nearest: two thirds of the way from 0 to 100 is
    // (200 + 1) / 3 = 67.
    return (first * (steps - step) + second * step + steps / 2) / steps;
}

// Each channel is blended by itself, so that none carries into its neighbour.
uint32_t ColourBetween(uint32_t first, uint32_t second, uint32_t step, uint32_t steps) {
    uint32_t colour = kOpaque;
    for (int shift : {0, 8, 16}) colour |= Between(first >> shift & 0xFF, second >> shift & 0xFF, step, steps) << shift;
    return colour;
}

// Two 5:6:5 end colours and two bits a pixel. Only DXT1 has the form with three colours and a hole.
Block ReadColourBlock(ByteReader& in, bool may_have_holes) {
    constexpr PlainLayout k565{2, 0xF800, 0x07E0, 0x001F, 0};
    const uint16_t first = in.U16();
    const uint16_t second = in.U16();
    std::array<uint32_t, 4> palette{PlainPixel(first, k565), PlainPixel(second, k565), 0, 0};
    // The order of the ends selects the form, and equal ends count as rising. Entry 3 then keeps
    // its 0, which is the transparent pixel.
    if (may_have_holes && first <= second) {
        palette[2] = ColourBetween(palette[0], palette[1], 1, 2);
    } else {
        palette[2] = ColourBetween(palette[0], palette[1], 1, 3);
        palette[3] = ColourBetween(palette[0], palette[1], 2, 3);
    }
    const uint32_t indices = in.U32();
    Block block;
    // The first pixel has the lowest bits; pixel 5 has bits 10 and 11.
    for (size_t i = 0; i < block.size(); ++i) block[i] = palette[indices >> 2 * i & 3];
    return block;
}

// DXT3: four bits of alpha a pixel.
Block ReadStoredAlphas(ByteReader& in) {
    const uint64_t nibbles = ReadBits(in, 8);
    Block alphas;
    // Times 0x11 repeats the digit, so 0xF becomes exactly 255 and 8 becomes 136.
    for (size_t i = 0; i < alphas.size(); ++i) alphas[i] = (nibbles >> 4 * i & 0xF) * 0x11;
    return alphas;
}

// DXT5: two end values and three bits a pixel. Rising ends give up two steps for exact 0 and 255.
Block ReadGradedAlphas(ByteReader& in) {
    const uint32_t first = in.U8();
    const uint32_t second = in.U8();
    // With falling ends the loop overwrites entries 2 to 7: 70 and 0 give 60, 50 and so on down to
    // 10. With rising or equal ends it stops at entry 5, and the last two keep 0 and 255.
    std::array<uint32_t, 8> palette{first, second, 0, 0, 0, 0, 0, 255};
    const uint32_t steps = first > second ? 7 : 5;
    for (uint32_t step = 1; step < steps; ++step) palette[step + 1] = Between(first, second, step, steps);
    const uint64_t indices = ReadBits(in, 6);
    Block alphas;
    for (size_t i = 0; i < alphas.size(); ++i) alphas[i] = palette[indices >> 3 * i & 7];
    return alphas;
}

Block ReadBlock(ByteReader& in, Format format) {
    if (format == Format::Dxt1) return ReadColourBlock(in, true);
    // The alphas lie in front of the colours, so they must be read first.
    const Block alphas = LayoutOf(format) == Format::Dxt3 ? ReadStoredAlphas(in) : ReadGradedAlphas(in);
    Block block = ReadColourBlock(in, false);
    for (size_t i = 0; i < block.size(); ++i) block[i] = (block[i] & ~kOpaque) | alphas[i] << 24;
    return block;
}

// The colour that was there before it was multiplied by alpha.
uint32_t Undarkened(uint32_t pixel) {
    const uint32_t alpha = pixel >> 24;
    if (alpha == 0) return 0;
    // Alpha stays as it is. With alpha 128 a channel of 64 becomes (64 * 255 + 64) / 128 = 128. A
    // channel larger than its alpha would exceed 255 and is capped.
    uint32_t whole = pixel & kOpaque;
    for (const int shift : {0, 8, 16})
        whole |= std::min(((pixel >> shift & 0xFF) * 255 + alpha / 2) / alpha, 255u) << shift;
    return whole;
}

void ReadBlocks(ByteReader& in, Format format, Picture& picture) {
    for (int top = 0; top < picture.height; top += kBlockSide) {
        const int rows = std::min(kBlockSide, picture.height - top);
        for (int left = 0; left < picture.width; left += kBlockSide) {
            const int columns = std::min(kBlockSide, picture.width - left);
            // A block is read whole even where it hangs over the edge, or the next one would start
            // at the wrong byte. At a width of 6 the second block gives only two columns.
            const Block block = ReadBlock(in, format);
            for (int y = 0; y < rows; ++y) std::copy_n(&block[y * kBlockSide], columns, &picture.At(left, top + y));
        }
    }
}

}  // namespace

std::optional<DdsInfo> ReadDdsInfo(std::span<const uint8_t> file) {
    const std::optional<Header> header = ReadHeader(file);
    if (!header) return std::nullopt;
    return header->info;
}

// The result is a view into `file` and lives no longer than its bytes. It is empty for an unusable
// file and for a level or face that does not exist.
std::span<const uint8_t> StoredDdsLevel(std::span<const uint8_t> file, int level, int face) {
    const std::optional<Header> header = ReadHeader(file);
    if (!header || level < 0 || level >= header->info.levels || face < 0 || face >= header->info.faces) return {};
    const size_t before = face * BytesOfFirstLevels(*header, header->info.levels) + BytesOfFirstLevels(*header, level);
    return file.subspan(kHeaderBytes + before, LevelBytes(*header, level));
}

// Takes bare blocks without a header. Colours of Dxt2 and Dxt4 stay multiplied by alpha here; only
// DecodeDds undoes that.
std::vector<Argb> DecompressPixels(std::span<const uint8_t> blocks, int width, int height, Format format) {
    ByteReader in(blocks);
    Picture picture(width, height);
    ReadBlocks(in, format, picture);
    // A member of a local is not moved by itself on return; without the move the pixels would be
    // copied.
    return std::move(picture.pixels);
}

std::optional<Picture> DecodeDds(std::span<const uint8_t> file, int level, int face) {
    const std::span<const uint8_t> stored = StoredDdsLevel(file, level, face);
    if (stored.empty()) return std::nullopt;
    // Cannot fail: StoredDdsLevel has just read the same header with success.
    const std::optional<Header> header = ReadHeader(file);
    const DdsInfo& info = header->info;
    ByteReader in(stored);
    Picture picture(LevelSide(info.width, level), LevelSide(info.height, level));
    if (header->plain.bytes == 0) {
        ReadBlocks(in, info.format, picture);
        if (info.format == Format::Dxt2 || info.format == Format::Dxt4)
            std::ranges::transform(picture.pixels, picture.pixels.begin(), Undarkened);
        return picture;
    }
    if (info.format == Format::V8U8) {
        UnpackPixels(in.Take(LevelBytes(*header, level)).data(), Format::V8U8, picture.pixels);
        return picture;
    }
    for (uint32_t& pixel : picture.pixels) {
        pixel = PlainPixel(static_cast<uint32_t>(ReadBits(in, header->plain.bytes)), header->plain);
    }
    return picture;
}

}  // namespace gfx
