// tools/models/guns.h
//
// The shapes of the guns, of the grenade and of the medic's kit, as a hand holds them: the origin is in the grip.
// What moves in a clip is added to its bone (tools/models/view_rig.h).
#pragma once

#include "tools/models/model_plan.h"

namespace models {

void AddRifle(Level& level, int sides);
void AddMarksmanRifle(Level& level, int sides);
void AddMachineGun(Level& level, int sides);
void AddPistol(Level& level, int sides);
void AddLauncher(Level& level, int sides);
void AddGrenade(Level& level, int sides);
void AddMedicKit(Level& level, int sides);

}  // namespace models
