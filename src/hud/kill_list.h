// hud/kill_list.h
//
// The list of everybody in a network game, with what he has done so far. It lies over the picture while its player is
// alive, in pages.
#pragma once

// Closes every other overlay.
void client_ToggleKillList();

void client_KillListDraw();

// Turns the page by 1 or -1; behind the last comes the first.
void hud_CyclePage(int step);
