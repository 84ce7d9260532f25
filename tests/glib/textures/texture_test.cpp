// tests/glib/textures/texture_test.cpp
//
// When these fail, textures are blurred, skewed or missing, or a damaged picture file takes the game down.
#include "glib/textures/texture.h"

#include <gmock/gmock.h>

#include "glib/textures/texture_reduce.h"
#include "platform/gfx/adapters.h"
#include "tests/support/damage.h"
#include "tests/support/dds_file.h"
#include "tests/support/glib_session.h"

namespace {

using testing::Each;
using testing::ElementsAre;

struct Shape {
    int width, height, levels;
    bool operator==(const Shape&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const Shape& shape) {
        return out << shape.width << " x " << shape.height << " in " << shape.levels;
    }
};

Shape ShapeOf(const GTexture& texture) {
    EXPECT_EQ(texture.GetSize(), (GSize{texture.Native()->Width(), texture.Native()->Height()}));
    return {texture.Width(), texture.Height(), texture.Native()->LevelCount()};
}

std::vector<Argb> LevelOf(const GTexture& texture, int level) { return texture.Native()->Level(level)->ReadArgb(); }

// A square file in which level n is blue n (in the five bits that DXT has for it), so that a level tells its origin.
Bytes LevelledDds(std::string_view code, uint32_t side, uint32_t levels, uint8_t alpha = 0xFF) {
    Bytes data;
    for (uint8_t level = 0; level < levels; ++level) {
        const uint32_t pixels = std::max(side >> level, 1u);
        const uint32_t units = code.empty() ? pixels : (pixels + 3) / 4;
        for (uint32_t i = 0; i < units * units; ++i) {
            if (code == "DXT5") data.insert(data.end(), {0xFF, alpha, 0, 0, 0, 0, 0, 0});
            if (code.empty())
                data.insert(data.end(), {static_cast<uint8_t>(level << 3), 0, 0, 0xFF});
            else
                data.insert(data.end(), {level, 0, level, 0, 0, 0, 0, 0});
        }
    }
    return DdsFile({.width = side, .height = side, .code = code, .levels = levels}, data);
}

int FileLevelOf(const GTexture& texture, int level) { return (LevelOf(texture, level).front() & 0xFF) >> 3; }

class GLibTexture : public testing::Test {
protected:
    test::GLibSession glib;
    GTex2D& texture = *GLib::NewTexture("under test");
};

TEST_F(GLibTexture, FlagsDecideTheSizeAndLevelsOfPixels) {
    const struct {
        int width, height;
        uint32_t flags;
        Shape expected;
    } cases[] = {
        {256, 256, 0, {256, 256, 7}},
        {1024, 512, kTexLimit256, {256, 128, 6}},
        {1024, 1024, kTexLimit256 | kTexHalve, {128, 128, 6}},
        {256, 256, kTexLimit512 | kTexLimit128, {128, 128, 6}},
        {64, 64, kTexHalve | kTexHalveTwice, {16, 16, 3}},
        {64, 64, kTexThreeLevels, {64, 64, 3}},
        {64, 64, kTexOneLevel | kTexThreeLevels, {64, 64, 1}},
        {8192, 8, kTexOneLevel, {4096, 4, 1}},  // the device's limit
        {16, 2, 0, {16, 2, 5}},
        {8, 2, kTexHalveTwice, {2, 1, 2}},
    };
    const std::vector<Argb> pixels(1024 * 1024);
    for (const auto& c : cases) {
        ASSERT_EQ(texture.InitFromPixels({pixels, GFormatIndex::Argb, c.width, c.height, c.flags}), GERR_OK);
        EXPECT_EQ(ShapeOf(texture), c.expected);
        EXPECT_EQ(GLib::GetMemoryUsage(GMemoryQuery::AllTextures), c.expected.width * c.expected.height * 4);
    }
}

TEST_F(GLibTexture, HalvingAveragesFourPixelsInTheRecordsOwnFormat) {
    // Five wide: the last column is dropped, and the rows below must not slide.
    const Argb pixels[] = {0x04FF0001, 0x08FF0002, 10, 20, 0xFFFFFFFF, 0x0CFF0003, 0x10FF0401, 30, 43, 0xFFFFFFFF};
    ASSERT_EQ(texture.InitFromPixels({pixels, GFormatIndex::Argb, 5, 2, kTexHalve}), GERR_OK);
    EXPECT_THAT(LevelOf(texture, 0), ElementsAre(0x0AFF0101, 25));

    const uint8_t bytes[] = {10, 20, 200, 200, 30, 40, 100, 100};
    ASSERT_EQ(texture.InitFromPixels({bytes, GFormatIndex::Alpha8, 4, 2, kTexHalve}), GERR_OK);
    EXPECT_EQ(texture.Format(), gfx::Format::A8);
    EXPECT_THAT(LevelOf(texture, 0), ElementsAre(25u << 24, 150u << 24));
    ASSERT_EQ(texture.InitFromPixels({bytes, GFormatIndex::Grey8, 4, 2, kTexHalve}), GERR_OK);
    EXPECT_THAT(LevelOf(texture, 0), ElementsAre(0xFF191919, 0xFF969696));
}

TEST_F(GLibTexture, WhatCannotBeMadeLeavesNothingBehind) {
    const std::array<Argb, 16> pixels = {};
    const GPixels refused[] = {
        {pixels, GFormatIndex::Argb, 4, 5},       {pixels, GFormatIndex::Argb, 0, 4},
        {pixels, GFormatIndex::Argb, -4, -4},     {pixels, GFormatIndex::Argb, INT32_MAX, INT32_MAX},
        {pixels, GFormatIndex::RedFloat32, 4, 4},
    };
    const int live = GObject::LiveCount();
    for (const GPixels& c : refused)
        EXPECT_EQ(GLib::CreateTextureFromMemory("bad", c.data, c.format, c.width, c.height, 0), nullptr);
    glib.Device().ProvokeCreationFailures(1);
    EXPECT_EQ(GLib::CreateTextureFromMemory("bad", pixels, GFormatIndex::Argb, 4, 4, 0), nullptr);
    EXPECT_EQ(GObject::LiveCount(), live);
    EXPECT_EQ(GLib::GetMemoryUsage(GMemoryQuery::AllTextures), 0);
}

TEST_F(GLibTexture, WholeNamesAreSharedWithoutRegardToCase) {
    const auto make = [](const std::string& name, uint32_t flags) {
        return GLib::CreateTextureFromMemory(name, std::array<Argb, 1>{}, GFormatIndex::Argb, 1, 1, flags);
    };
    const std::string address(100, 'a');
    GTex2D* first = make(address + "/one.png", kTexClamp);
    EXPECT_EQ(make(address + "/ONE.PNG", 0), first);
    EXPECT_EQ(GLib::LoadTexture(address + "/One.png", {}, 0), first);
    EXPECT_EQ(first->Flags(), kTexClamp);
    EXPECT_NE(make(address + "/two.png", 0), first);

    GLib::FreeTexture(first);
    EXPECT_EQ(GLib::FindTexture(address + "/one.png"), nullptr);
    EXPECT_EQ(GLib::GetTextureSize(first), std::nullopt);
    EXPECT_EQ(GLib::SetTextureBits(first, {}), GERR_BAD_OBJECT);

    const GTex2D* name_only = GLib::LoadTexture("for the server", {}, kTexMakeNothing | kTexDdsFile);
    ASSERT_NE(name_only, nullptr);
    EXPECT_EQ(name_only->Native(), nullptr);
}

TEST_F(GLibTexture, NewPixelsReachEveryLevel) {
    ASSERT_EQ(texture.InitFromPixels({std::array<Argb, 64>{}, GFormatIndex::Argb, 8, 8}), GERR_OK);
    std::vector<Argb> stripes(64);
    for (size_t i = 0; i < stripes.size(); ++i) stripes[i] = i % 2 ? 0xFF204060 : 0xFF000020;
    ASSERT_EQ(GLib::SetTextureBits(&texture, stripes), GERR_OK);

    std::vector<Argb> top(64), small(16);
    EXPECT_EQ(GLib::ReadTexturePixels(&texture, top), GERR_OK);
    EXPECT_EQ(top, stripes);
    EXPECT_EQ(GLib::ReadTexturePixels(&texture, small, 1), GERR_OK);
    EXPECT_THAT(small, Each(0xFF102040));

    EXPECT_EQ(texture.ReadPixels(small, 0), GERR_FAIL);
    EXPECT_EQ(texture.ReadPixels(top, 2), GERR_FAIL);
    EXPECT_EQ(GLib::SetTextureBits(&texture, small), GERR_FAIL);
}

TEST_F(GLibTexture, AFadingTextureReachesTheFarPictureButKeepsItsAlpha) {
    const std::vector<Argb> near(128 * 128, 0x40FF0000), far(128 * 128, 0xFF00FF80);
    ASSERT_EQ(texture.InitFromPixelsEx({near, GFormatIndex::Grey8, 128, 128}, far), GERR_OK);
    EXPECT_TRUE(glib.Logged("Unsupported texture format 3\n"));

    const uint32_t weights[] = {0, 53, 106, 160, 213, 256};
    ASSERT_EQ(texture.Native()->LevelCount(), 6);
    for (int level = 0; level < 6; ++level) {
        const uint32_t w = weights[level];
        EXPECT_THAT(LevelOf(texture, level),
                    Each(0x40000000 | 255 * (256 - w) / 256 << 16 | 255 * w / 256 << 8 | w / 2));
    }

    ASSERT_EQ(texture.InitFromPixelsEx({near, GFormatIndex::Argb, 2, 2}, far), GERR_OK);
    EXPECT_THAT(LevelOf(texture, 0), Each(0x40FF0000));
}

TEST_F(GLibTexture, DdsFilesLoseTheirLargestLevels) {
    const struct {
        std::string_view code;
        uint32_t side, levels, flags;
        Shape expected;
        int first_level;
    } cases[] = {
        {"DXT1", 1024, 11, kTexLimit256 | kTexHalve, {256, 256, 9}, 2},
        {"DXT5", 16, 5, 0, {16, 16, 5}, 0},
        {"DXT5", 16, 5, kTexHalveTwice, {4, 4, 3}, 2},
        {"DXT1", 16, 1, kTexHalve, {8, 8, 1}, 0},       // no level to spare: halved here
        {"DXT1", 16, 2, kTexHalveTwice, {4, 4, 1}, 1},  // one to spare
        {"DXT1", 256, 2, kTexReadBack | kTexHalve | kTexLimit128, {256, 256, 2}, 0},
        {"", 256, 3, kTexLimit128, {256, 256, 3}, 0},
        {"", 16, 3, kTexHalve, {8, 8, 2}, 1},
        {"", 16, 2, kTexHalve, {16, 16, 2}, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        ASSERT_EQ(texture.InitFromMemory(LevelledDds(c.code, c.side, c.levels), c.flags | kTexDdsFile), GERR_OK);
        EXPECT_EQ(ShapeOf(texture), c.expected);
        for (int level = 0; level < c.expected.levels; ++level)
            EXPECT_EQ(FileLevelOf(texture, level), c.first_level + level);
    }
}

// Or a player's card runs out of memory, and the option "Texture compression" does nothing.
TEST(TextureCompression, ACardThatCanKeepsTexturesCompressed) {
    gfx::SetNullAdapterProfile({.caps = {.compressed_textures = true}});
    const test::GLibSession glib;
    gfx::SetNullAdapterProfile({});
    GTex2D& texture = *GLib::NewTexture("under test");

    const struct {
        std::string_view code;
        uint8_t alpha;
        uint32_t flags;
        gfx::Format expected;
        Shape shape;
    } files[] = {
        {"DXT1", 0xFF, kTexLimit128, gfx::Format::Dxt1, {256, 256, 9}},
        {"DXT5", 0x80, kTexHalve, gfx::Format::Dxt5, {128, 128, 8}},
        {"DXT5", 0xFF, 0, gfx::Format::Dxt1, {256, 256, 9}},
        {"", 0xFF, 0, gfx::Format::A8R8G8B8, {256, 256, 9}},
    };
    for (const auto& c : files) {
        ASSERT_EQ(texture.InitFromMemory(LevelledDds(c.code, 256, 9, c.alpha), c.flags | kTexDdsFile), GERR_OK);
        EXPECT_EQ(texture.Native()->Desc().format, c.expected) << c.code;
        EXPECT_EQ(ShapeOf(texture), c.shape) << c.code;
        EXPECT_EQ(FileLevelOf(texture, 7), c.flags & kTexHalve ? 8 : 7) << c.code;
    }

    // Two colours to a block of four by four survive, and so does a soft edge of alpha.
    std::vector<Argb> pixels;
    for (int i = 0; i < 12 * 6; ++i) pixels.push_back(i % 12 < 6 ? 0xFFFF0000 : 0x800000FF);
    for (const auto& [flags, format] :
         {std::pair{kTexCompress | kTexCompressHard, gfx::Format::Dxt1}, {kTexCompressAlpha, gfx::Format::Dxt5}}) {
        ASSERT_EQ(texture.InitFromPixels({pixels, GFormatIndex::Argb, 12, 6, flags}), GERR_OK);
        EXPECT_EQ(texture.Format(), format);
        const std::vector<Argb> kept = LevelOf(texture, 0);
        EXPECT_EQ(kept.front(), pixels.front());
        EXPECT_EQ(kept.back() & 0xFFFFFF, pixels.back() & 0xFFFFFF);
        EXPECT_EQ(kept.back() >> 24, format == gfx::Format::Dxt5 ? 0x80 : 0xFF);
    }
}

TEST_F(GLibTexture, OtherPictureFilesGetUpToFourLevelsAndCanBeDrawnWith) {
    const Bytes file = gfx::EncodePng(gfx::Picture(32, 16, 0x80112233));
    ASSERT_EQ(texture.InitFromMemory(file, 0), GERR_OK);
    EXPECT_EQ(ShapeOf(texture), (Shape{32, 16, 4}));
    EXPECT_THAT(LevelOf(texture, 3), Each(0x80112233));
    EXPECT_EQ(texture.Native()->GetPool(), gfx::Pool::Managed);

    ASSERT_EQ(texture.InitFromMemory(gfx::EncodePng(gfx::Picture(2, 2)), 0), GERR_OK);
    EXPECT_EQ(ShapeOf(texture), (Shape{2, 2, 2}));
    EXPECT_EQ(texture.InitFromMemory(file, kTexDdsFile), GERR_FAIL);
    EXPECT_EQ(texture.Native(), nullptr);
}

TEST_F(GLibTexture, DamagedDdsFilesGiveATextureOrNone) {
    const Bytes whole = LevelledDds("DXT5", 8, 3);
    ForEachDamage(whole, [&](Bytes file) {
        const GResult result = texture.InitFromMemory(file, kTexDdsFile | kTexHalve);
        EXPECT_EQ(result == GERR_OK, texture.Native() != nullptr);
        const bool converted = GLib::ConvertDXT5ToDXT1(file);
        EXPECT_TRUE(file.size() == whole.size() || (result == GERR_FAIL && !converted));
    });
}

TEST_F(GLibTexture, EachCountsOnceInAFramesFigures) {
    const std::array<uint8_t, 64> bytes = {};
    ASSERT_EQ(texture.InitFromPixels({bytes, GFormatIndex::Alpha8, 8, 8}), GERR_OK);
    for (int frame = 0; frame < 2; ++frame) {
        GLib::Present();
        EXPECT_EQ(GLib::GetMemoryUsage(GMemoryQuery::FrameTextures), 0);
        for (int use = 0; use < 3; ++use) GLib::CountTextureUse(&texture);
        EXPECT_EQ(GLib::GetMemoryUsage(GMemoryQuery::FrameTextures), 64);
        EXPECT_EQ(GLib::GetMemoryUsage(GMemoryQuery::FrameTextures32), 256);
    }
}

TEST_F(GLibTexture, VolumeLevelsAverageAcrossLayers) {
    for (const auto& [side, levels] : {std::pair{2, 0}, {3, 1}, {5, 1}, {6, 2}, {11, 2}, {12, 3}, {24, 4}, {99, 4}})
        EXPECT_EQ(GTexVolume::ComputeLevels(128, 128, side, 0), levels) << side;
    EXPECT_EQ(GTexVolume::ComputeLevels(64, 64, 64, kTexThreeLevels), 3);

    std::vector<uint8_t> layers;
    for (uint8_t layer = 0; layer < 6; ++layer) layers.insert(layers.end(), 8 * 8, 20 * layer);
    GTexVolume& volume = *GLib::NewVolumeTexture("Horizon");
    EXPECT_EQ(volume.InitFromPixels({layers, GFormatIndex::Alpha8, 8, 8}, 7), GERR_FAIL);
    ASSERT_EQ(volume.InitFromPixels({layers, GFormatIndex::Alpha8, 8, 8}, 6), GERR_OK);
    EXPECT_EQ(GLib::FindVolumeTexture("horizon"), &volume);
    EXPECT_EQ(GLib::GetMemoryUsage(GMemoryQuery::AllTextures), 8 * 8 * 6);

    const std::vector<Argb> half = LevelOf(volume, 1);
    ASSERT_EQ(half.size(), 4u * 4 * 3);
    EXPECT_THAT((std::array{half[0] >> 24, half[16] >> 24, half[47] >> 24}), ElementsAre(10, 50, 90));
}

TEST(TextureCompression, TheFormatFollowsTheFlagsAndWhatTheCardKeeps) {
    using enum gfx::Format;
    const struct {
        uint32_t flags;
        GCompression card;
        gfx::Format expected;
    } cases[] = {
        {0x400300, {}, L8},
        {0x400000, {true, true}, L8},
        {0x000100, {true, true}, Dxt5},
        {0x400100, {true, true, true}, Dxt1},
        {0x400300, {true, true, true}, Dxt5},
        {0x400300, {true, true}, Dxt1},
        {0x400100, {false, true}, Dxt5},
    };
    for (const auto& c : cases)
        EXPECT_STREQ(GLib::FormatName(GLib::ChooseTextureFormat(GFormatIndex::Grey8, c.flags, c.card)),
                     GLib::FormatName(c.expected));
    EXPECT_STREQ(GLib::FormatName(gfx::Format{0x31545844}), "D3DFMT_DXT1");
    EXPECT_STREQ(GLib::FormatName(Unknown), "<Unknown>");
}

TEST(TextureCompression, OnlyOpaqueDxt5BecomesDxt1WithTheSamePixels) {
    const Bytes opaque = LevelledDds("DXT5", 8, 4);
    Bytes file = opaque;
    ASSERT_TRUE(GLib::ConvertDXT5ToDXT1(file));
    EXPECT_EQ(gfx::ReadDdsInfo(file)->format, gfx::Format::Dxt1);
    for (int level = 0; level < 4; ++level) EXPECT_EQ(gfx::DecodeDds(file, level), gfx::DecodeDds(opaque, level));

    for (const Bytes& other : {LevelledDds("DXT5", 8, 4, 254), LevelledDds("DXT1", 8, 4)}) {
        file = other;
        EXPECT_FALSE(GLib::ConvertDXT5ToDXT1(file));
        EXPECT_EQ(file, other);
    }
}

}  // namespace
