// core/crash/map_file.h
//
// The map file beside the program, which says at what address each function begins. It is read after a crash,
// so nothing but map_MapFileName uses the allocator.
//
// After a line that begins with "Address", a symbol is a line `0001:0 name 00401000 object`, with or without an
// "f" before the object. Double quotes keep the blanks of a name together.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

struct MapSymbol {
    uint64_t address = 0;
    std::string_view name;
    std::string_view object;
};

// The program's file name up to its first ".", in lower case, with ".map", in the program's folder.
std::string map_MapFileName(std::string_view program_path);

// The symbols in the order of their addresses, as many as there is room for. They point into the text, which
// is changed.
std::span<MapSymbol> map_ParseText(std::span<char> text, std::span<MapSymbol> room);

// The same for a file. Its memory is never given back. Empty when the file cannot be read.
std::span<MapSymbol> map_ReadFile(const char* path);

// The nearest symbol at or below the address, and of several there the first of the file; null when there is none.
const MapSymbol* map_FindSymbol(std::span<const MapSymbol> symbols, uint64_t address);
