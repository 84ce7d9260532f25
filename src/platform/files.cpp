// platform/files.cpp
#include "platform/files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <map>

#include "core/byte_reader.h"
#include "core/text/strings.h"
#include "platform/code_page.h"

namespace {

constexpr int64_t kNanosPerSecond = 1'000'000'000;

int64_t ToNanos(timespec time) { return time.tv_sec * kNanosPerSecond + time.tv_nsec; }

bool IsThere(const std::string& path) { return access(path.c_str(), F_OK) == 0; }

std::optional<struct stat> StatusOf(const std::string& path) {
    struct stat status;
    if (stat(path.c_str(), &status) != 0) return std::nullopt;
    return status;
}

// A folder is written as the start of a path: empty for the working folder, else with a slash at its end.
std::vector<std::string> NamesIn(const std::string& folder) {
    std::vector<std::string> names;
    DIR* listing = opendir(folder.empty() ? "." : folder.c_str());
    if (!listing) return names;
    while (const dirent* entry = readdir(listing)) {
        const std::string_view name = entry->d_name;
        if (name != "." && name != "..") names.emplace_back(name);
    }
    closedir(listing);
    std::ranges::sort(names);  // so that the choice between "A" and "a" is the same on every file system
    return names;
}

// The names in a folder, as they were when it was last read.
struct Listing {
    dev_t device = 0;
    ino_t folder = 0;
    int64_t changed = 0;
    bool is_settled = false;  // what is put there from now on changes its time
    std::vector<std::string> names;
};

// File systems count a folder's time in steps: of some milliseconds, or of two seconds if they keep whole ones.
bool IsSettled(int64_t changed) {
    constexpr int64_t kFineStep = kNanosPerSecond / 50, kCoarseStep = 2 * kNanosPerSecond;
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    return ToNanos(now) - changed > (changed % kNanosPerSecond ? kFineStep : kCoarseStep);
}

// Every file of the archives is first looked for in folders when these go first, a thousand at a mission's start.
const std::vector<std::string>& KnownNamesIn(const std::string& folder) {
    thread_local std::map<std::string, Listing> listings;
    Listing& known = listings[folder];
    const auto status = StatusOf(folder.empty() ? "." : folder);
    if (!status) return (known = {}).names;
    const int64_t changed = ToNanos(status->st_mtim);
    if (!known.is_settled || known.changed != changed || known.folder != status->st_ino ||
        known.device != status->st_dev) {
        const bool is_settled = IsSettled(changed);  // asked before it is read
        known = {status->st_dev, status->st_ino, changed, is_settled, NamesIn(folder)};
    }
    return known.names;
}

std::string NameOnDisk(const std::string& folder, const std::string& name) {
    if (name.empty() || IsThere(folder + name)) return name;
    const std::string from_a_text = pl_ToUtf8(name);  // which is in the code page, while names on disk are not
    for (const std::string& candidate : KnownNamesIn(folder)) {
        if (str_EqualNoCase(candidate, name) || str_EqualNoCase(candidate, from_a_text)) return candidate;
    }
    const bool is_as_on_disk = pl_NameFromUtf8(name) != name;  // from the working folder's path, say
    return is_as_on_disk ? name : from_a_text;
}

// Where the last part of a path begins.
size_t NameStart(std::string_view path) { return path.find_last_of("/\\") + 1; }

bool Matches(std::string_view pattern, std::string_view name) {
    size_t p = 0;
    size_t after_star = std::string_view::npos;
    size_t star_end = 0;  // of what the last star stands for
    for (size_t n = 0; n < name.size();) {
        if (p < pattern.size() && pattern[p] == '*') {
            after_star = ++p;
            star_end = n;
        } else if (p < pattern.size() && (pattern[p] == '?' || str_UpperChar(pattern[p]) == str_UpperChar(name[n]))) {
            ++p;
            ++n;
        } else if (after_star != std::string_view::npos) {
            p = after_star;
            n = ++star_end;
        } else {
            return false;
        }
    }
    // "name.*" also stands for the name without an extension.
    const std::string_view rest = pattern.substr(p);
    return rest.find_first_not_of('*') == std::string_view::npos || rest == ".*" || rest == "*.*";
}

timespec ToTimespec(int64_t nanos) {
    const int64_t fraction = (nanos % kNanosPerSecond + kNanosPerSecond) % kNanosPerSecond;
    return {(nanos - fraction) / kNanosPerSecond, fraction};
}

std::optional<PlFound> InfoOf(const std::string& path) {
    const auto status = StatusOf(path);
    if (!status) return std::nullopt;
    return PlFound{pl_NameFromUtf8(path.substr(NameStart(path))),
                   S_ISDIR(status->st_mode),
                   static_cast<uint64_t>(status->st_size),
                   {ToNanos(status->st_atim), ToNanos(status->st_mtim)}};
}

// Calls move(bytes done so far) until `size` bytes are done: the system may move fewer than asked, or be interrupted.
template <class Move>
size_t MoveAll(size_t size, Move move) {
    size_t done = 0;
    while (done < size) {
        const ssize_t moved = move(done);
        if (moved < 0 && errno == EINTR) continue;
        if (moved <= 0) break;
        done += moved;
    }
    return done;
}

int OpenFlags(PlMode mode) {
    switch (mode) {
        case PlMode::kRead: return O_RDONLY;
        case PlMode::kCreate:
        case PlMode::kCreatePrivate: return O_RDWR | O_CREAT | O_TRUNC;
        case PlMode::kAppend:
        case PlMode::kAppendExclusive: break;
    }
    return O_WRONLY | O_CREAT | O_APPEND;
}

// What a mode asks for beyond opening.
bool Settle(int descriptor, PlMode mode) {
    struct stat status;
    switch (mode) {
        case PlMode::kRead: return fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode);
        case PlMode::kCreatePrivate: return fchmod(descriptor, 0600) == 0;  // it may have been there before
        case PlMode::kAppendExclusive: return flock(descriptor, LOCK_EX | LOCK_NB) == 0;
        case PlMode::kCreate:
        case PlMode::kAppend: break;
    }
    return true;
}

std::string AsOnDisk(std::string_view text) {
    std::string on_disk;
    for (const char c : pl_ToUtf8(text)) {
        if (c == '\n' && !on_disk.ends_with('\r')) on_disk += '\r';
        on_disk += c;
    }
    return on_disk;
}

// The file that a path stands for, so that replacing it leaves a link to it a link, even before there is such a file.
std::string FollowLinks(std::filesystem::path path) {
    constexpr int kMostLinks = 40;  // those of a circle never end
    for (int links = 0; links < kMostLinks; ++links) {
        std::error_code not_a_link;
        const std::filesystem::path target = std::filesystem::read_symlink(path, not_a_link);
        if (not_a_link) break;
        path = path.parent_path() / target;
    }
    return path;
}

}  // namespace

size_t PlFile::Read(std::span<uint8_t> buffer) {
    return MoveAll(buffer.size(), [&](size_t done) { return read(descriptor_, &buffer[done], buffer.size() - done); });
}

size_t PlFile::ReadAt(uint64_t offset, std::span<uint8_t> buffer) const {
    return MoveAll(buffer.size(), [&](size_t done) {
        return pread(descriptor_, &buffer[done], buffer.size() - done, static_cast<off_t>(offset + done));
    });
}

size_t PlFile::Write(std::span<const uint8_t> bytes) {
    return MoveAll(bytes.size(), [&](size_t done) { return write(descriptor_, &bytes[done], bytes.size() - done); });
}

bool PlFile::WriteText(std::string_view text) {
    const std::string on_disk = AsOnDisk(text);
    return descriptor_ >= 0 && Write(AsBytes(on_disk)) == on_disk.size();
}

int64_t PlFile::Seek(int64_t offset, SeekOrigin origin) {
    constexpr int kWhence[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    return lseek(descriptor_, offset, kWhence[static_cast<int>(origin)]);
}

uint64_t PlFile::Size() const {
    struct stat status;
    return fstat(descriptor_, &status) == 0 ? status.st_size : 0;
}

bool PlFile::Close() { return descriptor_ >= 0 && close(std::exchange(descriptor_, -1)) == 0; }

std::string pl_ResolvePath(std::string_view path) {
    std::string written(path);
    std::ranges::replace(written, '\\', '/');
    if (IsThere(written)) return written;

    std::string resolved;
    for (size_t start = 0;;) {
        const size_t slash = written.find('/', start);
        resolved += NameOnDisk(resolved, written.substr(start, slash - start));
        if (slash == std::string::npos) return resolved;
        resolved += '/';
        start = slash + 1;
    }
}

PlFile pl_Open(std::string_view path, PlMode mode) {
    const mode_t rights = mode == PlMode::kCreatePrivate ? 0600 : 0666;
    constexpr int kAlways = O_CLOEXEC | O_NONBLOCK;  // a pipe of that name must not hold the game up
    const int descriptor = open(pl_ResolvePath(path).c_str(), OpenFlags(mode) | kAlways, rights);
    PlFile file(descriptor);
    if (!file || !Settle(descriptor, mode)) return {};
    return file;
}

std::optional<PlFound> pl_FileInfo(std::string_view path) { return InfoOf(pl_ResolvePath(path)); }

std::vector<PlFound> pl_Find(std::string_view pattern) {
    const size_t name_start = NameStart(pattern);
    const std::string folder = pl_ResolvePath(pattern.substr(0, name_start));
    std::vector<PlFound> found;
    for (const std::string& name : NamesIn(folder)) {
        if (!Matches(pattern.substr(name_start), pl_NameFromUtf8(name))) continue;
        if (auto info = InfoOf(folder + name)) found.push_back(std::move(*info));
    }
    std::ranges::stable_sort(found, {}, [](const PlFound& entry) { return str_UpperCopy(entry.name); });
    return found;
}

bool pl_IsSameFile(std::string_view path, std::string_view other) {
    const auto a = StatusOf(pl_ResolvePath(path));
    const auto b = StatusOf(pl_ResolvePath(other));
    return a && b && a->st_dev == b->st_dev && a->st_ino == b->st_ino;
}

bool pl_SetFileTimes(std::string_view path, PlFileTimes times) {
    const timespec both[] = {ToTimespec(times.read), ToTimespec(times.written)};
    return utimensat(AT_FDCWD, pl_ResolvePath(path).c_str(), both, 0) == 0;
}

bool pl_Delete(std::string_view path) { return unlink(pl_ResolvePath(path).c_str()) == 0; }

bool pl_MakeFolder(std::string_view path) {
    const std::string resolved = pl_ResolvePath(path);
    mkdir(resolved.c_str(), 0777);
    const auto status = StatusOf(resolved);
    return status && S_ISDIR(status->st_mode);
}

std::string pl_WorkingFolder() {
    char folder[PATH_MAX];
    return getcwd(folder, sizeof folder) ? folder : ".";
}

std::optional<std::vector<uint8_t>> pl_ReadFile(std::string_view path) {
    PlFile file = pl_Open(path, PlMode::kRead);
    if (!file) return std::nullopt;
    std::vector<uint8_t> bytes(file.Size());
    if (file.Read(bytes) != bytes.size()) return std::nullopt;
    return bytes;
}

std::optional<std::string> pl_ReadTextFile(std::string_view path) {
    const auto bytes = pl_ReadFile(path);
    if (!bytes) return std::nullopt;
    std::string text;
    for (size_t i = 0; i < bytes->size(); ++i) {
        const bool starts_line_end = (*bytes)[i] == '\r' && i + 1 < bytes->size() && (*bytes)[i + 1] == '\n';
        if (!starts_line_end) text += static_cast<char>((*bytes)[i]);
    }
    return pl_FromUtf8(text);
}

bool pl_WriteFile(std::string_view path, std::span<const uint8_t> bytes, PlReaders readers) {
    const std::string target = FollowLinks(pl_ResolvePath(path));
    const auto old = StatusOf(target);
    if (path.empty() || (old && !S_ISREG(old->st_mode))) return false;

    // Several instances of the game may share the folder.
    const std::string beside = target + "." + std::to_string(getpid()) + ".new";
    const mode_t rights = readers == PlReaders::kOwnerOnly ? 0600 : old ? old->st_mode & 0777 : 0666;
    PlFile file(open(beside.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, rights));
    if (file.Write(bytes) == bytes.size() && file.Close() && rename(beside.c_str(), target.c_str()) == 0) return true;
    unlink(beside.c_str());
    return false;
}

bool pl_WriteTextFile(std::string_view path, std::string_view text, PlReaders readers) {
    return pl_WriteFile(path, AsBytes(AsOnDisk(text)), readers);
}

void pl_EmptyFile(std::string_view path) {
    if (pl_FileInfo(path) && !pl_Open(path, PlMode::kCreate)) pl_Delete(path);
}

bool pl_AppendTextFile(std::string_view path, std::string_view text) {
    PlFile file = pl_Open(path, PlMode::kAppend);
    return file.WriteText(text) && file.Close();
}
