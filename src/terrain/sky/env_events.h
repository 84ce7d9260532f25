// terrain/sky/env_events.h
//
// What happens by chance or by a script's word within env_Tick: the flicker of fires and the wind, quakes, lightning.
#pragma once

#include <cstdint>

// Adds this tick's entry to both flicker tables.
void env_TickFlicker();

// While EnvDef.quake_ticks last, shakes soldiers on foot and vehicles.
void env_TickQuake();

// Plays what EnvDef's two flash countdowns have started: a few flashes, then the thunder.
void env_TickLightning();

// How bright the lightning is now, 0 to 255.
void env_SetFlash(int level);
