// tools/island/island.cpp
#include "tools/island/island.h"

#include "tools/island/fitted_patches.h"

void BuildIsland(GameFiles& game) {
    const IslandShape island = ShapeIsland();
    std::vector<uint16_t> samples;
    for (const float height : island.heights.cells) samples.push_back(static_cast<uint16_t>(height * 256 + 0.5f));
    game.packed["isle1.lod"] = PackLodStorage(samples, FittedLevels(samples));

    PaintIslandMaps(island, game);
    PaveIsland(island.road, game);
    PaintGroundTextures(game);
}
