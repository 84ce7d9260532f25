// tools/island/storage_writer.cpp
#include "tools/island/storage_writer.h"

#include <algorithm>
#include <bit>
#include <map>
#include <stdexcept>

namespace {

constexpr size_t kHeightBlock = 32;
constexpr size_t kIndexRun = 240;
constexpr int kGridCells = 32;

struct BitWriter {
    ByteWriter out;
    int bits_free = 0;  // in the last byte

    void Field(uint32_t value, int width) {
        if (value >> width) throw std::runtime_error("terrain storage: a value does not fit its field");
        while (width > 0) {
            if (bits_free == 0) {
                out.U8(0);
                bits_free = 8;
            }
            const int taken = std::min(width, bits_free);
            out.bytes.back() |= static_cast<uint8_t>(value << (8 - bits_free));
            value >>= taken;
            width -= taken;
            bits_free -= taken;
        }
    }

    void Align(size_t bytes) {
        bits_free = 0;
        out.Align(bytes);
    }

    void Tag(std::string_view tag) {
        Align(4);
        out.Text(tag);
    }

    // Values as differences from a base, in as few bits as they need.
    void Run(std::span<const uint16_t> values, int base_width) {
        const auto [least, most] = std::ranges::minmax(values);
        const uint32_t base = std::min<uint32_t>(least, (1 << base_width) - 1);
        const int width = std::bit_width(most - base);
        Field(width, 4);
        Field(base, base_width);
        for (const uint16_t value : values) Field(value - base, width);
    }
};

void WritePatch(BitWriter& bits, const StoredPatch& patch, bool stands_for_all) {
    int width = 0;
    for (const MapPoint vertex : patch.vertices)
        width = std::max<int>(width, std::bit_width<uint32_t>(vertex.row | vertex.column));

    bits.Align(4);
    bits.Field(0, 20);
    bits.Field(patch.vertices.size(), 16);
    bits.Field(width, 4);
    bits.Field(patch.strips.size(), 7);
    bits.Field(stands_for_all, 1);
    bits.Field(kIndexRun, 8);
    for (const MapPoint vertex : patch.vertices) {
        bits.Field(vertex.column, width);
        bits.Field(vertex.row, width);
    }

    bits.Align(4);
    for (const std::span<const uint16_t> indices : patch.strips) {
        bits.Align(1);
        bits.Field(indices.size(), 16);
        bits.Field(std::ranges::max(indices) + 1, 15);  // the vertices that it needs
        bits.Field(0, 1);                               // a triangle list
        for (size_t at = 0; at < indices.size(); at += kIndexRun)
            bits.Run(indices.subspan(at, std::min(kIndexRun, indices.size() - at)), 12);
    }
}

class PatchMesher {
public:
    // In either winding; the game culls those that run the other way round.
    void Triangle(MapPoint a, MapPoint b, MapPoint c) {
        if (TwiceArea(a, b, c) < 0) std::swap(b, c);
        for (const MapPoint corner : {a, b, c}) {
            const auto [entry, is_new] = indices_.emplace(polytrn_PatchKey(corner), vertices_.size());
            if (is_new) vertices_.push_back(corner);
            triangles_.push_back(entry->second);
        }
    }

    StoredPatch Patch() const { return {vertices_, AlikeStrips(triangles_)}; }

private:
    std::vector<MapPoint> vertices_;
    StoredTriangles triangles_;
    std::map<uint32_t, uint16_t> indices_;
};

// Fills the band between one side of the border and the grid's outermost line, like a zip.
void StitchSide(PatchMesher& mesher, int size, int side) {
    const int cell = size / kGridCells;
    const auto at = [=](int along, int inward) {
        const int across = side % 2 ? size - inward : inward;
        return side < 2 ? MapPoint{across, along} : MapPoint{along, across};
    };
    for (int outer = 0, inner = cell; outer < size;) {
        const bool grid_is_behind = inner < size - cell && inner + cell / 2 <= outer;
        mesher.Triangle(at(outer, 0), at(inner, cell),
                        grid_is_behind ? at(inner + cell, cell) : at(outer + kBorderStep, 0));
        if (grid_is_behind) {
            inner += cell;
        } else {
            outer += kBorderStep;
        }
    }
}

}  // namespace

StoredPatch StitchedPatch(int size) {
    PatchMesher mesher;
    const int cell = size / kGridCells;
    for (int row = cell; row < size - cell; row += cell) {
        for (int column = cell; column < size - cell; column += cell) {
            mesher.Triangle({row, column}, {row + cell, column}, {row, column + cell});
            mesher.Triangle({row + cell, column}, {row + cell, column + cell}, {row, column + cell});
        }
    }
    for (int side = 0; side < 4; ++side) StitchSide(mesher, size, side);
    return mesher.Patch();
}

std::vector<StoredLevel> StitchedLevels() {
    // The whole map is never drawn as one patch, but the file must have the level.
    const StoredPatch whole_map = {{{0, 0}, {kMapSize, 0}, {0, kMapSize}, {kMapSize, kMapSize}},
                                   AlikeStrips({0, 1, 2, 1, 3, 2})};
    std::vector<StoredLevel> levels = {{whole_map}};
    for (int depth = 1; depth < kLodLevels; ++depth) levels.push_back({StitchedPatch(kMapSize >> depth)});
    return levels;
}

Bytes PackLodStorage(std::span<const uint16_t> samples, const std::vector<StoredLevel>& levels) {
    BitWriter bits;
    bits.out.Zeros(6);
    bits.out.U16(levels.size());
    bits.out.Zeros(152);

    bits.Tag("CDEP");
    bits.Field(samples.size() / kHeightBlock, 16);
    bits.Field(kHeightBlock, 16);
    for (size_t at = 0; at < samples.size(); at += kHeightBlock) bits.Run(samples.subspan(at, kHeightBlock), 16);

    bits.Tag(levels.empty() ? "DPTH" : "POLY");
    for (const StoredLevel& level : levels) {
        for (const StoredPatch& patch : level) WritePatch(bits, patch, level.size() == 1);
    }
    return bits.out.bytes;
}
