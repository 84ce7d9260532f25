// glib/materials/tex_gen.cpp
//
// Where the stages take their texture coordinates from.
#include "glib/device/render_states.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"

namespace {

// Chooses which coordinates a stage reads and how many of them its texture matrix yields, then
// sends both to the device. SetTexGen looks the pair up through SourceOf only when the stage's
// mode differs from the one in g_modes. ForceTexGen empties that record, so the next call for a
// stage sends its mode again.
struct Source {
    uint32_t coordinates;
    uint32_t transform;
};

// As Direct3D does it, the first two of the three coordinates are divided by the third.
constexpr uint32_t kProjected = gfx::kTransformCount3 | gfx::kTransformProjected;

// What the device was last sent; nothing where that is not known.
std::array<std::optional<GTexGen>, kMaterialStages> g_modes;

Source SourceOf(GTexGen mode, uint32_t own_set) {
    switch (mode) {
        case GTexGen::Set0: return {0, gfx::kTransformOff};
        case GTexGen::Set1: return {1, gfx::kTransformOff};
        case GTexGen::Set2: return {2, gfx::kTransformOff};
        case GTexGen::Set3: return {3, gfx::kTransformOff};
        case GTexGen::Set0To2D: return {0, gfx::kTransformCount2};
        case GTexGen::Set1To2D: return {1, gfx::kTransformCount2};
        case GTexGen::OwnSet2D: return {own_set, gfx::kTransformCount2};
        case GTexGen::OwnSet3D: return {own_set, gfx::kTransformCount3};
        case GTexGen::Position2D: return {gfx::kCoordCameraPosition, gfx::kTransformCount2};
        case GTexGen::Position3D: return {gfx::kCoordCameraPosition, gfx::kTransformCount3};
        case GTexGen::PositionProjected: return {gfx::kCoordCameraPosition, kProjected};
        case GTexGen::Reflection2D: return {gfx::kCoordCameraReflection, gfx::kTransformCount2};
        case GTexGen::Reflection3D: return {gfx::kCoordCameraReflection, gfx::kTransformCount3};
        case GTexGen::ReflectionProjected: return {gfx::kCoordCameraReflection, kProjected};
        // Any other mode reads the set with the stage's own number, untransformed: stage 2 reads
        // set 2.
        default: return {own_set, gfx::kTransformOff};
    }
}

}  // namespace

void GLib::SetTexGen(int stage, GTexGen mode, const Mat4* matrix) {
    gfx::Device* device = GetDevice();
    if (!device || stage < 0 || stage >= kMaterialStages) return;
    if (g_modes[stage] != mode) {
        const Source source = SourceOf(mode, stage);
        device->SetStage(stage, gfx::TS::TexCoordIndex, source.coordinates);
        device->SetStage(stage, gfx::TS::TextureTransformFlags, source.transform);
        g_modes[stage] = mode;
    }
    // The matrix is not compared with an earlier one but sent on each call, since it can change
    // while the mode stays. Null leaves the stage's transform as it was.
    if (matrix) device->SetTransform(gfx::TextureXf(stage), *matrix);
}

void Ghw::ForceTexGen() { g_modes = {}; }
