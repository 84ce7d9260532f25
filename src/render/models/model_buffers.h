// render/models/model_buffers.h
//
// The device's side of models. A level of detail is copied into the buffer pools when it is first drawn, and again
// whenever the pools or a lost device have taken its room away. What a draw needs then stands in the level's
// GpmLodState (render/models/gpm_model.h).
#pragma once

#include <cstddef>

struct GpmModel;
struct GpmRModel;
struct MeshRecord;
struct VbPoolAlloc;

// The declarations of the four vertex layouts, on the current device.
void modelgpm_CreateVertexDecls();
void modelgpm_ReleaseVertexDecls();

// Call before every draw of the level. When a pool has no room, the bindings stay without that buffer and the next
// call tries again. Also binds the model's materials, should nobody have done so.
void modelgpm_PrepareBuffers(GpmRModel& level, GpmModel& model);

// The pools are taking this room back from a level of the model.
void modelgpm_ForgetResource(GpmModel& model, MeshRecord& level, const VbPoolAlloc& room);

// Every level of one model, or of all, gives its room back, and uploads again at its next draw.
void modelgpm_ClearLodState(GpmModel& model);
void modelgpm_ClearLodState();

struct GpmBufferSizes {
    size_t vertex_bytes = 0;
    size_t index_bytes = 0;
};

// What one model, or all loaded ones, would take in one set of pools.
GpmBufferSizes modelgpm_GetBufferSizes(const GpmModel& model);
GpmBufferSizes modelgpm_GetBufferSizes();
