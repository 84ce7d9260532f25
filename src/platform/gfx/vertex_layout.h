// platform/gfx/vertex_layout.h
//
// Vertex format codes as lists of elements, so that back ends know one kind of layout only.
#pragma once

#include <vector>

#include "platform/gfx/states.h"

namespace gfx {

// Empty for a code without a position.
std::vector<VertexElement> DecodeVertexFormat(uint32_t code);

constexpr int FloatCount(DeclType type) { return type == DeclType::Color ? 0 : static_cast<int>(type) + 1; }
constexpr uint32_t ByteSize(DeclType type) {
    return type == DeclType::Color ? sizeof(Argb) : FloatCount(type) * sizeof(float);
}

// The bytes of a vertex of that code; 0 for a code without a position.
uint32_t VertexFormatSize(uint32_t code);

}  // namespace gfx
