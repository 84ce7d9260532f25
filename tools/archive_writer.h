// tools/archive_writer.h
//
// Packed archives (".pff"), and the two wrappings that a file in one may have: compression and scrambling.
#pragma once

#include <map>
#include <set>
#include <string>

#include "core/files/seeds.h"
#include "tools/byte_writer.h"

// Throws when a name is empty or too long, has a folder in it, or is there twice in different letter case.
Bytes EncodeArchive(const std::map<std::string, Bytes>& entries, const std::set<std::string>& scrambled = {});

// A "BFC1" block. The game expands pictures and sounds, nothing else.
Bytes EncodeCompressed(ByteSpan bytes);

// A scrambled text file.
Bytes EncodeScrambledText(ByteSpan text, uint32_t seed = kTextSeed);
