// server/rules/zones.h
//
// The zones of the game types (markers "Capture Zone"): who stands in one, and how long it has been held.
#pragma once

// Once a tick. A team holds the zone while only its own soldiers are there.
void server_TickZones();
