// render/models/lod.h
//
// Which level of detail of a model is drawn, by how large the model appears on the screen.
#pragma once

#include <cstdint>

struct GpmModel;

// Models are judged as if they appeared this many times as large.
inline float LodScale = 1;

// The scale for the setting "model detail" (0 to 3), with which a model changes level at the same distance on every
// screen.
float render_LodScaleFor(int model_detail, int screen_width);

inline constexpr int32_t kSmallestDrawnRadius = 0xC000;  // 16.16 pixels; a model must be larger to be drawn at all

struct LodChoice {
    int level;
    int32_t blend;  // 16.16, not clamped: 0 where the coarser level takes over, 1.0 where the finer one does
};

// `projected_radius` is that of view_SphereClipFlags.
LodChoice render_SelectLod(const GpmModel& model, int32_t projected_radius);
