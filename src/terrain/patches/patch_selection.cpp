// terrain/patches/patch_selection.cpp
#include "terrain/patches/patch_selection.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <ranges>

#include "core/math/math_float.h"
#include "glib/textures/render_target.h"
#include "terrain/ground/tile_cache.h"
#include "terrain/patches/patch_cache.h"
#include "terrain/patches/patch_walk.h"
#include "terrain/plants/foliage_near.h"

namespace {

constexpr size_t kMaxKeysPerDepth = 32;
constexpr int kPrefetchFrames = 7;
constexpr float kFastestPredicted = 2;  // units in a frame, along each axis

// By depth: the patches whose geometry is wanted. The flat ones of different sectors share theirs.
using KeyLists = std::array<std::vector<uint32_t>, kLodLevels>;

PatchChoice g_drawn;
PatchChoice g_foreseen;  // of a view that is not on the screen yet
KeyLists g_keys;
TerrainView g_last_view;  // mirror images do not count
float g_far_distance = 0;

TerrainView WithFarDistance(TerrainView view) {
    if (view.far_distance != 0) g_far_distance = view.far_distance;
    view.far_distance = g_far_distance;
    return view;
}

void BeginUpdate() {
    polytrn_NextTileFrame();
    for (std::vector<uint32_t>& keys : g_keys) keys.clear();
}

// Of a sorted choice the nearest first: should the slots run out, it is the distance that goes without.
void ListKeys(const PatchChoice& choice) {
    for (const SelectedPatch& patch : choice.patches | std::views::reverse) {
        std::vector<uint32_t>& keys = g_keys[patch.place.depth];
        if (keys.size() < kMaxKeysPerDepth && std::ranges::count(keys, patch.place.key) == 0)
            keys.push_back(patch.place.key);
    }
}

int BuildAllPatches() {
    int built = 0;
    for (int depth = 0; depth < kLodLevels; ++depth) built += patchcache_BuildDepth(depth, g_keys[depth], INT_MAX);
    return built;
}

// The keys that are listed already stay so, which keeps the patches on the screen from making room.
bool BuildOnePatchOf(const TerrainView& view) {
    polytrn_SelectPatches(view, g_foreseen);
    ListKeys(g_foreseen);
    for (int depth = 0; depth < kLodLevels; ++depth)
        if (patchcache_BuildDepth(depth, g_keys[depth], 1) > 0) return true;
    return false;
}

void Prefetch(const TerrainView& view) {
    const Vec3 move = view.eye - g_last_view.eye;
    if (std::max({std::abs(move.x), std::abs(move.y), std::abs(move.z)}) >= kFastestPredicted) return;
    if (view.view == g_last_view.view) return;

    const Mat4 change = math_Mat4MulF(math_Mat3InverseF(g_last_view.view), view.view);
    TerrainView ahead = view;
    ahead.near_foliage = false;
    for (int frame = 0; frame < kPrefetchFrames; ++frame) {
        ahead.eye += move;
        ahead.view = math_Mat4MulF(ahead.view, change);
        if (BuildOnePatchOf(ahead)) return;
    }
}

// The nearest first: should the tiles run out, it is the distance that goes without.
bool PaintTiles(std::span<const SelectedPatch> farthest_first) {
    for (const SelectedPatch& patch : farthest_first) polytrn_PatchTile(patch.place);
    bool painted = false;
    for (auto patch = farthest_first.rbegin(); patch != farthest_first.rend(); ++patch)
        painted |= polytrn_RenderTile(patch->place);
    return painted;
}

void SortFarthestFirst(std::vector<SelectedPatch>& patches) {
    std::ranges::stable_sort(patches, std::greater(), &SelectedPatch::distance);
}

}  // namespace

HeightRange polytrn_UpdateBounds(const TerrainView& view) { return polytrn_MeasurePatches(WithFarDistance(view)); }

void polytrn_UpdateTiles(const TerrainView& wanted) {
    const TerrainView view = WithFarDistance(wanted);
    BeginUpdate();
    polytrn_SelectPatches(view, g_drawn);
    SortFarthestFirst(g_drawn.patches);
    SortFarthestFirst(g_drawn.near_leaves);

    ListKeys(g_drawn);
    if (BuildAllPatches() == 0 && !view.no_prefetch && !view.clipped) Prefetch(view);

    GLib::SaveRenderTarget();
    if (!PaintTiles(g_drawn.patches)) {
        polytrn_EvictStaleTile();
        PaintTiles(g_drawn.patches);
    }
    GLib::RestoreRenderTarget();

    for (int type = 0; type < kFoliageTypes; ++type) foliage_BuildCellsFor(type, g_drawn.near_leaves);
    if (!view.clipped) g_last_view = view;
}

void polytrn_UpdateTilesCine(const TerrainView& view) {
    BeginUpdate();
    g_drawn = {};
    BuildOnePatchOf(WithFarDistance(view));

    SortFarthestFirst(g_foreseen.patches);
    GLib::SaveRenderTarget();
    PaintTiles(g_foreseen.patches);
    GLib::RestoreRenderTarget();
}

std::span<const SelectedPatch> polytrn_DrawList() { return g_drawn.patches; }
std::span<const SelectedPatch> polytrn_NearList() { return g_drawn.near_leaves; }
