// characters/ground.h
//
// The ground under things that are no soldiers: under a place that somebody wants to go to, under a falling item and
// under a vehicle's body.
#pragma once

#include "core/types.h"

struct DCB;

// Whether the object would be at most 3 metres above the ground if it stood there.
bool obj_IsAboveGround(const DCB& object, FixVec3 position);

// The move routine of a dropped item while it falls. When it lands it gets the routine of a thing at rest.
void item_FallStep(DCB& item);

struct GroundTilt {
    int32_t height;  // at which the object's origin rests
    int32_t pitch, roll;
};

// From four points: ahead of the object, behind it and on both sides.
GroundTilt obj_SampleGroundTilt(DCB& object);
