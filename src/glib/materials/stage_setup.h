// glib/materials/stage_setup.h
//
// A stage setup says how a material's textures and colours are combined, and how the result is blended into the
// target. Most are found from the material's flag word (setup_search.h); a custom material brings its own:
//
//     constexpr GStageSetup kGlow = {
//         .stage_count = 1,
//         .blend = BlendWith(gfx::Blend::One, gfx::Blend::One),
//         .stages = {{.alpha = Combine(gfx::TexOp::SelectArg1, gfx::kArgTexture, gfx::kArgDiffuse),
//                     .color = Combine(gfx::TexOp::Modulate2x, gfx::kArgTexture, gfx::kArgFactor)}},
//     };
#pragma once

#include <cstdint>

#include "platform/gfx/states.h"

namespace gfx {
class Shader;
}

inline constexpr int kMaterialStages = 6;

// One operation on the colour or on the alpha of a stage. The arguments are gfx::kArg... values.
struct GCombine {
    gfx::TexOp op = {};
    uint32_t arg0 = 0;  // of Lerp, from stage 1 on; 0 leaves the device's as it is
    uint32_t arg1 = 0;
    uint32_t arg2 = 0;
    bool operator==(const GCombine&) const = default;
};

constexpr GCombine Combine(gfx::TexOp op, uint32_t arg1, uint32_t arg2) { return {op, 0, arg1, arg2}; }

// weight * arg1 + (1 - weight) * arg2
constexpr GCombine CombineLerp(uint32_t weight, uint32_t arg1, uint32_t arg2) {
    return {gfx::TexOp::Lerp, weight, arg1, arg2};
}

struct GStage {
    GCombine alpha = {};
    GCombine color = {};
    bool to_temp = false;  // the result goes into the temporary register, not on to the next stage
    bool operator==(const GStage&) const = default;
};

struct GBlend {
    gfx::Blend source = {};
    gfx::Blend dest = {};
    bool enabled = false;
    bool operator==(const GBlend&) const = default;
};

constexpr GBlend BlendWith(gfx::Blend source, gfx::Blend dest) { return {source, dest, true}; }
inline constexpr GBlend kBlendOff = {gfx::Blend::One, gfx::Blend::Zero, false};

struct GStageSetup {
    int stage_count = 0;
    GBlend blend = kBlendOff;
    GStage stages[kMaterialStages] = {};
    uint32_t permutation = 0;  // which variants the search chose, a hexadecimal digit for each

    // Their maker keeps them for as long as the material is used. A pixel shader takes the place of the stages.
    gfx::Shader* pixel_shader = nullptr;
    gfx::Shader* vertex_shader = nullptr;

    bool operator==(const GStageSetup&) const = default;
};

namespace GLib {

// Sends what differs from the setup before, and disables the stages that this one does not use.
void ApplySetup(const GStageSetup& setup);
void ApplyBlend(const GBlend& blend);

// After a reset: forgets what the device had, and sends a setup that draws the vertices' own colour.
void ApplyDefaultSetup();

}  // namespace GLib
