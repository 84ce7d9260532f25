// stubs/session.cpp
//
// Stands in for session/ until it is built. Of the input layer it keeps only what a player would miss:
// keys reach the main menu, and the cursor can be hidden.
#include "platform/mouse.h"
#include "session/force_feedback.h"
#include "session/game_loop.h"
#include "session/game_text.h"
#include "session/input_routines.h"
#include "session/joystick.h"
#include "session/key_actions.h"
#include "session/keyboard.h"
#include "session/mouse.h"
#include "session/player_stats.h"
#include "session/score_rules.h"
#include "stubs/main_menu.h"

void key_InitQueue() {}
void key_ClearEvents() {}
void key_ClearDownState() {}
void key_FreeCallbacks() {}
void key_OnKeyDown(const PlMessage& message) {
    if (!(message.detail & kKeyDetailWasDown)) mainmenu_OnKey(message.word);
}
void key_OnKeyUp(const PlMessage&) {}
void key_OnChar(const PlMessage&) {}
bool key_IsScrollLockOn() { return false; }
bool key_IsCapsLockOn() { return false; }
bool key_IsNumLockOn() { return false; }
void key_SetNumLock(bool) {}
void key_ForceLockKeys() {}
void key_CapsLockOff() {}

void Mouse_InitState() {}
void Mouse_FreeCallbacks() {}
void Mouse_HandleMessage(const PlMessage&, bool) {}
void Mouse_ShowCursor() { pl_ShowCursor(true); }
void Mouse_HideCursor() { pl_ShowCursor(false); }
void Mouse_ShowCursorOnce() { pl_ShowCursor(true); }

void joy_Init() {}
void joy_Shutdown() {}

bool ff_Init() { return false; }
void ff_SelectDevice(const FfDeviceId*) {}
void ff_OnActivate(bool) {}
void ff_StopAll() {}
void ff_Shutdown() {}
void ffb_Init() {}
void ffb_Clear() {}
void ffb_Shutdown() {}

void input_OrderActionsById() {}
bool input_GetActionKeyState(int32_t) { return false; }
void input_DeferAction(int32_t) {}
void inputfn_Link(ItemDefS&, std::string_view) {}

const char* text_GetMission(std::string_view) { return ""; }

void score_CreateRules() {}
void score_FreeRules() {}
uint32_t stats_GetPlayTime() { return 0; }
