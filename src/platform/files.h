// platform/files.h
//
// The machine's files. Paths may be written as the game's data writes them, with backslashes and in any letter
// case: every operation here finds the file all the same. Relative paths start at the working folder.
// Text files hold CR LF on disk; the operations that say "text" take and give plain LF.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

enum class PlMode {
    kRead,
    kCreate,           // creates the file or empties it
    kCreatePrivate,    // the same, and only its owner can read it
    kAppend,           // creates the file when it is missing; every write goes to its end
    kAppendExclusive,  // the same, and fails while another holds the file open in this mode
};

enum class SeekOrigin { kStart, kCurrent, kEnd };

// An open file, closed when it goes away. Nothing is buffered. On a file that is not open every operation fails.
class PlFile {
public:
    PlFile() = default;
    explicit PlFile(int descriptor) : descriptor_(descriptor) {}
    PlFile(PlFile&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
    PlFile& operator=(PlFile other) noexcept {
        std::swap(descriptor_, other.descriptor_);
        return *this;
    }
    ~PlFile() { Close(); }

    explicit operator bool() const { return descriptor_ >= 0; }

    // The bytes read: fewer than the buffer holds only at the end of the file or after an error.
    size_t Read(std::span<uint8_t> buffer);
    size_t ReadAt(uint64_t offset, std::span<uint8_t> buffer) const;  // leaves the position alone

    // The bytes written: fewer than given only after an error.
    size_t Write(std::span<const uint8_t> bytes);
    bool WriteText(std::string_view text);

    int64_t Seek(int64_t offset, SeekOrigin origin);  // the new position, or -1
    uint64_t Size() const;

    // False when the system reports that written bytes were lost.
    bool Close();

private:
    int descriptor_ = -1;
};

// Nanoseconds since 1970.
struct PlFileTimes {
    int64_t read = 0;
    int64_t written = 0;
};

struct PlFound {
    std::string name;  // without its folder, in the letter case it has on disk
    bool folder = false;
    uint64_t size = 0;
    PlFileTimes times;
};

// The path as the system wants it: slashes, and each part in the letter case of what is there. Parts that name
// nothing stay as written, but in UTF-8.
std::string pl_ResolvePath(std::string_view path);

// Not open when that fails. Folders and devices cannot be opened for reading.
PlFile pl_Open(std::string_view path, PlMode mode);

std::optional<PlFound> pl_FileInfo(std::string_view path);

// What matches the last part of the pattern ("*" any run, "?" one character, "*.*" everything), sorted by name
// without regard to case. "." and ".." are never listed.
std::vector<PlFound> pl_Find(std::string_view pattern);

bool pl_IsSameFile(std::string_view path, std::string_view other);
bool pl_SetFileTimes(std::string_view path, PlFileTimes times);
bool pl_Delete(std::string_view path);
bool pl_MakeFolder(std::string_view path);  // true as well when it is there already
std::string pl_WorkingFolder();

// Whole files, without the game's heaps. Writing goes to a new file beside the old one, which then takes its
// place: after a failure (false) the old file is as it was.
std::optional<std::vector<uint8_t>> pl_ReadFile(std::string_view path);
std::optional<std::string> pl_ReadTextFile(std::string_view path);  // players edit texts: on disk they are UTF-8
enum class PlReaders { kAsBefore, kOwnerOnly };
bool pl_WriteFile(std::string_view path, std::span<const uint8_t> bytes, PlReaders readers = PlReaders::kAsBefore);
bool pl_WriteTextFile(std::string_view path, std::string_view text, PlReaders readers = PlReaders::kAsBefore);

// For logs, which may be links to another place and stay so. The first begins one anew, if it is there; the second
// opens, appends and closes.
void pl_EmptyFile(std::string_view path);
bool pl_AppendTextFile(std::string_view path, std::string_view text);
