// render/frame.h
//
// A frame of the running game.
#pragma once

#include "core/types.h"

// Draws the sky into one face of the environment cube, as seen from TerrainFrame.env_cube_position.
void render_EnvCubeFace(const Mat4& view, int face, int edge);
