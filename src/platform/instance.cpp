// platform/instance.cpp
//
// A number is a locked file, and beside it a socket on which its holder listens. Both lie in a folder that only
// this user can enter, so nobody else can hold a number or send a request.
#include "platform/instance.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <optional>
#include <string>

namespace {

// Hands out instance numbers by trying lock files from 1 upwards, and passes raise requests as
// datagrams. The two descriptors are the whole state: the first keeps the number, the second
// receives requests. A copy may hold a number without a listener, and then it cannot be raised.
int g_lock = -1;
int g_listener = -1;

enum class Claim { kTaken, kHeldByAnother, kImpossible };

// Resetting to -1 lets it be called again on a descriptor that is closed already.
void Close(int& descriptor) {
    if (descriptor >= 0) close(descriptor);
    descriptor = -1;
}

// Nothing when somebody else has made the folder.
std::optional<std::string> PrivateFolder() {
    const char* session = std::getenv("XDG_RUNTIME_DIR");
    const std::string folder = std::string(session != nullptr && *session != '\0' ? session : "/tmp") + "/galesworn-" +
                               std::to_string(geteuid());
    // The result is ignored because the folder usually exists; the check below decides.
    mkdir(folder.c_str(), S_IRWXU);
    struct stat status = {};
    // lstat does not follow a symbolic link, so a link in the folder's place fails the directory
    // test.
    const bool ours = lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
                      (status.st_mode & (S_IRWXG | S_IRWXO)) == 0;
    return ours ? std::optional(folder) : std::nullopt;
}

std::string LockPath(const std::string& folder, std::string_view name, int number) {
    return folder + '/' + std::string(name.empty() ? "UNNAMED" : name) + '.' + std::to_string(number);
}

Claim ClaimLock(const std::string& path) {
    // Close-on-exec matters: a started program that inherited the descriptor would keep the lock
    // after this copy ends.
    g_lock = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR);
    if (g_lock >= 0 && flock(g_lock, LOCK_EX | LOCK_NB) == 0) return Claim::kTaken;
    // errno is read before Close can change it.
    const Claim claim = g_lock >= 0 && errno == EWOULDBLOCK ? Claim::kHeldByAnother : Claim::kImpossible;
    Close(g_lock);
    return claim;
}

// Nothing when the path is too long for a socket.
std::optional<sockaddr_un> SocketBeside(const std::string& lock_path) {
    const std::string path = lock_path + ".raise";
    sockaddr_un address = {.sun_family = AF_UNIX};
    // The path must leave one byte for the closing zero, which the zeroed address supplies.
    if (path.size() >= sizeof address.sun_path) return std::nullopt;
    path.copy(address.sun_path, path.size());
    return address;
}

int OpenSocket() { return socket(AF_UNIX, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0); }

void Listen(const std::string& lock_path) {
    const std::optional<sockaddr_un> address = SocketBeside(lock_path);
    if (!address) return;
    // bind fails on a path that exists. The lock is already held here, so no living holder loses
    // its socket.
    unlink(address->sun_path);  // the last holder's
    g_listener = OpenSocket();
    if (bind(g_listener, reinterpret_cast<const sockaddr*>(&*address), sizeof *address) != 0) Close(g_listener);
}

}  // namespace

int pl_TakeInstance(std::string_view name) {
    pl_ReleaseInstance();
    const std::optional<std::string> folder = PrivateFolder();
    if (!folder) return 1;
    for (int number = 1;; ++number) {
        const std::string path = LockPath(*folder, name, number);
        const Claim claim = ClaimLock(path);
        if (claim == Claim::kImpossible) return 1;
        // With 1 and 2 held elsewhere, the loop ends at 3.
        if (claim == Claim::kHeldByAnother) continue;
        Listen(path);
        return number;
    }
}

void pl_ReleaseInstance() {
    // The listener goes first, while the lock still keeps the next holder away. The lock file
    // itself stays on disk.
    Close(g_listener);
    Close(g_lock);
}

bool pl_RaiseInstance(std::string_view name, int number) {
    const std::optional<std::string> folder = PrivateFolder();
    const std::optional<sockaddr_un> address = folder ? SocketBeside(LockPath(*folder, name, number)) : std::nullopt;
    if (!address) return false;
    int sender = OpenSocket();
    // The byte's value does not matter, only its arrival.
    const bool sent = sendto(sender, "!", 1, 0, reinterpret_cast<const sockaddr*>(&*address), sizeof *address) == 1;
    Close(sender);
    return sent;
}

bool pl_WasAskedToRaise() {
    bool asked = false;
    // Empties the queue, so several requests count as one; the non-blocking recv fails once
    // nothing is left.
    for (char request; g_listener >= 0 && recv(g_listener, &request, 1, 0) >= 0;) asked = true;
    return asked;
}
