// code/ammo/ammo_file.h
//
// The reader of "ammo.def", for code/ammo/ammodef.cpp.
#pragma once

#include <cstddef>
#include <span>

struct AMMODEF;
struct ParseTokens;

size_t ammo_CountDefinitions(const char* file);

struct AmmoFileResult {
    size_t count;   // records filled, from the first on
    bool complete;  // the file was read to its end
};
AmmoFileResult ammo_ReadFile(const char* file, std::span<AMMODEF> room);

// Takes a line inside a definition that sets a member. A wrong one is reported.
void ammo_ParseKeyword(AMMODEF& ammo, const ParseTokens& line);
