#include "platform/gfx/pictures/picture_codec.h"

#include <gmock/gmock.h>
#include <png.h>
#include <sys/resource.h>

#include "tests/support/damage.h"
#include "tests/support/dds_file.h"

namespace {

using gfx::Argb;
using gfx::Format;
using gfx::Picture;
using testing::ElementsAre;

Picture PictureOf(int width, int height, std::vector<Argb> pixels) {
    Picture picture(width, height);
    picture.pixels = std::move(pixels);
    return picture;
}

// Red grows to the right, green downwards, alpha with both.
Picture Gradient(int width, int height) {
    Picture picture(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) picture.At(x, y) = (x + y) << 24 | 6 * x << 16 | 6 * y << 8 | 40;
    }
    return picture;
}

// A PNG file of any kind, from rows of bytes.
Bytes PngFile(int width, int colour_type, int bits, std::vector<Bytes> rows, void (*extras)(png_structp, png_infop),
              int interlace = PNG_INTERLACE_NONE) {
    Bytes file;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    const png_rw_ptr append = [](png_structp to, png_bytep bytes, size_t count) {
        Bytes& out = *static_cast<Bytes*>(png_get_io_ptr(to));
        out.insert(out.end(), bytes, bytes + count);
    };
    png_set_write_fn(png, &file, append, [](png_structp) {});
    png_set_IHDR(png, info, width, rows.size(), bits, colour_type, interlace, 0, 0);
    if (extras) extras(png, info);
    std::vector<png_bytep> starts;
    for (Bytes& row : rows) starts.push_back(row.data());
    png_set_rows(png, info, starts.data());
    png_write_png(png, info, PNG_TRANSFORM_IDENTITY, nullptr);
    png_destroy_write_struct(&png, &info);
    return file;
}

TEST(PictureCodec, HalvingAveragesEachChannelAndKeepsASideOfOne) {
    const Picture block = PictureOf(2, 2, {0xFF000010, 0xFF0000FF, 0xFFFF0100, 0x03FF0100});
    EXPECT_EQ(HalvePicture(block), PictureOf(1, 1, {0xC0800144}));
    EXPECT_EQ(HalvePicture(PictureOf(1, 4, {10, 20, 40, 80})), PictureOf(1, 2, {15, 60}));
    EXPECT_EQ(HalvePicture(PictureOf(5, 1, {10, 20, 40, 80, 255})), PictureOf(2, 1, {15, 60}));
}

TEST(PictureCodec, PixelsArePackedAndUnpackedInEveryColourFormat) {
    const struct {
        Format format;
        Bytes packed;
        Argb unpacked;
    } cases[] = {
        {Format::A8R8G8B8, {0x30, 0x20, 0x10, 0x80}, 0x80102030},
        {Format::X8R8G8B8, {0x30, 0x20, 0x10, 0x80}, 0xFF102030},
        {Format::A8, {0x80}, 0x80000000},
        {Format::L8, {0x1E}, 0xFF1E1E1E},
        {Format::A8L8, {0x1E, 0x80}, 0x801E1E1E},
    };
    for (const auto& c : cases) {
        Bytes packed(c.packed.size());
        gfx::PackPixels(std::array{Argb{0x80102030}}, c.format, packed.data());
        EXPECT_EQ(packed, c.packed);
        EXPECT_THAT(gfx::UnpackPixels(c.packed, c.format), ElementsAre(c.unpacked));
    }
    EXPECT_TRUE(gfx::UnpackPixels(Bytes(8), Format::Dxt1).empty());
}

TEST(PictureCodec, DdsBlocksAndPlainPixelsDecodeToTheirColours) {
    // In each block the first row takes the palette entries 0, 1, 2, 3 (of DXT5's alphas: 0, 2, 6, 7).
    const struct {
        DdsShape shape;
        Bytes data;
        std::vector<Argb> first_row;
    } cases[] = {
        {{.code = "DXT1"}, {0x00, 0xF8, 0x1F, 0x00, 0xE4, 0, 0, 0}, {0xFFFF0000, 0xFF0000FF, 0xFFAA0055, 0xFF5500AA}},
        {{.code = "DXT1"}, {0x1F, 0x00, 0x00, 0xF8, 0xE4, 0, 0, 0}, {0xFF0000FF, 0xFFFF0000, 0xFF800080, 0x00000000}},
        {{.code = "DXT3"},
         {0x10, 0xF8, 0, 0, 0, 0, 0, 0, 0x1F, 0x00, 0x00, 0xF8, 0xE4, 0, 0, 0},
         {0x000000FF, 0x11FF0000, 0x885500AA, 0xFFAA0055}},
        {{.code = "DXT5"},
         {140, 0, 0x90, 0x0F, 0, 0, 0, 0, 0xE0, 0x07, 0, 0, 0, 0, 0, 0},
         {0x8C00FF00, 0x7800FF00, 0x2800FF00, 0x1400FF00}},
        {{.code = "DXT5"},
         {50, 100, 0x90, 0x0F, 0, 0, 0, 0, 0xE0, 0x07, 0, 0, 0, 0, 0, 0},
         {0x3200FF00, 0x3C00FF00, 0x0000FF00, 0xFF00FF00}},
        // Its colours are multiplied by alpha: half green at half alpha is green.
        {{.code = "DXT4"}, {128, 0, 0, 0, 0, 0, 0, 0, 0x00, 0x04, 0, 0, 0, 0, 0, 0}, std::vector<Argb>(4, 0x8000FF00)},
        {{1, 1, "", 1, false, 0x80000, 16}, {0x00, 0x7F}, {0xFF80FFFF}},
        {{1, 1}, {1, 2, 3, 4}, {0x04030201}},
        {{.width = 2, .height = 1, .pixel_flags = 0x40, .bits = 24}, {1, 2, 3, 4, 5, 6}, {0xFF030201, 0xFF060504}},
        {{1, 1, "", 1, false, 0x41, 16, {0xF00, 0xF0, 0xF, 0xF000}}, {0x21, 0x83}, {0x88332211}},
        {{1, 1, "", 1, false, 0x20000, 8, {0xFF, 0, 0, 0}}, {0x42}, {0xFF424242}},
        {{1, 1, "", 1, false, 0x2, 8, {0, 0, 0, 0xFF}}, {0x42}, {0x42000000}},
    };
    for (const auto& c : cases) {
        std::optional<Picture> picture = gfx::DecodePicture(DdsFile(c.shape, c.data));
        ASSERT_TRUE(picture) << &c - cases;
        picture->pixels.resize(picture->width);
        EXPECT_EQ(picture->pixels, c.first_row) << &c - cases;
    }
}

// A cube of side 6: each level of each face is filled with a blue that counts the blocks before it.
Bytes CountingCube() {
    Bytes blocks;
    for (uint8_t i = 0; i < 6 * 5; ++i) blocks.insert(blocks.end(), {i, 0, 0, 0, 0, 0, 0, 0});
    return DdsFile({.width = 6, .height = 6, .code = "DXT1", .levels = 2, .cube = true}, blocks);
}

TEST(PictureCodec, DdsLevelsAndFacesAreFoundAndRaggedBlocksAreCut) {
    const Bytes file = CountingCube();
    const std::optional<gfx::DdsInfo> info = gfx::ReadDdsInfo(file);
    ASSERT_TRUE(info);
    EXPECT_EQ(std::tuple(info->width, info->levels, info->faces, info->format), std::tuple(6, 2, 6, Format::Dxt1));

    const Picture top = gfx::DecodeDds(file, 0, 1).value();
    EXPECT_EQ(top.At(3, 3), 0xFF000029);                               // block 5
    EXPECT_EQ(top.At(5, 0), 0xFF000031);                               // block 6
    EXPECT_EQ(top.At(5, 5), 0xFF000042);                               // block 8
    EXPECT_EQ(gfx::DecodeDds(file, 1, 5), Picture(3, 3, 0xFF0000EF));  // block 29
    EXPECT_FALSE(gfx::DecodeDds(file, 2, 0));
    EXPECT_FALSE(gfx::DecodeDds(file, 0, 6));
}

TEST(PictureCodec, PngOfEveryColourTypeBecomesArgb) {
    const auto palette = [](png_structp png, png_infop info) {
        const png_color colours[] = {{1, 2, 3}, {4, 5, 6}};
        const png_byte alphas[] = {0x40};
        png_set_PLTE(png, info, colours, 2);
        png_set_tRNS(png, info, alphas, 1, nullptr);
    };
    const auto linear = [](png_structp png, png_infop info) { png_set_gAMA(png, info, 1.0); };
    const struct {
        Bytes file;
        std::vector<Argb> pixels;
    } cases[] = {
        {PngFile(1, PNG_COLOR_TYPE_RGB, 8, {{1, 2, 3}}, nullptr), {0xFF010203}},
        {PngFile(1, PNG_COLOR_TYPE_GRAY_ALPHA, 16, {{0x12, 0x34, 0x56, 0x78}}, nullptr), {0x56121212}},
        {PngFile(2, PNG_COLOR_TYPE_GRAY, 1, {{0x80}}, nullptr), {0xFFFFFFFF, 0xFF000000}},
        {PngFile(2, PNG_COLOR_TYPE_PALETTE, 8, {{0, 1}}, palette), {0x40010203, 0xFF040506}},
        {PngFile(1, PNG_COLOR_TYPE_GRAY, 8, {{128}}, linear), {0xFFBABABA}},
        {PngFile(2, PNG_COLOR_TYPE_GRAY, 8, {{1, 2}, {3, 4}}, nullptr, PNG_INTERLACE_ADAM7),
         {0xFF010101, 0xFF020202, 0xFF030303, 0xFF040404}},
    };
    for (const auto& c : cases) EXPECT_EQ(gfx::DecodePng(c.file).value().pixels, c.pixels) << &c - cases;
}

TEST(PictureCodec, WrittenFilesComeBackTheRightWayUp) {
    const Picture picture = Gradient(37, 21);
    EXPECT_EQ(gfx::DecodePicture(EncodePng(picture)), picture);

    const Picture lossy = gfx::DecodePicture(EncodeJpeg(picture)).value();
    ASSERT_EQ(std::pair(lossy.width, lossy.height), std::pair(37, 21));
    for (size_t i = 0; i < lossy.pixels.size(); ++i) {
        ASSERT_EQ(lossy.pixels[i] >> 24, 0xFF);
        for (const int shift : {0, 8, 16}) {
            ASSERT_NEAR(lossy.pixels[i] >> shift & 0xFF, picture.pixels[i] >> shift & 0xFF, 10) << i;
        }
    }
    EXPECT_TRUE(gfx::EncodeJpeg({}).empty());
    EXPECT_TRUE(gfx::EncodePng({}).empty());
}

// Pictures come from expansions and from web pages.
// Pictures come from the web too.
TEST(PictureCodec, SmallFilesCannotCostGigabytes) {
    const auto peak_mb = [] {
        rusage usage;
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss / 1024;
    };
    const long before = peak_mb();

    constexpr size_t kPngHeaderBytes = 33;
    std::vector<uint8_t> png = gfx::EncodePng(Picture(1, 1));
    png.resize(kPngHeaderBytes);
    png.insert(png.end(), {0x7F, 0xFF, 0xFF, 0x00, 't', 'E', 'X', 't'});
    EXPECT_FALSE(gfx::DecodePng(png));

    // Grey, 8192 x 8192, arithmetic coding, and one scan without any data.
    std::vector<uint8_t> jpeg = {0xFF, 0xD8, 0xFF, 0xDB, 0, 67, 0};
    jpeg.resize(jpeg.size() + 64, 1);
    jpeg.insert(jpeg.end(), {0xFF, 0xC9, 0, 11, 8, 0x20, 0, 0x20, 0, 1, 1, 0x11, 0});
    jpeg.insert(jpeg.end(), {0xFF, 0xDA, 0, 8, 1, 1, 0, 0, 63, 0, 0xFF, 0xD9});
    EXPECT_FALSE(gfx::DecodeJpeg(jpeg));
    EXPECT_LT(peak_mb() - before, 100);
}

TEST(PictureCodec, DamagedFilesGiveAWholePictureOrNone) {
    const Bytes files[] = {CountingCube(), DdsFile({.code = "DXT5"}, Bytes(16, 7)), DdsFile({2, 2}, Bytes(16, 7)),
                           EncodeJpeg(Gradient(9, 9)), EncodePng(Gradient(9, 9))};
    for (const Bytes& file : files) {
        ASSERT_TRUE(gfx::DecodePicture(file));
        ForEachDamage(file, [&](const Bytes& damaged) {
            const std::optional<Picture> picture = gfx::DecodePicture(damaged);
            if (!picture) return;
            ASSERT_EQ(damaged.size(), file.size()) << "a cut file was taken for whole";
            ASSERT_EQ(picture->pixels.size(), static_cast<size_t>(picture->width) * picture->height);
        });
    }
}

}  // namespace
