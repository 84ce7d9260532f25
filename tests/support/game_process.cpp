// tests/support/game_process.cpp
#include "tests/support/game_process.h"

#include "core/sys.h"
#include "tests/support/build_folder.h"

GameProcess::GameProcess(const std::vector<std::string>& arguments)
    : ProgramProcess(BuildFolder() + "/galesworn", arguments) {}

GameProcess::GameProcess(WithoutRights)
    : ProgramProcess("setpriv", {"--bounding-set=-dac_override,-dac_read_search", BuildFolder() + "/galesworn"}) {}

bool GameProcess::WaitUntilRunning() { return WaitForOutput(std::string(sys_VersionText).append(" is running")); }
