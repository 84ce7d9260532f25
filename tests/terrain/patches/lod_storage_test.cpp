// tests/terrain/patches/lod_storage_test.cpp
//
// When these fail, the ground has holes or wrong heights, or a broken map file ends the game.
#include <gmock/gmock.h>

#include <numeric>

#include "terrain/ground/height_map.h"
#include "terrain/load.h"
#include "terrain/patches/quad_tree.h"
#include "terrain/query.h"
#include "tests/support/damage.h"
#include "tests/support/test_terrain.h"
#include "tools/island/storage_writer.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

const StoredPatch kTriangle = {{{0, 0}, {512, 0}, {0, 3}}, AlikeStrips({0, 1, 2})};

std::vector<uint16_t> Ramp(size_t count) {
    std::vector<uint16_t> samples(count);
    std::iota(samples.begin(), samples.end(), 256);
    return samples;
}

struct Decoded {
    std::vector<PatchVertex> vertices;
    std::vector<uint16_t> indices;  // of all strips
    std::vector<size_t> strip_starts = {0};

    std::span<const uint16_t> Strip(int strip) const {
        return std::span(indices).first(strip_starts[strip + 1]).subspan(strip_starts[strip]);
    }
};

Decoded Decode(uint32_t key, int depth) {
    const LodLevel& level = polytrn_LodLevel(depth);
    Decoded patch = {std::vector<PatchVertex>(level.max_vertices), std::vector<uint16_t>(level.max_indices)};
    patch.vertices.resize(polytrn_LodDecodeVertices(key, level, patch.vertices));
    LodStripReader reader = polytrn_LodBeginStrips(key, level);
    size_t used = 0;
    for (int strip = 0; strip < kStripsPerPatch; ++strip) {
        used += polytrn_LodReadStrip(reader, std::span(patch.indices).subspan(used)).index_count;
        patch.strip_starts.push_back(used);
    }
    patch.indices.resize(used);
    return patch;
}

struct LodStorage : testing::Test {
    LodStorage() { TerrainState.heights = mem_AllocArray<uint16_t>(kMapSize * kMapSize, "heights"); }
    ~LodStorage() override { polytrn_FreeMaps(); }

    const char* Adopt(const Bytes& file) {
        MemBytes bytes = mem_AllocBytes(file.size(), "file");
        std::ranges::copy(file, bytes.begin());
        return polytrn_AdoptLodStorage(std::move(bytes));
    }
};

TEST_F(LodStorage, ReadsAFileWrittenByHand) {
    ByteWriter file;
    file.Zeros(6);
    file.U16(1);
    file.Zeros(152);
    file.Text(
        "skip"
        "CDEP");
    file.Append(
        Bytes{1, 0, 2, 0, 0x04, 0x20, 0x10, 0x0F});  // one block of two: 4 bits wide, base 0x200, fields 1 and 15
    file.Text("POLY");
    file.Append(Bytes{0, 0, 0x30, 0, 0x10, 0x88, 2, 0x24});  // 3 vertices of 1 bit: (0, 0), (1, 0), (0, 1); runs of 2
    for (int strip = 0; strip < 8; ++strip)
        file.Append(Bytes{3, 0, 3, 0x80, 0x11, 0, 0x01, 0, 0});  // 1 + {1, 0}, then 0
    ASSERT_STREQ(Adopt(file.bytes), nullptr);

    const Decoded patch = Decode(0, 0);
    ASSERT_EQ(patch.vertices.size(), 3u);
    EXPECT_EQ(patch.vertices[0].position, (Vec3{0, 0x201 / 256.0f, 0}));
    EXPECT_EQ(patch.vertices[1].position, (Vec3{0, 0x20F / 256.0f, 1}));
    EXPECT_EQ(patch.vertices[1].tile_u, 1 / 1024.0f);
    EXPECT_EQ(patch.vertices[2].detail_v, 0.25f);
    EXPECT_THAT(std::vector(patch.indices.end() - 3, patch.indices.end()), ElementsAre(2, 1, 0));
}

TEST_F(LodStorage, WritesTheHeadersThatStoredFilesHave) {
    const Bytes file = PackLodStorage(std::vector<uint16_t>(kMapSize * kMapSize), {{StitchedPatch(64)}});
    EXPECT_EQ(AsText(ByteSpan(file).subspan(82088, 4)), "POLY");
    EXPECT_THAT(std::vector(&file[82094], &file[82099]), ElementsAre(0x10, 0x44, 0x70, 0x88, 0xF0));
}

TEST_F(LodStorage, EachPatchOfALevelCanHaveItsOwnTriangles) {
    StoredLevel level(4, kTriangle);
    level[2] = {{{0, 0}, {1, 0}, {0, 1}, {1, 1}}, AlikeStrips({0, 1, 2, 1, 3, 2}, 9)};
    ASSERT_STREQ(Adopt(PackLodStorage(Ramp(32), {{kTriangle}, level})), nullptr);
    EXPECT_EQ(polytrn_LodLevel(1).max_indices, 48);
    EXPECT_EQ(polytrn_LodLevel(2).patch_count, 0);
    EXPECT_EQ(Decode(polytrn_PatchKey({512, 0}), 1).vertices.size(), 4u);
    EXPECT_EQ(Decode(polytrn_PatchKey({512, 512}), 1).vertices[1].position, (Vec3{512, 0, 0}));
}

// Of one strip of a patch of the loaded map.
struct StripSurvey {
    int twice_area = 0, facing_down = 0;
    int border_edges = 0;  // of the length that every neighbour has
    float worst_miss = 0;  // in units, where the middle of an edge is a vertex of the finest patches
};

StripSurvey Survey(MapPoint corner, int size, const Decoded& patch, std::span<const uint16_t> indices) {
    const auto offset = [&](uint16_t index) {
        const Vec3 position = patch.vertices[index].position;
        return MapPoint{static_cast<int>(position.x) - corner.row % kSectorSize,
                        static_cast<int>(position.z) - corner.column % kSectorSize};
    };
    StripSurvey survey;
    for (size_t i = 0; i < indices.size(); i += 3) {
        const int twice = TwiceArea(offset(indices[i]), offset(indices[i + 1]), offset(indices[i + 2]));
        survey.twice_area += twice;
        survey.facing_down += twice <= 0;
        for (size_t side = 0; side < 3; ++side) {
            const uint16_t from = indices[i + side], to = indices[i + (side + 1) % 3];
            const MapPoint a = offset(from), b = offset(to);
            survey.border_edges += (a.row == b.row && a.row % size == 0 && std::abs(a.column - b.column) == 2) ||
                                   (a.column == b.column && a.column % size == 0 && std::abs(a.row - b.row) == 2);
            if ((a.row + b.row) % 4 != 0 || (a.column + b.column) % 4 != 0) continue;
            const int32_t ground = polytrn_MapHeightInterp((corner.column + (a.column + b.column) / 2) * kFixOne,
                                                           (corner.row + (a.row + b.row) / 2) * kFixOne);
            const float drawn = (patch.vertices[from].position.y + patch.vertices[to].position.y) / 2;
            survey.worst_miss = std::max(survey.worst_miss, std::abs(drawn - math_FixToFloat(ground)));
        }
    }
    return survey;
}

// Otherwise the sky shows between the patches, or a ridge jumps as one walks towards it.
TEST(SampleIslandPatches, MeetWithoutCracksAndKeepWithinAPixelOfTheGround) {
    const SampleIsland island;
    constexpr float kPixelsPerRadian = 763;  // 80 degrees on 1,280 pixels
    for (int depth = 1; depth < kLodLevels; ++depth) {
        const int size = kMapSize >> depth;
        // Those along the ridge; the finest all have the same triangles.
        for (int row = 256; row < (size == kPatchSize ? 384 : 768); row += size) {
            const MapPoint corner = {row / size * size, 512};
            const Decoded patch = Decode(polytrn_PatchKey(corner), depth);
            for (const int strip : {0, kStripsPerPatch - 1}) {
                SCOPED_TRACE(testing::Message() << "size " << size << ", row " << corner.row << ", strip " << strip);
                const StripSurvey survey = Survey(corner, size, patch, patch.Strip(strip));
                EXPECT_EQ(survey.twice_area, 2 * size * size);
                EXPECT_EQ(survey.facing_down, 0);
                EXPECT_EQ(survey.border_edges, 4 * size / 2);
                const float drawn_from = 0.7f * static_cast<float>(size) * (1 + static_cast<float>(strip) / 8);
                EXPECT_LT(survey.worst_miss / drawn_from * kPixelsPerRadian, 1);
            }
        }
    }
}

TEST_F(LodStorage, ABadFileLeavesFlatGroundWithoutPatches) {
    const std::pair<StoredPatch, const char*> cases[] = {
        {{kTriangle.vertices, AlikeStrips({0, 1, 2}, 7)}, "fewer than 8 strips"},
        {{kTriangle.vertices, AlikeStrips({0, 1, 3})}, "vertex that it does not have"},
    };
    for (const auto& [patch, problem] : cases) {
        EXPECT_THAT(Adopt(PackLodStorage(Ramp(32), {{kTriangle}, {patch}})), HasSubstr(problem));
        EXPECT_EQ(TerrainState.heights[1], 0);
        EXPECT_EQ(polytrn_LodLevel(0).patch_count, 0);
    }
    EXPECT_THAT(Adopt(PackLodStorage(Ramp(kMapSize * kMapSize + 32), {})), HasSubstr("more heights"));
}

TEST_F(LodStorage, WhateverADamagedFileLetsLoadCanBeDecoded) {
    ForEachDamage(PackLodStorage(Ramp(32), {{kTriangle}, {kTriangle}}), [&](const Bytes& damaged) {
        if (Adopt(damaged)) return;
        for (int depth = 0; polytrn_LodLevel(depth).patch_count > 0; ++depth) {
            const Decoded patch = Decode(polytrn_PatchKey({1023, 1023}), depth);
            for (const uint16_t index : patch.indices) EXPECT_LT(index, patch.vertices.size());
        }
    });
}

TEST_F(LodStorage, NormalsLeanAwayFromHigherGroundUnlessTheFileBringsItsOwn) {
    TerrainState.heights[5 * kMapSize + 6] = 512;
    polytrn_BuildNormalMap();
    EXPECT_EQ(TerrainState.normals[0], 0x807F7FFFu);
    EXPECT_EQ(TerrainState.normals[5 * kMapSize + 5], 0x80257FD9u);
    EXPECT_EQ(TerrainState.normals[4 * kMapSize + 6], 0x807F25D9u);

    Bytes file = PackLodStorage({}, {{kTriangle}});
    file.insert(file.begin() + 160, 4 + 4 * kMapSize * kMapSize, 0x55);
    std::ranges::copy(AsBytes("NMAP"), file.begin() + 160);
    const ScratchFolder folder;
    folder.Put("own.lod", file);
    polytrn_LoadLodStorage("own.lod");
    EXPECT_EQ(TerrainState.normals[7], 0x55555555u);
}

TEST_F(LodStorage, BoundsHoldAllTheGroundOfTheirSquare) {
    std::ranges::fill(TerrainState.heights, 32000);
    TerrainState.heights[0] = 32001;
    TerrainState.heights[600 * kMapSize + 40] = 65000;
    ASSERT_TRUE(polytrn_BuildDepthMips());
    EXPECT_THAT(polytrn_PyramidLevel(512)[1], testing::FieldsAre(250, 250));
    EXPECT_THAT(polytrn_PyramidLevel(512)[511], testing::FieldsAre(250, 251));  // reaches round to the first sample

    polytrn_BuildQuadTree();
    const TerrainNode& bottom_left = polytrn_QuadTreeRoot()->children[1];
    EXPECT_EQ(bottom_left.corner.row, 512);
    EXPECT_EQ(bottom_left.low, (Vec3{0, 125, 0}));
    EXPECT_EQ(bottom_left.high, (Vec3{512, 254, 512}));
}

}  // namespace
