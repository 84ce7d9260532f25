// session/input/mouse.cpp
#include "session/input/mouse.h"

#include <algorithm>
#include <utility>

#include "platform/mouse.h"
#include "session/input/callback_list.h"

namespace {

constexpr PlPoint kPollOrigin = {320, 240};

constexpr std::pair<PlMessageId, MouseEvent> kEvents[] = {
    {PlMessageId::kMouseMove, MouseEvent::kMove},
    {PlMessageId::kLeftDown, MouseEvent::kLeftDown},
    {PlMessageId::kLeftUp, MouseEvent::kLeftUp},
    {PlMessageId::kLeftDoubleClick, MouseEvent::kLeftDoubleClick},
    {PlMessageId::kRightDown, MouseEvent::kRightDown},
    {PlMessageId::kRightUp, MouseEvent::kRightUp},
    {PlMessageId::kRightDoubleClick, MouseEvent::kRightDoubleClick},
    {PlMessageId::kMiddleDown, MouseEvent::kMiddleDown},
    {PlMessageId::kMiddleUp, MouseEvent::kMiddleUp},
    {PlMessageId::kMiddleDoubleClick, MouseEvent::kMiddleDoubleClick},
};

CallbackList<MouseCallback> g_callbacks;
int g_wheel_rest = 0;    // of a notch
int g_cursor_count = 0;  // below 0 it is hidden
bool g_held = false;     // in the window

void TurnWheel(int amount) {
    const int turned = g_wheel_rest + amount;
    g_wheel_rest = turned % kWheelNotch;
    for (int notch = 0; notch < std::abs(turned / kWheelNotch); ++notch)
        g_callbacks.Call(turned > 0 ? MouseEvent::kWheelForward : MouseEvent::kWheelBack);
}

void PutPointer(PlPoint position) {
    pl_MoveMouse(position);
    MouseState.x = position.x;
    MouseState.y = position.y;
}

void SetCursorCount(int count) {
    g_cursor_count = count;
    pl_ShowCursor(count >= 0);
}

}  // namespace

void Mouse_SetCallback(MouseCallback routine) {
    g_callbacks.Clear();
    int slot = 0;
    g_callbacks.Set(routine, slot);
}

void SetCallbackEx(MouseCallback routine, int& slot) { g_callbacks.Set(routine, slot); }
void Mouse_FreeCallbacks() { g_callbacks.Clear(); }

// The wheel's messages are taken with the others: one left behind would bring back the buttons as they were then.
void input_PollMouse() {
    if (!g_held) return;
    while (const auto message = pl_PeekMessage(PlMessageId::kMouseMove, PlMessageId::kMouseWheel))
        Mouse_HandleMessage(*message, message->id != PlMessageId::kMouseWheel);
    MouseState.dx = MouseState.x - kPollOrigin.x;
    MouseState.dy = MouseState.y - kPollOrigin.y;
    PutPointer(kPollOrigin);
}

void Mouse_CenterCursor() { PutPointer({pl_PictureSize().width / 2, pl_PictureSize().height / 2}); }

void Mouse_ClipToWindow() { pl_GrabMouse(g_held = true); }
void Mouse_Unclip() { pl_GrabMouse(g_held = false); }

void Mouse_ShowCursor() { SetCursorCount(std::max(g_cursor_count, 0)); }
void Mouse_HideCursor() { SetCursorCount(std::min(g_cursor_count, -1)); }
void Mouse_ShowCursorOnce() { SetCursorCount(g_cursor_count + 1); }

void Mouse_InitState() {
    MouseState = {};
    g_wheel_rest = 0;
}

void Mouse_HandleMessage(const PlMessage& message, bool take_position) {
    if (take_position) {
        MouseState.x = pl_MousePosition(message).x;
        MouseState.y = pl_MousePosition(message).y;
    }
    MouseState.buttons = static_cast<uint16_t>(message.word);
    if (message.id == PlMessageId::kMouseWheel) return TurnWheel(static_cast<int16_t>(message.word >> 16));
    for (const auto& [id, event] : kEvents) {
        if (id == message.id) g_callbacks.Call(event);
    }
}
