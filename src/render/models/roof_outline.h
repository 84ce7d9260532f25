// render/models/roof_outline.h
//
// What a model's hull looks like from above, for maps. It is worked out when it is first asked for, and kept as long
// as the model.
#pragma once

#include <cstdint>
#include <vector>

#include "core/types.h"

struct GpmModel;

struct RoofOutline {
    struct Corner {
        int16_t x, y;  // in the hull's own units
    };
    std::vector<Corner> corners;
    std::vector<uint16_t> faces;  // three corners to each face that looks up
    std::vector<uint16_t> edges;  // two to each edge that only one of these faces has
};

// Of the hull's first part, which the model must have.
const RoofOutline& modelgpm_RoofOutline(const GpmModel& model);

void modelgpm_ForgetRoofOutline(const GpmModel& model);
