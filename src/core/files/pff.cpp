// core/files/pff.cpp
#include "core/files/pff.h"

#include <algorithm>
#include <array>
#include <bit>

#include "core/byte_reader.h"
#include "core/error_log.h"
#include "core/files/file.h"
#include "core/files/file_scramble.h"
#include "core/files/seeds.h"
#include "core/text/strings.h"
#include "platform/dialogs/box.h"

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

// Answers what is wrong, or null.
const char* ReadTable(PffArchive& archive) {
    std::array<uint8_t, kPffHeaderSize> header_bytes;
    if (archive.file.ReadAt(0, header_bytes) != header_bytes.size()) return "its header is cut short";
    const auto header = ByteReader(header_bytes).Read<PffHeader>();
    if (header.header_size != kPffHeaderSize || header.entry_size != sizeof(PffEntry)) return "its header is unknown";

    const uint64_t table_size = uint64_t{header.entry_count} * sizeof(PffEntry);
    if (header.table_offset + table_size > archive.file.Size()) return "its table lies outside the file";
    archive.entries = mem_AllocArray<PffEntry>(header.entry_count, "PFF ENTRIES");
    archive.by_name = mem_AllocArray<const PffEntry*>(std::bit_ceil(2 * archive.entries.size()), "PFF INDEX");
    if (!archive.entries || !archive.by_name) return "there is no memory for its table";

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

std::string_view NameOf(const PffEntry& entry) { return entry.name; }

// Where the table has this name, or else the empty place where it belongs. The table is a plain array because reading
// an entry drives it out of the processor's cache, where the nodes of a std::unordered_map would each be missed.
size_t PlaceOf(std::string_view name, std::span<const PffEntry* const> table) {
    const size_t mask = table.size() - 1;
    size_t place = std::hash<std::string_view>()(name) & mask;
    while (table[place] && NameOf(*table[place]) != name) place = (place + 1) & mask;
    return place;
}

// Of two entries named alike the first in the file is found.
void IndexByName(PffArchive& archive) {
    for (PffEntry& entry : archive.entries) {
        entry.name[kPffMaxNameLength] = '\0';
        str_Upper(entry.name);
    }
    std::ranges::stable_sort(archive.entries, {}, NameOf);
    for (const PffEntry& entry : archive.entries) {
        const PffEntry*& place = archive.by_name[PlaceOf(NameOf(entry), archive.by_name)];
        if (!place) place = &entry;
    }
}

const PffEntry* Search(std::string_view name, const PffArchive& archive) {
    name = name.substr(0, kMaxKeyLength);
    name = name.substr(0, name.find_last_not_of(' ') + 1);
    char key[kMaxKeyLength];
    std::ranges::transform(name, key, str_UpperChar);
    return archive.by_name[PlaceOf({key, name.size()}, archive.by_name)];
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
    IndexByName(archive);
    return new (record) PffArchive(std::move(archive));
}

void pff_Close(PffArchive* archive) {
    if (!archive) return;
    archive->~PffArchive();
    mem_Free(archive);
}

const PffEntry* pff_FindEntry(std::string_view name, PffArchive& archive) {
    const PffEntry* entry = Search(name, archive);
    archive.error = !entry;
    return entry;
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
