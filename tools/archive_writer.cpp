// tools/archive_writer.cpp
#include "tools/archive_writer.h"

#include <zlib.h>

#include <stdexcept>

#include "core/files/file_scramble.h"
#include "core/files/parse.h"
#include "core/files/pff.h"
#include "core/text/strings.h"

namespace {

std::string EntryName(std::string name) {
    if (name.empty() || name.size() > kPffMaxNameLength || name.find_first_of("/\\") != std::string::npos)
        throw std::runtime_error("\"" + name + "\" cannot name an archive entry: 1 to 19 characters, no folder");
    std::ranges::transform(name, name.begin(), str_UpperChar);
    return name;
}

}  // namespace

Bytes EncodeArchive(const std::map<std::string, Bytes>& entries, const std::set<std::string>& scrambled) {
    ByteWriter out;
    out.U32(kPffHeaderSize);
    out.U32(0);
    out.U32(entries.size());
    out.U32(sizeof(PffEntry));
    const size_t table_offset_at = out.Size();
    out.U32(0);

    ByteWriter table;
    std::set<std::string> names;
    std::map<std::pair<uint32_t, std::string_view>, size_t> stored;  // files that are alike share their bytes
    for (const auto& [name, bytes] : entries) {
        const std::string entry_name = EntryName(name);
        if (!names.insert(entry_name).second) throw std::runtime_error("two archive entries are named " + entry_name);

        const uint32_t flags = scrambled.contains(name) ? kPffScrambled : 0;
        const auto [place, is_new] = stored.try_emplace({flags, AsText(bytes)}, out.Size());
        PffEntry entry = {.flags = flags,
                          .offset = static_cast<uint32_t>(place->second),
                          .size = static_cast<uint32_t>(bytes.size()),
                          .in_use = 1};
        entry_name.copy(entry.name, kPffMaxNameLength);
        table.Write(entry);

        if (!is_new) continue;
        out.bytes.insert(out.bytes.end(), bytes.begin(), bytes.end());
        if (entry.flags & kPffScrambled) scramble_ApplyRotatingKey(std::span(out.bytes).last(entry.size), kArchiveSeed);
    }
    out.PatchU32(table_offset_at, out.Size());
    out.Append(table.bytes);
    return std::move(out.bytes);
}

Bytes EncodeCompressed(ByteSpan bytes) {
    Bytes stream(compressBound(bytes.size()));
    uLongf size = stream.size();
    if (compress(stream.data(), &size, bytes.data(), bytes.size()) != Z_OK) throw std::runtime_error("zlib failed");

    ByteWriter out;
    out.Text("BFC1");
    out.U32(bytes.size());
    out.Append(ByteSpan(stream).first(size));
    return std::move(out.bytes);
}

Bytes EncodeScrambledText(ByteSpan text, uint32_t seed) {
    ByteWriter out;
    out.Text(kScrambledTextMark);
    out.Append(text);
    const std::span<uint8_t> body = std::span(out.bytes).last(text.size());
    scramble_ApplyRandomKey(body, seed);
    std::ranges::reverse(body);
    return std::move(out.bytes);
}
