// tests/support/game_process.cpp
#include "tests/support/game_process.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>

#include <csignal>

#include "core/sys.h"
#include "platform/files.h"
#include "platform/time.h"
#include "tests/support/build_folder.h"

namespace {

constexpr uint32_t kPatienceMs = 60'000;

template <typename Condition>
void WaitUntil(Condition condition) {
    for (const uint32_t start = pl_Ticks(); !condition() && pl_Ticks() - start < kPatienceMs;) pl_Sleep(5);
}

}  // namespace

GameProcess::GameProcess(const std::vector<std::string>& arguments) {
    static int started = 0;
    output_file_ = pl_WorkingFolder() + "/output" + std::to_string(++started) + ".txt";

    const std::string program = BuildFolder() + "/galesworn";
    std::vector<const char*> words = {program.c_str()};
    for (const std::string& argument : arguments) words.push_back(argument.c_str());
    words.push_back(nullptr);
    const char* const environment[] = {"XDG_RUNTIME_DIR=.", nullptr};

    posix_spawn_file_actions_t streams;
    posix_spawn_file_actions_init(&streams);
    posix_spawn_file_actions_addopen(&streams, 1, output_file_.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
    posix_spawn_file_actions_adddup2(&streams, 1, 2);
    const int error = posix_spawn(&pid_, words[0], &streams, nullptr, const_cast<char**>(words.data()),
                                  const_cast<char**>(environment));
    posix_spawn_file_actions_destroy(&streams);
    if (error != 0) ending_ = 127;
}

GameProcess::~GameProcess() { End(SIGKILL); }

bool GameProcess::WaitUntilRunning() {
    const auto runs = [&] {
        return Output().find(std::string(sys_VersionText).append(" is running")) != std::string::npos;
    };
    WaitUntil([&] { return HasEnded() || runs(); });
    return !HasEnded() && runs();
}

std::optional<int> GameProcess::WaitForEnd() {
    WaitUntil([&] { return HasEnded(); });
    return ending_;
}

std::optional<int> GameProcess::End(int signal) {
    if (!HasEnded()) kill(pid_, signal);
    return WaitForEnd();
}

std::string GameProcess::Output() const { return pl_ReadTextFile(output_file_).value_or(""); }

bool GameProcess::HasEnded() {
    if (int status = 0; !ending_ && waitpid(pid_, &status, WNOHANG) == pid_) {
        ending_ = WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    }
    return ending_.has_value();
}
