// render/lights.h
//
// World lights: lamps, fires, flashes.
#pragma once

// Switches their device lights off and empties the table.
void light_ClearAll();
