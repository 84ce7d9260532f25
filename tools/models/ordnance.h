// tools/models/ordnance.h
//
// The shapes of the knife and of what is launched, thrown and laid, as a hand holds them: the origin is in the grip.
#pragma once

#include "tools/models/model_plan.h"

namespace models {

void AddKnife(Level& level, int sides);
void AddMissileLauncher(Level& level, int sides);
void AddMortar(Level& level, int sides);
void AddFlare(Level& level, int sides);
void AddStone(Level& level, int sides);
void AddSatchel(Level& level, int sides);
void AddClaymore(Level& level, int sides);
void AddMine(Level& level, int sides);
void AddDetonator(Level& level, int sides);
void AddRadio(Level& level, int sides);

}  // namespace models
