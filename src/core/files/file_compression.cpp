// core/files/file_compression.cpp
//
// "BFC1" blocks: the mark, the expanded size, then a zlib stream.
#include <zlib.h>

#include "core/byte_reader.h"
#include "core/files/file.h"

namespace {

constexpr std::string_view kMark = "BFC1";
constexpr size_t kMostExpansion = 1032;  // that zlib reaches

MemBytes Expand(MemBytes block, MemBytes (*allocate)(size_t size)) {
    ByteReader in(block);
    if (AsText(in.Take(kMark.size())) != kMark) return block;
    uLongf size = in.U32();
    if (!in.Ok() || size > kMostExpansion * in.Left()) return {};

    MemBytes expanded = allocate(size);
    const ByteSpan stream = in.Take(in.Left());
    if (!expanded || uncompress(expanded.data(), &size, stream.data(), stream.size()) != Z_OK) return {};
    expanded.Truncate(size);
    return expanded;
}

}  // namespace

MemBytes DeCompressBFC(MemBytes block) {
    return Expand(std::move(block), [](size_t size) { return mem_AllocBytes(size, "DeCompressBFC"); });
}

MemBytes DeCompressBFCTemp(MemBytes block) { return Expand(std::move(block), mem_TempBytes); }
