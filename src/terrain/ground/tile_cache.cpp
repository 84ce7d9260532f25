// terrain/ground/tile_cache.cpp
#include "terrain/ground/tile_cache.h"

#include <array>
#include <utility>

#include "glib/textures/render_target.h"
#include "render/drawing/drawlist.h"
#include "terrain/draw.h"
#include "terrain/ground/ground_graphics.h"
#include "terrain/ground/tile_painter.h"
#include "terrain/patches/patch_selection.h"
#include "terrain/sky/env_def.h"
#include "terrain/slot_table.h"

namespace {

constexpr uint32_t kFramesKept = 2;  // this one and the one before
constexpr Argb kUnpainted = 0xFFFF6060;

// All flat patches look alike.
constexpr PatchPlace kFlatTile = {kFlatPatch, 0, 0, 0};

struct Tile {
    GTexRT* target = nullptr;
    uint32_t painted_in_frame = 0;
    int32_t sun_moved = 0;  // the environment's count when it was painted
};

SlotTable<PatchPlace> g_slots;
std::array<Tile, kTileSlots> g_tiles;
GTexRT* g_shadow_target = nullptr;

PatchPlace TileOf(const PatchPlace& patch) { return patch.IsFlat() ? kFlatTile : patch; }

bool Covers(const PatchPlace& place, int row, int column) {
    const auto within = [&](int offset) { return offset >= 0 && offset < place.Size(); };
    return !place.IsFlat() && within(row - place.Row()) && within(column - place.Column());
}

std::optional<PatchPlace> polytrn_FindTile(int row, int column) {
    std::optional<PatchPlace> finest;
    for (int slot = 0; slot < g_slots.Count(); ++slot) {
        const std::optional<PatchPlace>& place = g_slots.KeyAt(slot);
        if (place && Covers(*place, row, column) && (!finest || place->depth > finest->depth)) finest = place;
    }
    return finest;
}

}  // namespace

void polytrn_CreateTileTextures() {
    polytrn_FreeTileTargets();
    const int size = TerrainState.tile_texture_size;
    g_shadow_target = GLib::CreateRenderTargetWithDepth(2 * size, 2 * size);

    // On a card that has no room for all, the cache is smaller.
    int made = 0;
    for (; made < kTileSlots; ++made) {
        GTexRT* target = g_tiles[made].target = GLib::CreateRenderTargetWithDepth(size, size);
        if (!target->Native()) break;
        target->SetFlags(kTexClamp);
        target->Select(kUnpainted, kTileClearDepth);
        target->Deselect();
    }
    g_slots = SlotTable<PatchPlace>(made);
}

void polytrn_FreeTileTargets() {
    for (Tile& tile : g_tiles) GLib::FreeRenderTarget(std::exchange(tile, {}).target);
    GLib::FreeRenderTarget(std::exchange(g_shadow_target, nullptr));
    g_slots = SlotTable<PatchPlace>();
}

void polytrn_InvalidateAllTiles() { g_slots.ForgetAll(); }

void polytrn_InvalidateRect(const GroundRect& rect) {
    for (int slot = 0; slot < g_slots.Count(); ++slot) {
        const std::optional<PatchPlace>& place = g_slots.KeyAt(slot);
        if (place && !place->IsFlat() && polytrn_TileArea(*place).Touches(rect)) g_slots.Forget(slot);
    }
}

void polytrn_InvalidateBox(FixVec3 low, FixVec3 high) { polytrn_InvalidateRect({low.x, low.y, high.x, high.y}); }

GroundTile polytrn_GetTileTexMatrix(int row, int column) {
    const std::optional<PatchPlace> place = polytrn_FindTile(row, column);
    if (!place) return {nullptr, kMat4Identity};
    const auto size = static_cast<float>(place->Size());
    Mat4 matrix = {};
    matrix.m[2][0] = matrix.m[0][1] = 1 / size;
    matrix.m[3][0] = -static_cast<float>(place->Column()) / size;
    matrix.m[3][1] = -static_cast<float>(place->Row()) / size;
    return {polytrn_PatchTile(*place), matrix};
}

void polytrn_NextTileFrame() { g_slots.NextRound(); }

bool polytrn_RenderTile(const PatchPlace& patch) {
    const PatchPlace place = TileOf(patch);
    if (g_slots.Use(place) || !Ground.IsReady()) return false;
    const std::optional<int> slot = g_slots.Spare(kFramesKept);
    if (!slot) return false;

    Tile& tile = g_tiles[*slot];
    g_slots.Forget(*slot);
    if (!polytrn_PaintTile(place, *tile.target, *g_shadow_target)) return false;
    g_slots.Put(*slot, place);
    tile.painted_in_frame = g_slots.Round();
    tile.sun_moved = EnvDef.sun_moved;
    ++TerrainFrame.counters.tiles_painted;
    return true;
}

void polytrn_EvictStaleTile() {
    std::optional<int> oldest;
    uint32_t oldest_age = kFramesKept - 1;
    for (int slot = 0; slot < g_slots.Count(); ++slot) {
        const uint32_t age = g_slots.Round() - g_tiles[slot].painted_in_frame;
        if (!g_slots.KeyAt(slot) || g_tiles[slot].sun_moved == EnvDef.sun_moved || age <= oldest_age) continue;
        oldest = slot;
        oldest_age = age;
    }
    if (oldest) g_slots.Forget(*oldest);
}

GTexture* polytrn_PatchTile(const PatchPlace& place) {
    const std::optional<int> slot = g_slots.Use(TileOf(place));
    return slot ? g_tiles[*slot].target : nullptr;
}
