// tools/models/lookout.cpp
//
// A squat stone tower with a parapet, and an iron ladder up its open side.
#include "tools/models/ladder.h"
#include "tools/models/recipes.h"

namespace models {
namespace {

// Builds the plan of one model from boxes that all derive from a few measures. The same boxes
// serve as the visible stonework and as the solids, and the same ladder plan gives both the iron
// mesh and the climbable volume, so a changed measure moves what is seen and what is touched
// together.
constexpr float kHalf = 1.6f;
constexpr float kFoundation = -1, kPlatform = 5, kParapet = 5.9f;
constexpr LadderPlan kLadder = {.wall = kHalf, .foot = kFoundation, .platform = kPlatform};

}  // namespace

ModelPlan Lookout() {
    ModelPlan tower("lookout", "gnrc");
    const Mesh shaft = Box({-kHalf, -kHalf, kFoundation}, {kHalf, kHalf, kPlatform});
    const Mesh back = Box({-kHalf, -kHalf, kPlatform}, {0.3f - kHalf, kHalf, kParapet});
    const Mesh side = Box({0.3f - kHalf, kHalf - 0.3f, kPlatform}, {kHalf, kHalf, kParapet});
    const auto course = [](float from, float to, float out) {
        // The front stands out by only 0.01, well short of the ladder's rods, which are 0.1 off
        // the wall.
        return Box({-kHalf - out, -kHalf - out, from}, {kHalf + 0.01f, kHalf + out, to});  // behind the ladder
    };
    const Mesh coping =
        Box({-kHalf - 0.1f, -kHalf - 0.1f, kParapet}, {0.35f - kHalf, kHalf + 0.1f, kParapet + 0.1f}) +
        Box({0.35f - kHalf, kHalf - 0.35f, kParapet}, {kHalf, kHalf + 0.1f, kParapet + 0.1f}).BothSides();
    const Mesh slit = Box({-kHalf - 0.01f, -0.11f, 0}, {-kHalf, 0.11f, 0.9f});
    // Back and both sides get slits; the front belongs to the ladder.
    const Mesh slits = slit + slit.Turned(Axis::kZ, 90) + slit.Turned(Axis::kZ, -90);
    for (Level& level : tower.AddLevels({30, 0})) {
        level.Add(kStonework, shaft + back + side.BothSides());
        level.Add(kConcrete, course(kFoundation, 0.5f, 0.15f) + course(2.5f, 2.65f, 0.06f) +
                                 course(kPlatform - 0.25f, kPlatform - 0.01f, 0.12f) + coping);
        level.Add(kRubber, slits.Moved({0, 0, 1.1f}) + slits.Moved({0, 0, 3.3f}));
        level.Add(kIron, LadderMesh(kLadder, level).Smooth());
    }
    // The parapet's two sides go in one by one, so that each solid remains a single box.
    for (const Mesh& solid : {shaft, back, side, side.Mirrored()}) tower.AddSolid(SurfaceKind::kStone, solid);
    MakeClimbable(tower, kLadder);
    return tower;
}

}  // namespace models
