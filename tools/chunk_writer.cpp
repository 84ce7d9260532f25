// tools/chunk_writer.cpp
#include "tools/chunk_writer.h"

#include <stdexcept>
#include <string>

#include "core/files/chunk.h"

namespace {

constexpr size_t kTagSize = 4;

Bytes Chunk(std::string_view tag, uint32_t kind, ByteSpan content) {
    if (content.size() > kChunkLengthMask) throw std::runtime_error("chunk " + std::string(tag) + " is too large");
    ByteWriter out;
    out.Text(tag, kTagSize);
    out.U32(kind | content.size());
    out.Append(content);
    return std::move(out.bytes);
}

}  // namespace

Bytes PayloadChunk(std::string_view tag, ByteSpan payload) { return Chunk(tag, 0, payload); }

Bytes ListChunk(std::string_view tag, const std::vector<Bytes>& children) {
    ByteWriter content;
    for (const Bytes& child : children) content.Append(child);
    return Chunk(tag, children.empty() ? 0 : kChunkIsList, content.bytes);
}

Bytes EncodeChunkFile(std::string_view file_tag, uint32_t file_word, const std::vector<Bytes>& chunks) {
    ByteWriter out;
    out.Text(file_tag, kTagSize);
    out.U32(file_word);
    out.Append(ListChunk("ROOT", chunks));
    return std::move(out.bytes);
}
