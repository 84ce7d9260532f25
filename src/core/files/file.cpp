// core/files/file.cpp
#include "core/files/file.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "core/byte_reader.h"
#include "core/files/pff.h"
#include "core/text/strings.h"

namespace {

constexpr std::string_view kLogFile = "_filelog.txt";

struct FileLayer {
    bool folders_first = false;
    std::string loose_name;  // empty, or a stem
    std::vector<std::string> folders;
    PffArchive* primary = nullptr;
    std::array<PffArchive*, kArchiveSlots> slots{};

    // The current file is this archive's current entry, or else the plain file.
    PffArchive* current_archive = nullptr;
    PlFile current_plain;
};

constinit FileLayer g_files;
bool g_log_on = false;
bool g_log_fresh = true;

struct LooseFile {
    PlFile file;
    std::string path;
};

// Where a name was found: in this archive, or else as a loose file, which is not open when it is nowhere.
struct Source {
    PffArchive* archive = nullptr;
    LooseFile loose;
};

LooseFile OpenLoose(std::string path) { return {pl_Open(path, PlMode::kRead), std::move(path)}; }

LooseFile FindLoose(std::string_view name) {
    for (const std::string& folder : g_files.folders) {
        if (LooseFile loose = OpenLoose(folder + '\\' + std::string(name)); loose.file) return loose;
    }
    return OpenLoose(std::string(name));
}

PffArchive* FindArchive(std::string_view name) {
    if (g_files.primary && pff_Contains(name, *g_files.primary)) return g_files.primary;
    for (PffArchive* archive : g_files.slots) {
        if (archive && pff_Contains(name, *archive)) return archive;
    }
    return nullptr;
}

std::string_view StemOf(std::string_view name) { return name.substr(0, name.find('.')); }

bool IsSoughtLoose(std::string_view name) {
    return g_files.folders_first || (!g_files.loose_name.empty() && str_EqualNoCase(StemOf(name), g_files.loose_name));
}

Source Find(std::string_view name) {
    if (IsSoughtLoose(name) || (!g_files.primary && file_ArchiveCount() == 0)) {
        if (LooseFile loose = FindLoose(name); loose.file) return {.loose = std::move(loose)};
    }
    return {.archive = FindArchive(name)};
}

// The file, to be read now: this is where a loose file enters the log.
PlFile Use(LooseFile& loose) {
    if (loose.file) file_LogLoaded(loose.path, false);
    return std::move(loose.file);
}

PlFile UsePlain(std::string_view path) {
    LooseFile loose = OpenLoose(std::string(path));
    return Use(loose);
}

std::optional<size_t> SizeOf(const PlFile& file) { return file ? std::optional(file.Size()) : std::nullopt; }

MemBytes LoadWhole(PlFile file) {
    if (!file) return {};
    MemBytes block = mem_AllocBytes(file.Size(), "LOADED FILE");
    if (!block || file.Read(block) != block.size()) return {};
    return block;
}

std::optional<size_t> ReadWhole(PlFile file, std::span<uint8_t> buffer) {
    const std::optional<size_t> size = SizeOf(file);
    if (!size || *size > buffer.size() || file.Read(buffer.first(*size)) != *size) return std::nullopt;
    return size;
}

bool MakeCurrent(PlFile file) {
    g_files.current_archive = nullptr;
    g_files.current_plain = std::move(file);
    return static_cast<bool>(g_files.current_plain);
}

// An archive that leaves the layer may be closed next, so it cannot stay the current file's.
void Replace(PffArchive*& place, PffArchive* archive) {
    if (place != archive && place == g_files.current_archive) g_files.current_archive = nullptr;
    place = archive;
}

bool IsSlot(int slot) { return slot >= 0 && slot < kArchiveSlots; }

}  // namespace

bool file_Exists(std::string_view name) {
    const Source source = Find(name);
    return source.archive || source.loose.file;
}

std::optional<size_t> file_GetSize(std::string_view name) {
    Source source = Find(name);
    return source.archive ? pff_GetEntrySize(name, *source.archive) : SizeOf(Use(source.loose));
}

MemBytes file_Load(std::string_view name) {
    Source source = Find(name);
    return source.archive ? pff_LoadEntry(name, *source.archive) : LoadWhole(Use(source.loose));
}

MemBytes file_LoadTemp(std::string_view name) {
    mem_SelectTempHeap();
    MemBytes file = file_Load(name);
    mem_RestoreHeap();
    return file;
}

std::optional<size_t> file_ReadAll(std::string_view name, std::span<uint8_t> buffer) {
    Source source = Find(name);
    return source.archive ? pff_ReadEntry(name, buffer, *source.archive) : ReadWhole(Use(source.loose), buffer);
}

std::optional<size_t> file_ReadRange(std::string_view name, std::span<uint8_t> buffer, uint32_t offset) {
    Source source = Find(name);
    if (source.archive) return pff_ReadEntryRange(name, buffer, offset, *source.archive);
    const PlFile file = Use(source.loose);
    return file ? std::optional(file.ReadAt(offset, buffer)) : std::nullopt;
}

bool file_Open(std::string_view name) {
    Source source = Find(name);
    if (!source.archive) return MakeCurrent(Use(source.loose));
    g_files.current_plain.Close();
    g_files.current_archive = source.archive;
    return pff_OpenEntry(name, *source.archive);
}

size_t file_Read(std::span<uint8_t> buffer) {
    return g_files.current_archive ? pff_Read(buffer, *g_files.current_archive) : file_ReadPlain(buffer);
}

int64_t file_Seek(int64_t offset, SeekOrigin origin) {
    return g_files.current_archive ? pff_Seek(offset, origin, *g_files.current_archive)
                                   : file_SeekPlain(offset, origin);
}

bool file_Close() { return g_files.current_archive || file_ClosePlain(); }

bool file_ExistsPlain(std::string_view path) { return static_cast<bool>(pl_Open(path, PlMode::kRead)); }
std::optional<size_t> file_GetSizePlain(std::string_view path) { return SizeOf(UsePlain(path)); }
MemBytes file_LoadPlain(std::string_view path) { return LoadWhole(UsePlain(path)); }

std::optional<size_t> file_ReadAllPlain(std::string_view path, std::span<uint8_t> buffer) {
    return ReadWhole(UsePlain(path), buffer);
}

bool file_OpenPlain(std::string_view path) { return MakeCurrent(UsePlain(path)); }
bool file_CreatePlain(std::string_view path) { return MakeCurrent(pl_Open(path, PlMode::kCreate)); }
size_t file_ReadPlain(std::span<uint8_t> buffer) { return g_files.current_plain.Read(buffer); }
size_t file_WritePlain(std::span<const uint8_t> bytes) { return g_files.current_plain.Write(bytes); }
int64_t file_SeekPlain(int64_t offset, SeekOrigin origin) { return g_files.current_plain.Seek(offset, origin); }
bool file_ClosePlain() { return g_files.current_plain.Close(); }

bool file_IsSingleFile(std::string_view pattern) {
    const std::vector<PlFound> found = pl_Find(pattern);
    return found.size() == 1 && !found[0].folder;
}

bool file_WriteLine(PlFile& file, std::string_view text) {
    const std::string line = std::string(text).append("\r\n");
    return file.Write(AsBytes(line)) == line.size();
}

void file_Init() { g_files = {}; }

bool file_SetFoldersFirst(bool folders_first) { return std::exchange(g_files.folders_first, folders_first); }
bool file_IsFoldersFirst() { return g_files.folders_first; }
void file_SetLooseName(std::string_view name) { g_files.loose_name = StemOf(name); }

void file_SetPrimaryArchive(PffArchive* archive) { Replace(g_files.primary, archive); }
void file_ClearPrimaryArchive() { file_SetPrimaryArchive(nullptr); }
PffArchive* file_GetPrimaryArchive() { return g_files.primary; }

void file_SetArchive(int slot, PffArchive* archive) {
    if (IsSlot(slot)) Replace(g_files.slots[slot], archive);
}

PffArchive* file_GetArchive(int slot) { return IsSlot(slot) ? g_files.slots[slot] : nullptr; }

int file_ArchiveCount() { return kArchiveSlots - static_cast<int>(std::ranges::count(g_files.slots, nullptr)); }

void file_ClearArchives() {
    for (PffArchive*& slot : g_files.slots) Replace(slot, nullptr);
}

void file_AddSearchFolder(std::string_view path) {
    if (!path.empty() && g_files.folders.size() < kMaxSearchFolders) g_files.folders.emplace_back(path);
}

void file_ClearSearchFolders() { g_files.folders.clear(); }

void file_EnableLog(bool on) { g_log_on = on; }

void file_LogLoaded(std::string_view path, bool from_archive) {
    if (!g_log_on) return;
    if (std::exchange(g_log_fresh, false)) pl_Delete(kLogFile);
    const std::string line = (from_archive ? "PFF LOADED FILE: " : "LOADED FILE: ") + std::string(path) + '\n';
    pl_Open(kLogFile, PlMode::kAppendExclusive).Write(AsBytes(line));
}
