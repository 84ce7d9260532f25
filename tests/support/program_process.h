// tests/support/program_process.h
//
// Another program, run in the working folder for as long as a test needs it.
#pragma once

#include <optional>
#include <string>
#include <vector>

class ProgramProcess {
public:
    ProgramProcess(const std::string& program, const std::vector<std::string>& arguments);
    ProgramProcess(const ProgramProcess&) = delete;
    ProgramProcess& operator=(const ProgramProcess&) = delete;
    ~ProgramProcess();  // kills it when it still runs

    // False when it ends, or hangs, before it has written the text.
    bool WaitForOutput(std::string_view text);

    // The exit code, or minus the number of the signal that ended it. Nothing when it hangs.
    std::optional<int> WaitForEnd();

    // Sends the signal and waits for the end.
    std::optional<int> End(int signal);

    // The processor's time that it has used.
    double CpuSeconds() const;

    // Both streams, so far.
    std::string Output() const;

private:
    bool HasEnded();

    int pid_ = 0;
    std::string output_file_;
    std::optional<int> ending_;
};
