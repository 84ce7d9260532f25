// tools/chunk_writer.h
//
// Chunk files, the container of models. Chunks are built from the inside out; tags have four characters.
//
//     EncodeChunkFile("MODL", 1, {PayloadChunk("NAME", name), ListChunk("LODS", {near, far})})
//
// All throw when a chunk's content is more than its 24-bit length can say.
#pragma once

#include <string_view>
#include <vector>

#include "tools/byte_writer.h"

Bytes PayloadChunk(std::string_view tag, ByteSpan payload);

// Without children it is written as a chunk with an empty payload.
Bytes ListChunk(std::string_view tag, const std::vector<Bytes>& children);

Bytes EncodeChunkFile(std::string_view file_tag, uint32_t file_word, const std::vector<Bytes>& chunks);
