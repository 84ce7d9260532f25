// stubs/session.cpp
//
// Stands in for the rest of session/ until it is built.
#include "session/console.h"
#include "session/input/bindings.h"
#include "session/input/force_feedback.h"
#include "session/input/input_frame.h"
#include "session/input/input_routines.h"
#include "session/input/joystick.h"
#include "session/input/key_names.h"
#include "session/overlays.h"
#include "session/screens/game_fonts.h"
#include "session/screens/key_help.h"
#include "session/screens/screenshot.h"
#include "session/spectator.h"

// Keeps joystick, force feedback, key actions and spectator calls without effect: nothing is read,
// queued or remembered. Each yes or no question gets false, and starting and shutting down share
// no state, so their order does not matter.
void joy_Init() {}
void joy_Shutdown() {}
bool joy_HasAxis(JoyAxis) { return false; }
void joy_Read() {}

// False reports that no force feedback was set up. The other ff_ calls may still follow, as they
// do nothing.
bool ff_Init() { return false; }
void ff_SelectDevice(const FfDeviceId*) {}
void ff_OnActivate(bool) {}
void ff_StopAll() {}
void ff_Shutdown() {}
void ffb_Init() {}
void ffb_Clear() {}
void ffb_Shutdown() {}

void inputfn_Link(ItemDefS&, std::string_view) {}
void input_MouseEventToAction(MouseEvent) {}
// The action is dropped, and false tells the caller that it was not queued.
bool input_QueueKeyAction(int32_t, bool, MouseEvent) { return false; }
void key_Init() {}
void input_Reset() {}
void key_Frame() {}
bool key_DoAction(const InputAction&) { return false; }
void input_ClearState() {}
void spectate_SetTarget(DCB*) {}
void spectate_CycleTarget(int) {}
bool game_ConsoleInput(std::string_view) { return false; }
void ss_NextFileName() {}
void key_HelpOpen() {}
// hud_DrawOverlays calls this, so with an empty body that overlay stays blank too.
void key_HelpDraw() {}
std::string key_BindingText(const KeyAction&) { return {}; }
