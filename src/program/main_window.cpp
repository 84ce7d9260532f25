// program/main_window.cpp
#include "program/main_window.h"

#include <string>

#include "audio/sound_system.h"
#include "core/sys.h"
#include "platform/audio_out.h"
#include "platform/message.h"
#include "platform/window.h"
#include "program/timer.h"
#include "session/input/force_feedback.h"
#include "session/input/input_record.h"
#include "session/input/keyboard.h"
#include "session/input/mouse.h"

namespace {

constexpr PlSize kFirstClientSize = {639, 479};  // not 640 by 480, on purpose

bool g_minimise_on_deactivate = true;

void OnDestroy() {
    sys_StopSound();
    sys_StopTimer();
    if (SysBlock.exit_hook != nullptr) SysBlock.exit_hook();
    sys_QuitFlag = true;
    Mouse_FreeCallbacks();
    key_FreeCallbacks();
    pl_PostMessage({PlMessageId::kQuit});
}

void OnClose() {
    g_minimise_on_deactivate = false;
    pl_DestroyWindow();
}

// The release of a key or button that was held goes to whichever window has the focus then.
void OnFocus(bool gained) {
    key_ClearDownState();
    MouseState.buttons = 0;
    inputHold = false;
    SysBlock.has_focus = gained;
    pl_SetAudible(gained);
}

void OnPlayerReturns() {
    if (!SysBlock.windowed) pl_SendMessage({PlMessageId::kSysCommand, kSysCommandRestore});
    SysBlock.active = true;
    const auto lock = sys_LockSound();
    snd_RestoreDevice();
}

void OnPlayerLeaves() {
    if (!SysBlock.windowed && g_minimise_on_deactivate) pl_SendMessage({PlMessageId::kSysCommand, kSysCommandMinimise});
    SysBlock.active = false;
}

// Alt and F10 are keys of the game, and must not open a menu.
bool IsSwallowed(uintptr_t command) {
    command &= kSysCommandMask;
    return command == kSysCommandKeyMenu || (command == kSysCommandScreenSaver && SysBlock.block_screen_saver);
}

}  // namespace

bool sys_CreateMainWindow() {
    const std::string caption = std::string(sys_TitleText) + ' ' + sys_VersionText;
    const PlSize desktop = pl_DesktopSize();
    const PlPoint origin = {(desktop.width >> 1) - 320, (desktop.height >> 1) - 240};
    g_minimise_on_deactivate = true;
    return pl_CreateWindow(caption.c_str(), {origin, kFirstClientSize}, sys_WndProc);
}

intptr_t sys_WndProc(const PlMessage& message) {
    using enum PlMessageId;
    if (message.id >= kMouseMove && message.id <= kMouseWheel) {
        Mouse_HandleMessage(message, message.id != kMouseWheel);
        return 0;
    }
    switch (message.id) {
        case kDestroy: OnDestroy(); return 0;
        case kClose: OnClose(); return 0;
        case kActivate: ff_OnActivate(message.word == 0); return 0;
        case kActivateApp: message.word != 0 ? OnPlayerReturns() : OnPlayerLeaves(); return 0;
        case kSetFocus: OnFocus(true); return 0;
        case kKillFocus: OnFocus(false); return 0;
        case kEraseBackground: return 1;  // the game paints every pixel itself
        case kKeyDown: key_OnKeyDown(message); return 0;
        case kKeyUp: key_OnKeyUp(message); return 0;
        case kChar: key_OnChar(message); return 0;
        case kSysKeyDown: key_OnKeyDown(message); return pl_DefaultProc(message);
        case kSysKeyUp: key_OnKeyUp(message); return pl_DefaultProc(message);
        case kSysCommand: return IsSwallowed(message.word) ? 0 : pl_DefaultProc(message);
        case kUser:
            if (message.word != 0) reinterpret_cast<void (*)(intptr_t)>(message.word)(message.detail);
            return 0;
        default: return pl_DefaultProc(message);
    }
}

bool sys_PumpMessages() {
    while (const std::optional<PlMessage> message = pl_PeekMessage()) {
        if (message->id == PlMessageId::kQuit) return true;
        pl_SendMessage(*message);
    }
    return false;
}
