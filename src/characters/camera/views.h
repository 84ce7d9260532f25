// characters/camera/views.h
//
// The views of the follow camera (characters/chase_camera.h), a file each. All need a local player and a target.
#pragma once

#include "core/math/geometry.h"

struct DCB;

// Through the eyes of the target, or of the gun or the vehicle that the local player controls.
Placement camera_FirstPersonView(DCB& target);

struct CameraShot {
    FixVec3 from, at;
};

// From behind the target: out of buildings, and above the ground and the water.
CameraShot camera_ChaseShot(DCB& target);

// Finds where the move round the fallen player begins and ends, and where it has come to by now.
void camera_PlaceDeathView();
Placement camera_DeathView();

// How far a sphere can move from the origin along a unit direction before it meets the target's partners or the ground.
int32_t camera_ProbeBack(int32_t length, FixVec3 direction, FixVec3 origin, int32_t radius);

// What they share.

inline constexpr int32_t kCameraProbeStep = kFixOne / 4;

Placement camera_LookAlong(FixVec3 from, FixVec3 direction);
DCB* camera_DrivenVehicle(const DCB& target);  // null on foot
