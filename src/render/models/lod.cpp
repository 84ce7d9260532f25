// render/models/lod.cpp
#include "render/models/lod.h"

#include <algorithm>

#include "core/math/math.h"
#include "render/models/gpm_model.h"

namespace {

// Walks from level 0 towards the coarsest while the switch sizes are no smaller than the radius
// times LodScale. Level 0 has a blend of 0; another level's blend is the size's place between two
// switch sizes.
constexpr int kHighestModelDetail = 3;
constexpr float kReferenceScreenWidth = 640;  // that switch sizes are meant for

int32_t Saturated(double value) { return math_Trunc(std::clamp<double>(value, INT32_MIN, INT32_MAX)); }

}  // namespace

float render_LodScaleFor(int model_detail, int screen_width) {
    const float detail = model_detail >= kHighestModelDetail ? 2.0f : std::max(model_detail, 0) * 0.33f + 0.34f;
    return detail / std::max(screen_width, 1) * kReferenceScreenWidth;
}

LodChoice render_SelectLod(const GpmModel& model, int32_t projected_radius) {
    const auto& switch_size = model.switch_sizes;
    const int32_t size = Saturated(double{LodScale} * projected_radius);
    const int last = model.level_count - 1;

    int level = 0;
    while (level < last && switch_size[level] >= size) ++level;
    if (level == 0) return {0, 0};

    // The coarsest level is for what is really small on the screen, however low the detail is set.
    const bool is_coarsest = level == last || switch_size[level] == 0;
    // This tests the unscaled radius. With LodScale 0.5, a radius of 150 counts as 75 and passes a
    // switch size of 100, but 150 exceeds it, so the choice goes back one level.
    const bool too_large = is_coarsest && projected_radius > switch_size[level - 1];
    if (too_large && --level == 0) return {0, 0};

    const double lower = switch_size[level];
    const double upper = too_large ? switch_size[level - 1] / double{LodScale} : switch_size[level - 1];
    return {level, upper > lower ? Saturated((size - lower) / (upper - lower) * kFixOne) : 0};
}
