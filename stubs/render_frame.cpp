// stubs/render_frame.cpp
//
// Stands in for the frame and for the shadows of soldiers and vehicles: there are none, and nothing is reflected.
#include "render/frame.h"
#include "render/shadow.h"

void render_EnvCubeFace(const Mat4&, int, int) {}
void shadow_RenderAll(bool) {}
void shadow_DrawReceivers() {}
