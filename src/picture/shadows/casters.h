// picture/shadows/casters.h
//
// The table of shadow casters, as the files of this folder share it. Other rooms ask picture/shadows/shadow.h.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "core/types.h"
#include "picture/shadows/shadow.h"
#include "render/lights/lights.h"

inline constexpr size_t kMaxCasters = 256;
inline constexpr int kShadowGrids = 24, kShadowTargets = 12;
inline constexpr int kMaxGridCells = 20;  // along a side, a metre each
inline constexpr int32_t kFarthestShadow = 80 * kFixOne;

// The square of ground that a shadow is laid on.
struct ShadowGrid {
    int32_t x, y;  // its corner with the least x and the greatest y
    int cells;

    bool operator==(const ShadowGrid&) const = default;
};

struct ShadowEntry {
    DCB* object = nullptr;  // null: the entry is free
    ShadowKind kind = ShadowKind::kRendered;
    int size = 0;  // in cells, under a high sun

    // As of its last update.
    Vec3 light_direction = {};     // the way it travels, in the device's axes; of length 1
    LightHandle light = kNoLight;  // none: the sun or the moon
    ShadowGrid grid = {};

    // As of this frame.
    int32_t priority = 0;  // the least comes first
    std::optional<int> grid_slot, target;
    std::optional<ShadowGrid> built;  // what its slot holds
};

struct ShadowTable {
    int quality = 0;
    std::vector<ShadowEntry> entries;
    Vec3 default_direction = {0, -1, 0};
    ShadowStats stats;
};

inline ShadowTable Shadows;

constexpr float shadow_Luminance(Vec3 color) { return 0.3f * color.x + 0.6f * color.y + 0.1f * color.z; }

// Half the side of the square that a caster's target shows, in metres. 0 without a model.
float shadow_HalfSize(const DCB& object);

// From the world into a frame at `origin` whose z runs along the direction.
Mat4 shadow_LightView(Vec3 direction, Vec3 origin);

// Draws its silhouette, with its riders and its guns, into its target.
void shadow_RenderCaster(const ShadowEntry& entry);
void shadow_BuildGrid(ShadowEntry& entry);

class GTexRT;
GTexRT* shadow_Target(int index);  // null while there are none
