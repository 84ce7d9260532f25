// render/models/collision_view.cpp
#include "render/models/collision_view.h"

#include "glib/buffers.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/models/gpm_model.h"

namespace {

// Draws a model's collision faces as triangles coloured by surface. modelgpm_DrawCollision sets
// the device up and passes each face to a TriangleStream, which locks what is left of the dynamic
// buffer, writes three vertices per face and draws when little room remains; a last Flush draws
// the rest. The device reads these vertices as raw bytes, so their layout must agree with
// kVertexFormat and the stride.
struct Vertex {
    Vec3 position;
    Vec3 normal;
    Argb color;
    GpmTexCoord uv[2];
};
// 12 + 12 + 4 bytes, and 8 for each of the two texture coordinates.
static_assert(sizeof(Vertex) == 44);

constexpr uint32_t kVertexFormat = gfx::kVertexXyz | gfx::kVertexNormal | gfx::kVertexDiffuse | gfx::VertexSets(2);
constexpr uint32_t kLeastRoom = 6;  // vertices; with less, what has been written is drawn

// By SurfaceKind. Glass and cloth are half clear.
constexpr Argb kSurfaceColors[] = {
    0xFF404040, 0xFF806000, 0xFF80FF80, 0xFFFFFFFF, 0xFFE0E0E8, 0xFFFF4040, 0xFF806000,
    0xFF0000FF, 0xFF00FFFF, 0xFFC0A020, 0xFFE0E0FF, 0xFFFFD8A0, 0xFFC0C0DC, 0xFFFFE0C0,
    0xFFD0D8FF, 0x80C0C0FF, 0x80C0C0C0, 0xFF80FF80, 0xFFD0D8FF,
};
constexpr Argb kOtherSurfaceColor = 0xFF000000;

Vertex VertexOf(const GpmCVertex& point, SurfaceKind surface) {
    const size_t number = static_cast<size_t>(surface);
    // Turns the axes as well as scaling: the world's x becomes z, y becomes minus x, and z becomes
    // y. Surface numbers from 19 on have no entry and turn black.
    return {.position = Vec3{-float(point.y), float(point.z), float(point.x)} * (1.0f / kGpmCVertexOne),
            .color = number < std::size(kSurfaceColors) ? kSurfaceColors[number] : kOtherSurfaceColor};
}

// Triangles on their way through a dynamic buffer.
class TriangleStream {
public:
    TriangleStream(gfx::Device& device, GDynamicVB& buffer) : device_(device), buffer_(buffer) {}

    bool Add(const GpmCObject& object, const GpmCFace& face) {
        // Locks only when there is a face to write, and again after each Flush.
        if (!run_) run_ = buffer_.LockRemaining();
        if (!run_) return false;
        // Last to first, because the device's axes mirror the world's.
        for (int i = 2; i >= 0; --i)
            run_.As<Vertex>()[used_++] = VertexOf(object.vertices[face.vertices[i]], face.surface);
        // With 100 vertices of room, 32 faces use 96 and leave 4, so the run is drawn then.
        return run_.count - used_ >= kLeastRoom || Flush();
    }

    bool Flush() {
        if (!run_) return true;
        buffer_.UnlockUsed(used_);
        // The exchanges leave the stream empty whether or not the draw succeeds, so nothing is
        // drawn twice.
        return device_.Draw(gfx::Prim::TriangleList, std::exchange(run_, {}).first, std::exchange(used_, 0) / 3);
    }

private:
    gfx::Device& device_;
    GDynamicVB& buffer_;
    GLockedRun run_;
    uint32_t used_ = 0;
};

}  // namespace

GResult modelgpm_DrawCollision(const GpmModel& model, const Mat4& world, GDynamicVB& buffer) {
    gfx::Device* device = GLib::GetDevice();
    if (!device) return GERR_NOT_READY;
    render_SetWorldMatrix(world);
    device->SetVertexShader(nullptr);
    device->SetVertexFormat(kVertexFormat);
    device->SetStream(buffer.Native(), 0, sizeof(Vertex));
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended));
    render_DisableLighting();

    TriangleStream stream(*device, buffer);
    for (const GpmCObject& object : model.collision.objects) {
        for (const GpmCFace& face : object.faces) {
            // The buffer is not left locked: Add fails either because the lock did or after Flush
            // has unlocked.
            if (!stream.Add(object, face)) return GERR_FAIL;
        }
    }
    // A model without faces has nothing locked and counts as drawn.
    return stream.Flush() ? GERR_OK : GERR_FAIL;
}
