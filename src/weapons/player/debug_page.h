// weapons/player/debug_page.h
//
// The debug screen's page about the local player's weapon and the rounds in flight.
#pragma once

// Draws nothing without a soldier or a slot.
void weapon_DebugDump();
