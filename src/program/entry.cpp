// program/entry.cpp
#include "program/entry.h"

#include "core/crash/crash_dump.h"
#include "core/crash/map_file.h"
#include "core/switches.h"
#include "core/sys.h"
#include "core/text/text.h"
#include "netgame/net_game.h"
#include "platform/crash.h"
#include "platform/program.h"
#include "platform/time.h"
#include "platform/timer.h"
#include "platform/window.h"
#include "program/command_line.h"
#include "program/main_window.h"
#include "program/startup.h"
#include "program/statics.h"
#include "program/timer.h"
#include "session/input/mouse.h"

namespace {

void sys_InitTiming() {
    SysBlock.start_tick = pl_Ticks();
    Mouse_InitState();
    pl_UseUserLocale();
}

void RunGame() {
    sys_InitTiming();
    if (!sys_StartSwitches.serve_only) sys_StartTimer();  // it is for the sound
    SysBlock.map_file = map_MapFileName(pl_ProgramPath());
    pl_SetFaultHandler(sys_ExceptionFilter);

    sys_GameMain();

    if (SysBlock.shutdown_hook != nullptr) SysBlock.shutdown_hook();
    sys_StopTimer();
    pl_SetFaultHandler(nullptr);
}

void sys_ExitNetwork() {
    text_LoadOverride("");
    net_Shutdown();
}

}  // namespace

int sys_Main(std::string_view command_line) {
    sys_ConstructStatics();
    if (sys_ParseCommandLine(command_line) && sys_CreateMainWindow()) RunGame();
    pl_ReleaseWindow();
    sys_ExitNetwork();
    return 0;
}

// Each step has a guard of its own: the fault may have broken any of them, and the next should still run.
void sys_ExceptionFilter(const PlFault& fault) {
    bool dump_saved = false;
    if (SysBlock.dump_enabled && SysBlock.dump_file != nullptr) {
        pl_Guarded([&] { dump_saved = sys_DumpException(fault, SysBlock.dump_file); });
    }
    pl_Guarded([] { Mouse_ShowCursorOnce(); });
    pl_AbandonTimer();
    if (SysBlock.crash_hook != nullptr) pl_Guarded([&] { SysBlock.crash_hook(dump_saved); });
    if (SysBlock.shutdown_hook != nullptr) pl_Guarded([] { SysBlock.shutdown_hook(); });
}
