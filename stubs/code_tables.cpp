// stubs/code_tables.cpp
//
// Stands in for the tables of code/ that start-up and shutdown touch and that are not built yet.
#include "code/ammodef.h"
#include "code/object_draw.h"
#include "code/powerup.h"

void ammo_FreeAll() {}
void powerup_FreeDefs() {}

void objdraw_InitFixedMatrixA() {}
void objdraw_InitFixedMatrixB() {}
