// stubs/terrain_draw.cpp
#include "terrain/draw.h"
#include "terrain/patch_selection.h"
#include "terrain/water.h"

// Draws no terrain, but the start of a frame still hands its flag to the water's reflection, and
// the camera view is a default one.
void polytrn_DrawLit(const TerrainView&) {}
void polytrn_UpdateTiles(const TerrainView&) {}
TerrainView polytrn_CameraView(float) { return {}; }
void polytrn_FrameBegin(bool optic) { water_RenderReflectionSaved(optic); }
void polytrn_PrepareFrame(bool) {}
void polytrn_DrawViewFlag(bool) {}
void polytrn_DrawNearFoliage(NearFoliagePass) {}
