// tools/particles.h
//
// What the effects of data/packed/particles/ are made of: the pictures "ptl_*.tga", and the curves in "curves.ptl".
#pragma once

#include "tools/game_files.h"

void PaintParticles(GameFiles& game);
