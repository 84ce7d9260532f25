// code/draw/object_draw.h
//
// The draw and pose routines of the object classes (code/classtables.h), as far as other rooms' classes share them.
// A pose is good until the next pose routine runs.
#pragma once

#include <span>

#include "code/classtables.h"

// More draw flags.
inline constexpr uint32_t kDrawSecondPart = 0x10000000;    // the body of a soldier whose head was drawn before it
inline constexpr uint32_t kDrawWithoutScars = 0x20000000;  // they have been drawn

bool objdraw_IsShadowPass();
// What the draw list is told of an object that has a shadow of its own: nothing while shadows are drawn.
uint16_t objdraw_ShadowWord(const DCB& object);

// Runs the pre-draw routine of the object's item, if it has one: the control registers then stand as they do for it.
void objdraw_RunPreDraw(const DCB& object);

// That level of a model, or its coarsest. Null for a null model.
GpmRModel* objdraw_LevelOf(const GpmModel* model, int level);

// Hands a level to the scene's draw list with one matrix for all of its parts, less those of the mask.
void objdraw_DrawWhole(GpmRModel& mesh, uint32_t draw_flags, const FixMatrix& matrix, uint32_t hidden_parts = 0);

// A pose with that matrix for each part of the model, and those of the mask hidden.
std::span<PartMatrix> objdraw_PoseWhole(const GpmModel& model, const FixMatrix& matrix, uint32_t hidden_parts = 0);

// "gnrc"
void objdraw_DrawGeneric(GpmRModel& mesh, uint32_t draw_flags, DCB& object, int level);
std::span<PartMatrix> objdraw_PoseGeneric(GpmModel& model, DCB& object);

// "door": the registers "DOOR_00" and up say how far its doors are open.
void objdraw_DrawDoor(GpmRModel& mesh, uint32_t draw_flags, DCB& object, int level);
std::span<PartMatrix> objdraw_PoseDoor(GpmModel& model, DCB& object);

// Every part as the object itself: the pose of all vehicles.
std::span<PartMatrix> objdraw_PoseVehicle(GpmModel& model, DCB& object);

// A soldier's bones as his animation has them.
std::span<PartMatrix> objdraw_BuildPartMatrices(GpmModel& model, DCB& soldier);

// Enters "gnrc", "bldg", "ewpn", "pwp0", "door", "tree", "trcr" and the soldiers' three in the table.
void objdraw_RegisterClasses();
