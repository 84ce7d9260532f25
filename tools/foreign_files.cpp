// tools/foreign_files.cpp
#include "tools/foreign_files.h"

#include <optional>
#include <stdexcept>
#include <string>

#include "audio/mixer/sample.h"
#include "core/text/strings.h"

namespace {

// The game's own packed form, and its own samples.
constexpr std::string_view kPacked = "BFC1", kOwnSample = "AUD1";

// The types without run lengths. The packed ones have the bit 0x08 added, so 10 is a true-colour
// picture with runs.
enum TgaType { kColorMapped = 1, kTrueColor = 2, kGrey = 3 };

// Read from and written to the file as it stands. The two-byte numbers are byte arrays because
// some lie at odd places, where a uint16_t would bring in padding.
struct TgaHeader {
    uint8_t id_length, has_map, type;
    uint8_t map_first[2], map_length[2], map_bits;
    uint8_t origin[4], width[2], height[2];
    uint8_t bits, descriptor;

    static constexpr uint8_t kRunLength = 0x08;  // of the type
    static constexpr uint8_t kTopFirst = 0x20;   // of the descriptor
};
static_assert(sizeof(TgaHeader) == 18);

// The low byte comes first: 0x40, 0x01 gives 64 + 256 = 320.
size_t Number(const uint8_t (&bytes)[2]) { return bytes[0] | bytes[1] << 8; }

// The low seven bits of a packet's first byte are the count less one, and the top bit marks a run:
// 0x83 repeats one pixel four times, 0x03 is followed by four pixels. The result may be shorter
// than `size` if the file ends early, or longer by part of the last packet, so the caller must
// trim it.
Bytes WithoutRuns(ByteReader& in, size_t pixel_size, size_t size) {
    ByteWriter out;
    while (out.Size() < size && in.Left() > 0) {
        const uint8_t packet = in.U8();
        const size_t count = (packet & 0x7F) + 1;
        const bool repeats = packet & 0x80;
        const ByteSpan pixels = in.Take(std::min(repeats ? pixel_size : count * pixel_size, in.Left()));
        for (size_t i = 0; i < (repeats ? count : 1); ++i) out.Append(pixels);
    }
    return std::move(out.bytes);
}

// The game takes every picture for one with the bottom row first.
Bytes FittedTga(const Bytes& file) {
    ByteReader in(file);
    TgaHeader header = in.Read<TgaHeader>();
    // Without the run bit, so that one check serves packed and plain pictures. `has_runs` is later
    // found by comparing the two.
    const int type = header.type & ~TgaHeader::kRunLength;
    const bool is_shown = type == kTrueColor     ? header.bits == 24 || header.bits == 32
                          : type == kColorMapped ? header.bits == 8 && header.map_bits == 24
                                                 : type == kGrey && header.bits == 8;
    if (!is_shown) throw std::runtime_error("a TGA picture must have 24 or 32 bits, or 8 for greys or 24-bit colours");
    const bool has_runs = header.type != type, top_first = header.descriptor & TgaHeader::kTopFirst;
    if (!has_runs && !top_first) return file;

    // The colour map has three bytes for each entry, as the check above lets in 24-bit maps alone.
    // It must be taken before the pixels, which follow it.
    const ByteSpan id_and_map = in.Take(header.id_length + (type == kColorMapped ? 3 * Number(header.map_length) : 0));
    const size_t row = Number(header.width) * header.bits / 8, height = Number(header.height);
    const ByteSpan rest = in.Take(has_runs ? 0 : in.Left());
    Bytes pixels = has_runs ? WithoutRuns(in, header.bits / 8, row * height) : Bytes(rest.begin(), rest.end());
    // Fills up a picture that ends early with zeros, and cuts off whatever follows the pixels. The
    // rows below can then be taken without a check.
    pixels.resize(row * height);
    header.type = type;
    header.descriptor &= ~TgaHeader::kTopFirst;

    ByteWriter out;
    out.Write(header);
    out.Append(id_and_map);
    // With the top row first, the rows are written in reverse: of 4 rows, y = 0 takes row 3.
    for (size_t y = 0; y < height; ++y)
        out.Append(ByteSpan(pixels).subspan((top_first ? height - 1 - y : y) * row, row));
    return std::move(out.bytes);
}

Bytes CheckedPcx(const Bytes& file) {
    constexpr size_t kBits = 3, kPlanes = 65;
    // The size is tested first, so that both bytes can be read.
    if (file.size() <= kPlanes || file[kBits] != 8 || (file[kPlanes] != 1 && file[kPlanes] != 3))
        throw std::runtime_error("a PCX picture must have 256 colours or 24 bits");
    return file;
}

Bytes CheckedDds(const Bytes& file) {
    ByteReader in(file);
    // The flags of the pixel format are at byte 80, and the four letters of the compression follow
    // them. A file too short for either fails at Ok.
    in.Seek(80);
    const bool is_compressed = in.U32() & 0x4;
    const std::string_view form = AsText(in.Take(4));
    if (!in.Ok() || (is_compressed && (form < "DXT1" || form > "DXT5")))
        throw std::runtime_error("a DDS picture must be plain, or compressed as DXT1 to DXT5");
    return file;
}

struct WaveFormat {
    uint16_t tag, channels;
    uint16_t bits;
};

WaveFormat ReadWaveFormat(ByteSpan chunk) {
    ByteReader in(chunk);
    WaveFormat format = {.tag = in.U16(), .channels = in.U16()};
    // Skips the rates and the block size, 4 + 4 + 2 bytes.
    in.Skip(10);
    format.bits = in.U16();
    constexpr uint16_t kStandsFurtherOn = 0xFFFE;
    if (format.tag != kStandsFurtherOn) return format;
    // In the extended form the real tag opens the identifier that follows 8 more bytes.
    in.Skip(8);
    format.tag = in.U16();
    return format;
}

// The game gives up at a long chunk of anything else, and at a length that was not known when the header was written.
Bytes FittedWave(const Bytes& file) {
    ByteReader in(file);
    ByteWriter out;
    out.Append(in.Take(12));
    WaveFormat format = {};
    std::optional<uint32_t> values;
    ByteSpan sound;
    while (sound.empty() && in.Left() > 0) {
        const std::string_view id = AsText(in.Take(4));
        const size_t length = in.U32();
        // A length beyond the end of the file is cut to what is left, and the true length is
        // written out.
        const ByteSpan body = in.Take(std::min(length, in.Left()));
        in.Skip(std::min(length % 2, in.Left()));
        if (id == "fmt ") format = ReadWaveFormat(body);
        if (id == "fact") values = ByteReader(body).U32();
        if (id == "data") sound = body;
        if (id != "fmt " && id != "fact" && id != "data") continue;
        out.Text(id);
        out.U32(body.size());
        out.Append(body);
    }
    constexpr uint16_t kPlain = 1, kIma = 0x11;
    const bool is_plain = format.tag == kPlain && (format.bits == 8 || format.bits == 16);
    // The count of a compressed sound can't be told from its bytes here, so it needs the "fact"
    // chunk.
    const bool is_ima = format.tag == kIma && format.bits == 4 && values;
    if (format.channels != 1 || !(is_plain || is_ima))
        throw std::runtime_error("a WAV file must be mono, with 8 or 16 bits");
    // For plain sound the bytes decide, whatever "fact" says: 400 bytes of 16 bits are 200 values.
    if (is_plain) values = sound.size() / (format.bits / 8);
    if (*values == 0 || *values > kMostSampleValues)
        throw std::runtime_error("a WAV file must have 1 to " + std::to_string(kMostSampleValues) + " samples");
    // The length at the start leaves out its own four bytes and the four before it.
    out.PatchU32(4, out.Size() - 8);
    return std::move(out.bytes);
}

struct Kind {
    std::string_view extension;
    Bytes (*fit)(const Bytes& file);
};

constexpr Kind kKinds[] = {{".tga", FittedTga}, {".pcx", CheckedPcx}, {".dds", CheckedDds}, {".wav", FittedWave}};

}  // namespace

// Files in the game's own forms pass unchanged under any extension, and so do files whose
// extension isn't in the table. Upper and lower case count as the same.
Bytes FittedToGame(std::string_view extension, const Bytes& file) {
    const std::string_view text = AsText(file);
    if (text.starts_with(kPacked) || text.starts_with(kOwnSample)) return file;
    const auto kind = std::ranges::find_if(kKinds, [&](const Kind& each) {
        return std::ranges::equal(each.extension, extension, {}, str_LowerChar, str_LowerChar);
    });
    return kind == std::end(kKinds) ? file : kind->fit(file);
}
