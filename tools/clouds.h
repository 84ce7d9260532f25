// tools/clouds.h
#pragma once

#include "tools/game_files.h"

// The sky's pictures: a pair for the island's lit clouds, and the pair that a map without its own gets.
void PaintClouds(GameFiles& game);
