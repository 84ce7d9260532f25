// render/models/gpm_model.cpp
#include "render/models/gpm_model.h"

#include "core/byte_reader.h"

// Decodes a vertex from the raw bytes at index times stride, dropping what only skinned vertices
// have; index must be below vertex_count.
GpmVertex GpmRModel::Vertex(uint32_t index) const {
    ByteReader in(vertex_data);
    in.Seek(size_t{index} * layout.Stride());
    if (!layout.skinned) return in.Read<GpmVertex>();
    const auto vertex = in.Read<GpmSkinVertex>();
    return {vertex.position, vertex.normal, {vertex.uv[0], vertex.uv[1]}};
}
