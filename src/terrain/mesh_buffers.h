// terrain/mesh_buffers.h
//
// A vertex buffer with its index buffer, cut into equal slots that are written one at a time: how the terrain keeps
// patches and plants on the device.
#pragma once

#include <span>

#include "glib/buffers.h"

inline constexpr int kMaxBufferVertices = 65534;

template <class Vertex>
class MeshBuffers {
public:
    // False, and no buffers, when there is nothing to hold or the device has no room.
    bool Init(int slots, int slot_vertices, int slot_indices, GStaticOptions options) {
        slot_vertices_ = slot_vertices;
        slot_indices_ = slot_indices;
        const bool made = slots > 0 && slot_vertices > 0 && slot_indices > 0 &&
                          indices_.Init(slots * slot_indices * sizeof(uint16_t), options) == GERR_OK &&
                          vertices_.Init(slots * slot_vertices * sizeof(Vertex), options) == GERR_OK;
        if (!made) Release();
        return made;
    }

    void Release() {
        vertices_.Release();
        indices_.Release();
    }

    // Calls `fill(vertices, indices)` with the slot's room. False, without the call, when it cannot be locked.
    template <class Fill>
    bool Write(int slot, Fill fill) {
        const std::span<Vertex> vertices = Lock<Vertex>(vertices_, FirstVertex(slot), slot_vertices_);
        if (vertices.empty()) return false;
        const std::span<uint16_t> indices = Lock<uint16_t>(indices_, FirstIndex(slot), slot_indices_);
        if (!indices.empty()) {
            fill(vertices, indices);
            indices_.Unlock();
        }
        vertices_.Unlock();
        return !indices.empty();
    }

    int FirstVertex(int slot) const { return slot * slot_vertices_; }
    int FirstIndex(int slot) const { return slot * slot_indices_; }

    const GStaticVB& Vertices() const { return vertices_; }
    const GStaticIB& Indices() const { return indices_; }
    uint32_t VertexBytes() const { return vertices_.Exists() ? vertices_.Size() : 0; }
    uint32_t IndexBytes() const { return indices_.Exists() ? indices_.Size() : 0; }

private:
    template <class Element>
    static std::span<Element> Lock(GStaticBuffer& buffer, int first, int count) {
        void* room = buffer.Exists() ? buffer.Lock(first * sizeof(Element), count * sizeof(Element)) : nullptr;
        return {static_cast<Element*>(room), room ? static_cast<size_t>(count) : 0};
    }

    GStaticVB vertices_;
    GStaticIB indices_;
    int slot_vertices_ = 0, slot_indices_ = 0;
};
