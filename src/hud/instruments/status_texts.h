// hud/instruments/status_texts.h
//
// The small texts of the head-up display. Each stands where hud/layout.h says, and knows by itself when it has
// nothing to tell.
#pragma once

#include <string>

#include "core/types.h"
#include "glib/points.h"

struct DCB;

// The soldier
void hud_DrawWeaponName();    // and its ammunition
void hud_DrawRangeReadout();  // of the binoculars
void hud_DrawBreathBar();
void hud_DrawWaypointInfo();

// The game
void hud_DrawConnectionStatus();
void hud_DrawPausedLabel();
void hud_DrawFlagCarrier();
void hud_DrawPlayerCount();
void hud_DrawMissionClock();
void hud_DrawGameInfo();
void hud_DrawTeamLabel();

// The player's square of the map, ending at that place of the virtual screen.
void hud_DrawGridReference(Argb color, GPoint at);

std::string hud_GetWaypointName(const DCB& waypoint);
