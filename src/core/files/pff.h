// core/files/pff.h
//
// Packed archives (".pff"): many named entries in one file, each stored whole and optionally scrambled.
// The game reads them through the file layer (core/files/file.h); come here to open one or to list its entries.
//
//     for (const PffEntry& entry : file_GetArchive(slot)->entries) ...
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "core/memory/mem.h"
#include "platform/files.h"

inline constexpr uint32_t kPffHeaderSize = 20;
inline constexpr uint32_t kPffMaxNameLength = 19;
inline constexpr uint32_t kPffScrambled = 1;  // in PffEntry::flags

// One record of the entry table, as the file holds it.
struct PffEntry {
    uint32_t flags;
    uint32_t offset;  // from the start of the archive
    uint32_t size;
    uint32_t in_use;                   // scans by extension pass over entries where this is 0
    char name[kPffMaxNameLength + 1];  // upper case, no folder
};
static_assert(sizeof(PffEntry) == 36);

struct PffArchive {
    PlFile file;
    std::string path;
    MemArray<PffEntry> entries;         // sorted by name
    MemArray<const PffEntry*> by_name;  // a hash table, never more than half full
    const PffEntry* current = nullptr;
    int64_t read_position = 0;  // from the current entry's first byte
    bool error = false;         // the last lookup failed, as its answer says too
    bool show_errors = false;   // a missing entry is reported in a box
};

// Null when the file is missing, or (with a line that says why) when its header or table is damaged.
// Entries that lie outside the file are left out.
PffArchive* pff_Open(std::string_view path);
void pff_Close(PffArchive* archive);  // accepts null

// Only a name's first 31 characters count, without regard to case or to blanks at its end.
const PffEntry* pff_FindEntry(std::string_view name, PffArchive& archive);
bool pff_Contains(std::string_view name, PffArchive& archive);

// Makes the entry current, to be read from its first byte. Bytes come as stored; reading does not stop at its end.
bool pff_OpenEntry(std::string_view name, PffArchive& archive);
size_t pff_Read(std::span<uint8_t> buffer, PffArchive& archive);
int64_t pff_Seek(int64_t offset, SeekOrigin origin, PffArchive& archive);  // the new position; -1 with no entry

// These open the entry first, and fail like file_Load, file_ReadAll, file_ReadRange and file_GetSize.
MemBytes pff_LoadEntry(std::string_view name, PffArchive& archive);
std::optional<size_t> pff_ReadEntry(std::string_view name, std::span<uint8_t> buffer, PffArchive& archive);
std::optional<size_t> pff_ReadEntryRange(std::string_view name, std::span<uint8_t> buffer, uint32_t offset,
                                         PffArchive& archive);
std::optional<size_t> pff_GetEntrySize(std::string_view name, PffArchive& archive);

// Scrambles as well: doing it twice gives the bytes back.
void pff_Unscramble(std::span<uint8_t> bytes);
