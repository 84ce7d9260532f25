// terrain/ring_mesh.cpp
#include "terrain/ring_mesh.h"

#include "glib/glib.h"
#include "platform/gfx/device.h"

void RingMesh::Create() {
    indices_.Init(TriangleCount() * 3 * sizeof(uint16_t));
    vertices_.Init(rings_ * kRingVertices * stride_);
}

void RingMesh::Release() {
    indices_.Release();
    vertices_.Release();
}

void RingMesh::Draw() const {
    if (!vertices_.Exists() || !indices_.Exists()) return;
    gfx::Device& device = *GLib::GetDevice();
    device.SetVertexFormat(format_);
    device.SetStream(vertices_.Native(), 0, stride_);
    device.SetIndices(indices_.Native());
    device.DrawIndexed(gfx::Prim::TriangleList, 0, 0, rings_ * kRingVertices, 0, TriangleCount());
}

bool RingMesh::FillIndices() {
    auto* index = static_cast<uint16_t*>(indices_.Lock(0, 0));
    if (!index) return false;
    for (int ring = 0; ring + 1 < rings_; ++ring) {
        for (int column = 0; column + 1 < kRingVertices; ++column) {
            const int inner = ring * kRingVertices + column, outer = inner + kRingVertices;
            for (const int corner : {inner, outer + 1, outer, inner, inner + 1, outer + 1})
                *index++ = static_cast<uint16_t>(corner);
        }
    }
    indices_.Unlock();
    return true;
}
