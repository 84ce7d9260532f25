// tests/glib/images/image_import_test.cpp
#include "glib/images/image_import.h"

#include <gmock/gmock.h>

#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tools/archive_writer.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

using Pixels = std::vector<uint32_t>;

template <class T>
std::vector<T> Copy(const MemArray<T>& array) {
    return {array.begin(), array.end()};
}

// 2 x 2, with an id field; a colour map has two entries.
Bytes Tga(uint8_t type, uint8_t bits, const Bytes& data, uint8_t map_bits = 0) {
    // The bit says that the file's first row is the top one. The files made here carry it and
    // still come out with their last row first, so the order does not depend on it.
    constexpr uint8_t kClaimsTopRowFirst = 0x20;
    // The header has 18 bytes, and its first byte gives the length of the id behind it. A reader
    // that did not skip the id would take 'i' and 'd' for colours.
    ByteWriter out{{2, 0, type, 0, 0, 2, 0, map_bits, 0, 0, 0, 0, 2, 0, 2, 0, bits, kClaimsTopRowFirst, 'i', 'd'}};
    out.Append(data);
    return out.bytes;
}

// In the palette of a single plane, index i has red i, green 1 and blue 2.
Bytes Pcx(PffImageSize size, int bytes_per_line, int planes, const Bytes& rows) {
    ByteWriter out{{10, 5, 1, 8}};
    // The last two edges are inclusive and the first two are not 0: a picture of 3 x 2 is written
    // as 5, 7, 7, 8, so its size is the difference plus one.
    for (const int edge : {5, 7, 5 + size.width - 1, 7 + size.height - 1}) out.U16(edge);
    // The plane count lies at byte 65 and the line length at 66 and 67; the rows begin after 128
    // bytes.
    out.Zeros(65 - out.Size());
    out.U8(planes);
    out.U16(bytes_per_line);
    out.Align(128);
    out.Append(rows);
    if (planes == 1) out.U8(0x0C);
    for (int i = 0; i < 256 && planes == 1; ++i) out.Append(Bytes{static_cast<uint8_t>(i), 1, 2});
    return out.bytes;
}

// 2 x 1, 32 bits.
Bytes Dds() {
    ByteWriter out;
    out.Text("DDS ");
    // 124 is the header's size without the four letters. Height 1 comes before width 2, and a row
    // takes 8 bytes.
    for (const uint32_t word : {124, 0x100F, 1, 2, 8}) out.U32(word);
    out.Zeros(76 - out.Size());
    for (const uint32_t word : {32u, 0x41u, 0u, 32u, 0xFF0000u, 0xFF00u, 0xFFu, 0xFF000000u, 0x1000u}) out.U32(word);
    out.Align(128);
    for (const uint32_t pixel : {0x11223344, 0x55667788}) out.U32(pixel);
    return out.bytes;
}

// 0x00 announces one plain pixel and 0xFF a run of 128, of which the picture can take three.
const Bytes kRunLengthTga = Tga(10, 24, {0x00, 1, 2, 3, 0xFF, 4, 5, 6});  // its last run is far too long
const Bytes kMappedTga = Tga(1, 8, {1, 2, 3, 4, 5, 6, 0, 1, 1, 9}, 24);
// 200 is above 0xC0 and so needs a run of one. 0xC9 is a run of nine: two bytes finish the first
// line of four, padding included, and the other seven are dropped, so the second line starts with
// 4.
const Bytes kPalettePcx = Pcx({3, 2}, 4, 1, {1, 0xC1, 200, 0xC9, 3, 0xC2, 4, 5, 9});  // a run passes the line's end
// The first row is 1, 2 and 3 for red, green and blue, with a byte of padding after each. One run
// of six then fills the second row through its three planes.
const Bytes kPlanesPcx = Pcx({1, 2}, 2, 3, {1, 0, 2, 0, 3, 0, 0xC6, 7});

// The file's bytes are blue, green, red, so 7, 8, 9 become 0xFF090807. What a short file does not
// reach stays 0, alpha included, and the kinds that are not decoded still count as a success, with
// four pixels of 0.
TEST(ImageImport, EveryKindOfTgaComesOutWithItsLastRowFirst) {
    const struct {
        const char* kind;
        Bytes file;
        Pixels expected;
    } cases[] = {
        {"24 bits",
         Tga(2, 24, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}),
         {0xFF090807, 0xFF0C0B0A, 0xFF030201, 0xFF060504}},
        {"32 bits, cut short", Tga(2, 32, {1, 2, 3, 4, 5, 6}), {0, 0, 0x04030201, 0}},
        {"grey", Tga(3, 8, {1, 2, 3, 4}), {0xFF030303, 0xFF040404, 0xFF010101, 0xFF020202}},
        {"mapped, one index outside", kMappedTga, {0xFF060504, 0, 0xFF030201, 0xFF060504}},
        {"runs", kRunLengthTga, {0xFF060504, 0xFF060504, 0xFF030201, 0xFF060504}},
        {"runs, 32 bits",
         Tga(10, 32, {0x81, 1, 2, 3, 4, 1, 5, 5, 5, 5, 6, 6, 6, 6}),
         {0x05050505, 0x06060606, 0x04030201, 0x04030201}},
        {"compressed", EncodeCompressed(Tga(3, 8, {0, 0, 0, 9})), {0xFF000000, 0xFF090909, 0xFF000000, 0xFF000000}},
        {"16 bits", Tga(2, 16, Bytes(8, 1)), Pixels(4)},
        {"runs of grey", Tga(11, 8, {0x83, 1}), Pixels(4)},
    };
    const ScratchFolder folder;
    PffImage image;
    for (const auto& c : cases) {
        folder.Put("art/lighthouse.tga", c.file);
        ASSERT_EQ(ImportTGAFromPff32(image, "art\\lighthouse.tga"), ImportResult::kOk) << c.kind;
        EXPECT_EQ(Copy(image.pixels), c.expected) << c.kind;
    }
    // The folder and the extension go, and the rest is cut to eight characters.
    EXPECT_EQ(image.name, "lighthou");
    EXPECT_EQ(image.pixel_count, 4);
}

TEST(ImageImport, APcxIsReadAsColoursOrAsIndicesWithoutItsPadding) {
    const ScratchFolder folder;
    folder.Mount({{"map.pcx", kPalettePcx}, {"planes.pcx", kPlanesPcx}});
    PffImage image;
    ASSERT_EQ(ImportPCXFromPff32(image, "planes.pcx"), ImportResult::kOk);
    EXPECT_THAT(Copy(image.pixels), ElementsAre(0xFF010203, 0xFF070707));
    ASSERT_EQ(ImportPCXFromPff32(image, "map.pcx"), ImportResult::kOk);
    EXPECT_THAT(Copy(image.pixels),
                ElementsAre(0xFF010102, 0xFFC80102, 0xFF030102, 0xFF040102, 0xFF040102, 0xFF050102));
    EXPECT_EQ(image.name, "map");

    PffImage8 indexed;
    ASSERT_EQ(ImportPCXFromPff(indexed, "map.pcx"), ImportResult::kOk);
    EXPECT_THAT(Copy(indexed.pixels), ElementsAre(1, 200, 3, 4, 4, 5));
    EXPECT_EQ(indexed.palette[200], 0x00C80102u);
    EXPECT_EQ(indexed.name, "map.pcx");
    // No flag applies: 3 is not a power of two, and none of the six indices is 0.
    EXPECT_EQ(indexed.flags, 0u);
    EXPECT_EQ(img_DataSize(indexed), 6u + 1024u);
}

TEST(ImageImport, APcxOfFourPlanesIsRefused) {
    const ScratchFolder folder;
    // With 800 bytes there are rows enough, so the refusal comes from the number of planes.
    folder.Mount({{"alpha.pcx", Pcx({2, 1}, 2, 4, Bytes(800, 1))}});
    PffImage image;
    PffImage8 indexed;
    EXPECT_NE(ImportPCXFromPff32(image, "alpha.pcx"), ImportResult::kOk);
    EXPECT_NE(ImportPCXFromPff(indexed, "alpha.pcx"), ImportResult::kOk);
}

// The terrain wraps its maps with these masks.
TEST(ImageImport, SidesThatArePowersOfTwoGetMasks) {
    const ScratchFolder folder;
    folder.Mount({{"even.pcx", Pcx({256, 128}, 256, 1, {})}, {"odd.pcx", Pcx({640, 4}, 640, 1, {})}});
    PffImage8 even;
    PffImage odd;
    ASSERT_EQ(ImportPCXFromPff(even, "even.pcx"), ImportResult::kOk);
    ASSERT_EQ(ImportPCXFromPff32(odd, "odd.pcx"), ImportResult::kOk);
    const auto powers = [](const PffImageInfo& image) {
        return std::vector<int64_t>{image.log2_width, image.log2_height, image.x_mask, image.y_mask, image.flags};
    };
    EXPECT_THAT(powers(even), ElementsAre(8, 7, 0xFF, 0x7F, kImagePowerOfTwo | kImageUsesIndexZero));
    // A mask is the side less one, so that 300 & 0xFF wraps to 44. The width of 640 gets 0 for
    // want of one, the height of 4 still gets its 2 and 3, and the flag needs both sides.
    EXPECT_THAT(powers(odd), ElementsAre(0, 2, 0, 3, 0));
}

TEST(ImageImport, FailuresAreToldApartAndLeaveNoPixels) {
    Bytes four_bits = kPalettePcx;
    four_bits[3] = 4;
    const ScratchFolder folder;
    // Lines of 2 bytes cannot hold 4 pixels, and 30000 x 30000 pixels would take 3.6 GB for a file
    // without any rows.
    folder.Mount({{"4bit.pcx", four_bits},
                  {"negative.pcx", Pcx({-2, 1}, 2, 3, {})},
                  {"narrow.pcx", Pcx({4, 1}, 2, 3, {})},
                  {"huge.pcx", Pcx({30000, 30000}, 30000, 3, {})},
                  {"short.tga", {0, 0, 2}},
                  {"bad.tga", ToBytes("BFC1")}});
    PffImage image;
    // A missing file leaves the picture as it was, so there has to be one to lose. The failures
    // after that empty the image.
    ASSERT_TRUE(img_Create32(image, {1, 1}));
    EXPECT_EQ(ImportPCXFromPff32(image, "none.pcx"), ImportResult::kMissing);
    EXPECT_EQ(ImportTGAFromPff32(image, "none.tga"), ImportResult::kMissing);
    EXPECT_TRUE(image.pixels);
    EXPECT_EQ(ImportPCXFromPff32(image, "4bit.pcx"), ImportResult::kNot8Bit);
    for (const char* name : {"negative.pcx", "narrow.pcx", "huge.pcx"})
        EXPECT_EQ(ImportPCXFromPff32(image, name), ImportResult::kUnreadable) << name;
    for (const char* name : {"short.tga", "bad.tga"})
        EXPECT_EQ(ImportTGAFromPff32(image, name), ImportResult::kUnreadable) << name;
    EXPECT_FALSE(image.pixels);
}

// They are black or missing in the game, and nothing else would tell why.
TEST(ImageImport, APictureOfAnUnknownKindIsNamed) {
    Bytes four_bits = kPalettePcx;
    four_bits[3] = 4;
    const ScratchFolder folder;
    folder.Mount({{"4bit.pcx", four_bits}, {"runs.tga", Tga(11, 8, {0x83, 1})}, {"grey.tga", Tga(3, 8, Bytes(200))}});
    PffImage image;
    EXPECT_THAT(ErrorsOf([&] { ImportPCXFromPff32(image, "4bit.pcx"); }), HasSubstr("4bit.pcx"));
    EXPECT_THAT(ErrorsOf([&] { ImportTGAFromPff32(image, "runs.tga"); }), HasSubstr("runs.tga"));
    EXPECT_EQ(ErrorsOf([&] { ImportTGAFromPff32(image, "grey.tga"), ImportPCXFromPff32(image, "grey.tga"); }), "");
}

TEST(ImageImport, ADdsIsHandedOnAsItIsOrDecoded) {
    const ScratchFolder folder;
    folder.Mount({{"wall.dds", EncodeCompressed(Dds())}, {"bad.dds", ToBytes("DDS ")}});
    MemBytes file;
    // The archive's compression is undone, but the DDS inside is not decoded: its bytes come back
    // as they were packed.
    ASSERT_EQ(ImportDDSFromPff32(file, "wall.dds"), ImportResult::kOk);
    EXPECT_EQ(Copy(file), Dds());

    PffImage image;
    EXPECT_EQ(DecompressDDSFromPff32("none.dds", image), ImportResult::kMissing);
    EXPECT_EQ(DecompressDDSFromPff32("bad.dds", image), ImportResult::kUnreadable);
    ASSERT_EQ(DecompressDDSFromPff32("wall.dds", image), ImportResult::kOk);
    EXPECT_EQ(image.width, 2);
    EXPECT_THAT(Copy(image.pixels), ElementsAre(0x11223344, 0x55667788));
}

TEST(ImageImport, DamagedFilesGiveAWholePictureOrNone) {
    const ScratchFolder folder;
    const size_t heap_before = HeapBytesInUse();
    // One image serves for a whole series of damaged files, so a failed read must also clear what
    // the read before it left. As a parameter the image is gone when the call ends, which makes
    // the heap comparable at the end.
    const auto check = [&](auto image, auto import, const Bytes& file) {
        ForEachDamage(file, [&](const Bytes& damaged) {
            folder.Put("picture", damaged);
            const bool read = import(image, "picture") == ImportResult::kOk;
            ASSERT_EQ(image.pixels.size(), read ? image.width * image.height : 0);
        });
    };
    for (const Bytes& file : {kRunLengthTga, kMappedTga, EncodeCompressed(kMappedTga)})
        check(PffImage{}, ImportTGAFromPff32, file);
    check(PffImage{}, ImportPCXFromPff32, kPlanesPcx);
    check(PffImage8{}, ImportPCXFromPff, kPalettePcx);
    EXPECT_EQ(HeapBytesInUse(), heap_before);
}

TEST(ImageImport, ResamplingTakesTheMeanOfFourInEachChannel) {
    PffImage image;
    ASSERT_TRUE(img_Create32(image, {.width = 4, .height = 2}));
    // The left half by channel: red 0, 0, 4, 0 gives 1; green 0, 255, 0, 255 gives 127; blue 1, 1,
    // 1, 0 gives 0. Fractions are dropped, and no channel may carry into the next.
    std::ranges::copy(Pixels{0xFF000001, 0xFF00FF01, 4, 4, 0xFF040001, 0xFF00FF00, 8, 8}, image.pixels.begin());
    EXPECT_FALSE(img_Resample(image, {0, 1}));
    ASSERT_TRUE(img_Resample(image, {.width = 2, .height = 1}));
    EXPECT_THAT(Copy(image.pixels), ElementsAre(0xFF017F00, 6));
    ASSERT_TRUE(img_Resample(image, {.width = 4, .height = 1}));
    EXPECT_THAT(Copy(image.pixels), ElementsAre(0xFF017F00, 0xFF017F00, 6, 6));
    EXPECT_EQ(img_DataSize(image), 16u);
}

TEST(ImageImport, ASnapshotPadsOddRowsAndReadsBackHoweverWide) {
    const ScratchFolder folder;
    PffImage image;
    EXPECT_EQ(img_WriteFile(image, "shot.pcx"), ImageWriteResult::kNoPixels);
    ASSERT_TRUE(img_Create32(image, {1, 1}));
    image.pixels[0] = 0xFFC00500;
    EXPECT_EQ(img_WriteFile(image, "nowhere/shot.pcx"), ImageWriteResult::kCannotWrite);
    ASSERT_EQ(img_WriteFile(image, "shot.pcx"), ImageWriteResult::kOk);
    const Bytes file = ToBytes(folder.Read("shot.pcx"));
    EXPECT_EQ(file[66], 2);
    // A width of 1 makes lines of two bytes: C0 0, then 5 0, then 0 0. C0 would be read as a run's
    // count and is therefore written as a run of one. The last three zeros form one run across the
    // border between green and blue.
    EXPECT_THAT(Bytes(file.begin() + 128, file.end()), ElementsAre(0xC1, 0xC0, 0, 5, 0xC3, 0));

    ASSERT_TRUE(img_Create32(image, {.width = 3841, .height = 2}));
    // Red stays the same for 100 pixels, more than the 63 that one run can count, while blue
    // changes with each pixel and passes through the values from 0xC0 on.
    for (int i = 0; i < image.pixel_count; ++i) image.pixels[i] = 0xFF000000 | (i / 100) << 16 | (i & 0xFFFF);
    ASSERT_EQ(img_WriteFile(image, "shot.pcx"), ImageWriteResult::kOk);
    PffImage read;
    ASSERT_EQ(ImportPCXFromPff32(read, "shot.pcx"), ImportResult::kOk);
    EXPECT_EQ(Copy(read.pixels), Copy(image.pixels));
}

}  // namespace
