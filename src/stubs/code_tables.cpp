// stubs/code_tables.cpp
//
// Stands in for the tables of code/ that start-up and shutdown touch and that are not built yet.
#include "code/items/item_models.h"
#include "code/object_draw.h"
#include "code/powerup.h"

void dcb_EnableItemType(int) {}

void powerup_InitClass(ItemDefS&) {}
void powerup_FreeDefs() {}

void objdraw_InitFixedMatrixA() {}
void objdraw_InitFixedMatrixB() {}
