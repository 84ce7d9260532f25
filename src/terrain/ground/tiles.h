// terrain/ground/tiles.h
//
// Tiles: roads, tracks and pads, 16 units square, each a cell of the tile strip picture painted onto the ground.
// They come as a "0lit" block: from a ".TIL" file, from the mission, or in chunks from the server.
#pragma once

#include <span>
#include <string_view>

#include "core/byte_reader.h"
#include "core/types.h"
#include "render/models/surface_kind.h"

inline constexpr int32_t kTileSize = 16 * kFixOne;

inline constexpr uint8_t kTileMirrorU = 1;
inline constexpr uint8_t kTileMirrorV = 2;
inline constexpr uint8_t kTileQuarterTurn = 4;

// Covers the world from x to x + 16 and from y - 16 to y, borders included.
struct TileEntry {
    int32_t x, y;
    uint8_t cell;  // of the strip
    uint8_t flags;
    uint16_t unused;

    int32_t Row() const { return -y; }  // its edge along the map's rows, which it covers from here on
};
static_assert(sizeof(TileEntry) == 12);

// A block is this, then its entries.
struct TileInfoHeader {
    static constexpr uint32_t kMagic = 0x74696C30;  // "0lit"

    uint32_t magic;
    uint32_t count;
    uint32_t size;  // of the whole block
    uint32_t reserved;

    static constexpr TileInfoHeader For(size_t count) {
        return {kMagic, static_cast<uint32_t>(count), static_cast<uint32_t>(16 + sizeof(TileEntry) * count), 0};
    }
};
static_assert(sizeof(TileInfoHeader) == 16);

// In the block's order; on a client, those that have arrived.
std::span<const TileEntry> polytrn_Tiles();

// Both replace the tiles. False, and no tiles, when there is no such block. A loose file wins over the archives.
bool polytrn_AdoptTileInfo(ByteSpan block);
bool polytrn_LoadTileInfo(std::string_view file);
void polytrn_FreeTileInfo();

// Writes the next chunk for a joining player, whose `next_tile` starts at 0, and answers its length: 0 when there is
// nothing more to send. A chunk can name the first 32,767 tiles.
size_t polytrn_SendTileData(std::span<uint8_t> chunk, int32_t& next_tile);

// False for a chunk that makes no sense; nothing has changed then.
bool polytrn_RecvTileData(ByteSpan chunk);

// Reads what each cell of the strip is made of from the strip's ".DAV" file. Cells it does not name are kNull.
void polytrn_LoadTileKinds();
SurfaceKind polytrn_TileKind(const TileEntry& tile);
