// code/objects/frames.h
//
// An object's own frame, and the few points of it that everybody asks for: where it is seen, where it aims from, and
// its middle.
#pragma once

#include "core/types.h"

struct DCB;
struct GpmModel;
struct GpmUserpoint;

// Between the frame of something that stands at `frame` and the world. The yaw is carried over; pitch and roll stay.
Placement dcb_LocalToWorld(const Placement& local, const Placement& frame);
Placement dcb_WorldToLocal(const Placement& world, const Placement& frame);

// Its own scale, else its item's; 0 = as modelled.
int32_t dcb_Scale(const DCB& object);

// `loc` and the scale as a matrix. The object's `mat` is not touched.
FixMatrix dcb_BuildMatrix(const DCB& object);

// The same, if it stood elsewhere.
FixMatrix dcb_BuildMatrixAt(const Placement& loc, const DCB& object);

// The `mat` of a static object; for others, whose `mat` may be old, it is built.
FixMatrix dcb_CurrentMatrix(const DCB& object);

// After a static object has been moved. Nothing for others, whose matrix is built whenever it is needed.
void dcb_UpdateWorldMatrix(DCB& object);

// Its `graphic`, or the wreck of a destroyed object that has none. May be null.
GpmModel* dcb_Model(const DCB& object);

// The user point of that number, counted from 1; null for a null model and a number that it lacks.
const GpmUserpoint* dcb_Userpoint(const GpmModel* model, int number);

// An entry of the model's table of offsets, such as where a palm breaks; the origin when it has none there.
FixVec3 dcb_ModelOffset(const GpmModel& model, size_t index);

// The middle of a part of its hull, as that lies when nothing has moved; where the object is when it has no such part.
FixVec3 dcb_PartCentre(DCB& object, int part);

// The middle of its bounding sphere.
FixVec3 dcb_GetCentre(const DCB& object);

// Where it sees from and is aimed at. That of a person wanders over his upper body as the ticks go by.
FixVec3 dcb_GetViewPoint(const DCB& object);

// Where it aims from.
FixVec3 dcb_GetAimPoint(const DCB& object);

// An offset from the carrier, turned as the carrier has turned in this tick.
FixVec3 dcb_TurnedWith(const DCB& carrier, FixVec3 offset);

// Moves and turns the object as the carrier has moved and turned in this tick.
void dcb_CarryAlong(const DCB& carrier, DCB& object);
