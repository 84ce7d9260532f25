// glib/images/image_tga.cpp
#include <algorithm>
#include <cstring>

#include "core/byte_reader.h"
#include "core/files/file.h"
#include "glib/images/image_record.h"

namespace {

// Turns TGA files into 32-bit pixels. ImportTGAFromPff32 loads and expands the file, and
// img_DecodeTga works on bytes already in memory. One ByteReader passes through all steps, so they
// must run in file order: ReadHeader takes the 18 fixed bytes and the id field, then Decode picks
// a routine by type and depth. The routines fill the rows as stored, and FlipRows reverses them at
// the end.
enum class TgaType : uint8_t { kColorMapped = 1, kTrueColor = 2, kGrey = 3, kRunLengthTrueColor = 10 };

constexpr uint8_t kRepeatPacket = 0x80;

struct TgaHeader {
    TgaType type;
    size_t map_length;
    int map_bits;
    PffImageSize size;
    int bits;
};

// Leaves the reader at the colour map, or at the pixels.
TgaHeader ReadHeader(ByteReader& in) {
    TgaHeader header;
    const uint8_t id_length = in.U8();
    in.Skip(1);
    header.type = in.Read<TgaType>();
    // Passes over the colour map's first index, so the first stored entry counts as index 0.
    in.Skip(2);
    header.map_length = in.U16();
    header.map_bits = in.U8();
    in.Skip(4);
    header.size.width = in.U16();
    header.size.height = in.U16();
    header.bits = in.U8();
    // One byte for the descriptor, whose origin bits are not used, and then the id field.
    in.Skip(1 + id_length);
    return header;
}

// Blue, green, red, and alpha when there is a fourth byte.
uint32_t ColorOf(ByteSpan bytes) {
    // The bytes 0x10 0x20 0x30 become 0xFF302010.
    const uint32_t alpha = bytes.size() == 4 ? uint32_t{bytes[3]} << 24 : kImageOpaque;
    return alpha | bytes[2] << 16 | bytes[1] << 8 | bytes[0];
}

// Pixels for which the file has no bytes left become 0.
template <class Convert>
void ReadPixels(ByteReader& in, std::span<uint32_t> pixels, size_t pixel_size, Convert convert) {
    // Whole pixels only: ten bytes left at three bytes each make three pixels.
    const size_t count = std::min(pixels.size(), in.Left() / pixel_size);
    const ByteSpan bytes = in.Take(count * pixel_size);
    for (size_t i = 0; i < count; ++i) pixels[i] = convert(bytes.subspan(i * pixel_size, pixel_size));
    if (count == pixels.size()) return;
    // Drops a broken last pixel, whose bytes ReadRunLength would otherwise take for a new packet.
    in.Skip(in.Left());
    std::ranges::fill(pixels.subspan(count), 0);
}

void ReadTrueColor(ByteReader& in, std::span<uint32_t> pixels, size_t pixel_size) {
    // The plain copy needs four-byte pixels and complete data. It works because blue, green, red,
    // alpha in the file is how a little-endian machine stores 0xAARRGGBB.
    if (pixel_size < sizeof(uint32_t) || in.Left() < pixels.size_bytes())
        return ReadPixels(in, pixels, pixel_size, ColorOf);
    std::memcpy(pixels.data(), in.Take(pixels.size_bytes()).data(), pixels.size_bytes());
}

void ReadColorMapped(ByteReader& in, std::span<uint32_t> pixels, size_t map_length) {
    const ByteSpan map = in.Take(3 * map_length);
    // An index at or past map_length gives 0, not opaque black.
    ReadPixels(in, pixels, 1,
               [&](ByteSpan index) { return index[0] < map_length ? ColorOf(map.subspan(3 * index[0], 3)) : 0; });
}

void ReadRunLength(ByteReader& in, std::span<uint32_t> pixels, size_t pixel_size) {
    while (!pixels.empty() && in.Left() > 0) {
        const uint8_t packet = in.U8();
        // Both 0x82 and 0x02 stand for three pixels: the first repeats one stored pixel, the
        // second is followed by three. The pixels are one strip, so a packet may cross a row's
        // end; at the picture's end it is cut.
        const std::span<uint32_t> run = pixels.first(std::min<size_t>((packet & ~kRepeatPacket) + 1, pixels.size()));
        ReadPixels(in, packet & kRepeatPacket ? run.first(1) : run, pixel_size, ColorOf);
        if (packet & kRepeatPacket) std::ranges::fill(run.subspan(1), run[0]);
        pixels = pixels.subspan(run.size());
    }
    std::ranges::fill(pixels, 0);
}

// Other types and depths are a picture of zeros.
void Decode(ByteReader& in, const TgaHeader& header, std::span<uint32_t> pixels, std::string_view name) {
    const bool true_color = header.bits == 24 || header.bits == 32;
    if (header.type == TgaType::kColorMapped && header.map_bits == 24) {
        ReadColorMapped(in, pixels, header.map_length);
    } else if (header.type == TgaType::kTrueColor && true_color) {
        ReadTrueColor(in, pixels, header.bits / 8);
    } else if (header.type == TgaType::kGrey && header.bits == 8) {
        ReadPixels(in, pixels, 1, [](ByteSpan grey) { return kImageOpaque | grey[0] * 0x010101u; });
    } else if (header.type == TgaType::kRunLengthTrueColor && true_color) {
        ReadRunLength(in, pixels, header.bits / 8);
    } else {
        // The import still counts as kOk and the picture keeps its size, so this report is the
        // only sign.
        img_ReportUnknownKind(name);
        std::ranges::fill(pixels, 0);
    }
}

void FlipRows(PffImage& image) {
    const auto row = [&](int y) { return image.pixels.begin() + y * image.width; };
    // With five rows, 0 and 4 change places, then 1 and 3; the middle one stays.
    for (int y = 0; y < image.height / 2; ++y) std::swap_ranges(row(y), row(y + 1), row(image.height - 1 - y));
}

}  // namespace

ImportResult ImportTGAFromPff32(PffImage& image, std::string_view name) {
    if (!file_Exists(name)) return ImportResult::kMissing;
    image.pixels = {};
    image.name = img_ShortName(name);
    // The record may have held a PCX before, and its flags would not fit this picture.
    image.flags = 0;

    const MemBytes file = img_LoadExpanded(name, "ImportTGAFromPff32_A");
    return img_DecodeTga(image, file, name) ? ImportResult::kOk : img_Refuse(name);
}

bool img_DecodeTga(PffImage& image, std::span<const uint8_t> file, std::string_view name) {
    ByteReader in(file);
    const TgaHeader header = ReadHeader(in);
    // One test covers all the header reads above, before the size is used.
    if (!in.Ok() || !img_AllocPixels(image, header.size, "ImportTGAFromPff32_B")) return false;
    Decode(in, header, image.pixels, name);
    FlipRows(image);
    return true;
}
