// tools/picture.cpp
#include "tools/picture.h"

#include <zlib.h>

#include <stdexcept>

namespace {

Argb Channel(float value) { return static_cast<Argb>(std::clamp(value + 0.5f, 0.0f, 255.0f)); }

int EvenWidth(int width) { return (width + 1) & ~1; }

ByteWriter PcxHeader(int width, int height, int planes) {
    ByteWriter out;
    for (const int byte : {10, 5, 1, 8}) out.U8(byte);  // mark, version, run lengths, bits per plane
    for (const int word : {0, 0, width - 1, height - 1, 72, 72}) out.U16(word);
    out.Zeros(65 - out.Size());
    out.U8(planes);
    out.U16(EvenWidth(width));
    out.U16(1);  // colour
    out.Zeros(128 - out.Size());
    return out;
}

void WritePcxRuns(ByteWriter& out, const Bytes& line) {
    constexpr uint8_t kRunMark = 0xC0;
    for (size_t start = 0, length; start < line.size(); start += length) {
        length = 1;
        while (length < 63 && start + length < line.size() && line[start + length] == line[start]) ++length;
        if (length > 1 || line[start] >= kRunMark) out.U8(kRunMark | length);
        out.U8(line[start]);
    }
}

}  // namespace

Argb ToArgb(Vec3 rgb, float alpha) {
    return Channel(alpha) << 24 | Channel(rgb.x) << 16 | Channel(rgb.y) << 8 | Channel(rgb.z);
}

float SmoothStep(float from, float to, float value) {
    const float t = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

Palette GreyPalette() {
    Palette palette;
    for (Argb grey = 0; grey < palette.size(); ++grey) palette[grey] = 0xFF000000 | grey * 0x010101;
    return palette;
}

Bytes EncodeTga(const Picture& picture) {
    ByteWriter out;
    out.Zeros(2);
    out.U8(2);  // true colour, not packed
    out.Zeros(9);
    out.U16(picture.width);
    out.U16(picture.height);
    out.U8(32);
    out.U8(8);  // bits of alpha; the rows run from the bottom up
    for (int y = picture.height - 1; y >= 0; --y) {
        out.Append({reinterpret_cast<const uint8_t*>(&picture.At(0, y)), picture.width * sizeof(Argb)});
    }
    return out.bytes;
}

Bytes EncodePng(const Picture& picture) {
    ByteWriter out;
    const auto big_endian = [](uint32_t value) {
        return Bytes{uint8_t(value >> 24), uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value)};
    };
    const auto chunk = [&](std::string_view type, ByteSpan data) {
        out.Append(big_endian(static_cast<uint32_t>(data.size())));
        const size_t start = out.Size();
        out.Text(type);
        out.Append(data);
        out.Append(big_endian(crc32(0, out.bytes.data() + start, out.Size() - start)));
    };
    ByteWriter head, rows;
    head.Append(big_endian(picture.width));
    head.Append(big_endian(picture.height));
    head.Append(Bytes{8, 6, 0, 0, 0});  // bits of a channel; red, green, blue and alpha
    for (int y = 0; y < picture.height; ++y) {
        rows.U8(0);  // as it is, not as a difference
        for (int x = 0; x < picture.width; ++x) {
            const Argb color = picture.At(x, y);
            rows.Append(big_endian(color << 8 | color >> 24));
        }
    }
    uLongf size = compressBound(rows.Size());
    Bytes packed(size);
    if (compress(packed.data(), &size, rows.bytes.data(), rows.Size()) != Z_OK) throw std::runtime_error("zlib failed");
    packed.resize(size);

    out.Text("\x89PNG\r\n\x1A\n");
    chunk("IHDR", head.bytes);
    chunk("IDAT", packed);
    chunk("IEND", {});
    return out.bytes;
}

Bytes EncodePcx(const Picture& picture) {
    ByteWriter out = PcxHeader(picture.width, picture.height, 3);
    Bytes line(EvenWidth(picture.width));
    for (int y = 0; y < picture.height; ++y) {
        for (const int shift : {16, 8, 0}) {
            for (int x = 0; x < picture.width; ++x) line[x] = static_cast<uint8_t>(picture.At(x, y) >> shift);
            WritePcxRuns(out, line);
        }
    }
    return out.bytes;
}

Bytes EncodePcx(const IndexedPicture& picture, const Palette& palette) {
    ByteWriter out = PcxHeader(picture.width, picture.height, 1);
    Bytes line(EvenWidth(picture.width));
    for (int y = 0; y < picture.height; ++y) {
        std::copy_n(&picture.At(0, y), picture.width, line.begin());
        WritePcxRuns(out, line);
    }
    out.U8(0x0C);  // a palette follows
    for (const Argb color : palette) {
        for (const int shift : {16, 8, 0}) out.U8(color >> shift);
    }
    return out.bytes;
}
