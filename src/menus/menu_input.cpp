// menus/menu_input.cpp
#include "menus/menu_input.h"

#include "core/state.h"
#include "menus/menu.h"
#include "platform/message.h"
#include "session/input/keyboard.h"
#include "session/input/mouse.h"
#include "session/input/text_entry.h"

namespace {

int g_mouse_slot = kNoCallbackSlot;
int g_key_slot = kNoCallbackSlot;

struct MouseRow {
    MouseEvent event;
    PlMessageId message;
    int wheel = 0;
};
constexpr MouseRow kMouseRows[] = {
    {MouseEvent::kMove, PlMessageId::kMouseMove},
    {MouseEvent::kLeftDown, PlMessageId::kLeftDown},
    {MouseEvent::kLeftUp, PlMessageId::kLeftUp},
    {MouseEvent::kLeftDoubleClick, PlMessageId::kLeftDoubleClick},
    {MouseEvent::kRightDown, PlMessageId::kRightDown},
    {MouseEvent::kRightUp, PlMessageId::kRightUp},
    {MouseEvent::kRightDoubleClick, PlMessageId::kRightDoubleClick},
    {MouseEvent::kWheelForward, PlMessageId::kMouseWheel, 1},
    {MouseEvent::kWheelBack, PlMessageId::kMouseWheel, -1},
};

void OnMouse(MouseEvent event) {
    if (!Menu.browser || state_Next) return;
    for (const MouseRow& row : kMouseRows) {
        if (row.event == event) Menu.browser->OnMouse(static_cast<uint32_t>(row.message), row.wheel);
    }
}

void OnKey(const PlMessage& message) {
    if (Menu.keys_in_menu && input_IsTyping()) return;  // a chat line over the page
    if (Menu.browser) Menu.browser->OnKey(static_cast<uint32_t>(message.id), message.word, message.detail);
}

}  // namespace

void menu_TakeInput() {
    menu_TakeMouse();
    if (g_key_slot == kNoCallbackSlot) key_SetCallBack(OnKey, g_key_slot);
}

void menu_ReleaseInput() {
    menu_ReleaseMouse();
    if (g_key_slot != kNoCallbackSlot) key_SetCallBack(nullptr, g_key_slot);
    g_key_slot = kNoCallbackSlot;
}

void menu_TakeMouse() {
    if (g_mouse_slot == kNoCallbackSlot) SetCallbackEx(OnMouse, g_mouse_slot);
}

void menu_ReleaseMouse() {
    if (g_mouse_slot != kNoCallbackSlot) SetCallbackEx(nullptr, g_mouse_slot);
    g_mouse_slot = kNoCallbackSlot;
}
