// terrain/draw.h
//
// The terrain's part in a frame. All of it looks through the scene's camera (render/view.h). A frame is:
//
//     polytrn_FrameBegin();             // shadows, the water's reflection, the environment cube, the light
//     polytrn_PrepareFrame(false);      // chooses the patches and paints their tiles
//     GLib::BeginScene();
//     ... the sky ...
//     polytrn_DrawViewFlag(false);
//     ... objects ...
//     polytrn_DrawNearFoliage({.side = WaterSide::kFar, ...});
//     ... the water ...
//     polytrn_DrawNearFoliage({.side = WaterSide::kCamera, ...});
//
// The draws show what the last preparation chose. Without a terrain or its graphics they draw nothing.
#pragma once

#include <array>

#include "terrain/view.h"

// For the debug pages, which clear what they have read.
struct TerrainCounters {
    uint32_t tiles_painted = 0, passes = 0, triangles = 0;
    std::array<uint32_t, 8> patches_by_depth = {};  // drawn since the last polytrn_PrepareFrame
};

struct TerrainFrameState {
    uint32_t number = 0;  // counts the calls of polytrn_FrameBegin

    // Of the ground in view, as polytrn_UpdateCamera last found it. Heights are 16.16.
    int32_t lowest = 0, highest = 0;
    bool reaches_water = false;
    bool force_water = false;  // set by others: the water counts as seen, whatever the ground

    FixVec3 env_cube_position = {};  // where the environment cube is drawn from
    TerrainCounters counters;
};

inline TerrainFrameState TerrainFrame;

// Before the scene begins.

void polytrn_FrameBegin();
void polytrn_PrepareFrame(bool zoomed);

// The steps of polytrn_FrameBegin that cinematics take one by one.
void polytrn_UpdateCamera();
void polytrn_UpdateEnvCube();

// Gets a little of what the camera sees ready, for a view that is not on the screen yet.
void polytrn_UpdateCameraCine();

// Has the next frames draw all faces of the environment cube anew.
void polytrn_RestartEnvCube();

// Within the scene. These set the camera's viewport and projection, and end with the shadows that lie on the ground.

void polytrn_DrawViewFlag(bool zoomed);
void polytrn_DrawView();  // for cinematics

// The scales are those of render_SetViewProj.
void polytrn_DrawViewLit(float scale_x, float scale_y);
void polytrn_DrawViewLitThumb(float scale_x, float scale_y);

// The ground alone, in the viewport and projection that are set, after polytrn_UpdateTiles
// (terrain/patches/patch_selection.h).
void polytrn_DrawLit(const TerrainView& view);

enum class WaterSide { kFar, kCamera };

struct NearFoliagePass {
    WaterSide side;
    bool under_water = false;  // the camera is
    bool heat_sight = false;   // plants hide next to nothing
};

// The plants around the camera on one side of the water's surface, in the viewport and projection that are set.
void polytrn_DrawNearFoliage(NearFoliagePass pass);
