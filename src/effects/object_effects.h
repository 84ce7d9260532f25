// effects/object_effects.h
//
// What an object's model carries: user points that move with its animated parts, its lamps, and the flash of its
// muzzle.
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

// From the model's frame into the world for one of its parts, as the control registers have it now: the caller sets
// those. For a part that the model does not have, `model_to_world` itself.
FixMatrix c4fx_NodeMatrix(const GpmModel& model, int sub_object, const FixMatrix& model_to_world);

// Takes a point of the model through the matrix of the part that it sits on.
NodePoint c4fx_NodeTransform(const GpmModel& model, const GpmUserpoint& point, const FixMatrix& model_to_world,
                             DCB& object);

// Flashes the object's world light at that position. The light is created the first time.
void c4fx_AttachEmitter(DCB& object, FixVec3 position);

// A world light for each lamp of the object's model, where it stands now. Those that it had before go.
void obj_CreateModelLights(const DCB& object);

// Once a tick: all lamps go with their objects, and are dark while those are destroyed or hidden.
void obj_UpdateLamps();

// Its lamps and its flash, when the object is freed.
void obj_FreeLights(DCB& object);
