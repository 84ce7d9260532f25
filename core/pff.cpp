// core/pff.cpp
#include "core/pff.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "core/byte_reader.h"
#include "core/error_log.h"
#include "core/file.h"
#include "core/file_scramble.h"
#include "core/seeds.h"
#include "core/strings.h"
#include "platform/box.h"

namespace {

constexpr size_t kMaxKeyLength = 31;

struct PffHeader {
    uint32_t header_size;
    uint32_t unused;
    uint32_t entry_count;
    uint32_t entry_size;
    uint32_t table_offset;
};
static_assert(sizeof(PffHeader) == kPffHeaderSize);

// Upper case and filled up with zeros, so that names compare as plain bytes.
using EntryName = char[kPffMaxNameLength + 1];

void SetName(EntryName& field, std::string_view name) {
    for (size_t i = 0; i < sizeof field; ++i) field[i] = i < name.size() ? str_UpperChar(name[i]) : '\0';
}

int CompareNames(const EntryName& a, const EntryName& b) { return std::memcmp(a, b, sizeof a); }

// Answers what is wrong, or null.
const char* ReadTable(PffArchive& archive) {
    std::array<uint8_t, kPffHeaderSize> header_bytes;
    if (archive.file.ReadAt(0, header_bytes) != header_bytes.size()) return "its header is cut short";
    const auto header = ByteReader(header_bytes).Read<PffHeader>();
    if (header.header_size != kPffHeaderSize || header.entry_size != sizeof(PffEntry)) return "its header is unknown";

    const uint64_t table_size = uint64_t{header.entry_count} * sizeof(PffEntry);
    if (header.table_offset + table_size > archive.file.Size()) return "its table lies outside the file";
    archive.entries = mem_AllocArray<PffEntry>(header.entry_count, "PFF ENTRIES");
    if (!archive.entries) return "there is no memory for its table";

    const std::span table(reinterpret_cast<uint8_t*>(archive.entries.data()), table_size);
    return archive.file.ReadAt(header.table_offset, table) == table_size ? nullptr : "its table cannot be read";
}

void DropEntriesOutsideFile(PffArchive& archive) {
    const uint64_t file_size = archive.file.Size();
    const size_t dropped = std::ranges::remove_if(archive.entries, [&](const PffEntry& entry) {
                               return uint64_t{entry.offset} + entry.size > file_size;
                           }).size();
    if (dropped == 0) return;
    sys_ReportError("%s: %zu entries lie outside the file and are left out", archive.path.c_str(), dropped);
    archive.entries.Truncate(archive.entries.size() - dropped);
}

void SortByName(MemArray<PffEntry>& entries) {
    for (PffEntry& entry : entries) SetName(entry.name, {entry.name, strnlen(entry.name, kPffMaxNameLength)});
    std::ranges::stable_sort(entries,
                             [](const PffEntry& a, const PffEntry& b) { return CompareNames(a.name, b.name) < 0; });
}

const PffEntry* Search(std::string_view name, const PffArchive& archive) {
    name = name.substr(0, kMaxKeyLength);
    name = name.substr(0, name.find_last_not_of(' ') + 1);
    if (name.size() > kPffMaxNameLength) return nullptr;

    EntryName key;
    SetName(key, name);
    // The file layer asks who has a name, and then for its size or its bytes.
    if (archive.last_found && CompareNames(archive.last_found->name, key) == 0) return archive.last_found;

    const std::span<const PffEntry> entries = archive.entries;
    const auto found =
        std::ranges::partition_point(entries, [&](const PffEntry& entry) { return CompareNames(entry.name, key) < 0; });
    return found != entries.end() && CompareNames(found->name, key) == 0 ? &*found : nullptr;
}

// The buffer has the entry's size.
bool ReadCurrentEntry(std::span<uint8_t> buffer, PffArchive& archive) {
    if (pff_Read(buffer, archive) != buffer.size()) {
        sys_ReportError("%s: %s cannot be read to its end", archive.path.c_str(), archive.current->name);
        return false;
    }
    if (archive.current->flags & kPffScrambled) pff_Unscramble(buffer);
    return true;
}

}  // namespace

PffArchive* pff_Open(std::string_view path) {
    PffArchive archive{.file = pl_Open(path, PlMode::kRead), .path = std::string(path)};
    if (!archive.file) return nullptr;
    file_LogLoaded(path, false);

    void* record = mem_Alloc(sizeof(PffArchive), 0, 0, "PFF STRUCT");
    if (const char* problem = record ? ReadTable(archive) : "there is no memory for it") {
        sys_ReportError("%s is refused as an archive: %s", archive.path.c_str(), problem);
        mem_Free(record);
        return nullptr;
    }
    DropEntriesOutsideFile(archive);
    SortByName(archive.entries);
    return new (record) PffArchive(std::move(archive));
}

void pff_Close(PffArchive* archive) {
    if (!archive) return;
    archive->~PffArchive();
    mem_Free(archive);
}

const PffEntry* pff_FindEntry(std::string_view name, PffArchive& archive) {
    archive.last_found = Search(name, archive);
    archive.error = !archive.last_found;
    return archive.last_found;
}

bool pff_Contains(std::string_view name, PffArchive& archive) { return pff_FindEntry(name, archive) != nullptr; }

bool pff_OpenEntry(std::string_view name, PffArchive& archive) {
    const PffEntry* entry = pff_FindEntry(name, archive);
    if (!entry) {
        if (archive.show_errors) {
            pl_Box({.caption = "pffmgr",
                    .text = "Error reading " + std::string(name) + " in PFF file " + archive.path + "."});
        }
        return false;
    }
    file_LogLoaded(name, true);
    archive.current = entry;
    archive.read_position = 0;
    return true;
}

size_t pff_Read(std::span<uint8_t> buffer, PffArchive& archive) {
    if (!archive.current) return 0;
    const size_t read = archive.file.ReadAt(archive.current->offset + archive.read_position, buffer);
    archive.read_position += read;
    return read;
}

int64_t pff_Seek(int64_t offset, SeekOrigin origin, PffArchive& archive) {
    if (!archive.current) return -1;
    if (origin == SeekOrigin::kCurrent) offset += archive.read_position;
    if (origin == SeekOrigin::kEnd) offset += archive.current->size;
    archive.error = false;
    return archive.read_position = offset;
}

MemBytes pff_LoadEntry(std::string_view name, PffArchive& archive) {
    if (!pff_OpenEntry(name, archive)) return {};
    MemBytes block = mem_AllocBytes(archive.current->size, "PFF LOADED FILE");
    if (!block || !ReadCurrentEntry(block, archive)) return {};
    return block;
}

std::optional<size_t> pff_ReadEntry(std::string_view name, std::span<uint8_t> buffer, PffArchive& archive) {
    const std::optional<size_t> size = pff_GetEntrySize(name, archive);
    if (!size || *size > buffer.size() || !ReadCurrentEntry(buffer.first(*size), archive)) return std::nullopt;
    return size;
}

std::optional<size_t> pff_ReadEntryRange(std::string_view name, std::span<uint8_t> buffer, uint32_t offset,
                                         PffArchive& archive) {
    if (!pff_OpenEntry(name, archive)) return std::nullopt;
    archive.read_position = offset;
    std::ranges::fill(buffer.subspan(pff_Read(buffer, archive)), 0);  // what lies beyond the archive's own end
    return buffer.size();
}

std::optional<size_t> pff_GetEntrySize(std::string_view name, PffArchive& archive) {
    if (!pff_OpenEntry(name, archive)) return std::nullopt;
    return archive.current->size;
}

void pff_Unscramble(std::span<uint8_t> bytes) { scramble_ApplyRotatingKey(bytes, kArchiveSeed); }
