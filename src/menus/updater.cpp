// menus/updater.cpp
#include "menus/updater.h"

#include "core/sys.h"
#include "menus/menu.h"
#include "platform/files.h"
#include "platform/program.h"

namespace {

std::string Updater() { return sys_GameFolder() + "/update.exe"; }

}  // namespace

bool menu_HasUpdater() { return pl_FileInfo(Updater()).has_value(); }

void menu_LaunchUpdater() {
    if (!menu_HasUpdater()) return;
    const std::string own_number = std::to_string(pl_ProcessNumber());
    const char* const words[] = {own_number.c_str(), "/force", "/log", "/run"};
    if (pl_StartProgram(Updater(), words, "$$TMPEXE.$$")) menu_EndProgram();
}
