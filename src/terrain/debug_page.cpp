// terrain/debug_page.cpp
#include "terrain/debug_page.h"

#include <utility>

#include "mission/debug_page.h"
#include "terrain/draw.h"
#include "terrain/patches/patch_cache.h"
#include "terrain/plants/foliage.h"
#include "terrain/water/water.h"

void debug_DetailPage() {
    water_DrawTargetDebug();
    water_DrawHorizonDebug();

    DebugText text;
    const TerrainCounters ground = std::exchange(TerrainFrame.counters, {});
    text.Line("Ground: %i triangles, %i passes, %i tiles painted",
              {ground.triangles, ground.passes, ground.tiles_painted});
    for (int depth = 0; depth < kLodLevels; ++depth) {
        const PatchCacheStats cache = patchcache_Stats(depth);
        text.Line("  Patches of %i: %i drawn, %i built, %i slots of %i vertices, %i KB",
                  {kMapSize >> depth, ground.patches_by_depth[depth], cache.builds, cache.slots, cache.max_vertices,
                   (cache.vertex_bytes + cache.index_bytes) / 1024});
    }
    const FoliageStats plants = foliage_GetBufferStats();
    text.Line("DtlCache sectors: %i", {plants.cells_built});
    text.Line("  Plants: %i KB", {(plants.vertex_bytes + plants.index_bytes) / 1024});
    const WaterStats water = water_TakeStats();
    text.Line("Water: %i triangles, %i strip vertices", {water.triangles, water.strip_vertices});
}
