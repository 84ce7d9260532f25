// terrain/ground/tiles.cpp
#include "terrain/ground/tiles.h"

#include <algorithm>
#include <array>

#include "core/files/file.h"
#include "core/files/parse.h"
#include "core/text/strings.h"
#include "terrain/ground/terrain_state.h"

namespace {

MemArray<TileEntry> g_tiles;
size_t g_tiles_arrived = 0;
std::array<SurfaceKind, 256> g_cell_kinds;

// In the order of SurfaceKind.
constexpr const char* kKindNames[] = {
    "DAV_NULL",       "DAV_DIRT",     "DAV_GRASS", "DAV_SNOW",    "DAV_CEMENT",    "DAV_SAND",  "DAV_PACKEDDIRT",
    "DAV_UNDERWATER", "DAV_RAILROAD", "DAV_MUD",   "DAV_ICE",     "DAV_QUICKSAND", "DAV_STONE", "DAV_WOOD",
    "DAV_METAL",      "DAV_GLASS",    "DAV_CLOTH", "DAV_FOLIAGE", "DAV_HMETAL",    "DAV_FLESH",
};

// A chunk is this, then the entries from `first` up to `end`.
struct ChunkHead {
    static constexpr int16_t kOpening = -1;  // as `first`: the block's header comes next, then the entries from 0

    int16_t first, end;
};
static_assert(sizeof(ChunkHead) == 4);

constexpr size_t kMaxTilesSent = INT16_MAX;

bool AllocateTiles(size_t count, const char* name) {
    polytrn_FreeTileInfo();
    g_tiles = mem_AllocArray<TileEntry>(count, name, kTerrainOwner);
    return static_cast<bool>(g_tiles);
}

void ReadTiles(ByteReader& in, size_t first, size_t end) {
    for (size_t i = first; i < end; ++i) g_tiles[i] = in.Read<TileEntry>();
    g_tiles_arrived = std::max(g_tiles_arrived, end);
}

SurfaceKind KindNamed(const char* name) {
    for (size_t kind = 0; kind < std::size(kKindNames); ++kind) {
        if (str_EqualNoCase(name, kKindNames[kind])) return static_cast<SurfaceKind>(kind);
    }
    return SurfaceKind::kNull;
}

int polytrn_TileKindLine(const ParseTokens* line, int) {
    const auto number = line ? str_PrefixNoCase(line->Word(0), "INDEX_") : std::nullopt;
    if (!number) return 0;
    const int32_t cell = parse_Int(*number);
    if (cell >= 0 && cell < std::ssize(g_cell_kinds)) g_cell_kinds[cell] = KindNamed(line->Word(1));
    return 0;
}

}  // namespace

std::span<const TileEntry> polytrn_Tiles() { return {g_tiles.data(), g_tiles_arrived}; }

bool polytrn_AdoptTileInfo(ByteSpan block) {
    polytrn_FreeTileInfo();
    ByteReader in(block);
    const auto header = in.Read<TileInfoHeader>();
    const size_t count = std::min<size_t>(header.count, in.Left() / sizeof(TileEntry));
    if (header.magic != TileInfoHeader::kMagic || !AllocateTiles(count, "PolyTrn TileData")) return false;
    ReadTiles(in, 0, count);
    return true;
}

bool polytrn_LoadTileInfo(std::string_view file) {
    const FoldersFirstScope folders_first;
    return polytrn_AdoptTileInfo(file_Load(file));
}

void polytrn_FreeTileInfo() {
    g_tiles = {};
    g_tiles_arrived = 0;
}

size_t polytrn_SendTileData(std::span<uint8_t> chunk, int32_t& next_tile) {
    const size_t count = std::min(g_tiles_arrived, kMaxTilesSent);
    const auto first = static_cast<size_t>(next_tile);
    const bool opening = first == 0;
    const size_t head_size = sizeof(ChunkHead) + (opening ? sizeof(TileInfoHeader) : 0);
    if (first >= count || chunk.size() < head_size) return 0;

    const size_t taken = std::min(count - first, (chunk.size() - head_size) / sizeof(TileEntry));
    const ChunkHead head = {opening ? ChunkHead::kOpening : static_cast<int16_t>(first),
                            static_cast<int16_t>(first + taken)};
    const TileInfoHeader header = TileInfoHeader::For(count);
    std::memcpy(chunk.data(), &head, sizeof head);
    if (opening) std::memcpy(chunk.data() + sizeof head, &header, sizeof header);
    std::memcpy(chunk.data() + head_size, &g_tiles[first], taken * sizeof(TileEntry));
    next_tile = head.end;
    return head_size + taken * sizeof(TileEntry);
}

bool polytrn_RecvTileData(ByteSpan chunk) {
    ByteReader in(chunk);
    const auto head = in.Read<ChunkHead>();
    const bool opening = head.first == ChunkHead::kOpening;
    const auto header = opening ? in.Read<TileInfoHeader>() : TileInfoHeader::For(g_tiles.size());
    if (!in.Ok() || header.magic != TileInfoHeader::kMagic) return false;
    if (opening ? header.count > kMaxTilesSent : !g_tiles) return false;

    const int first = opening ? 0 : head.first;
    const size_t carried = std::max(head.end - first, 0);
    if (first < 0 || head.end > static_cast<int>(header.count) || carried > in.Left() / sizeof(TileEntry)) return false;
    if (opening && !AllocateTiles(header.count, "PolyTrn MP TileData")) return false;
    if (carried > 0) ReadTiles(in, first, first + carried);
    return true;
}

void polytrn_LoadTileKinds() {
    g_cell_kinds = {};
    if (!TerrainState.def.tile_strip_def.empty())
        ParseASCIIFile(TerrainState.def.tile_strip_def, polytrn_TileKindLine, 0);
}

SurfaceKind polytrn_TileKind(const TileEntry& tile) { return g_cell_kinds[tile.cell]; }
