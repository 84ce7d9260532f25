// tools/models/sample_models.h
//
// The builder's step that adds the sample game's models and their textures.
#pragma once

#include "tools/game_files.h"

void AddSampleModels(GameFiles& game);
