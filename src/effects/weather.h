// effects/weather.h
//
// Rain, snow and wind. How much falls is the environment's business (EnvDef.weather).
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "core/types.h"
#include "terrain/sky/env_def.h"

struct TerrainCamera;

enum class Precipitation : int32_t { kRain = 0, kSnow = 1 };

inline Precipitation weather_PrecipType = Precipitation::kRain;
inline FixVec3 weather_Wind = {};  // in a tick

// At a mission's start: rain, no wind, and the drops scattered anew.
void weather_Reset();

inline void weather_SetType(Precipitation type) { weather_PrecipType = type; }

// From where it blows, in degrees of the compass.
void weather_SetWind(int32_t direction, int32_t speed);
void weather_RandomWind();

// What a script or the host may change while others play: rain, fog, clouds, wind and the clock. A host sends this
// report to the other machines, and their weather goes on from there. One that is too short changes nothing.
using WeatherReport = std::array<int32_t, 15>;
WeatherReport weather_Report();
void weather_Follow(std::span<const int32_t> report);

// A colour or another value of the sky, by its row: where it goes, and in how many ticks. 0 keeps its pace.
struct SkyChange {
    int32_t row, target, ticks;
    bool operator==(const SkyChange&) const = default;
};
inline constexpr int kSkyRows = 14;

// Of those that scripts set.
int32_t weather_SkyRow(EnvColor Environment::*color);
int32_t weather_SkyRow(EnvRamp Environment::*value);
inline constexpr int32_t kLightningRow = kSkyRows - 1;

void weather_ChangeSky(const SkyChange& change);

// Once a tick: the drops fall.
void weather_Step(FixVec3 camera);

// Drops streak as the camera moves, but not when it jumps: the key changes then.
void weather_Draw(int32_t view_key, const TerrainCamera& camera);
