// terrain/view.h
//
// One view of the ground: where it is seen from, and how it is to be chosen and drawn.
#pragma once

#include "core/types.h"

// In the device's axes, which are the map's: x along its rows, y up, z along its columns.
struct TerrainView {
    Mat4 view = kMat4Identity;
    Vec3 eye = {};
    float fov_degrees = 90;    // horizontal
    float lod_multiplier = 1;  // above 1 the ground stays fine further out
    float far_distance = 0;    // 0 keeps that of the view before

    // A mirror image: nothing below the clip height, no ground where the map has no sector, no world lights.
    bool clipped = false;
    float clip_height = 0;

    bool under_water = false;
    bool wireframe = false;
    bool keep_material = false;  // draws with whatever the caller has selected
    bool near_foliage = true;    // plants are made ready around the eye
    bool no_prefetch = false;    // an idle update does not look ahead of the moving eye
    int max_depth = 100;         // of the quad-tree: no finer patches than this
};

// What the scene's camera sees, as far as the environment lets it.
TerrainView polytrn_CameraView(float lod_multiplier = 1);
