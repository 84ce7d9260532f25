// stubs/effects.cpp
//
// Stands in for effects/ until it is built.
#include "effects/particle_system.h"

void ptl_DestroyManager() {}
