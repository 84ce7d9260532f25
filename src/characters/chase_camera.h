// characters/chase_camera.h
//
// The camera that follows the player, or whomever he watches.
#pragma once

#include "core/types.h"

struct DCB;

struct ChaseCameraState {
    int32_t mode = 0;       // 0 looks through the target's eyes
    DCB* target = nullptr;  // in mode 0 its body is not drawn
    Placement view = {};    // where the camera stands in this frame

    bool IsOutside() const { return mode != 0; }
};

inline ChaseCameraState ChaseCamera;
