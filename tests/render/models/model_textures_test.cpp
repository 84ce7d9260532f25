// tests/render/models/model_textures_test.cpp
#include "render/models/model_textures.h"

#include <gmock/gmock.h>

#include "core/files/file.h"
#include "core/text/strings.h"
#include "glib/textures/texture.h"
#include "render/drawing/material_binding.h"
#include "render/models/gpm_material.h"
#include "render/models/height_maps.h"
#include "tests/support/damage.h"
#include "tests/support/dds_file.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"
#include "tools/chunk_writer.h"
#include "tools/picture.h"

namespace {

constexpr Argb kTgaColor = 0x40102030, kDdsColor = 0x80808080;

Bytes Tga(Argb color, int side = 16) { return EncodeTga(Picture(side, side, color)); }

Bytes Pcx(Argb color, int side = 16) { return EncodePcx(IndexedPicture(side, side, 1), {0, color}); }

Bytes Dds() { return DdsFile({16, 16}, Bytes(16 * 16 * 4, 0x80)); }

Bytes Stored(std::string_view tag, int side, int layers, size_t pixel_bytes) {
    ByteWriter out;
    out.Zeros(12);
    for (const int word : {side, side, layers, 0}) out.I32(word);
    out.Append(Bytes(pixel_bytes, 0x55));
    return EncodeChunkFile("MDT1", 0, {PayloadChunk("INFO", {}), PayloadChunk(tag, out.bytes)});
}

// 0 without a texture.
Argb PixelOf(const GTex2D* texture, int x = 0, int y = 0) {
    if (!texture) return 0;
    std::vector<Argb> pixels(texture->Width() * texture->Height());
    EXPECT_EQ(texture->ReadPixels(pixels), GERR_OK);
    return pixels[y * texture->Width() + x];
}

GTexture* StageTexture(const char* name, int source, GpmStageKind kind = GpmStageKind::kDiffuse1) {
    GpmStage stage = {.kind = kind, .source = static_cast<GpmTextureSource>(source)};
    str_CopyN(stage.name, name);
    return modelgpm_LoadStageTexture(stage);
}

class ModelTextures : public testing::Test {
protected:
    ~ModelTextures() override {
        ModelTextureFolder.clear();
        modelgpm_SetTextureDetail(3);
    }

    ScratchFolder folder;
    test::GLibSession glib;
};

TEST_F(ModelTextures, ChoosesTheFile) {
    folder.Mount({{"a.tga", Tga(kTgaColor)},
                  {"a.mdt", Tga(kTgaColor)},
                  {"a.dds", Dds()},
                  {"b.pcx", Pcx(0x102030)},
                  {"c.tga", Tga(kTgaColor)},
                  {"c.dds", ToBytes("DDS damaged")},
                  {"d.bmp", Tga(kTgaColor)}});
    const struct {
        const char* name;
        Argb color;
    } cases[] = {{"a.tga", kDdsColor},     {"a", kDdsColor}, {"a.mdt", kTgaColor}, {"B.PCX", 0xFF102030},
                 {"b.pcx:fd", 0xFF102030}, {"c.tga", 0},     {"d.bmp", 0},         {"", 0}};
    for (const auto& c : cases) EXPECT_EQ(PixelOf(mdltex_LoadNamed(c.name, 0, 0)), c.color) << c.name;
    EXPECT_EQ(PixelOf(mdltex_LoadSimple("a.tga", 1, 0)), kTgaColor);
    EXPECT_EQ(PixelOf(mdltex_LoadSimple("b.pcx", 1, 0)), 0x30FFFFFFu);

    const FoldersFirstScope loose_files_first;
    EXPECT_EQ(PixelOf(mdltex_LoadNamed("a.tga", 2, 0)), kDdsColor);
    folder.Put("a.tga", Tga(0x11223344));
    EXPECT_EQ(PixelOf(mdltex_LoadNamed("a.tga", 3, 0)), 0x11223344u);
    folder.Put("tex/a.tga", Tga(0x55667788));
    ModelTextureFolder = "tex\\";
    EXPECT_EQ(PixelOf(mdltex_LoadNamed("a.tga", 4, 0)), 0x55667788u);
}

TEST_F(ModelTextures, KeepsTexturesApartByTheirWholeKey) {
    const std::string stem(70, 'x');
    folder.Put(stem + ".tga", Tga(kTgaColor));
    GTex2D* first = mdltex_LoadNamed(stem + ".tga", 0, kTexClamp);
    ASSERT_NE(first, nullptr);
    EXPECT_EQ(first->Name(), stem + ".tga:1");
    EXPECT_EQ(first->Flags(), 0x100001u);
    EXPECT_EQ(first->Checksum(), 128u * (0x40 + 0x10 + 0x20 + 0x30));
    EXPECT_NE(mdltex_LoadNamed(stem + ".tga", 1, 0), first);

    folder.Put(stem + ".tga", {});
    EXPECT_EQ(mdltex_LoadNamed(stem + ".TGA", 0, 0), first);
}

TEST_F(ModelTextures, TakesAlphaAndGreysFromASecondImage) {
    folder.Mount(
        {{"a.tga", Tga(kTgaColor)}, {"b.pcx", Pcx(0x102030)}, {"white.pcx", Pcx(0xFFFFFF)}, {"small.pcx", Pcx(0, 8)}});
    EXPECT_EQ(PixelOf(mdltex_LoadVariant("white.pcx", "b.pcx", 0, 0)), 0xFE102030);
    EXPECT_EQ(PixelOf(mdltex_LoadVariant("", "a.tga", 0, 0)), kTgaColor);
    EXPECT_EQ(mdltex_LoadVariant("small.pcx", "b.pcx", 0, 0), nullptr);
    EXPECT_EQ(mdltex_LoadVariant("none.pcx", "b.pcx", 0, 0), nullptr);
    EXPECT_NE(GLib::FindTexture("b.pcx/white.pcx:1"), nullptr);

    EXPECT_EQ(PixelOf(mdltex_LoadAlphaCombined("any.tga", "a.tga", 1, 0)), 0xFF404040);
    EXPECT_EQ(PixelOf(mdltex_LoadAlphaCombined("white.pcx", "a.tga", 1, 0)), 0xFFFEFEFE);
    EXPECT_NE(GLib::FindTexture("a.tga/any.tga:AC:2"), nullptr);
}

TEST_F(ModelTextures, ComputesNormalMaps) {
    // Sides that are no powers of two, and a peak at the corner, whose neighbours lie across the edges.
    Picture in_blue(12, 6, 0x33000064), in_alpha(12, 6, 0x64000033);
    in_blue.At(0, 0) = 0x330000A4;
    in_alpha.At(0, 0) = 0xA4000033;
    folder.Mount({{"blue.tga", EncodeTga(in_blue)},
                  {"alpha.tga", EncodeTga(in_alpha)},
                  {"a.mdt", Tga(kTgaColor)},
                  {"b.pcx", Pcx(0x102030)}});
    for (const GTex2D* map : {mdltex_LoadBumpTexture("blue.tga:x", 0, 0, 1 / 64.0f),
                              mdltex_LoadBumpFromAlpha("alpha.tga", 0, 0, 1 / 64.0f)}) {
        ASSERT_NE(map, nullptr);
        EXPECT_EQ(map->Flags(), 0x1100000u);
        EXPECT_EQ(PixelOf(map, 5, 3), 0x337F7FFFu);
        EXPECT_EQ(PixelOf(map, 11, 0), 0x33467FF1u);
        EXPECT_EQ(PixelOf(map, 0, 5), 0x337F46F1u);
    }
    EXPECT_EQ(PixelOf(mdltex_LoadBumpFromAlpha("a.mdt", 0, 0, 1)), kTgaColor);
    EXPECT_EQ(PixelOf(mdltex_LoadBumpFromAlpha("b.pcx", 0, 0, 1)), 0xFF7F7FFF);
}

TEST(HeightMaps, TheHorizonRisesTowardsAPeak) {
    HeightMap map = {32, 32, std::vector<uint8_t>(32 * 32, 10)};
    map.heights[4 * 32 + 14] = 110;   // ten to the right of (4, 4)
    map.heights[31 * 32 + 31] = 210;  // five up and to the left of it, across the edges
    const std::vector<Argb> texels = heightmap_Horizons(map);
    ASSERT_EQ(texels.size(), 16u * 8 * 8);
    const auto towards = [&](int layer) { return texels[layer * 64 + 8 + 1]; };
    EXPECT_EQ(towards(0), 180 * 0x01010101u);   // 255 sin(atan(0.1 x 100 / 10))
    EXPECT_EQ(towards(8), 105 * 0x01010101u);   // the long way round: 22 points
    EXPECT_EQ(towards(10), 240 * 0x01010101u);  // 200 over 5 diagonals
    EXPECT_EQ(towards(4), 0u);
}

TEST_F(ModelTextures, AStagesSourceChoosesItsLoader) {
    folder.Mount({{"a.tga", Tga(kTgaColor)},
                  {"b.pcx", Pcx(0x102030)},
                  {"ao.mdt", Stored("AOC8", 8, 0, 64)},
                  {"hz.mdt", Stored("HRZ8", 8, 4, 256)},
                  {"n.mdt", Stored("NQ8B", 8, 0, 256)},
                  {"short.mdt", Stored("NQ8B", 8, 0, 255)}});
    const struct {
        int source;
        const char* file;
        const char* key;
        uint32_t flags;
        int width;
    } cases[] = {
        {0, "b.pcx", "b.pcx:1", 0, 16},
        {1, "b.pcx", "b.pcx:1", 0x200000, 16},
        {2, "b.pcx", "b.pcx:1", 0x100000, 16},
        {8, "b.pcx", "b.pcx:1", 0x100000, 16},
        {4, "b.pcx", "b.pcx:BA:1", 0x1001000, 16},
        {5, "a.tga", "a.tga:BA:1", 0x1101000, 16},
        {6, "a.tga", "a.tga:HZ:1", 0x1000, 4},
        {7, "a.tga", "a.tga:AO:1", 0x1000, 16},
        {16, "n.mdt", "n.mdt:NML", 0, 8},
        {17, "hz.mdt", "hz.mdt:HZ", 0, 8},
        {18, "ao.mdt", "ao.mdt:AO", 0, 8},
        {3, "a.tga", "S0W128H128", 0, 128},
        {6, "b.pcx", "S0W128H128", 0, 128},
        {16, "ao.mdt", "S0W128H128", 0, 128},
        {16, "short.mdt", "S0W128H128", 0, 128},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        GLib::FreeAllTextures();
        const GTexture* texture = StageTexture(c.file, c.source);
        ASSERT_NE(texture, nullptr);
        EXPECT_TRUE(texture == GLib::FindTexture(c.key) || texture == GLib::FindVolumeTexture(c.key));
        EXPECT_EQ(texture->Flags(), c.flags);
        EXPECT_EQ(texture->Width(), c.width);
        EXPECT_EQ(StageTexture(c.file, c.source), texture);
    }
    EXPECT_EQ(mdltex_LoadHZTexture("hz.mdt", 0)->Depth(), 4);
    EXPECT_EQ(PixelOf(mdltex_LoadNormalTexture("n.mdt", 0)), 0x55555555u);
    EXPECT_EQ(PixelOf(mdltex_LoadWhiteAmbient("a.tga", 0, 0)), 0xFFFFFFFF);
}

TEST_F(ModelTextures, TextureDetailShrinksStagesByTheirKind) {
    using enum GpmStageKind;
    folder.Put("a.tga", Tga(kTgaColor, 64));
    const std::array<int, 4> widths_by_detail[] = {
        {16, 16, 16, 64}, {32, 32, 16, 64}, {64, 32, 32, 64}, {64, 64, 64, 64}};
    for (int detail = 0; detail < 4; ++detail) {
        modelgpm_SetTextureDetail(detail);
        for (int i = 0; const GpmStageKind kind : {kDiffuse1, kDiffuse2, kNormal2, kOcclusion}) {
            GLib::FreeAllTextures();
            EXPECT_EQ(StageTexture("a.tga", 0, kind)->Width(), widths_by_detail[detail][i++]) << detail;
        }
    }
}

TEST_F(ModelTextures, ADamagedFileStillGivesAStageSomethingToShow) {
    const struct {
        const char* file;
        const char* asked_for;
        int source;
        Bytes bytes;
        size_t stride;
    } cases[] = {
        {"a.tga", "a.tga", 4, Tga(kTgaColor, 4), 1},
        {"b.tga", "b.tga", 6, Tga(kTgaColor, 4), 1},
        {"c.pcx", "c.pcx", 4, Pcx(0x102030, 4), 3},
        {"d.dds", "d.tga", 0, DdsFile({4, 4, "DXT1"}, Bytes(8)), 1},
        {"n.mdt", "n.mdt", 16, Stored("NQ8B", 2, 0, 16), 1},
        {"h.mdt", "h.mdt", 17, Stored("HRZ8", 2, 2, 8), 1},
    };
    const size_t in_use = HeapBytesInUse();
    for (const auto& c : cases) {
        const auto load = [&](const Bytes& bytes) {
            folder.Put(c.file, bytes);
            GTexture* texture = StageTexture(c.asked_for, c.source);
            ASSERT_TRUE(texture && texture->Native()) << c.file;
            if (texture != GLib::FindTexture("S0W128H128")) GLib::FreeTexture(texture);
        };
        EXPECT_THAT(ErrorsOf([&] { ForEachDamage(c.bytes, load, c.stride); }), testing::HasSubstr(c.asked_for));
    }
    EXPECT_EQ(HeapBytesInUse(), in_use);
}

}  // namespace
