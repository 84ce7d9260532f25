// glib/images/image_pcx.cpp
//
// PCX files: a header, then each row's planes one after the other, run-length coded; a picture of one plane ends with
// its palette.
#include <algorithm>
#include <array>
#include <bit>
#include <vector>

#include "core/byte_reader.h"
#include "core/files/file.h"
#include "glib/images/image_record.h"

namespace {

// Reads PCX files into 32-bit or 8-bit records and writes 32-bit pictures as 24-bit PCX files.
// Both importers call Open, which loads the file, copies its header and turns down layouts that
// cannot be decoded; then they allocate the pixels and let DecodeRows fill them. Where a palette
// is used, ReadPalette has to run before DecodeRows, because it cuts the palette off the bytes
// that the rows come from. The writer encodes the whole file in memory and hands it over in one
// write.
constexpr uint8_t kRunMark = 0xC0;  // a byte with these bits set counts the copies of the next one
// What the six bits below the mark can count: 0xFF - 0xC0.
constexpr size_t kLongestRun = 63;
constexpr int kColorPlanes = 3;  // red, green, blue
constexpr size_t kPaletteBytes = 3 * kImagePaletteSize;
constexpr int kLargestMaskedSide = 16384;
constexpr size_t kMostNameCharacters = 15;

// The values are those of a snapshot.
struct PcxHeader {
    uint8_t manufacturer = 10;
    uint8_t version = 5;
    uint8_t encoding = 1;
    uint8_t bits_per_pixel = 8;
    uint16_t x_min = 0, y_min = 0, x_max = 0, y_max = 0;
    uint16_t x_resolution = 75, y_resolution = 75;
    uint8_t small_palette[48] = {};
    uint8_t reserved = 0;
    uint8_t planes = kColorPlanes;
    // May be more than the width; the bytes between are padding.
    uint16_t bytes_per_line = 0;  // of one plane
    uint16_t palette_type = 1;
    uint8_t filler[58] = {};

    // The maxima are inclusive: 0 to 639 is 640 pixels. A reversed range gives 0 or less, which
    // img_AllocPixels turns down.
    PffImageSize Size() const { return {x_max - x_min + 1, y_max - y_min + 1}; }
};
// The struct is copied to and from the file byte for byte, so a changed size or padding would
// shift the fields and the rows after them.
static_assert(sizeof(PcxHeader) == 128);

struct PcxFile {
    MemBytes bytes;
    PcxHeader header;
    // A view into bytes, valid only while those are held.
    ByteSpan rows;
    std::array<uint32_t, kImagePaletteSize> palette{};  // 0x00RRGGBB
};

constexpr uint32_t Rgb(uint32_t red, uint32_t green, uint32_t blue) { return red << 16 | green << 8 | blue; }

ImportResult Open(PcxFile& file, std::string_view name) {
    // There is no DeCompressBFC step here, unlike for TGA and DDS files.
    file.bytes = file_Load(name);
    ByteReader in(file.bytes);
    const ByteSpan header = in.Take(sizeof file.header);
    if (!in.Ok()) return img_Refuse(name);
    file.header = ByteReader(header).Read<PcxHeader>();
    file.rows = in.Take(in.Left());
    // This comes before the other header checks, so a file that is no PCX at all also ends as
    // kNot8Bit, unless its fourth byte happens to be 8.
    if (file.header.bits_per_pixel != 8) {
        // Some callers try every picture as a PCX first.
        if (file.header.manufacturer == PcxHeader().manufacturer) img_ReportUnknownKind(name);
        return ImportResult::kNot8Bit;
    }
    // A plane count of 0 passes and is treated like 1.
    if (file.header.planes > 1 && file.header.planes != kColorPlanes) return img_Refuse(name);
    // DecodeRows reads line[x] up to the width, so a shorter line would be read past its end.
    return file.header.bytes_per_line < file.header.Size().width ? img_Refuse(name) : ImportResult::kOk;
}

// Takes it off the end of the rows.
bool ReadPalette(PcxFile& file) {
    if (file.rows.size() < kPaletteBytes) return false;
    // The palette is simply the last 768 bytes. A marker byte in front of them stays in the rows,
    // and DecodeRows stops before it when the pixel data is complete.
    const ByteSpan colors = file.rows.last(kPaletteBytes);
    for (size_t i = 0; i < kImagePaletteSize; ++i)
        file.palette[i] = Rgb(colors[3 * i], colors[3 * i + 1], colors[3 * i + 2]);
    file.rows = file.rows.first(file.rows.size() - kPaletteBytes);
    return true;
}

// A run that passes the line's end is cut. Where the file has ended, the line is zeros.
void DecodeLine(ByteReader& in, std::span<uint8_t> line) {
    size_t filled = 0;
    while (filled < line.size() && in.Left() > 0) {
        const uint8_t byte = in.U8();
        if (byte < kRunMark) {
            line[filled++] = byte;
            continue;
        }
        // The bytes 0xC5 0x20 stand for five times 0x20; with three places left, three are written
        // and two dropped. A count of 0 writes nothing, but its value byte is still taken below,
        // which keeps the reader in step.
        const size_t count = std::min<size_t>(byte - kRunMark, line.size() - filled);
        std::ranges::fill(line.subspan(filled, count), in.U8());
        filled += count;
    }
    std::ranges::fill(line.subspan(filled), 0);
}

// Sets every pixel to pixel_at(its decoded line, x).
template <class Pixel, class PixelAt>
void DecodeRows(const PcxFile& file, int planes, MemArray<Pixel>& pixels, PixelAt pixel_at) {
    const int width = file.header.Size().width;
    // Holds all planes of a row, because a run may cross from one plane into the next. Padding is
    // decoded with the rest, but pixel_at is only asked for x below the width.
    std::vector<uint8_t> line(planes * file.header.bytes_per_line);
    ByteReader in(file.rows);
    // Meets end() exactly only if the pixels were allocated with header.Size(), as both importers
    // do.
    for (Pixel* row = pixels.begin(); row != pixels.end(); row += width) {
        DecodeLine(in, line);
        for (int x = 0; x < width; ++x) row[x] = pixel_at(line.data(), x);
    }
}

void SetPowersOfTwo(PffImageInfo& image) {
    const auto exponent = [](unsigned side, int unchanged) {
        return std::has_single_bit(side) && side >= 2 && side <= kLargestMaskedSide ? std::countr_zero(side)
                                                                                    : unchanged;
    };
    // A side of 256 gives exponent 8 and mask 255. For a side of 300 the exponent stays what the
    // record had, and the mask follows from that: 0 in a new record.
    image.log2_width = exponent(image.width, image.log2_width);
    image.log2_height = exponent(image.height, image.log2_height);
    image.x_mask = (1u << image.log2_width) - 1;
    image.y_mask = (1u << image.log2_height) - 1;
    const bool both = std::has_single_bit<unsigned>(image.width) && std::has_single_bit<unsigned>(image.height);
    // Replaces the whole flag word, so other flags have to be added after this call.
    image.flags = both ? kImagePowerOfTwo : 0;
}

void EncodeLine(ByteSpan line, std::vector<uint8_t>& out) {
    while (!line.empty()) {
        size_t count = 1;
        while (count < std::min(line.size(), kLongestRun) && line[count] == line[0]) ++count;
        // A single byte of 0xC0 or more needs a count too, or it would be read as a mark: 0xC8
        // becomes 0xC1 0xC8. Seventy equal bytes b become 0xFF b 0xC7 b, a run of 63 and one of 7.
        if (count > 1 || line[0] >= kRunMark) out.push_back(static_cast<uint8_t>(kRunMark | count));
        out.push_back(line[0]);
        line = line.subspan(count);
    }
}

}  // namespace

ImportResult ImportPCXFromPff32(PffImage& image, std::string_view name) {
    if (!file_Exists(name)) return ImportResult::kMissing;
    // From here on a failure leaves the record without pixels, though its size may still be the
    // old one, so callers should test the pixels.
    image.pixels = {};
    PcxFile file;
    if (const ImportResult result = Open(file, name); result != ImportResult::kOk) return result;
    const bool true_color = file.header.planes == kColorPlanes;
    // The palette is read only for a single plane; with three planes the last 768 bytes are pixel
    // data.
    if (!(true_color || ReadPalette(file)) || !img_AllocPixels(image, file.header.Size(), "ImportPCXFromPff32"))
        return img_Refuse(name);

    if (true_color) {
        // With 6 bytes per line, pixel 2 has its red at 2, its green at 8 and its blue at 14.
        const int plane = file.header.bytes_per_line;
        DecodeRows(file, kColorPlanes, image.pixels, [&](const uint8_t* line, int x) {
            return kImageOpaque | Rgb(line[x], line[plane + x], line[2 * plane + x]);
        });
    } else {
        DecodeRows(file, 1, image.pixels,
                   [&](const uint8_t* line, int x) { return kImageOpaque | file.palette[line[x]]; });
    }
    image.name = img_ShortName(name);
    SetPowersOfTwo(image);
    return ImportResult::kOk;
}

ImportResult ImportPCXFromPff(PffImage8& image, std::string_view name) {
    if (!file_Exists(name)) return ImportResult::kMissing;
    image.pixels = {};
    PcxFile file;
    if (const ImportResult result = Open(file, name); result != ImportResult::kOk) return result;
    if (!ReadPalette(file) || !img_AllocPixels(image, file.header.Size(), "ImportPCXFromPff")) return img_Refuse(name);

    // Has to follow img_AllocPixels, which replaces the palette array.
    std::ranges::copy(file.palette, image.palette.begin());
    DecodeRows(file, 1, image.pixels, [](const uint8_t* line, int x) { return line[x]; });
    // Unlike img_ShortName this keeps the extension, as far as it fits.
    image.name = img_BaseName(name).substr(0, kMostNameCharacters);
    SetPowersOfTwo(image);
    // Index 0 is looked for as a zero character in the pixels seen as text.
    if (AsText(image.pixels).find('\0') != std::string_view::npos) image.flags |= kImageUsesIndexZero;
    return ImportResult::kOk;
}

ImageWriteResult img_WriteFile(const PffImage& image, std::string_view path, SmallPalette palette) {
    if (!image.pixels) return ImageWriteResult::kNoPixels;
    // Lines are padded to an even length, so a width of 5 gives 6 bytes per plane. The casts lose
    // nothing for sides up to kMaxImageSide.
    PcxHeader header = {.x_max = static_cast<uint16_t>(image.width - 1),
                        .y_max = static_cast<uint16_t>(image.height - 1),
                        .bytes_per_line = static_cast<uint16_t>(image.width + image.width % 2)};
    // Three bytes to a colour: the first three are 15, the next three 14, and the last three 0.
    for (size_t i = 0; palette == SmallPalette::kGreys && i < sizeof header.small_palette; ++i)
        header.small_palette[i] = static_cast<uint8_t>(15 - i / 3);
    MemBytes line = mem_TempBytes(kColorPlanes * header.bytes_per_line);
    if (!line) return ImageWriteResult::kNoMemory;
    // The pixel loop writes only up to the width, so the padding bytes keep this zero in every
    // row.
    std::ranges::fill(line, 0);

    const auto header_bytes = std::bit_cast<std::array<uint8_t, sizeof header>>(header);
    std::vector<uint8_t> file(header_bytes.begin(), header_bytes.end());
    for (int y = 0; y < image.height; ++y) {
        for (int plane = 0; plane < kColorPlanes; ++plane) {
            // The shift is 16 for red, 8 for green and 0 for blue; the cast drops the other bits,
            // alpha among them.
            for (int x = 0; x < image.width; ++x)
                line[plane * header.bytes_per_line + x] =
                    static_cast<uint8_t>(image.pixels[y * image.width + x] >> (16 - 8 * plane));
        }
        EncodeLine(line, file);
    }
    return pl_WriteFile(path, file) ? ImageWriteResult::kOk : ImageWriteResult::kCannotWrite;
}
