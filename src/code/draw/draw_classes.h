// code/draw/draw_classes.h
//
// What the files of code/draw/ need of each other.
#pragma once

#include "code/draw/object_draw.h"

// That matrix for each sub-object, those of the mask hidden. Good until the next call.
std::span<Mat4> objdraw_WholeMatrices(const GpmRModel& mesh, const FixMatrix& matrix, uint32_t hidden_parts);

void objdraw_DrawTree(GpmRModel& mesh, uint32_t draw_flags, DCB& tree, int level);

void objdraw_PreDrawSoldier(GpmRModel& mesh, uint32_t draw_flags, const DCB& soldier, int level);
void objdraw_DrawSoldier(GpmRModel& mesh, uint32_t draw_flags, DCB& soldier, int level);

// A model that plays its animation as the file has it, without a soldier's turning of head and arms.
void objdraw_DrawFirstBoneSet(GpmRModel& mesh, uint32_t draw_flags, DCB& object, int level);
std::span<PartMatrix> objdraw_PoseFirstBoneSet(GpmModel& model, DCB& object);
