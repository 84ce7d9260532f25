// effects/particle_system.h
//
// The particle system as a whole: whether it runs, and its end.
#pragma once

inline bool ParticlesOff = false;

// Harmless when there is no manager.
void ptl_DestroyManager();
