// menus/updater.cpp
#include "menus/updater.h"

#include "core/sys.h"
#include "menus/menu.h"
#include "platform/program.h"

void menu_LaunchUpdater() {
    const std::string own_number = std::to_string(pl_ProcessNumber());
    const char* const words[] = {own_number.c_str(), "/force", "/log", "/run"};
    if (pl_StartProgram(sys_GameFolder() + "/update.exe", words, "$$TMPEXE.$$")) menu_EndProgram();
}
