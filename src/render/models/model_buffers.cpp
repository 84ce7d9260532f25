// render/models/model_buffers.cpp
#include "render/models/model_buffers.h"

#include <cstring>
#include <vector>

#include "glib/glib.h"
#include "platform/gfx/device.h"
#include "render/drawing/material_binding.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"

namespace {

// The pools of a render path, and where a level keeps its room in them.
struct PathPools {
    GpmRenderPath path;
    VbPoolKind vertex_pool, index_pool;
    // Pointers to members let one upload routine serve both paths: `level.*pools.vertices` is the
    // level's own field for that path, null while it has no room there.
    VbPoolAlloc* MeshRecord::*vertices;
    VbPoolAlloc* MeshRecord::*indices;
};

constexpr PathPools kPaths[] = {
    {GpmRenderPath::kSoftware, VbPoolKind::kSwVertices, VbPoolKind::kSwIndices, &MeshRecord::sw_vertices,
     &MeshRecord::sw_indices},
    {GpmRenderPath::kHardware, VbPoolKind::kHwVertices, VbPoolKind::kHwIndices, &MeshRecord::hw_vertices,
     &MeshRecord::hw_indices},
};

constexpr uint32_t kIndexSize = sizeof(uint16_t);

// Indexed by skinned, then by tangent frame. Bindings hold plain pointers to these declarations,
// so they must be cleared before a declaration is released.
gfx::Ref<gfx::VertexDeclaration> g_declarations[2][2];

gfx::Ref<gfx::VertexDeclaration>& DeclarationOf(GpmVertexLayout layout) {
    return g_declarations[layout.skinned][layout.tangent_frame];
}

std::vector<gfx::VertexElement> ElementsOf(GpmVertexLayout layout) {
    using enum gfx::DeclType;
    using Usage = gfx::DeclUsage;
    // Offsets are summed as elements are added, so the order must be that of the fields in
    // GpmSkinVertex or GpmVertex, with the tangent frame last. A skinned vertex with a frame gets
    // the offsets 0, 12, 24, 28, 40, 48, 56 and 68, and a stride of 80.
    std::vector<gfx::VertexElement> elements;
    uint16_t offset = 0;
    const auto add = [&](gfx::DeclType type, uint16_t size, gfx::DeclUsage usage, uint8_t number = 0) {
        elements.push_back({offset, type, usage, number});
        offset += size;
    };
    add(Float3, sizeof(Vec3), Usage::Position);
    if (layout.skinned) {
        add(Float3, sizeof(GpmSkinVertex::blend_weights), Usage::BlendWeight);
        add(Color, sizeof(GpmSkinVertex::blend_indices), Usage::BlendIndices);
    }
    add(Float3, sizeof(Vec3), Usage::Normal);
    add(Float2, sizeof(GpmTexCoord), Usage::TexCoord, 0);
    add(Float2, sizeof(GpmTexCoord), Usage::TexCoord, 1);
    if (layout.tangent_frame) {
        add(Float3, sizeof(Vec3), Usage::Tangent);
        add(Float3, sizeof(Vec3), Usage::Binormal);
    }
    return elements;
}

// Without effects nothing reads a tangent frame, so it stays behind.
GpmVertexLayout DeviceLayoutOf(const GpmRModel& level) {
    return {level.layout.skinned, level.layout.tangent_frame && GLib::GetDisplayCaps().Has(kCapsHardwareTransform)};
}

template <class Change>
void ForEachBinding(const GpmRModel& level, GpmRenderPath path, Change change) {
    // Both tests are made, so when the primary and secondary paths are the same, both bindings
    // change.
    if (level.model->primary_path == path) change(level.device_state->primary);
    if (level.model->secondary_path == path) change(level.device_state->secondary);
}

// Works on the level as a whole: its rooms are freed by owner, whatever their pool, and the
// bindings of both paths go back to their defaults.
void GiveRoomBack(GpmRModel& level) {
    vbpool_FreeOwner(level);
    *level.device_state = {};
}

// Takes room in a pool and has `fill` write into it. Null when there is none or the device will not lock it.
template <class Fill>
VbPoolAlloc* Upload(GpmRModel& level, VbPoolKind pool, uint32_t count, uint32_t stride, Fill fill) {
    // A level without vertices or indices takes no room. Its pointer stays null, so each later
    // call comes here again and leaves at once.
    if (count == 0) return nullptr;
    VbPoolAlloc* room = vbpool_Alloc(pool, static_cast<int32_t>(count * stride), static_cast<int32_t>(stride), level);
    if (!room) return nullptr;

    const bool holds_vertices = pool == VbPoolKind::kSwVertices || pool == VbPoolKind::kHwVertices;
    // The cast gives both branches the common base type, so that one Lock and Unlock serve either
    // kind of buffer.
    GStaticBuffer& buffer = holds_vertices ? static_cast<GStaticBuffer&>(room->block->vertices) : room->block->indices;
    void* bytes = buffer.Lock(room->start, count * stride);
    if (!bytes) {
        // This gives up the level's other rooms too, not just the new one, so no binding is left
        // on a buffer whose partner failed.
        GiveRoomBack(level);
        return nullptr;
    }
    fill(static_cast<uint8_t*>(bytes));
    buffer.Unlock();
    return room;
}

void UploadVertices(GpmRModel& level, const PathPools& pools) {
    const GpmVertexLayout layout = DeviceLayoutOf(level);
    // Tested before any room is taken, because vertices cannot be drawn without a declaration. The
    // level's pointer stays null and the next call tries again.
    if (!DeclarationOf(layout)) return;
    const uint32_t stride = layout.Stride(), stored_stride = level.layout.Stride();
    VbPoolAlloc* room = Upload(level, pools.vertex_pool, level.vertex_count, stride, [&](uint8_t* out) {
        for (size_t i = 0; i < level.vertex_count; ++i) {
            // Copies only the front of each stored vertex. If 64 bytes are stored and the device
            // takes 40, the last 24 are the tangent frame and are skipped; this works because the
            // frame lies behind everything else.
            std::memcpy(out + i * stride, &level.vertex_data[i * stored_stride], stride);
        }
    });
    if (!room) return;

    level.*pools.vertices = room;
    ForEachBinding(level, pools.path, [&](GpmBinding& binding) {
        binding.vertex_buffer = &room->block->vertices;
        // The buffer is shared, so a draw needs the number of the level's first vertex in it: a
        // start of 800 bytes with a stride of 40 is vertex 20. The start must be a multiple of the
        // stride, or the division would point into the middle of a vertex.
        binding.first_vertex = room->start / stride;
        binding.stride = stride;
        binding.declaration = DeclarationOf(layout).get();
        binding.software = pools.path == GpmRenderPath::kSoftware;
    });
}

void UploadIndices(GpmRModel& level, const PathPools& pools) {
    const auto count = static_cast<uint32_t>(level.indices.size());
    VbPoolAlloc* room = Upload(level, pools.index_pool, count, kIndexSize,
                               [&](uint8_t* out) { std::memcpy(out, level.indices.data(), count * kIndexSize); });
    if (!room) return;

    level.*pools.indices = room;
    ForEachBinding(level, pools.path, [&](GpmBinding& binding) {
        binding.index_buffer = &room->block->indices;
        // Counted in indices, not bytes: a start of 600 is index 300.
        binding.first_index = room->start / kIndexSize;
    });
}

}  // namespace

void modelgpm_CreateVertexDecls() {
    // Old declarations go first, even when there is no device to make new ones. This also clears
    // the bindings of every loaded model, whose levels then upload again.
    modelgpm_ReleaseVertexDecls();
    gfx::Device* device = GLib::GetDevice();
    if (!device) return;
    for (const GpmVertexLayout layout : {GpmVertexLayout{false, false}, {false, true}, {true, false}, {true, true}}) {
        DeclarationOf(layout) = device->CreateDeclaration(ElementsOf(layout));
    }
}

void modelgpm_ReleaseVertexDecls() {
    modelgpm_ClearLodState();  // the bindings point at them
    for (auto& pair : g_declarations) pair[0] = pair[1] = nullptr;
}

// Handles each path that the model uses on its own, and vertices apart from indices, so only what
// is missing is uploaded. A failure is not reported; it shows as a binding without that buffer.
void modelgpm_PrepareBuffers(GpmRModel& level, GpmModel& model) {
    if (!model.materials_bound) modelgpm_RebindModelTextures(model);
    for (const PathPools& pools : kPaths) {
        if (model.primary_path != pools.path && model.secondary_path != pools.path) continue;
        // Read once, before any upload: what this call uploads is not marked as used here.
        VbPoolAlloc *vertices = level.*pools.vertices, *indices = level.*pools.indices;
        if (vertices) vbpool_MarkUsed(*vertices);
        if (indices) vbpool_MarkUsed(*indices);
        if (!vertices) UploadVertices(level, pools);
        if (!indices) UploadIndices(level, pools);
    }
}

void modelgpm_ForgetResource(GpmModel& model, MeshRecord& mesh, const VbPoolAlloc& room) {
    for (const auto& level : model.levels) {
        // The owner arrives as a MeshRecord, but the bindings are reached through the level, which
        // is found by comparing addresses.
        if (level.get() != &mesh) continue;
        for (const PathPools& pools : kPaths) {
            if (mesh.*pools.vertices == &room) {
                mesh.*pools.vertices = nullptr;
                ForEachBinding(*level, pools.path, [](GpmBinding& b) {
                    // All that came with the vertices goes back to its default, declaration and
                    // stride included. The index buffer stays, since its room may still be held,
                    // and so does the software flag, which only a vertex upload sets.
                    b = {.index_buffer = b.index_buffer, .first_index = b.first_index, .software = b.software};
                });
            } else if (mesh.*pools.indices == &room) {
                mesh.*pools.indices = nullptr;
                ForEachBinding(*level, pools.path, [](GpmBinding& b) {
                    b.index_buffer = nullptr;
                    b.first_index = 0;
                });
            }
        }
    }
}

void modelgpm_ClearLodState(GpmModel& model) {
    for (const auto& level : model.levels) {
        // A model may have empty slots among its levels.
        if (level) GiveRoomBack(*level);
    }
}

void modelgpm_ClearLodState() {
    for (const auto& model : modelgpm_LoadedModels()) modelgpm_ClearLodState(*model);
}

GpmBufferSizes modelgpm_GetBufferSizes(const GpmModel& model) {
    // The sizes rest on stored counts, not on the arrays, so they can still be asked for once the
    // geometry has been dropped. Tangent frames count only where the device would receive them.
    GpmBufferSizes sizes = {.index_bytes = size_t{model.total_indices} * kIndexSize};
    for (const auto& level : model.levels) {
        if (level) sizes.vertex_bytes += size_t{level->vertex_count} * DeviceLayoutOf(*level).Stride();
    }
    return sizes;
}

GpmBufferSizes modelgpm_GetBufferSizes() {
    GpmBufferSizes total;
    for (const auto& model : modelgpm_LoadedModels()) {
        const GpmBufferSizes own = modelgpm_GetBufferSizes(*model);
        total.vertex_bytes += own.vertex_bytes;
        total.index_bytes += own.index_bytes;
    }
    return total;
}
