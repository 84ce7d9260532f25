// platform/gfx/effects/compiling_child.cpp
#include "platform/gfx/effects/compiling_child.h"

#include <poll.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <ctime>
#include <fstream>
#include <utility>

#include "platform/gfx/effects/shader_bytes.h"

namespace gfx {
namespace {

constexpr timeval kPatience = {.tv_sec = 10, .tv_usec = 0};  // with a message that has begun
constexpr std::chrono::seconds kMostWork(9);                 // on one shader
constexpr std::chrono::milliseconds kSearch(5000);           // for the line over which the compiler falls

std::chrono::nanoseconds g_work_of_children{};  // up to the last answer

std::chrono::nanoseconds ReadClock(clockid_t clock) {
    timespec time = {};
    clock_gettime(clock, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

// Also when it has ended, until it is waited for.
std::chrono::nanoseconds WorkOf(pid_t child) {
    clockid_t clock = 0;
    return clock_getcpuclockid(child, &clock) == 0 ? ReadClock(clock) : std::chrono::nanoseconds();
}

// A message is its size, and then its bytes.

bool SendAll(int line, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t sent = send(line, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (sent < 0 && errno != EINTR) return false;
        bytes.remove_prefix(std::max<ssize_t>(sent, 0));
    }
    return true;
}

bool Send(int line, const std::string& message) {
    ShaderWriter io;
    io(message);
    return SendAll(line, io.bytes);
}

bool ReceiveAll(int line, void* bytes, size_t size) {
    for (auto* at = static_cast<char*>(bytes); size > 0;) {
        const ssize_t received = recv(line, at, size, 0);
        if (received == 0 || (received < 0 && errno != EINTR)) return false;
        at += std::max<ssize_t>(received, 0), size -= std::max<ssize_t>(received, 0);
    }
    return true;
}

// Nothing when the other side has ended, or takes too long.
std::string Receive(int line) {
    uint32_t size = 0;
    if (!ReceiveAll(line, &size, sizeof size)) return "";
    std::string message(size, '\0');
    return ReceiveAll(line, message.data(), size) ? message : "";
}

// False when the child has worked for too long, or does nothing: it may wait for ever, for a lock that another thread
// of the game held when its memory was copied.
bool AwaitAnswer(int line, pid_t child) {
    constexpr int kPause = 5000;  // milliseconds. On an idle machine the second ends a child that never answers
    const std::chrono::nanoseconds start = WorkOf(child);
    pollfd answer = {.fd = line, .events = POLLIN, .revents = 0};
    for (std::chrono::nanoseconds last = start; poll(&answer, 1, kPause) == 0;) {
        const std::chrono::nanoseconds work = WorkOf(child);
        if (work == last || work - start > kMostWork) return false;
        last = work;
    }
    return true;
}

void WalkSource(auto& io, auto& source) {
    io(source.model), io(source.version), io(source.text), io(source.function);
    io.List(source.samplers, [&](auto& s) { io(s.name), io(s.stage); });
}

void WalkFault(auto& io, auto& fault) { io(fault.line), io(fault.word), io(fault.problem); }

void LimitChild() {
    constexpr rlim_t kMoreBytes = 1 << 30;
    for (const int number : {SIGSEGV, SIGABRT, SIGBUS, SIGFPE, SIGILL}) std::signal(number, SIG_DFL);
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    rlim_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    const rlim_t most_bytes = pages * sysconf(_SC_PAGESIZE) + kMoreBytes;
    const rlimit memory = {most_bytes, most_bytes};
    setrlimit(RLIMIT_AS, &memory);
    prctl(PR_SET_DUMPABLE, 0);  // nobody shall take its end for a crash of the game, nor keep a dump of it
}

// A fault, whose problem is empty when there is none, and then the shader.
std::string Answer(const std::string& request) {
    ShaderReader in{ByteReader(AsBytes(request))};
    HighLevelSource source;
    WalkSource(in, source);
    ShaderWriter out;
    try {
        const CompiledShader shader = CompileHighLevel(source);
        const HighLevelFault none;
        WalkFault(out, none);
        out(shader);
    } catch (const HighLevelFault& fault) {
        WalkFault(out, fault);
    }
    return out.bytes;
}

[[noreturn]] void RunChild(int line) {
    try {
        LimitChild();
        for (std::string request; !(request = Receive(line)).empty();)
            if (!Send(line, Answer(request))) break;
    } catch (...) {  // no memory
    }
    _exit(0);
}

}  // namespace

std::chrono::nanoseconds WorkSoFar() { return ReadClock(CLOCK_THREAD_CPUTIME_ID) + g_work_of_children; }

void CompilingChild::Start() {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return;
    child_ = fork();
    if (child_ == 0) {
        close(ends[0]);
        RunChild(ends[1]);
    }
    close(ends[1]);
    line_ = ends[0];
    for (const int way : {SO_SNDTIMEO, SO_RCVTIMEO}) setsockopt(line_, SOL_SOCKET, way, &kPatience, sizeof kPatience);
}

void CompilingChild::End() {
    if (line_ >= 0) close(std::exchange(line_, -1));
    if (child_ > 0) kill(child_, SIGKILL);
    while (child_ > 0 && waitpid(child_, nullptr, 0) < 0 && errno == EINTR) {
    }
    child_ = -1;
}

// Empty when the child has ended over it.
std::string CompilingChild::Ask(const HighLevelSource& source) {
    if (line_ < 0) Start();
    const std::chrono::nanoseconds before = WorkOf(child_);
    ShaderWriter out;
    WalkSource(out, source);
    std::string answer = Send(line_, out.bytes) && AwaitAnswer(line_, child_) ? Receive(line_) : "";
    g_work_of_children += WorkOf(child_) - before;
    if (answer.empty()) End();
    return answer;
}

// The first line with which the text ends the child, 0 when that would take long to find.
int CompilingChild::FindEndingLine(const HighLevelSource& source) {
    const std::chrono::nanoseconds start = WorkSoFar();
    HighLevelSource part = source;
    int read = 0, ending = static_cast<int>(std::ranges::count(source.text, '\n')) + 1;
    while (ending - read > 1) {
        const int middle = (read + ending) / 2;
        size_t length = 0;
        for (int line = 0; line < middle; ++line) length = source.text.find('\n', length) + 1;
        part.text = source.text.substr(0, length);
        (Ask(part).empty() ? ending : read) = middle;
        if (WorkSoFar() - start > kSearch) return 0;
    }
    return ending;
}

CompiledShader CompilingChild::Compile(const HighLevelSource& source) {
    const std::chrono::nanoseconds start = WorkSoFar();
    const std::string answer = Ask(source);
    if (answer.empty()) {
        const bool at_once = WorkSoFar() - start < kSearch / 4;
        throw HighLevelFault{.line = at_once ? FindEndingLine(source) : 0,
                             .problem = "the compiler cannot read this, nor say why"};
    }
    ShaderReader in{ByteReader(AsBytes(answer))};
    HighLevelFault fault;
    WalkFault(in, fault);
    if (!fault.problem.empty()) throw fault;
    CompiledShader shader;
    in(shader);
    return shader;
}

}  // namespace gfx
