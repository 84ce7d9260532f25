// tools/node_file_writer.h
//
// Writes a mission's node file (ai/node_file.h) from the ways that its soldiers may take.
#pragma once

#include <vector>

#include "core/types.h"
#include "tools/byte_writer.h"

// A line of places, each of which can be walked to in a straight line from the one before, and back. Ways join where
// they have a place in common.
using Walkway = std::vector<FixVec3>;

// Throws std::runtime_error when there are more places than the file can hold.
Bytes EncodeNodeFile(const std::vector<Walkway>& ways);
