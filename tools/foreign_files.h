// tools/foreign_files.h
//
// Pictures and sounds that were made with other programs.
#pragma once

#include <string_view>

#include "tools/byte_writer.h"

// The file in the form that the game reads: a TGA picture gets its bottom row first and no run lengths, a WAV file
// keeps the sound alone. Throws when the game could not show or play it. Of other extensions a file stays as it is.
Bytes FittedToGame(std::string_view extension, const Bytes& file);
