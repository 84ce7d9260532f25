// tools/models/lookout.cpp
//
// A squat stone tower with a parapet, and an iron ladder up its open side.
#include "tools/models/recipes.h"

namespace models {
namespace {

constexpr float kHalf = 1.6f;
constexpr float kFoundation = -1, kPlatform = 5, kParapet = 5.9f;
constexpr float kLadderHalfWidth = 0.3f, kRungStep = 0.3f;
constexpr float kLadderX = kHalf + 0.1f;

// Who stands on the platform has to touch the ladder's volume; he then hangs a metre below its end, where the wall
// must still hold him off.
constexpr float kLadderEnd = kPlatform + 0.55f;

// A climber presses a quarter of a metre into what is before him.
constexpr float kGuardX = kLadderX + 0.2f;

Mesh Ladder(const Level& level) {
    const int sides = level.Sides(6);
    Mesh ladder = Rod({{kLadderX, kLadderHalfWidth, kFoundation},
                       {kLadderX, kLadderHalfWidth, kParapet},
                       {kHalf - 0.3f, kLadderHalfWidth + 0.2f, kParapet},
                       {kHalf - 0.3f, kLadderHalfWidth + 0.2f, kPlatform}},
                      0.025f, sides)
                      .BothSides();
    if (level.index > 0) return ladder;
    for (float z = kRungStep; z < kPlatform; z += kRungStep) {
        ladder += Tube({kLadderX, -kLadderHalfWidth, z}, {kLadderX, kLadderHalfWidth, z}, 0.018f, 0.018f, sides);
    }
    return ladder;
}

// A climber faces the volume's first side, so that is the outer one.
Mesh ClimbVolume() {
    const auto side = [](float x) -> Ring {
        return {{x, -kLadderHalfWidth, 0},
                {x, kLadderHalfWidth, 0},
                {x, kLadderHalfWidth, kLadderEnd},
                {x, -kLadderHalfWidth, kLadderEnd}};
    };
    return Loft({side(kGuardX + 0.1f), side(kHalf)});
}

}  // namespace

ModelPlan Lookout() {
    ModelPlan tower("lookout", "gnrc");
    const Mesh shaft = Box({-kHalf, -kHalf, kFoundation}, {kHalf, kHalf, kPlatform});
    const Mesh back = Box({-kHalf, -kHalf, kPlatform}, {0.3f - kHalf, kHalf, kParapet});
    const Mesh side = Box({0.3f - kHalf, kHalf - 0.3f, kPlatform}, {kHalf, kHalf, kParapet});
    for (Level& level : tower.AddLevels({30, 0})) {
        level.Add(kStonework, shaft + back + side.BothSides());
        level.Add(kIron, Ladder(level).Smooth());
    }
    for (const Mesh& solid : {shaft, back, side, side.Mirrored()}) tower.AddSolid(SurfaceKind::kStone, solid);
    const Mesh guard = Box({kHalf, -kLadderHalfWidth, kFoundation}, {kGuardX, kLadderHalfWidth, kPlatform});
    tower.volumes.push_back({guard, 0, GpmVolumeKind::kPlain, 0});
    tower.volumes.push_back({ClimbVolume(), 0, GpmVolumeKind::kLadder, 0});
    return tower;
}

}  // namespace models
