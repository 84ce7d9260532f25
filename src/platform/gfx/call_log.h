// platform/gfx/call_log.h
//
// A record of what was asked of a device, for tests: hand one to Device::Record, run the code, read it.
// Every call is noted, also one that changes nothing. A draw keeps its vertices and the whole state it ran with.
#pragma once

#include <cstring>
#include <vector>

#include "platform/gfx/device.h"

namespace gfx {

// Named after the device's operations. Create stands for all of them, Release for the end of any object.
enum class CallKind {
    Reset,
    BeginScene,
    EndScene,
    Present,
    PresentPicture,
    SetGammaRamp,
    Clear,
    SetRenderState,
    SetStage,
    SetSampler,
    SetTexture,
    SetViewport,
    SetTransform,
    SetMaterial,
    SetLight,
    EnableLight,
    SetVertexShader,
    SetPixelShader,
    SetVertexConstants,
    SetPixelConstants,
    SetVertexFormat,
    SetDeclaration,
    SetStream,
    SetIndices,
    Draw,
    Create,
    Release,
    LockBuffer,
    SetTarget,
    SetDepth,
    Stretch,
};

struct Call {
    CallKind kind;
    // The call's integer, enum and float arguments, in its order, as StateValue words.
    std::array<uint32_t, 4> args = {};
    const Resource* object = nullptr;  // the object named, or the destination of a copy; it may be gone by now
    bool operator==(const Call&) const = default;
};

struct RecordedDraw {
    Prim prim;
    int prim_count;
    uint32_t stride;
    std::vector<uint8_t> vertex_bytes;  // the vertices in the order in which they are used: indices are looked up
    DeviceState state;

    template <class Vertex>
    std::vector<Vertex> Vertices() const {
        std::vector<Vertex> vertices(sizeof(Vertex) <= stride ? vertex_bytes.size() / stride : 0);
        for (size_t i = 0; i < vertices.size(); ++i)
            std::memcpy(&vertices[i], &vertex_bytes[i * stride], sizeof(Vertex));
        return vertices;
    }
};

class CallLog {
public:
    std::vector<Call> calls;
    std::vector<RecordedDraw> draws;

    std::vector<Call> Of(CallKind kind) const {
        std::vector<Call> found;
        for (const Call& call : calls)
            if (call.kind == kind) found.push_back(call);
        return found;
    }

    // The values sent for one render state, in order.
    std::vector<uint32_t> Sent(RS state) const {
        std::vector<uint32_t> values;
        for (const Call& call : Of(CallKind::SetRenderState))
            if (call.args[0] == static_cast<uint32_t>(state)) values.push_back(call.args[1]);
        return values;
    }

    void Clear() { *this = {}; }
};

}  // namespace gfx
