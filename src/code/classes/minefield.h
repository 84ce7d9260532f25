// code/classes/minefield.h
//
// The class "lndm": one object for up to 14 mines, which lie on the ground under the user points "small", "large",
// "smlmarked" and "lrgmarked" of its model. Small ones go off as its item's "ammo_closeattack", large ones as its
// "ammo_marker3". The model itself is never drawn: a marked mine shows the item's "husk" if it is small, else its
// "huskfinal". The bit of a mine that has gone off is set in `hidden_parts`; with the last one the field goes.
#pragma once

#include "code/classtables.h"

void lndm_Init(DCB& field);
void lndm_Think(DCB& field, ThinkEvent event, const ObjectHit& hit);
void lndm_Draw(GpmRModel& mesh, uint32_t draw_flags, DCB& field, int level);
