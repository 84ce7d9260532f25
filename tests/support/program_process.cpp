// tests/support/program_process.cpp
#include "tests/support/program_process.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

#include "platform/files.h"
#include "platform/time.h"

namespace {

constexpr uint32_t kPatienceMs = 60'000;

template <typename Condition>
void WaitUntil(Condition condition) {
    for (const uint32_t start = pl_Ticks(); !condition() && pl_Ticks() - start < kPatienceMs;) pl_Sleep(5);
}

}  // namespace

ProgramProcess::ProgramProcess(const std::string& program, const std::vector<std::string>& arguments) {
    static int started = 0;
    output_file_ = pl_WorkingFolder() + "/output" + std::to_string(++started) + ".txt";

    std::vector<const char*> words = {program.c_str()};
    for (const std::string& argument : arguments) words.push_back(argument.c_str());
    words.push_back(nullptr);
    const char* const environment[] = {"XDG_RUNTIME_DIR=.", nullptr};

    posix_spawn_file_actions_t streams;
    posix_spawn_file_actions_init(&streams);
    posix_spawn_file_actions_addopen(&streams, 1, output_file_.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
    posix_spawn_file_actions_adddup2(&streams, 1, 2);
    posix_spawnattr_t attributes;  // a hang-up ends it even where the tests run under "nohup"
    posix_spawnattr_init(&attributes);
    sigset_t hang_up;
    sigemptyset(&hang_up);
    sigaddset(&hang_up, SIGHUP);
    posix_spawnattr_setsigdefault(&attributes, &hang_up);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF);
    const int error = posix_spawnp(&pid_, words[0], &streams, &attributes, const_cast<char**>(words.data()),
                                   const_cast<char**>(environment));
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&streams);
    if (error != 0) ending_ = 127;
}

ProgramProcess::~ProgramProcess() { End(SIGKILL); }

bool ProgramProcess::WaitForOutput(std::string_view text) {
    const auto written = [&] { return Output().find(text) != std::string::npos; };
    WaitUntil([&] { return HasEnded() || written(); });
    return !HasEnded() && written();
}

std::optional<int> ProgramProcess::WaitForEnd() {
    WaitUntil([&] { return HasEnded(); });
    return ending_;
}

std::optional<int> ProgramProcess::End(int signal) {
    if (!HasEnded()) kill(pid_, signal);
    return WaitForEnd();
}

double ProgramProcess::CpuSeconds() const {
    constexpr int kUserTime = 14;  // fields of the line, counted from 1
    std::ifstream file("/proc/" + std::to_string(pid_) + "/stat");
    std::string word;
    for (int field = 1; field < kUserTime; ++field) file >> word;
    long user = 0, system = 0;
    file >> user >> system;
    return static_cast<double>(user + system) / static_cast<double>(sysconf(_SC_CLK_TCK));
}

std::string ProgramProcess::Output() const { return pl_ReadTextFile(output_file_).value_or(""); }

bool ProgramProcess::HasEnded() {
    if (int status = 0; !ending_ && waitpid(pid_, &status, WNOHANG) == pid_) {
        ending_ = WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    }
    return ending_.has_value();
}
