// browser/menu_frame.cpp
//
// The browser in each frame: mouse and keys, the update, drawing.
#include <algorithm>

#include "browser/caches.h"
#include "browser/http/cache.h"
#include "browser/menu.h"
#include "browser/window_roles.h"
#include "platform/keys.h"
#include "platform/message.h"
#include "session/input/mouse.h"

namespace {

constexpr uint32_t kFirstMouseMessage = static_cast<uint32_t>(PlMessageId::kMouseMove);
constexpr uint32_t kLastMouseMessage = static_cast<uint32_t>(PlMessageId::kMouseWheel);

}  // namespace

GPoint _GameMenu::MousePosition() const { return UnscalePoint({MouseState.x, MouseState.y}); }

// A button that was pressed beside the window, or before this screen was there, is none of its business.
bool _GameMenu::IsHeldOn(const _Window& window) const {
    if (!press_waits_ && !(MouseState.buttons & kMouseWordLeft)) return false;
    if (WndRoles.pressed && WndRoles.pressed != &window) return false;
    return WndRoles.pressed_at && window.HitTest(*WndRoles.pressed_at, false);
}

void _GameMenu::OnMouse(uint32_t message, int wheel) {
    if (!current_ || message < kFirstMouseMessage || message > kLastMouseMessage) return;
    const DispatchScope scope;
    const auto code = static_cast<WndCode>(kWndMouseMove + (message - kFirstMouseMessage));
    // Who double-clicks "Accept" must not press the button of the title that has come up under it.
    if (code == kWndLeftDouble && screen_is_new_) return;
    MouseMsg mouse;
    mouse.at = MousePosition();
    mouse.buttons = code == kWndWheel ? wheel : static_cast<int>(MouseState.buttons);
    if (code == kWndLeftDown || code == kWndLeftDouble) {
        press_waits_ = true;
        screen_is_new_ = false;
        WndRoles.pressed_at = mouse.at;
    }

    _Window* watcher = WndRoles.mouse_watcher;
    if (watcher) watcher->Send(code, mouse);
    // What an open list lies over does not turn with it.
    if (watcher && code == kWndWheel) return watcher->OnMouse(code, mouse);
    if (_Window* capture = WndRoles.capture) {
        if (capture != watcher) capture->Send(code, mouse);
    } else if (_Window* overlay = wnd_ShownOverlay()) {
        overlay->OnMouse(code, mouse);
    } else if (current_) {
        const std::vector<_Window*> windows = current_->windows;
        for (size_t i = windows.size(); i-- > 0 && !WndRoles.capture;) windows[i]->OnMouse(code, mouse);
    }
    if (code == kWndLeftDown || code == kWndLeftDouble) WndRoles.pressed = WndRoles.capture;
}

void _GameMenu::OnKey(uint32_t message, uint32_t key, uint32_t key_data) {
    const bool is_key = message == static_cast<uint32_t>(PlMessageId::kKeyDown);
    if (!current_ || (!is_key && message != static_cast<uint32_t>(PlMessageId::kChar))) return;
    const DispatchScope scope;
    if (WndRoles.mouse_watcher && is_key && key == kKeyEscape)
        return WndRoles.mouse_watcher->SendActivate();  // closes it
    _Window* focus = WndRoles.focus;
    if (!focus) {
        // While it is still held, the key that opened a page would close it again.
        const bool repeats = (key_data & kKeyDetailWasDown) != 0;
        const bool pressed = !repeats && PressHotkey({static_cast<int>(key), is_key});
        if (!pressed && is_key && WndRoles.under_mouse) WndRoles.under_mouse->ScrollByKey(static_cast<int>(key));
        return;
    }
    KeyMsg message_of_key;
    message_of_key.key = static_cast<int>(key);
    message_of_key.repeat = std::max<int>(key_data & 0xFFFF, 1);
    message_of_key.flags = static_cast<int>(key_data >> 16);
    focus->Send(is_key ? kWndKeyDown : kWndChar, message_of_key);
}

int _GameMenu::Update() {
    window_cursor_ = 0;
    if (current_) {
        cache_Poll();
        Refresh();
        CollectPings();
        mouse_claimed_ = false;
        UpdateWindows();
        press_waits_ = false;
    }
    wnd_FreeDeleted();
    return window_cursor_;
}

void _GameMenu::UpdateWindows() {
    const DispatchScope scope;
    if (!current_) return;
    const std::vector<_Window*> windows = current_->windows;
    if (_Window* overlay = wnd_ShownOverlay()) {
        overlay->Update();
    } else {
        for (size_t i = windows.size(); i-- > 0;) windows[i]->Update();
    }
    if (!current_) return;
    for (_Window* window : current_->windows) window->CarryOutToFront();

    if (!window_cursor_ && WndRoles.capture) window_cursor_ = WndRoles.capture->GetCursor();
    // A page that shows nothing yet has nothing to point at.
    const bool shows = std::ranges::any_of(current_->windows, &_Window::IsVisible);
    for (size_t i = 0; shows && i < current_->windows.size() && !window_cursor_; ++i) {
        window_cursor_ = current_->windows[i]->GetCursor();
    }
}

void _GameMenu::Draw() {
    if (!current_) return;
    const DispatchScope scope;
    const std::vector<_Window*> windows = current_->windows;
    for (_Window* window : windows) window->Draw();

    const int cursor = custom_cursor_ ? custom_cursor_ : window_cursor_;
    const GSize size = imgc_Size(cursor);
    const gfx::Rect place = {MouseState.x, MouseState.y, MouseState.x + size.width, MouseState.y + size.height};
    imgc_Draw(cursor, place, {1, 1}, custom_cursor_ ? custom_cursor_frame_ : 0);
}

void _GameMenu::SetCursor(int frame, std::string_view image, uint32_t render_flags) {
    ImageOptions options;
    options.format = render_flags | kImageTransparent;
    custom_cursor_ = imgc_Load(image, options);
    custom_cursor_frame_ = frame;
}

void _GameMenu::ResetCursor() { custom_cursor_ = 0; }
