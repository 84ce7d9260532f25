// characters/ground.cpp
#include "characters/ground.h"

#include "ai/route.h"
#include "characters/soldier/body.h"
#include "code/classes/movers.h"
#include "code/objects/carrying.h"
#include "code/objects/frames.h"
#include "render/models/gpm_model.h"
#include "weapons/hull_traces.h"
#include "weapons/rounds.h"

namespace {

constexpr int32_t kWithinReach = math_Metres(3);
constexpr int32_t kJustAbove = 0x1000;

constexpr int32_t kProbeAhead = math_Metres(5.5), kProbeAside = kProbeAhead / 4;
constexpr int32_t kProbeAbove = math_Metres(2.5);    // enough for a wreck that has dug itself into a steep hill
constexpr int32_t kProbeBelowBase = math_Metres(2);  // a probe that finds nothing answers its end
constexpr int32_t kMostRise = math_Metres(10), kAnglePerRise = 1024;

// It goes with what it lies on, and falls again when that is destroyed; but not off a wreck.
MoveFn RestingRoutine(const DCB& item) {
    if (!item.parent && dcb_IsGameFlag(item)) return nullptr;
    return item.parent && item.parent->flags.Has(DcbFlag::kDead) ? move_FollowLink : move_Generic;
}

}  // namespace

bool obj_IsAboveGround(const DCB& object, FixVec3 position) {
    return position.z - ai_GroundHeightAt(position, object, 0) <= kWithinReach;
}

void item_FallStep(DCB& item) {
    item.prev_loc = item.loc;
    item.vel.z -= kRoundGravity;
    const SurfaceBelow below =
        collide_TraceSegment(item.loc.pos + FixVec3{0, 0, kJustAbove}, &item, item.flags.Has(DcbFlag::kIndoors));

    if (below.height < item.loc.pos.z + item.vel.z) {
        item.loc.pos += item.vel;
    } else {
        item.loc.pos.z = below.height;
        item.parent = below.object;
        item.vel = {};
        item.move_fn = RestingRoutine(item);
    }
    item.mat = dcb_BuildMatrix(item);
}

GroundTilt obj_SampleGroundTilt(DCB& object) {
    const GpmModel* model = dcb_Model(object);
    const int32_t base = model ? std::min(model->collision.box.min.z, 0) : 0;
    const int32_t depth = kProbeAbove - base + kProbeBelowBase;
    const auto height = [&](int32_t yaw, int32_t reach) {
        return objhull_DropTest2(object, math_AlongYaw(object.loc.yaw + yaw, reach) + FixVec3{0, 0, kProbeAbove},
                                 depth);
    };
    const int32_t ahead = height(0, kProbeAhead), behind = height(kHalfTurn, kProbeAhead);
    const int32_t left = height(kQuarterTurn, kProbeAside), right = height(-kQuarterTurn, kProbeAside);
    return {.height = static_cast<int32_t>((int64_t{ahead} + behind + left + right + 2) / 4) - base / 256 * 240,
            .pitch = std::clamp(ahead - behind, -kMostRise, kMostRise) * kAnglePerRise,
            .roll = std::clamp(left - right, -kMostRise / 4, kMostRise / 4) * kAnglePerRise * 4};
}
