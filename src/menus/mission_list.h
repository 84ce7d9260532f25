// menus/mission_list.h
//
// The missions that can be chosen, with their high scores.
#pragma once

// Answers how many there are.
int missionlist_Build();
void missionlist_Free();

// Reads "hiscore.txt" into the list.
void hiscore_Load();
