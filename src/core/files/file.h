// core/files/file.h
//
// The file layer: finds the game's data by name, in the search folders and in the registered archives.
//
// While an archive is registered, loose files are invisible unless "folders first" is set. The order is: each search
// folder, the bare name, the primary archive, the archive slots from 0 up. Letter case never matters.
//
//     if (const MemBytes bytes = file_Load("isle1.map")) { ByteReader in(bytes); ... }
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "core/memory/mem.h"
#include "platform/files.h"

struct PffArchive;

inline constexpr int kArchiveSlots = 16;
inline constexpr int kMaxSearchFolders = 16;

bool file_Exists(std::string_view name);
std::optional<size_t> file_GetSize(std::string_view name);

// The whole file in a block of the current heap. No block when it is missing or unreadable, or there is no room.
MemBytes file_Load(std::string_view name);

// The same in the temporary heap, for a file that is gone through once.
MemBytes file_LoadTemp(std::string_view name);

// Reads the whole file and answers its size. Nothing when it is missing or unreadable, or the buffer is too small.
std::optional<size_t> file_ReadAll(std::string_view name, std::span<uint8_t> buffer);

// Fills the buffer with the stored bytes from `offset` on and answers how many there were; nothing when the file is
// missing. An archive entry always answers the buffer's size, even past its end.
std::optional<size_t> file_ReadRange(std::string_view name, std::span<uint8_t> buffer, uint32_t offset);

// Reading piece by piece. There is one current file, and an archive has one read position: finish with an entry before
// asking for another. Bytes come as stored, and reading does not stop at the end of an archive entry.
bool file_Open(std::string_view name);
size_t file_Read(std::span<uint8_t> buffer);
int64_t file_Seek(int64_t offset, SeekOrigin origin);  // the new position, or -1
bool file_Close();

// The same on a plain path: no search folders, no archives. Opening or creating makes the file current.
bool file_ExistsPlain(std::string_view path);
std::optional<size_t> file_GetSizePlain(std::string_view path);
MemBytes file_LoadPlain(std::string_view path);
std::optional<size_t> file_ReadAllPlain(std::string_view path, std::span<uint8_t> buffer);
bool file_OpenPlain(std::string_view path);
bool file_CreatePlain(std::string_view path);
size_t file_ReadPlain(std::span<uint8_t> buffer);
size_t file_WritePlain(std::span<const uint8_t> bytes);
int64_t file_SeekPlain(int64_t offset, SeekOrigin origin);
bool file_ClosePlain();

// Whether exactly one thing on disk matches the name or pattern, and that is no folder.
bool file_IsSingleFile(std::string_view pattern);

// Writes the text and CR LF. False when not all of it was written.
bool file_WriteLine(PlFile& file, std::string_view text);

// No archive, no folder, no current file, archives only. The log keeps its switch.
void file_Init();

// Answers the earlier setting.
bool file_SetFoldersFirst(bool folders_first);
bool file_IsFoldersFirst();

// The same for files of that name alone, whatever their extensions. An empty one ends it.
void file_SetLooseName(std::string_view name);

// Lets loose files be found, and win over the archives, for as long as it lives.
class FoldersFirstScope {
public:
    FoldersFirstScope() : before_(file_SetFoldersFirst(true)) {}
    FoldersFirstScope(const FoldersFirstScope&) = delete;
    FoldersFirstScope& operator=(const FoldersFirstScope&) = delete;
    ~FoldersFirstScope() { file_SetFoldersFirst(before_); }

private:
    bool before_;
};

// The layer only borrows archives: take one out before closing it. Slots that do not exist are ignored.
void file_SetPrimaryArchive(PffArchive* archive);
void file_ClearPrimaryArchive();
PffArchive* file_GetPrimaryArchive();
void file_SetArchive(int slot, PffArchive* archive);
PffArchive* file_GetArchive(int slot);
int file_ArchiveCount();    // of slots in use
void file_ClearArchives();  // the primary archive stays

// An empty path is ignored, and so is every folder past kMaxSearchFolders.
void file_AddSearchFolder(std::string_view path);
void file_ClearSearchFolders();

// "_filelog.txt" lists every file opened while the log is on. The first line of a run replaces the old log.
void file_EnableLog(bool on);
void file_LogLoaded(std::string_view path, bool from_archive);

// Takes a loaded block and answers the one to use: expanded when it is a "BFC1" block, else the same. No block when
// it is damaged or there is no room.
MemBytes DeCompressBFC(MemBytes block);
MemBytes DeCompressBFCTemp(MemBytes block);  // expands into the temporary heap
