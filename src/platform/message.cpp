// platform/message.cpp
#include "platform/message.h"

#include <SDL.h>

#include <algorithm>
#include <deque>
#include <mutex>

#include "platform/dialogs/dialog_window.h"
#include "platform/instance.h"
#include "platform/keys.h"
#include "platform/sdl_input.h"
#include "platform/sdl_window.h"

namespace {

std::mutex g_queue_mutex;
std::deque<PlMessage> g_queue;

std::optional<PlMessage> TakeFromQueue(PlMessageId first, PlMessageId last) {
    const std::lock_guard lock(g_queue_mutex);
    const auto found = std::ranges::find_if(g_queue, [&](const PlMessage& m) { return m.id >= first && m.id <= last; });
    if (found == g_queue.end()) return std::nullopt;
    const PlMessage message = *found;
    g_queue.erase(found);
    return message;
}

// A box or a mode change takes the focus and gives it back before the game looks. The game must not minimise
// itself for that afterwards.
void ForgetWaitingDeactivation() {
    const std::lock_guard lock(g_queue_mutex);
    std::erase(g_queue, PlMessage{PlMessageId::kActivateApp, 0});
}

void TakeFocusChange(bool gained) {
    pl_SetMouseFocus(gained);
    if (gained) ForgetWaitingDeactivation();
    pl_PostMessage({PlMessageId::kActivateApp, gained});
    pl_PostMessage({PlMessageId::kActivate, gained});
    pl_PostMessage({gained ? PlMessageId::kSetFocus : PlMessageId::kKillFocus});
}

void TakeWindowEvent(const SDL_WindowEvent& event) {
    if (event.windowID != SDL_GetWindowID(pl_SdlWindow())) return;
    if (event.event == SDL_WINDOWEVENT_FOCUS_GAINED) TakeFocusChange(true);
    if (event.event == SDL_WINDOWEVENT_FOCUS_LOST) TakeFocusChange(false);
    if (event.event == SDL_WINDOWEVENT_MINIMIZED) pl_OnWindowMinimised();
    if (event.event == SDL_WINDOWEVENT_CLOSE) pl_PostMessage({PlMessageId::kSysCommand, kSysCommandClose});
}

void TakeEvents() {
    if (pl_SdlWindow() == nullptr) return;
    if (pl_WasAskedToRaise()) pl_RaiseWindow();
    for (SDL_Event event; SDL_PollEvent(&event) != 0;) pl_TakeEvent(event);
}

void RunSysCommand(uintptr_t command) {
    if (command == kSysCommandClose) pl_SendMessage({PlMessageId::kClose});
    if (command == kSysCommandMinimise) pl_MinimiseWindow();
    if (command == kSysCommandRestore) pl_RestoreWindow();
}

}  // namespace

void pl_TakeEvent(const SDL_Event& event) {
    if (PlDialogWindow::TakeForAny(event)) {
        // The player has not left the game.
        if (event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED)
            ForgetWaitingDeactivation();
        return;
    }
    if (!pl_HasWindow()) return;
    if (event.type == SDL_QUIT) pl_PostMessage({PlMessageId::kClose});  // also SIGTERM and SIGINT
    if (event.type == SDL_WINDOWEVENT) TakeWindowEvent(event.window);
    pl_TakeKeyEvent(event);
    pl_TakeMouseEvent(event);
}

std::optional<PlMessage> pl_PeekMessage() { return pl_PeekMessage(PlMessageId{0}, PlMessageId{UINT32_MAX}); }

std::optional<PlMessage> pl_PeekMessage(PlMessageId first, PlMessageId last) {
    if (const auto message = TakeFromQueue(first, last)) return message;
    TakeEvents();
    return TakeFromQueue(first, last);
}

intptr_t pl_SendMessage(const PlMessage& message) {
    const PlWindowProc proc = pl_WindowProc();
    return proc != nullptr ? proc(message) : 0;
}

void pl_PostMessage(const PlMessage& message) {
    const std::lock_guard lock(g_queue_mutex);
    // A mouse reports a thousand times a second, and only where it is now matters.
    if (message.id == PlMessageId::kMouseMove && !g_queue.empty() && g_queue.back().id == message.id)
        g_queue.pop_back();
    g_queue.push_back(message);
}

intptr_t pl_DefaultProc(const PlMessage& message) {
    if (message.id == PlMessageId::kSysKeyDown && message.word == kKeyF4 && (message.detail & kKeyDetailAltHeld) != 0) {
        pl_SendMessage({PlMessageId::kSysCommand, kSysCommandClose});
    }
    if (message.id == PlMessageId::kSysCommand) RunSysCommand(message.word & kSysCommandMask);
    if (message.id == PlMessageId::kClose) pl_DestroyWindow();
    return 0;
}
