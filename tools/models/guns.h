// tools/models/guns.h
//
// The shapes of the guns, of the grenade and of the medic's kit, as a hand holds them: the origin is in the grip.
// What moves in a clip is added to its bone (tools/models/view_rig.h).
#pragma once

#include "tools/models/model_plan.h"

namespace models {

// What tells the rifles of one pattern apart; distances are from the grip.
struct RifleStyle {
    Paint furniture;
    float handguard_end, muzzle;
    bool solid_stock = false;  // the raiders' always have one
    bool scope = false;        // in place of the reflex sight
    bool launcher = false;     // for grenades, under the barrel
};
void AddGuardRifle(Level& level, int sides, const RifleStyle& style);
void AddRaiderRifle(Level& level, int sides, const RifleStyle& style);

struct BoltRifleStyle {
    Paint stock;
    float muzzle;
    bool heavy = false;  // with a bipod
};
void AddBoltRifle(Level& level, int sides, const BoltRifleStyle& style);

struct PistolStyle {
    Paint slide, grip;
};
void AddPistol(Level& level, int sides, const PistolStyle& style);
void AddRevolver(Level& level, int sides);

void AddShotgun(Level& level, int sides);
void AddMachineGun(Level& level, int sides, const Paint& furniture);
void AddLauncher(Level& level, int sides);
void AddRaiderLauncher(Level& level, int sides);
void AddGrenade(Level& level, int sides);
void AddMedicKit(Level& level, int sides);

}  // namespace models
