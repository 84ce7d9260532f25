// code/avatars/avatar_file.h
//
// Reading "Avatars.def". The file is made of blocks in braces, each brace on a line of its own:
//
//     define head NAME   { name, graphic, graphic_d, graphic_j, graphic_s, camo, voice, sex }   also body, arms
//     nationality N NAME { alignment good|evil, division N NAME { combo N HEAD BODY [ARMS] } }
#pragma once

#include "code/avatars/avatars.h"

struct AvatarDefs {
    std::array<ComboNationality, kMaxNationalities> nationalities{};
    std::vector<ComboObj> combos;  // in the order of the file
};

// Adds what the file defines; wrong lines are reported and passed over. False when it was not read to its end.
bool combo_ReadFile(const char* file, AvatarDefs& defs);
