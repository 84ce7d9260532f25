// characters/animation/map_rings.h
//
// The inside of an animation map, which its reader and the layers share.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "characters/animation/anim_map.h"

struct AnimEntry {
    const BoneFile* file;
};

// The variants of one action, in the order in which they play. All layers of the map share the cursor.
struct AnimRing {
    std::vector<AnimEntry> entries;  // empty = the action plays "reset"
    size_t cursor = 0;
};

struct AnimMap {
    std::string name;
    std::array<AnimRing, kAnimActionCount> rings;  // that of "reset" has exactly one entry

    const AnimEntry& Reset() const { return rings[kAnimReset].entries.front(); }

    // The variant whose turn it is.
    const AnimEntry& TakeNext(int32_t action) {
        AnimRing& ring = rings[anim_ValidAction(action)];
        if (ring.entries.empty()) return Reset();
        const AnimEntry& entry = ring.entries[ring.cursor];
        ring.cursor = (ring.cursor + 1) % ring.entries.size();
        return entry;
    }
};
