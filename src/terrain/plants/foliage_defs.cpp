// terrain/plants/foliage_defs.cpp
#include "terrain/plants/foliage_defs.h"

#include <algorithm>

namespace {

std::array<FoliageDef, kFoliageTypes> g_defs;

}  // namespace

void foliage_CopyDefs(const std::array<FoliageDef, kFoliageTypes>& defs) { g_defs = defs; }

const FoliageDef& foliage_Def(int type) { return g_defs[type]; }

uint8_t foliage_MatchMask(uint8_t map_value) {
    if (map_value == 0) return 0;
    uint8_t mask = 0;
    for (int type = 0; type < kFoliageTypes; ++type) {
        const FoliageDef& def = g_defs[type];
        if (!def.graphic.empty() && std::ranges::count(def.match, map_value) > 0) mask |= 1 << type;
    }
    return mask;
}
