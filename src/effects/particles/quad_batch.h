// effects/particles/quad_batch.h
//
// Particles become quads, written straight into one vertex buffer. What has gathered there is drawn when the next
// quad needs another page, and when the buffer is full.
#pragma once

#include <span>

#include "effects/particles/emitter.h"

struct ParticleVertex {
    Vec3 position;
    Argb diffuse, specular;
    float u, v;
};
static_assert(sizeof(ParticleVertex) == 28);

// The camera's place and axes in the world.
struct ParticleCamera {
    Vec3 right, up, forward, position;
};

// The corners run from the lower left one round to the upper left, and the picture's first row is at the bottom.
void ptl_BuildQuad(const ParticleSystem& system, Particle& particle, const ParticleCamera& camera,
                   std::span<ParticleVertex, 4> corners);

void ptl_CreateBatchBuffers();
void ptl_ReleaseBatchBuffers();

// Between these two the quads are drawn in the order in which they come; without buffers, not at all.
void ptl_BeginBatch(const ParticleCamera& camera, bool heat_sight);
void ptl_BatchParticle(const ParticleSystem& system, Particle& particle);
void ptl_FlushBatch();
