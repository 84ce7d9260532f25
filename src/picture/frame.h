// picture/frame.h
//
// A frame of the running game: the world as the follow camera sees it, through whatever optic the player has raised,
// and over it the HUD, the overlays and the menu.
#pragma once

#include "core/types.h"

struct TerrainCamera;

// So many of the next frames are shown black, and their time is not made up for: they load what the first view needs.
inline int32_t render_StartFrames = 0;

// Draws and presents. Does nothing without a usable device or a local player, and while a level loads.
void render_Frame();

struct ScenePass {
    bool main_view = false;  // the sun's halo belongs to the main view alone
    bool thermal = false;    // as the heat sight shows it
};

// All but the sky and the ground, into a scene that has been begun with that camera's view.
void render_WorldScene(const TerrainCamera& camera, ScenePass pass);

// Draws the sky into one face of the environment cube, as seen from TerrainFrame.env_cube_position.
void render_EnvCubeFace(const Mat4& view, int face, int edge);
