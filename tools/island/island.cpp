// tools/island/island.cpp
#include "tools/island/island.h"

#include "tools/island/fitted_patches.h"
#include "tools/missions/ground.h"

void BuildIsland(GameFiles& game) {
    const IslandShape island = ShapeIsland();
    std::vector<uint16_t> samples;
    for (const float height : island.heights.cells) samples.push_back(static_cast<uint16_t>(height * 256 + 0.5f));
    game.packed["isle1.lod"] = PackLodStorage(samples, FittedLevels(samples));

    game.mission_kit["isle1.ground"] = EncodeGround(samples, PaintIslandMaps(island, game), kSeaLevel);
    PaveIsland(island.road, game);
    PaintGroundTextures(game);
}
