// weapons/ordnance/classes.h
//
// The routines that ord_RegisterClasses puts into the class tables. A mission may place an item of such a class as an
// ordinary object; the routines that work on a round leave that alone.
#pragma once

#include "code/classtables.h"
#include "weapons/ordnance.h"

// missiles.cpp
void ord_InitRocket(RoundSlot& round);
void ord_InitStinger(RoundSlot& round);
void ord_InitJavelin(RoundSlot& round);
void ord_MoveRocket(RoundSlot& round);
void ord_MoveStinger(RoundSlot& round);
void ord_MoveHellfire(RoundSlot& round);
void ord_MoveJavelin(RoundSlot& round);

// missile_messages.cpp
bool ord_NetPackMissile(StateStream& stream);
void ord_SendState(RoundSlot& round, MissileNews news);  // only the host of a network game does

// artillery.cpp
void ord_MoveBarrage(RoundSlot& round);
void ord_MoveShell(DCB& object);
void ord_PreviewShell(RoundSlot& shell);  // the same step without damage, effect or sound

// flares.cpp
void ord_InitAirFlare(RoundSlot& round);
void ord_InitGroundFlare(RoundSlot& round);
void ord_MoveFlare(RoundSlot& round);

// thrown.cpp
void ord_InitSpinning(RoundSlot& round);
void ord_InitClaymore(RoundSlot& round);
void ord_MoveGrenade(RoundSlot& round);
void ord_MoveRock(RoundSlot& round);
void ord_MoveSatchel(RoundSlot& round);
void ord_MoveClaymore(RoundSlot& round);

// charges.cpp
void ord_PlaceCharge(RoundSlot& round, int most_per_owner);  // it has come to rest
void ord_AiSatchel(DCB& charge, ThinkEvent event, const ObjectHit&);
void ord_AiClaymore(DCB& charge, ThinkEvent event, const ObjectHit&);
void ord_AiVehicleMine(DCB& charge, ThinkEvent event, const ObjectHit&);

// Shows an explosion below the water level: on the surface, and when it is deep also where it is.
struct AMMODEF;
void ord_ShowBlastInWater(const AMMODEF& ammo, FixVec3 position);

// squib.cpp
void ord_InitSquib(DCB& squib);
void ord_AiSquib(DCB& squib, ThinkEvent event, const ObjectHit&);
void ord_MoveSquib(DCB& walker);
