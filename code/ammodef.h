// code/ammodef.h
//
// The kinds of ammunition, from "ammo.def".
#pragma once

// Frees the table. Harmless when there is none.
void ammo_FreeAll();
