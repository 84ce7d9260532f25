// terrain/sky/time_of_day.h
//
// Runs the environment (terrain/sky/env_def.h) in time. A mission's start sets the clock and its rate, then calls
// env_ResetTargets and env_SnapToTargets; every tick calls env_Tick, and every view env_ApplyLighting.
// Plain fields of EnvDef are read and written directly; the setters here are those that do more.
#pragma once

#include <optional>

#include "terrain/sky/env_def.h"

// Makes the files' values the targets, and ends quakes, lightning and dimming.
void env_ResetTargets();

// Puts everything at its target and runs 255 ticks to fill the flicker tables, so the clock moves on a little.
void env_SnapToTargets();

void env_Tick();

// The clock

// Any number of hours x 2^24 is wrapped into the day. With keyframes the colours follow at once.
void env_SetTime(int32_t clock);

// The same for a jump in time: the ground's light and shadows follow at once.
void env_JumpToTime(int32_t clock);

// Real minutes for a day, at least 60; 0 stops the clock.
void env_SetTodRate(int32_t minutes);
int32_t env_TodRate();

// Unit vectors towards the sun, the moon, and the one of them that gives the light.

FixVec3 env_SunDirection();
FixVec3 env_MoonDirection();
FixVec3 env_LightDirectionFixed();

// The same in the device's axes.
Vec3 env_SunDirectionF();
Vec3 env_MoonDirectionF();
Vec3 env_LightDirection();

// A view

// Hands fog, brightness and what else it asks of the environment to the renderer. The heat sight sees grey fog.
void env_ApplyLighting(bool under_water, bool grey_fog);

// Once a tick, when the camera stands: the local player's eye gets used to the light that he looks into.
void env_AdaptEye();

// How far one can see, 16.16.
int32_t env_FogDistance(bool under_water);

// Where a segment crosses the water's surface; nothing when it stays on one side, or lies in it.
std::optional<FixVec3> env_WaterIntersect(FixVec3 start, FixVec3 end);

// Setting

// Puts a ramp at a value (16.16) at once, and for good.
void env_SetRamp(EnvRamp& ramp, int32_t value);

// Sets a ramp's target, where it arrives after about so many ticks, or sooner: it moves by at least 1 in each.
void env_FadeRamp(EnvRamp& ramp, int32_t target, int32_t ticks);

void env_SetFogDistance(float distance);  // at least 1

void env_SetTerrainColor(Argb color, bool repaint_tiles);

// Takes a record from a saved game, with whatever in it could not be used made harmless.
void env_Restore(const Environment& saved);
