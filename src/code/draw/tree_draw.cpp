// code/draw/tree_draw.cpp
//
// A tree's crown tosses in a rotor's wash.
#include <numbers>

#include "code/dcb.h"
#include "code/draw/draw_classes.h"
#include "code/objects/frames.h"
#include "core/math/math.h"
#include "core/math/math_float.h"
#include "effects/wash.h"
#include "picture/scene/object_passes.h"
#include "render/drawing/drawlist.h"
#include "render/models/gpm_model.h"
#include "render/models/sub_objects.h"
#include "session/session.h"

namespace {

constexpr size_t kCrown = 1;
constexpr int32_t kCrownHeight = 2 * kFixOne;
constexpr float kPushPerForce = 0.25f;  // metres: farther, and the crown leaves its trunk

// Each gust sets in at a force of its own, and has a pace of its own.
struct Gust {
    uint32_t pace;  // angle in a tick
    int damping;    // a shift
    int32_t onset, most;

    int32_t At(uint32_t phase, int32_t force) const {
        const int32_t swing = math_SinCos(static_cast<int32_t>(phase * pace)).sin >> damping;
        return math_MulFixRound(swing, std::clamp(force - onset, 0, most));
    }
};
constexpr Gust kQuickTwist = {0xE000000, 11, 0, 0xC000};
constexpr Gust kNod = {0xB000000, 10, 0x3000, 0x4000};
constexpr Gust kLean = {0x8000000, 10, 0x6000, 0x4000};
constexpr Gust kWideTwist = {0x5000000, 9, 0x9000, 0x4000};
constexpr Gust kSlowTwist = {0x2000000, 12, 0, INT32_MAX};

float Radians(int32_t swing) { return math_FixToFloat(swing >> 2) * 2 * std::numbers::pi_v<float>; }

Mat4 TossedCrown(const Mat4& tree, Vec3 pivot, FixVec3 place, const WashForce& wash) {
    const uint32_t phase = static_cast<uint32_t>((place.x >> 14) + (place.y >> 14) + (place.z >> 14)) + gameTick;
    const auto swing = [&](const Gust& gust) { return gust.At(phase, wash.falloff); };
    const Vec3 push = math_VecToD3D(wash.direction) * (kPushPerForce * math_FixToFloat(wash.falloff));

    Mat4 crown = mat4_Translation(-pivot);
    for (const Mat4& next : {mat4_RotationY(Radians(swing(kQuickTwist) + swing(kWideTwist) + swing(kSlowTwist))),
                             mat4_RotationX(Radians(swing(kNod))), mat4_RotationZ(Radians(swing(kLean))),
                             mat4_Translation(pivot), tree, mat4_Translation(push)}) {
        crown = math_MatMulF(next, crown);
    }
    return crown;
}

}  // namespace

void objdraw_DrawTree(GpmRModel& mesh, uint32_t draw_flags, DCB& tree, int) {
    objdraw_SetControlRegisters(tree);
    const std::span<Mat4> matrices =
        objdraw_WholeMatrices(mesh, dcb_CurrentMatrix(tree), tree.hidden_parts | HiddenRooms);
    if (matrices.size() > kCrown && !IsHiddenPart(matrices[kCrown])) {
        if (const std::optional<WashForce> wash = wash_PointForce(tree.loc.pos + FixVec3{0, 0, kCrownHeight})) {
            matrices[kCrown] = TossedCrown(matrices[kCrown], mesh.sub_objects[kCrown].pivot, tree.loc.pos, *wash);
        }
    }
    drawlist_DrawModel(&mesh, 0, SceneDrawList, matrices, nullptr, draw_flags);
}
