// tests/terrain/ground/tiles_test.cpp
//
// When these fail, players see different roads than the server, or a server's packet ends a client.
#include "terrain/ground/tiles.h"

#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"

namespace {

Bytes Block(int count) {
    ByteWriter block;
    block.Write(TileInfoHeader::For(count));
    for (int i = 0; i < count; ++i) block.Write(TileEntry{i, -i});
    return block.bytes;
}

std::vector<Bytes> ChunksOf(const Bytes& block) {
    EXPECT_TRUE(polytrn_AdoptTileInfo(block));
    std::vector<Bytes> chunks;
    uint8_t buffer[650];
    int32_t next = 0;
    while (const size_t size = polytrn_SendTileData(buffer, next)) chunks.emplace_back(buffer, buffer + size);
    polytrn_FreeTileInfo();
    return chunks;
}

TEST(Tiles, ReachAClientInChunksEvenWhenSomeComeTwice) {
    const size_t heap_before = HeapBytesInUse();
    const std::vector<Bytes> chunks = ChunksOf(Block(120));
    ASSERT_EQ(chunks.size(), 3u);
    EXPECT_EQ(chunks[0].size(), 644u);
    EXPECT_EQ(chunks[1].size(), 640u);

    EXPECT_FALSE(polytrn_RecvTileData(chunks[1]));
    for (const int chunk : {0, 0, 1, 2, 1}) EXPECT_TRUE(polytrn_RecvTileData(chunks[chunk]));
    ASSERT_EQ(polytrn_Tiles().size(), 120u);
    for (int i = 0; i < 120; ++i) EXPECT_EQ(polytrn_Tiles()[i].x, i);
    polytrn_FreeTileInfo();
    EXPECT_EQ(HeapBytesInUse(), heap_before);
}

TEST(Tiles, ARefusedChunkChangesNothing) {
    const std::vector<Bytes> chunks = ChunksOf(Block(54));
    for (const Bytes& chunk : chunks) {
        ForEachDamage(chunk, [&](const Bytes& damaged) {
            ASSERT_TRUE(polytrn_RecvTileData(chunks[0]));
            const bool accepted = polytrn_RecvTileData(damaged);
            EXPECT_FALSE(accepted && damaged.size() < chunk.size());
            EXPECT_TRUE(accepted ? polytrn_Tiles().size() <= 54 : polytrn_Tiles().size() == 52);
        });
    }
    polytrn_FreeTileInfo();
}

TEST(Tiles, ALooseFileWinsAndGivesTheTilesThatItReallyHolds) {
    const ScratchFolder folder;
    folder.Mount({{"a.til", Block(1)}});
    Bytes cut = Block(9);
    cut.resize(16 + 12 * 2 + 5);
    folder.Put("a.til", cut);
    EXPECT_TRUE(polytrn_LoadTileInfo("a.til"));
    EXPECT_EQ(polytrn_Tiles().size(), 2u);

    cut.resize(15);
    folder.Put("a.til", cut);
    EXPECT_FALSE(polytrn_LoadTileInfo("a.til"));
    EXPECT_TRUE(polytrn_Tiles().empty());
}

}  // namespace
