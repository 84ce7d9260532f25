// platform/gfx/device_draw.cpp
//
// Clears and draws: whatever reaches a back end from here lies within its target and its buffers.
#include <algorithm>

#include "platform/gfx/backend.h"
#include "platform/gfx/note_call.h"
#include "platform/gfx/vertex_layout.h"

namespace gfx {
namespace {

constexpr int kMaxPrimitives = 1 << 24;

// The vertices or indices that so many primitives take; -1 for a call that makes no sense.
int ElementCount(Prim prim, int prim_count) {
    if (prim_count < 0 || prim_count > kMaxPrimitives) return -1;
    switch (prim) {
        case Prim::LineList: return prim_count * 2;
        case Prim::LineStrip: return prim_count + 1;
        case Prim::TriangleList: return prim_count * 3;
        case Prim::TriangleStrip:
        case Prim::TriangleFan: return prim_count + 2;
    }
    return -1;
}

Rect Intersect(const Rect& a, const Rect& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

std::span<const uint8_t> StreamBytes(const DeviceState& state) {
    if (!state.stream || state.stream_offset > state.stream->Size()) return {};
    return state.stream->Bytes().subspan(state.stream_offset);
}

std::span<const uint8_t> MemoryBytes(const void* vertices, int count, uint32_t stride) {
    if (!vertices || count < 0) return {};
    return {static_cast<const uint8_t*>(vertices), static_cast<size_t>(count) * stride};
}

bool HoldsVertices(const DrawCall& call, int64_t first, int64_t count) {
    first += call.first_vertex;
    return first >= 0 && count > 0 && (first + count) * call.stride <= std::ssize(call.vertices);
}

bool HoldsIndexedVertices(const DrawCall& call) {
    if (!call.indices || call.count <= 0) return false;
    const auto [lowest, highest] = std::ranges::minmax(std::span(call.indices, call.count));
    return HoldsVertices(call, lowest, highest - lowest + 1);
}

uint32_t VertexSize(const DeviceState& state) {
    if (!state.declaration) return VertexFormatSize(state.vertex_format);
    uint32_t size = 0;
    for (const VertexElement& element : state.declaration->Elements())
        size = std::max(size, element.offset + ByteSize(element.type));
    return size;
}

}  // namespace

void AppendCall(CallLog& log, const Call& call) { log.calls.push_back(call); }

void Device::Clear(uint32_t clear_flags, Argb color, float z, uint32_t stencil, std::span<const Rect> rects) {
    NoteCall(log_, CallKind::Clear, state_.target, clear_flags, color, z, stencil);
    if (status_ != DeviceStatus::Ok) return;
    const Viewport& port = state_.viewport;
    const Rect visible = Intersect({port.x, port.y, port.x + port.width, port.y + port.height},
                                   {0, 0, state_.target->Width(), state_.target->Height()});
    for (const Rect& rect : rects.empty() ? std::span(&visible, 1) : rects) {
        const Rect area = Intersect(rect, visible);
        if (area.left < area.right && area.top < area.bottom)
            backend_->Clear(state_, area, clear_flags, color, z, stencil);
    }
}

bool Device::Draw(Prim prim, int first_vertex, int prim_count) {
    NoteCall(log_, CallKind::Draw, state_.stream, prim, first_vertex, prim_count);
    const DrawCall call = {
        prim, prim_count, ElementCount(prim, prim_count), StreamBytes(state_), state_.stream_stride, first_vertex};
    return Submit(call, HoldsVertices(call, 0, call.count));
}

bool Device::DrawIndexed(Prim prim, int base_vertex, int min_index, int vertex_count, int first_index, int prim_count) {
    NoteCall(log_, CallKind::Draw, state_.stream, prim, base_vertex, first_index, prim_count);
    DrawCall call = {prim,       prim_count, ElementCount(prim, prim_count), StreamBytes(state_), state_.stream_stride,
                     base_vertex};
    if (!state_.indices || first_index < 0 || call.count < 0 ||
        (static_cast<size_t>(first_index) + call.count) * sizeof(uint16_t) > state_.indices->Size())
        return Submit(call, false);
    call.indices = reinterpret_cast<const uint16_t*>(state_.indices->Bytes().data()) + first_index;
    call.first_index = first_index;
    // The caller's word on the range spares a walk over the indices, except where the processor will follow them.
    const bool trusted = !log_ && prim >= Prim::TriangleList && HoldsVertices(call, min_index, vertex_count);
    return Submit(call, trusted || HoldsIndexedVertices(call));
}

bool Device::DrawUp(Prim prim, int prim_count, const void* vertices, uint32_t stride) {
    NoteCall(log_, CallKind::Draw, nullptr, prim, prim_count, stride);
    const int count = ElementCount(prim, prim_count);
    const DrawCall call = {prim, prim_count, count, MemoryBytes(vertices, count, stride), stride, 0, nullptr, 0, true};
    return Submit(call, HoldsVertices(call, 0, count));
}

bool Device::DrawIndexedUp(Prim prim, int vertex_count, int prim_count, const uint16_t* indices, const void* vertices,
                           uint32_t stride) {
    NoteCall(log_, CallKind::Draw, nullptr, prim, vertex_count, prim_count, stride);
    const int count = ElementCount(prim, prim_count);
    const DrawCall call = {prim,    prim_count, count, MemoryBytes(vertices, vertex_count, stride), stride, 0,
                           indices, 0,          true};
    return Submit(call, prim_count > 0 && HoldsIndexedVertices(call));
}

bool Device::Submit(const DrawCall& call, bool within_buffers) {
    if (call.prim_count == 0) return true;
    if (changed_ & kChangedLayout) vertex_size_ = VertexSize(state_);
    if (!within_buffers || status_ != DeviceStatus::Ok || vertex_size_ == 0 || vertex_size_ > call.stride) {
        ++stats_.refused_draws;
        return false;
    }
    if (log_) RecordDraw(call);
    ++stats_.draws;
    stats_.primitives += call.prim_count;
    if (state_.viewport.width <= 0 || state_.viewport.height <= 0) return true;
    backend_->Draw(state_, changed_, call, stats_);
    changed_ = 0;
    return true;
}

void Device::RecordDraw(const DrawCall& call) {
    RecordedDraw draw = {call.prim, call.prim_count, call.stride, {}, state_};
    for (int n = 0; n < call.count; ++n) std::ranges::copy(call.Vertex(n), std::back_inserter(draw.vertex_bytes));
    log_->draws.push_back(std::move(draw));
}

}  // namespace gfx
