// render/models/gpm_vertex.h
//
// The vertices of models, laid out alike in the file, in memory and in the device's buffers. They are in the device's
// axes, in metres. A layout with a tangent frame is the plain one with a GpmTangentFrame behind it.
#pragma once

#include "core/types.h"

struct GpmTexCoord {
    float u, v;
};

struct GpmVertex {
    Vec3 position;
    Vec3 normal;
    GpmTexCoord uv[2];
};
static_assert(sizeof(GpmVertex) == 40);

inline constexpr int kGpmPaletteBones = 16;  // the most bones that one batch can follow

// Byte k of blend_indices is the slot, in its batch's palette, of the bone that has weight k; the fourth weight is
// what the other three leave of 1. The device reads the four indices as a colour, which divides them by 255 and
// exchanges bytes 0 and 2; "vs_skin.fxh" undoes both for the skinning effects.
struct GpmSkinVertex {
    Vec3 position;
    float blend_weights[3];
    uint8_t blend_indices[4];
    Vec3 normal;
    GpmTexCoord uv[2];
};
static_assert(sizeof(GpmSkinVertex) == 56);

struct GpmTangentFrame {
    Vec3 tangent;
    Vec3 binormal;
};
static_assert(sizeof(GpmTangentFrame) == 24);

struct GpmVertexLayout {
    bool skinned = false;
    bool tangent_frame = false;

    constexpr uint32_t Stride() const {
        return (skinned ? sizeof(GpmSkinVertex) : sizeof(GpmVertex)) + (tangent_frame ? sizeof(GpmTangentFrame) : 0);
    }
};
