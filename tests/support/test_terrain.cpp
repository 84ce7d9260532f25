// tests/support/test_terrain.cpp
#include "tests/support/test_terrain.h"

#include "terrain/load.h"
#include "tools/island/storage_writer.h"

void LayTiles(const std::vector<TileEntry>& tiles) {
    ByteWriter block;
    block.Write(TileInfoHeader::For(tiles.size()));
    for (const TileEntry& tile : tiles) block.Write(tile);
    EXPECT_TRUE(polytrn_AdoptTileInfo(block.bytes));
}

SampleIsland::SampleIsland(std::string_view environment) {
    EXPECT_TRUE(polytrn_LoadDef({"isle1", environment}));
    polytrn_Load(0);
}

SampleIsland::~SampleIsland() { polytrn_FreeMaps(); }

TestTerrain::~TestTerrain() { polytrn_FreeMaps(); }

void LoadTestGround(const ScratchFolder& folder, const Grid<uint16_t>& samples, std::string_view more_keys) {
    folder.Put("test.lod", PackLodStorage(samples.cells, {}));
    folder.PutText("test.trn", std::string("polytrn_colormap c.tga\n"
                                           "polytrn_detailmap d.tga\n"
                                           "polytrn_polydata test.lod\n")
                                   .append(kSectorsInARingOfSea)
                                   .append(more_keys));
    EXPECT_TRUE(polytrn_LoadDef({"test"}));
    polytrn_Load(0);
}
