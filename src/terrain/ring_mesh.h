// terrain/ring_mesh.h
//
// A round shape on the device, made of rings of vertices: the sky's dome and the light sphere.
#pragma once

#include <cmath>

#include "glib/buffers.h"

class RingMesh {
public:
    static constexpr int kRingVertices = 21;  // the last lies on the first

    RingMesh(int rings, uint32_t vertex_format, uint32_t vertex_size)
        : rings_(rings), format_(vertex_format), stride_(vertex_size) {}

    void Create();
    void Release();

    // make_vertex(ring, sine, cosine) gives the vertex at that angle of a ring. Does nothing without the buffers.
    template <class MakeVertex>
    void Fill(MakeVertex make_vertex) {
        using Vertex = decltype(make_vertex(0, 0.0f, 0.0f));
        auto* vertex = static_cast<Vertex*>(FillIndices() ? vertices_.Lock(0, 0) : nullptr);
        if (!vertex) return;
        for (int ring = 0; ring < rings_; ++ring) {
            for (int column = 0; column < kRingVertices; ++column) {
                const float angle = static_cast<float>(column) * 0.31415927f;
                *vertex++ = make_vertex(ring, std::sin(angle), std::cos(angle));
            }
        }
        vertices_.Unlock();
    }

    // With the material, transforms and shaders that are set.
    void Draw() const;

private:
    int TriangleCount() const { return (rings_ - 1) * (kRingVertices - 1) * 2; }
    bool FillIndices();

    int rings_;
    uint32_t format_, stride_;
    GStaticVB vertices_;
    GStaticIB indices_;
};
