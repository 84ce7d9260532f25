// tools/models/recipes.h
//
// The sample game's models. Each is written to the archive under its plan's name; to add one, write its recipe and
// give it a row in tools/models/sample_models.cpp. Origins stand on the ground unless it is said otherwise.
#pragma once

#include "tools/models/model_plan.h"

namespace models {

using Recipe = ModelPlan (*)();
std::vector<ModelPlan> AllPlans();  // of those below

// People, with their origin in the pelvis, 0.95 m above their soles

ModelPlan Soldier();
ModelPlan EnemySoldier();
ModelPlan SkinnedSoldier();

// For computer soldiers: "guard" or "raider" and the name of the weapon in his hand.
std::vector<ModelPlan> ArmedSoldiers();

// The heads and bodies of which "Avatars.def" makes players.
std::vector<ModelPlan> PlayersPieces();

// What is drawn with a soldier

ModelPlan Canopy();      // origin in his pelvis
ModelPlan Goggles();     // origin between his eyes
ModelPlan Binoculars();  // origin in his left hand
ModelPlan ParachutePack();
ModelPlan BodyArmour();

// Weapons, with their origin in the grip

// Those of the table in tools/models/weapons.cpp: as others see them, and as "NAME1p" before their owner's camera.
ModelPlan HeldWeapon(std::string_view name);
ModelPlan FirstPersonWeapon(std::string_view name);
std::vector<ModelPlan> HeldWeapons();  // all of both kinds

ModelPlan GuardArms();
ModelPlan RaiderArms();
ModelPlan Rocket();  // in flight; origin in its middle

// Ordnance in flight, and charges as they lie

ModelPlan Shell();
ModelPlan BurningFlare();
ModelPlan ThrownStone();
ModelPlan LaidSatchel();
ModelPlan LaidClaymore();
ModelPlan LaidMine();

// Vehicles

ModelPlan Car();
ModelPlan Truck();
ModelPlan Motorbike();
ModelPlan Amphibian();
ModelPlan Train();
ModelPlan Tank();
ModelPlan TankHull();
ModelPlan TankTurret();
ModelPlan SwivelGun();
ModelPlan Boat();        // origin at the waterline
ModelPlan Helicopter();  // origin in the cabin, 1.3 m above its skids
ModelPlan Gunship();     // likewise
ModelPlan Transport();   // origin under the rotor, 2.72 m above the ground
ModelPlan TroopCarrier();
ModelPlan Aeroplane();  // origin in the cockpit, 1.5 m above its wheels

// Only shown in the menus' item database, after whose files they are named.
ModelPlan Buggy();
ModelPlan Quad();
ModelPlan EstateCar();
ModelPlan Dinghy();  // origin at the waterline

// The wreck "NAME_x", whose parts from 1 to `loose_parts` may fly off.
ModelPlan BurntOut(const ModelPlan& whole, int loose_parts);

// What stands about

ModelPlan House();
ModelPlan RelayStation();
ModelPlan YardWall();
ModelPlan GlazedWall();
ModelPlan GlassShelter();
ModelPlan Lookout();      // with a ladder on its +x side
ModelPlan Armoury();      // a tent, open towards +x
ModelPlan MotorPool();    // a pad to stand on; what he calls for comes to its +x side
ModelPlan RearmingPad();  // a vehicle's guns are filled up on it
ModelPlan Coaster();      // origin at the waterline; she lies with her left side at a quay
ModelPlan Container();
ModelPlan Crate();
ModelPlan BurstCrate();
ModelPlan Barrel();
ModelPlan LampPost();
ModelPlan StreetLight();
ModelPlan Pine();
ModelPlan Oak();

// Things that can be brought down, and their wrecks

ModelPlan Hut();
ModelPlan FallingHut();
ModelPlan FallenHut();
ModelPlan Shed();
ModelPlan ShedRuin();
ModelPlan RadioMast();
ModelPlan RadioMastWreck();
ModelPlan Watchtower();
ModelPlan CraneBase();  // origin 5 m above the ground
ModelPlan CraneBaseWreck();
ModelPlan CraneTop();  // origin in the slewing ring, 11 m above the ground
ModelPlan CraneTopWreck();
ModelPlan Palm();
ModelPlan Stump();

// Things that move or do something

ModelPlan Gate();
ModelPlan LiftPlatform();
ModelPlan LiftFrame();
ModelPlan DropTargets();
ModelPlan GunPost();
ModelPlan GunPostWreck();
ModelPlan SpottingScope();
ModelPlan Generator();
ModelPlan GeneratorWreck();
ModelPlan SteamVent();

// What can be picked up, and what had better not be

ModelPlan FirstAidBox();
ModelPlan AmmoBox();
ModelPlan WeaponCase();
ModelPlan DispatchCase();
ModelPlan BlueFlag();
ModelPlan RedFlag();
ModelPlan PaleFlag();
ModelPlan BlueFlagStand();
ModelPlan RedFlagStand();
ModelPlan Outpost();
ModelPlan Minefield();
ModelPlan SmallMineMarker();
ModelPlan LargeMineMarker();
ModelPlan MineSign();
ModelPlan BrokenMineSign();

// The terrain's foliage

ModelPlan Boulder();
ModelPlan Grass();
ModelPlan Bush();

// The sky, drawn 64 m from the eye

ModelPlan Sun();
ModelPlan Moon();
ModelPlan SunGlare();
ModelPlan Star();
ModelPlan PointOfLight();

}  // namespace models
