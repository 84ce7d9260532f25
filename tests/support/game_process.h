// tests/support/game_process.h
//
// The real program, run in the working folder (a ScratchFolder or a SampleGame) without any display. Copies that
// run in one folder see one another; copies in different folders don't. SIGTERM closes its window.
#pragma once

#include "tests/support/program_process.h"

class GameProcess : public ProgramProcess {
public:
    explicit GameProcess(const std::vector<std::string>& arguments = {});

    // For an administrator, whom the rights of files don't hold back otherwise.
    struct WithoutRights {};
    explicit GameProcess(WithoutRights);

    // False when it ends, or hangs, before its first state is about to run.
    bool WaitUntilRunning();
};
