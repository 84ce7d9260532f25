// tools/models/cockpits.h
//
// Where the crew of a vehicle sits, and what it has before it. All but the seats belongs into the finest level only, as
// nobody sees it from afar.
#pragma once

#include "tools/models/model_plan.h"

namespace models {

Mesh Seat(const Level& level, Vec3 rider);  // whose pelvis is there

// As many dials as there is room for, on a board that leans away from the crew.
void AddInstruments(Level& level, Vec3 middle, float half_width);

Mesh SteeringWheel(Vec3 middle);  // with its column

// A helicopter's, between the pilot's knees.
Mesh ControlStick(Vec3 foot);

}  // namespace models
