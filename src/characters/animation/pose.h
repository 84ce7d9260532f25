// characters/animation/pose.h
//
// From a player's time to one matrix for each bone, and from those to the matrices that a model's parts are drawn
// with. Nothing is kept between calls. Rotations in a bone file are those of the whole model's frame, not relative to
// the parent's; a parent only carries its child's pivot along.
#pragma once

#include <array>

#include "characters/animation/anim_map.h"

struct GpmRModel;

// Parts from kMaxBones on have no matrix.
using BoneMatrices = std::array<Mat4, kMaxBones>;

// In the file's axes. Answers how many bones the player's skeleton has; one that the playing files lack is at rest.
int bone_EvaluatePose(const BonePlayer& player, BoneMatrices& out);

// A bone's matrix in the model's axes, which mirror the file's: its rotation, and in row 3 its offset.
Mat4 bone_ToModelAxes(const Mat4& bone);

// The layer's pose in the model's axes, not yet chained. Answers the number of bones of the layer's file.
int anim_PoseInModelAxes(const AnimLayer& layer, BoneMatrices& out);

// Keeps the matrix's rotation, and gives it the translation that takes `pivot` to `place`.
void bone_TurnAboutPivot(Mat4& matrix, Vec3 pivot, Vec3 place);

// The parts of a mesh, or those of a model's collision hull, each turned about its pivot and hung on its parent, in the
// model's frame. Both answer the number of bones of the layer's file.
int anim_BuildBoneMatrices(BoneMatrices& out, const AnimLayer& layer, const GpmRModel& mesh);
int anim_BuildBoneMatrices2(BoneMatrices& out, const AnimLayer& layer, const GpmModel& model);

// The parts of a mesh in the world. Those without a bone stand still in `world`. Answers how many parts have a matrix.
int anim_BonesToWorld(const AnimLayer& layer, BoneMatrices& out, const Mat4& world, const GpmRModel& mesh);
