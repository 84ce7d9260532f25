// characters/animation/skeleton.h
//
// A soldier's pose in the world: his animation, the upper layer laid over it, and every part turned by where he looks,
// leans and steps. The last pose of each soldier is kept until something that it follows from changes.
#pragma once

#include "characters/animation/body_parts.h"
#include "characters/animation/pose.h"

// Where he carries things, as world matrices in the device's axes.
struct BodyPoints {
    Mat4 held;  // the weapon
    Mat4 hand;  // what the other hand carries
    Mat4 head;  // between the eyes
};

// How what he holds lies in his right hand when the hand is at rest: from the item's frame to that of the hand's pivot.
Mat4 anim_HeldInHand();

// Fills a matrix for each part of his model, in the world and in the device's axes, and answers how many there are.
// Without a model there are none.
int anim_ComputeBones(BoneMatrices& out, const DCB& soldier);

// The same with his points. Without a model, or without the part, a point is the matrix of `loc`.
int anim_ComputeBones(BoneMatrices& out, const DCB& soldier, BodyPoints& points);
BodyPoints anim_ComputeBodyPoints(const DCB& soldier);

// Where a user point of his model is, with the angles of `loc`; `loc` itself for 0 and for a point that the model
// lacks. For a gunner it is the mount of his gun.
Placement soldier_GetAttachPlacement(DCB& soldier, int point_number);
