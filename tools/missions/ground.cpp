// tools/missions/ground.cpp
#include "tools/missions/ground.h"

#include "core/math/math.h"
#include "terrain/ground/terrain_def.h"

namespace {

// Packs a mission's ground into bytes and tells height and surface from them. EncodeGround writes
// sea level, heights and kinds in the order in which the constructor takes them, so the two must
// change together. Positions are 16.16 fixed point, and rows count up as y falls.
constexpr int kKindsSide = kMapSize / 2;

constexpr bool OnMap(int column, int row) { return column >= 0 && column < kMapSize && row >= 0 && row < kMapSize; }

}  // namespace

Bytes EncodeGround(const std::vector<uint16_t>& heights, const Grid<uint8_t>& kinds, float sea_level) {
    ByteWriter out;
    out.I32(math_FloatToFix(sea_level));
    for (const uint16_t height : heights) out.U16(height);
    out.Append(kinds.cells);
    return out.bytes;
}

Ground::Ground(ByteSpan encoded) {
    ByteReader in(encoded);
    lowest_ = in.I32();
    heights_ = in.Take(sizeof(uint16_t) * kMapSize * kMapSize);
    kinds_ = in.Take(kKindsSide * kKindsSide);
}

int64_t Ground::Sample(int column, int row) const {
    if (heights_.empty() || !OnMap(column, row)) return 0;
    // Stored heights have 8 fractional bits and the shift makes it 16: 384 becomes 98304, which is
    // 1.5.
    return ByteReader(heights_.subspan(sizeof(uint16_t) * (row * kMapSize + column))).U16() << 8;
}

int32_t Ground::HeightAt(int32_t x, int32_t y) const {
    if (heights_.empty()) return lowest_;
    // Works in 64 bits because a height difference times a 16-bit fraction can outgrow 32.
    const auto between = [](int64_t from, int64_t to, int32_t at) {
        return from + ((to - from) * (at & 0xFFFF) >> 16);
    };
    const int column = x >> 16, row = -y >> 16;
    const int64_t north = between(Sample(column, row), Sample(column + 1, row), x);
    const int64_t south = between(Sample(column, row + 1), Sample(column + 1, row + 1), x);
    return std::max(static_cast<int32_t>(between(north, south, -y)), lowest_);
}

SurfaceKind Ground::KindAt(int32_t x, int32_t y) const {
    const int column = x >> 16, row = -y >> 16;
    if (kinds_.empty()) return SurfaceKind::kGrass;
    if (!OnMap(column, row)) return SurfaceKind::kUnderwater;
    // One kind covers two by two cells: column 5, row 3 reads column 2 of row 1.
    return static_cast<SurfaceKind>(kinds_[row / 2 * kKindsSide + column / 2]);
}
