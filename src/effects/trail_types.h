// effects/trail_types.h
//
// What the twelve kinds of trail look like.
#pragma once

#include <vector>

#include "effects/trails.h"

enum class TrailMaterial { kAdded, kSmoke, kGlow };

inline constexpr int kMostTrailPoints = 112;

struct TrailType {
    std::vector<Argb> colors;   // by age; it keeps as many points as it has colours
    std::vector<float> widths;  // likewise; the last one holds
    Argb edge_color = 0;        // of its oldest point, and of a soft trail's edges
    TrailWobble wobble = {};
    TrailMaterial material = TrailMaterial::kAdded;
    bool soft = false;  // four vertices across, with moving textures
    bool distorts = false;
    float texture_spacing = 0, texture_width = 0, texture_speed = 0;
};

// Type 1 for a number that there is not.
const TrailType& trail_Type(int32_t number);
