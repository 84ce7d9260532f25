// weapons/player/aim.h
//
// The local player's weapon at the hip and at the eye: raising and lowering it, its zoom and its zero, and what the
// frame and the display ask about its optics. Without a soldier or a weapon nothing happens, and the answers are false.
#pragma once

#include <cstdint>

// His key: raises the weapon to the eye, or lowers it. Nothing while it is on its way, in the air or in the water.
void player_ToggleAim();

// Up only where he can use it: not in the air or in the water, not at the wheel, and a scope not on the move.
// LocalPlayer.aimed is set when it has arrived there. Down always, but for a weapon that is nowhere else.
void player_RaiseAim();
void player_LowerAim();

// Moves the first-person weapon up into view, or down out of it.
void player_StartGunRaise(bool raise);

// Forgets a movement to or from the eye, and puts the binoculars away.
void player_ResetAim();

// Whether it is on its way to the eye, or from it.
bool player_IsAimMoving();

// Whether it is at the eye, or on its way there.
bool player_IsAimUp();

// Both work only while he looks through the optic.
void player_StepZoom(int32_t step);
void player_StepZero(int32_t step);

// The magnification: 1 or more.
int32_t player_GetZoomLevel();

// What that makes of kUnaidedFov.
int32_t player_ZoomedFov();

// Once a tick: raised sights narrow the view, and without them it is as wide as the mission has it.
void player_UpdateFieldOfView();

// Whether he looks through a "Scoped" weapon's optic, or over a "Sighted" one's sights.
bool player_GetWeaponZoom();
bool player_GetScopeZoom();

// Whether the weapon's model stays before his eye when it is aimed, in place of the sight marks.
bool player_WeaponFlagCheck();

// Whether he is reloading a weapon that leaves his eye for it.
bool player_IsReloading();

// The kinds of optic: "Thermal", "Monitor" and "Inset".
bool player_UsesHeatSight();
bool player_UsesMonitorSight();
bool player_UsesInsetSight();

// Chooses how far beside the aim the binoculars look.
void player_PickViewJitter();
