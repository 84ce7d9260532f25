// platform/gfx/vertex_layout.cpp
#include "platform/gfx/vertex_layout.h"

#include <algorithm>

namespace gfx {
namespace {

// Turns a vertex format code into a list of elements, or into a byte size. One walker visits the
// elements in their order in memory, and both public functions go through it, so offsets and size
// agree.
constexpr uint32_t kPositionMask = 0x00E;
// Indexed by a two-bit field of the code, in which 0 means two floats.
constexpr DeclType kSetTypes[] = {DeclType::Float2, DeclType::Float3, DeclType::Float4, DeclType::Float1};

template <class Visit>
void ForEachElement(uint32_t code, Visit visit) {
    const uint32_t position = code & kPositionMask;
    // Without exactly one of the two positions nothing is visited, which gives an empty list and
    // size 0.
    if (position != kVertexXyz && position != kVertexXyzRhw) return;
    if (position == kVertexXyz) visit(DeclType::Float3, DeclUsage::Position, 0);
    if (position == kVertexXyzRhw) visit(DeclType::Float4, DeclUsage::PositionT, 0);
    if (code & kVertexNormal) visit(DeclType::Float3, DeclUsage::Normal, 0);
    if (code & kVertexDiffuse) visit(DeclType::Color, DeclUsage::Color, 0);
    if (code & kVertexSpecular) visit(DeclType::Color, DeclUsage::Color, 1);
    // Held to 8, since a ninth set would shift a 32-bit code by 32.
    const int sets = std::min<int>(code >> 8 & 0xF, kStageCount);
    for (int set = 0; set < sets; ++set) visit(kSetTypes[code >> (16 + 2 * set) & 3], DeclUsage::TexCoord, set);
}

}  // namespace

std::vector<VertexElement> DecodeVertexFormat(uint32_t code) {
    std::vector<VertexElement> elements;
    uint16_t offset = 0;
    ForEachElement(code, [&](DeclType type, DeclUsage usage, uint8_t index) {
        elements.push_back({offset, type, usage, index});
        // Elements are packed without gaps: 0x112 gives position at 0, normal at 12 and one set at
        // 24, 32 bytes in all.
        offset += ByteSize(type);
    });
    return elements;
}

uint32_t VertexFormatSize(uint32_t code) {
    uint32_t size = 0;
    ForEachElement(code, [&size](DeclType type, DeclUsage, uint8_t) { size += ByteSize(type); });
    return size;
}

}  // namespace gfx
