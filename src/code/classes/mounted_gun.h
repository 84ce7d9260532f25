// code/classes/mounted_gun.h
//
// The class "ewep": a gun on a stand or on a vehicle's mount, which a soldier mans through its seat "UseGun". Its slot
// and its barrels are in code/weapons/mounted_weapon.h.
#pragma once

#include "code/classtables.h"

void mountgun_Bind(DCB& gun);

// Follows its mount, keeps barrel and gunner within the limits, and runs the fire loop and the barrels' spin.
void mountgun_Frame(DCB& gun);

// Turns the barrel after the gunner's view, and is destroyed when its hit points are gone.
void ewep_Think(DCB& gun, ThinkEvent event, const ObjectHit& hit);

// Sets the control registers of its barrel's angles, spin and heat.
void ewep_PreRender(const DCB& gun);

void ewep_Draw(GpmRModel& mesh, uint32_t draw_flags, DCB& gun, int level);
