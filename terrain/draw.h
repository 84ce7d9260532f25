// terrain/draw.h
//
// The terrain's part in a frame.
#pragma once

// Has the next frames draw all faces of the environment cube anew.
void polytrn_RestartEnvCube();
