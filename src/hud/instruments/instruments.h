// hud/instruments/instruments.h
//
// The bars, icons and diagrams that show how the viewed soldier is and what he holds. Each reads HudContext, stands
// where hud/layout.h says, and draws nothing when it has nothing to show. hud_DrawPanels chooses among them.
#pragma once

#include "core/types.h"

struct DCB;

void hud_DrawPanels();

// Good, middling or bad, by its hit points.
Argb hud_HealthColor(const DCB& object);

// Bars
void hud_DrawHealthBar();
void hud_DrawHeatBar();
void hud_DrawPowerBar();  // of a throw
void hud_DrawHeightGauge();

// Icons. The first four light up when what they show changes.
void hud_DrawWeaponIcon();
void hud_DrawVehicleIcon();  // and its gear
void hud_DrawStanceIcons();
void hud_DrawClip();
void hud_DrawGearIcons();  // parachute and armour
void hud_DrawCarriedIcon();
void hud_ResetIconFades();

// Places
void hud_DrawCrewPanel();
void hud_DrawSlotBar();
