// tools/sounds/synth.h
//
// Makes a sound from its recipe: parts that are each a source, a filter and an envelope, added up.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "tools/sounds/recipe.h"

using Signal = std::vector<float>;  // -1 to 1

struct SoundRecipe {
    RecipeLine head;  // "sample NAME SECONDS ..." or "piece NAME SECONDS ..."
    std::vector<RecipeLine> parts;
};

enum class Hearing { kBoth, kLeft, kRight };

// Another seed gives another take of the same sound.
Signal Synthesise(const SoundRecipe& recipe, int rate, uint32_t seed, Hearing ear = Hearing::kBoth);
