// tools/sounds/sample_sounds.h
//
// The builder's step for all that is heard: the sound banks and the music, from the recipes in data/sounds.
#pragma once

#include "tools/game_files.h"
#include "tools/sounds/synth.h"

void BuildSounds(GameFiles& game);

// One piece of a file there, for whoever needs it in another form.
Signal SynthesisePiece(const GameFiles& game, const std::string& file, const std::string& name, int rate);
