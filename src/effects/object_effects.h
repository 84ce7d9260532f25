// effects/object_effects.h
//
// What an object's model carries: user points that move with its animated parts, and the flash of its muzzle.
#pragma once

#include "core/types.h"

struct DCB;
struct GpmModel;
struct GpmUserpoint;

// A user point in the world.
struct NodePoint {
    FixVec3 position;
    FixVec3 direction;
};

// Takes a point of the model through the part that it sits on, as that part stands for this object, and then
// through `model_to_world`.
NodePoint c4fx_NodeTransform(const GpmModel& model, const GpmUserpoint& point, const FixMatrix& model_to_world,
                             DCB& object);

// Flashes the object's world light at that position. The light is created the first time.
void c4fx_AttachEmitter(DCB& object, FixVec3 position);
