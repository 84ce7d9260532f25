// hud/cockpit.h
//
// What the head-up display draws as models, in the world's space. Both leave the view as they found it.
#pragma once

// The instrument of "hudfx.def" before the camera, and down the left side an icon for each power-up that he holds.
void hud_DrawInstrumentModel();

// The screen in the cockpit of the vehicle that he rides.
void hud_DrawVehicleDisplay();
