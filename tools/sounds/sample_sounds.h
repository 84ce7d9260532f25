// tools/sounds/sample_sounds.h
//
// The builder's step for all that is heard: the sound banks and the music, from the recipes in data/sounds.
#pragma once

#include "tools/game_files.h"

void BuildSounds(GameFiles& game);
