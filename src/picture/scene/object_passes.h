// picture/scene/object_passes.h
//
// Draws the objects that were found visible (picture/scene/visibility.h) into the scene's draw list, each through the
// draw routine of its class.
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;
struct GpmModel;

// For the draw routines.

inline uint32_t HiddenRooms = 0;  // of the building that is being drawn: bit n hides sub-object n
inline int32_t LodBlend = 0;  // of the object that is being drawn: LodChoice::blend. Levels change at once, without it

// Sets the registers that depend on where the object stands and on what its AI aims at.
void objdraw_SetControlRegisters(const DCB& object);

// Sets the registers "OBJECT_DESTROY" and its five stages by how far the object has fallen.
void render_FadeStages(const DCB& object);

// With its own model or its wreck, unless one is given. The radius is that of view_SphereClipFlags.
void render_DrawObject(int32_t projected_radius, GpmModel* model, DCB& object, uint32_t draw_flags);

// The same for whatever may be a player's soldier, whose head and body are two models.
void render_DrawInParts(int32_t projected_radius, DCB& object, uint32_t draw_flags);

// The passes

// With `on`, buildings and objects that reach below the water are cut off there from now on.
void render_SetWaterClip(bool on);

void render_DrawHullObjects();
void render_DrawVisibleObjects();

struct PersonPass {
    bool below_water;         // else those above it
    bool cover_only = false;  // those who lie in the grass, in the colours of the ground
};
void render_DrawPersons(PersonPass pass);

// Night vision shows the aiming lasers of the others. Draws at once.
void render_DrawLaserBeams();
