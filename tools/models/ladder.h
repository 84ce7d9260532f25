// tools/models/ladder.h
//
// An iron ladder up a wall or a frame to a platform, and what lets soldiers climb it.
#pragma once

#include "tools/models/model_plan.h"

namespace models {

// The wall's face is at that x and looks along +x; above the platform nothing may bar the way. A ladder that is to
// stand on another side is turned about the z axis.
struct LadderPlan {
    float wall, foot, platform;
    float turned = 0;  // degrees
};

Mesh LadderMesh(const LadderPlan& plan, const Level& level);
void MakeClimbable(ModelPlan& model, const LadderPlan& plan);

}  // namespace models
