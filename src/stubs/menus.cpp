// stubs/menus.cpp
//
// Stands in for menus/ until it is built.
#include "menus/key_list.h"
#include "menus/mission_list.h"
#include "menus/weapon_list.h"

void keys_BuildList() {}
void wpndef_Load() {}

int missionlist_Build() { return 0; }
void missionlist_Free() {}
void hiscore_Load() {}
