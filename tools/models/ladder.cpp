// tools/models/ladder.cpp
#include "tools/models/ladder.h"

namespace models {
namespace {

constexpr float kHalfWidth = 0.3f, kRungStep = 0.3f, kHandrail = 0.9f;
constexpr float kOffWall = 0.1f;

// Who stands on the platform has to touch the ladder's volume; he then hangs a metre below its end, where the wall
// must still hold him off.
constexpr float kEndAbovePlatform = 0.55f;

// A climber presses a quarter of a metre into what is before him.
constexpr float kGuard = 0.3f;

}  // namespace

Mesh LadderMesh(const LadderPlan& plan, const Level& level) {
    const int sides = level.Sides(6);
    const float x = plan.wall + kOffWall, top = plan.platform + kHandrail;
    Mesh ladder = Rod({{x, kHalfWidth, plan.foot},
                       {x, kHalfWidth, top},
                       {plan.wall - 0.3f, kHalfWidth + 0.2f, top},
                       {plan.wall - 0.3f, kHalfWidth + 0.2f, plan.platform}},
                      0.025f, sides)
                      .BothSides();
    for (float z = kRungStep; level.index == 0 && z < plan.platform; z += kRungStep)
        ladder += Tube({x, -kHalfWidth, z}, {x, kHalfWidth, z}, 0.018f, 0.018f, sides);
    return ladder.Turned(Axis::kZ, plan.turned);
}

void MakeClimbable(ModelPlan& model, const LadderPlan& plan) {
    const float end = plan.platform + kEndAbovePlatform;
    const auto side = [&](float x) -> Ring {
        return {{x, -kHalfWidth, 0}, {x, kHalfWidth, 0}, {x, kHalfWidth, end}, {x, -kHalfWidth, end}};
    };
    const Mesh guard = Box({plan.wall, -kHalfWidth, plan.foot}, {plan.wall + kGuard, kHalfWidth, plan.platform});
    // A climber faces the volume's first side, so that is the outer one.
    const Mesh climbed = Loft({side(plan.wall + kGuard + 0.1f), side(plan.wall)});
    model.AddGuard(guard.Turned(Axis::kZ, plan.turned));
    model.volumes.push_back({climbed.Turned(Axis::kZ, plan.turned), 0, GpmVolumeKind::kLadder, 0});
}

}  // namespace models
