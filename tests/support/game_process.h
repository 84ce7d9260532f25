// tests/support/game_process.h
//
// The real program, run in the working folder (a ScratchFolder or a SampleGame) without any display. Copies that
// run in one folder see one another; copies in different folders don't.
#pragma once

#include <optional>
#include <string>
#include <vector>

class GameProcess {
public:
    explicit GameProcess(const std::vector<std::string>& arguments = {});
    GameProcess(const GameProcess&) = delete;
    GameProcess& operator=(const GameProcess&) = delete;
    ~GameProcess();  // kills it when it still runs

    // False when it ends, or hangs, before its first state is about to run.
    bool WaitUntilRunning();

    // The exit code, or minus the number of the signal that ended it. Nothing when it hangs.
    std::optional<int> WaitForEnd();

    // Sends the signal and waits for the end. SIGTERM closes the window.
    std::optional<int> End(int signal);

    // Both streams, so far.
    std::string Output() const;

private:
    bool HasEnded();

    int pid_ = 0;
    std::string output_file_;
    std::optional<int> ending_;
};
