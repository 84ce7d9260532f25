// platform/gfx/backend.h
//
// What stands behind a Device. The device checks every argument and keeps the state; a back end only does the work.
// This class itself is the back end that draws nothing: it gives objects no handle, so they keep their own pixels.
#pragma once

#include "platform/gfx/adapters.h"

namespace gfx {

// Groups of state. A draw is told which have changed since the last one.
enum Changed : uint32_t {
    kChangedBlend = 1 << 0,
    kChangedDepth = 1 << 1,
    kChangedStencil = 1 << 2,
    kChangedRaster = 1 << 3,
    kChangedTarget = 1 << 4,
    kChangedViewport = 1 << 5,
    kChangedProgram = 1 << 6,  // shaders, stage operations, the alpha test, whether specular and fog are added
    kChangedTextures = 1 << 7,
    kChangedSamplers = 1 << 8,
    kChangedLayout = 1 << 9,
    kChangedWorld = 1 << 10,
    kChangedCamera = 1 << 11,  // view and projection
    kChangedCoordinates = 1 << 12,
    kChangedLights = 1 << 13,
    kChangedLighting = 1 << 14,  // the switch, the material, the colour sources, the ambient colour
    kChangedFog = 1 << 15,
    kChangedPixelValues = 1 << 16,  // texture factor, alpha reference, fog colour
    kChangedVertexConstants = 1 << 17,
    kChangedPixelConstants = 1 << 18,
    kChangedAll = (1 << 19) - 1,
};

struct DrawCall {
    Prim prim;
    int prim_count;
    int count;                          // of vertices, or of indices when there are any
    std::span<const uint8_t> vertices;  // all that the call may use: the stream from its offset on, or the caller's
    uint32_t stride;
    int first_vertex;                   // added to every index
    const uint16_t* indices = nullptr;  // the first that is used
    int first_index = 0;                // its place in the index buffer
    bool from_memory = false;           // neither the stream nor the index buffer is meant

    // The bytes of the n-th vertex that the call uses.
    std::span<const uint8_t> Vertex(int n) const {
        return vertices.subspan(static_cast<size_t>(first_vertex + (indices ? indices[n] : n)) * stride, stride);
    }
};

inline bool OffersSamples(const AdapterProfile& profile, int samples) {
    return samples >= 2 && samples <= profile.max_samples && std::has_single_bit(static_cast<unsigned>(samples));
}

// What an upload may change of a buffer that has been drawn from.
enum class Overwrites { Nothing, ItsRange, Everything };

class Backend {
public:
    explicit Backend(AdapterProfile profile) : profile_(std::move(profile)) {}
    virtual ~Backend() = default;

    const AdapterProfile& Profile() const { return profile_; }

    // Gives the object its handle, and the levels of a texture theirs. Not called for system textures and surfaces.
    virtual bool Create(Resource&) { return true; }
    virtual void Destroy(Resource&) {}

    virtual void UploadBuffer(Buffer&, size_t /*begin*/, size_t /*end*/, Overwrites) {}
    // Whole surfaces that have a handle, in their own format.
    virtual void ReadPixels(Surface&, std::span<uint8_t>) {}
    virtual void WritePixels(Surface&, std::span<const uint8_t>) {}
    virtual void Stretch(Surface& /*from*/, Surface& /*to*/, Filter) {}

    virtual void IssueQuery(EventQuery&) {}
    virtual bool IsQueryDone(EventQuery&) { return true; }
    virtual void BeginSightQuery(SightQuery&) {}
    virtual void EndSightQuery() {}
    virtual std::optional<bool> WasSeen(SightQuery&) { return true; }

    // `area` lies within the target.
    virtual void Clear(const DeviceState&, const Rect& /*area*/, uint32_t /*flags*/, Argb, float /*z*/,
                       uint32_t /*stencil*/) {}
    virtual void Draw(const DeviceState&, uint32_t /*changed*/, const DrawCall&, DeviceStats&) {}

    virtual void Present(Surface& /*picture*/, const PresentParams&) {}
    virtual void SetGammaRamp(std::span<const uint16_t, 256>) {}

    virtual void LinkPrograms(std::string_view /*list*/, DeviceStats&) {}
    virtual void OnShaderCreated(const Shader&, DeviceStats&) {}

private:
    AdapterProfile profile_;
};

}  // namespace gfx
