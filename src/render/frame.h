// render/frame.h
//
// A frame of the running game.
#pragma once

#include "core/types.h"

// What cannot be seen from the room that the local player is in.
inline constexpr uint32_t kAreaNoTerrain = 0x2, kAreaNoSky = 0x4, kAreaNoWater = 0x8;
inline uint32_t AreaViewFlags = 0;

// Draws the sky into one face of the environment cube, as seen from TerrainFrame.env_cube_position.
void render_EnvCubeFace(const Mat4& view, int face, int edge);
