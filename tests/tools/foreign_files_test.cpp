// What other programs make is shown and played, or refused: in the game it would be black, upside down or silent.
#include "tools/foreign_files.h"

#include <gmock/gmock.h>

#include "audio/mixer/sample.h"
#include "core/memory/mem.h"
#include "glib/images/image_record.h"

namespace {

Bytes Tga(uint8_t type, uint8_t bits, uint8_t descriptor, std::string_view pixels) {
    ByteWriter out;
    for (const uint8_t byte : {0, 0, int{type}, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 2, 0, int{bits}, int{descriptor}})
        out.U8(byte);
    out.Text(pixels);
    return out.bytes;
}

std::vector<uint32_t> Shown(const Bytes& tga) {
    PffImage image;
    EXPECT_TRUE(img_DecodeTga(image, FittedToGame(".TGA", tga), "picture"));
    return {image.pixels.begin(), image.pixels.end()};
}

TEST(ForeignFiles, ATgaStandsUprightHoweverItIsStored) {
    const std::vector<uint32_t> upright = {0xFF616161, 0xFF616161, 0xFF626262, 0xFF636363};
    EXPECT_EQ(Shown(Tga(2, 24, 0, "bbbcccaaaaaa")), upright);
    EXPECT_EQ(Shown(Tga(2, 24, 0x20, "aaaaaabbbccc")), upright);
    EXPECT_EQ(Shown(Tga(3, 8, 0x20, "aabc")), upright);
    EXPECT_EQ(Shown(Tga(10, 24, 0x20,
                        "\x81"
                        "aaa"
                        "\x01"
                        "bbbccc")),
              upright);
    EXPECT_EQ(Shown(Tga(11, 8, 0,
                        "\x01"
                        "bc"
                        "\x81"
                        "a")),
              upright);
    EXPECT_EQ(Shown(Tga(10, 24, 0x20,
                        "\x85"
                        "aaa")),
              std::vector<uint32_t>(4, 0xFF616161));  // a run past the end
}

struct Wave {
    int tag = 1, channels = 1, bits = 16;
    uint32_t length = 4;
    size_t other_chunk = 0;
};

Bytes Encoded(const Wave& wave) {
    ByteWriter out;
    out.Text("RIFF");
    out.U32(0);
    out.Text("WAVE");
    if (wave.other_chunk) {
        out.Text("FLLR");
        out.U32(wave.other_chunk);
        out.Zeros(wave.other_chunk + wave.other_chunk % 2);
    }
    out.Text("fmt ");
    out.U32(16);
    for (const int field : {wave.tag, wave.channels, 22050, 0, 0, 0, 2, wave.bits}) out.U16(field);
    out.Text("data");
    out.U32(wave.length);
    out.Text("\x01\x02\x03\x04");
    return out.bytes;
}

TEST(ForeignFiles, ARecordingIsHeardWhateverItsRecorderAdded) {
    for (const Wave& wave : {Wave{}, Wave{.bits = 8}, Wave{.length = 0xFFFFFFFF}, Wave{.other_chunk = 4045}}) {
        Sample* const sample = snd_DecodeSample(FittedToGame(".wav", Encoded(wave)));
        ASSERT_TRUE(sample);
        EXPECT_EQ(sample->count * sample->value_bytes, 4);
        snd_FreeSample(sample);
    }
}

TEST(ForeignFiles, WhatTheGameCannotShowOrPlayIsRefused) {
    constexpr int kFloat = 3, kMuLaw = 7;
    const std::pair<const char*, Bytes> files[] = {
        {".wav", Encoded({.channels = 2})},
        {".wav", Encoded({.bits = 24})},
        {".wav", Encoded({.tag = kFloat, .bits = 32})},
        {".wav", Encoded({.tag = kMuLaw, .bits = 8})},
        {".wav", Encoded({.length = 0})},
        {".wav", ToBytes("OggS")},
        {".tga", Tga(2, 16, 0, "aabbccdd")},
        {".pcx", Bytes(128)},
        {".dds", Bytes(12)},
        {".tga", {}},
    };
    for (const auto& [extension, file] : files)
        EXPECT_THROW(FittedToGame(extension, file), std::runtime_error) << extension << " " << &file - &files[0].second;
}

}  // namespace
