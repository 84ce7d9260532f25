// stubs/effects.cpp
//
// Stands in for effects/ until it is built.
#include "effects/debris.h"
#include "effects/particle_system.h"
#include "effects/trails.h"

uint8_t debris_KindByName(std::string_view) { return 0; }

int32_t ptl_FindEffect(std::string_view) { return 0; }
void ptl_DestroyManager() {}
void ptl_DrawDistortion(const Mat4&) {}
void trail_DrawAll() {}
