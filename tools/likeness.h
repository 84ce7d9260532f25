// tools/likeness.h
//
// Definitions that are like others. Within a block ("weapon NAME" ... "end", both at the line's start) the line
// "like OTHER" stands for the lines of the block of that name, less those whose first word the block has itself. An
// inner block ("action fire" ... "end") is left out as a whole, when the block has one with the same first two words.
#pragma once

#include <string>
#include <string_view>

// Throws when no block has the name, or that block is itself like another.
std::string WithLikenessesWrittenOut(std::string_view text);
