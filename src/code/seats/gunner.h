// code/seats/gunner.h
//
// The soldier at a mounted gun: how he takes it over, where he stands and what he sees.
#pragma once

#include "core/types.h"

struct DCB;
struct InvSlot;

// Makes him the gunner; his own weapon waits in `prev_slot`. A client does so only with `host_decided`. False when he
// is refused.
bool objwpn_SetOccupant(DCB& gun, DCB& rider, int point, bool host_decided);

// Puts his body behind the gun, in every tick that he mans it. His view stays his own.
void objwpn_PlaceGunner(DCB& gunner, DCB& gun);

// The camera of a rider: the gun's, when he sits at one that has the point "CAMERA".
Placement objwpn_GunnerView(DCB& rider);

// Nobody's hands are on the slot any more: what it is waiting for is cut short, and its flash goes out.
void objwpn_LetGo(InvSlot& slot);
