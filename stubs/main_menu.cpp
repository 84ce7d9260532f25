// stubs/main_menu.cpp
//
// Stands in for the main menu until menus/ is built: it shows what there is to show, and ends the program on
// Escape or when the window closes.
#include "core/sys.h"
#include "menus/menu_states.h"
#include "session/game_loop.h"

namespace {

int32_t Tick() {
    sys_PumpMessages();
    return sys_QuitFlag || GameExitRequest == kExitRequestQuit;
}

void Draw() {}

}  // namespace

const GameState kMainMenuState = {.name = "MainMenu", .tick = Tick, .draw = Draw, .menu = "startup"};
