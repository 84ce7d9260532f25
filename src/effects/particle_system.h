// effects/particle_system.h
//
// The particle system as a whole: its definitions, its step and its drawing. Single effects are in
// effects/effect_instance.h. Everything here does nothing while particles are off or there is no manager.
#pragma once

#include <cstdint>
#include <string_view>

struct Mat4;

inline bool ParticlesOff = false;

// A mission

void ptl_LoadAll();  // makes the manager and reads the definitions; the pictures come with the level's graphics

// Some effects act differently under water. `has_water` is false on a map without any.
void ptl_SetWaterLevel(int32_t level, bool has_water);

// The number of the effect of that name, from 1; 0 when there is none.
int32_t ptl_FindEffect(std::string_view name);
int32_t ptl_FindEffectByHash(uint32_t hash);  // the sys_NameHash of its name

// False with particles off and on a dedicated server, where no name is found and that is no error.
bool ptl_AreWanted();

// Steps all effects, in the wind and the light of this tick.
void ptl_Tick();

void ptl_KillAll();
void ptl_DestroyManager();

// For the debug pages.
int ptl_InstanceCount();
int ptl_ParticleCount();
std::string_view ptl_InstanceName(int index);  // of its effect; empty beyond the count

// Drawing

void ptl_SetDetailScale(float scale);  // the share of the particles that is drawn
bool ptl_ToggleDrawing();              // answers whether they are drawn now

// The effects under the water's surface when the two flags are equal, else those above it.
void ptl_DrawWaterPass(bool under_water, bool reversed, bool heat_sight);

// Whether ptl_DrawDistortion has anything to draw.
bool ptl_HasDistortSystem();

// Draws the systems that distort the picture behind them, which they find in the slot kSlotDistortion; the matrix
// leads from camera space to its coordinates.
void ptl_DrawDistortion(const Mat4& screen_projection);

// A level's graphics

void ptl_InitGfx();  // the buffers
void ptl_ReleaseGfx();
void ptl_LoadResources();  // links the definitions, then makes the shaders and loads the textures
void ptl_FreeResources();  // the textures, then the shaders
