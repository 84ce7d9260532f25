// tools/models/lookout.cpp
//
// A squat stone tower with a parapet, and an iron ladder up its open side.
#include "tools/models/ladder.h"
#include "tools/models/recipes.h"

namespace models {
namespace {

constexpr float kHalf = 1.6f;
constexpr float kFoundation = -1, kPlatform = 5, kParapet = 5.9f;
constexpr LadderPlan kLadder = {.wall = kHalf, .foot = kFoundation, .platform = kPlatform};

}  // namespace

ModelPlan Lookout() {
    ModelPlan tower("lookout", "gnrc");
    const Mesh shaft = Box({-kHalf, -kHalf, kFoundation}, {kHalf, kHalf, kPlatform});
    const Mesh back = Box({-kHalf, -kHalf, kPlatform}, {0.3f - kHalf, kHalf, kParapet});
    const Mesh side = Box({0.3f - kHalf, kHalf - 0.3f, kPlatform}, {kHalf, kHalf, kParapet});
    for (Level& level : tower.AddLevels({30, 0})) {
        level.Add(kStonework, shaft + back + side.BothSides());
        level.Add(kIron, LadderMesh(kLadder, level).Smooth());
    }
    for (const Mesh& solid : {shaft, back, side, side.Mirrored()}) tower.AddSolid(SurfaceKind::kStone, solid);
    MakeClimbable(tower, kLadder);
    return tower;
}

}  // namespace models
