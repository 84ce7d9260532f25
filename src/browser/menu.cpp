// browser/menu.cpp
//
// Screens, windows and handlers. What a page's file holds is in menu_pages.cpp, mouse, keys and drawing in
// menu_frame.cpp, and the network in menu_online.cpp.
#include "browser/menu.h"

#include <algorithm>
#include <unordered_map>

#include "browser/caches.h"
#include "browser/http/cache.h"
#include "browser/http/cookies.h"
#include "browser/session_log.h"
#include "browser/window_roles.h"
#include "core/text/strings.h"

namespace {

constexpr float kPageWidth = 800, kPageHeight = 600;

bool Matches(const std::optional<std::string>& wanted, std::string_view name) {
    return !wanted || str_EqualNoCase(*wanted, name);
}

bool IsSame(const std::optional<std::string>& known, OptionalName name) {
    return known.has_value() == name.has_value() && (!name || str_EqualNoCase(*known, *name));
}

std::optional<std::string> Copy(OptionalName name) { return name ? std::optional<std::string>(*name) : std::nullopt; }

}  // namespace

_GameMenu* mnu_Create(int width, int height, std::string_view game_version, uint32_t flags) {
    if (flags & kMenuSessionLog) mlog_Start();
    imgc_Init();
    strc_Clear();
    cache_Open();
    cookie_Clear();
    return new _GameMenu(width, height, game_version, flags);
}

void mnu_Destroy(_GameMenu* menu) {
    delete menu;
    mlog_Close();
    imgc_Clear();
    fontc_Clear();
    strc_Clear();
    sndc_Clear();
}

void mnu_UpdateCaches() {
    imgc_Release();
    fontc_Release();
    strc_Clear();
}

_GameMenu::_GameMenu(int width, int height, std::string_view game_version, uint32_t flags)
    : game_version_(game_version), flags_(flags) {
    SetResolution(width, height);
}

_GameMenu::~_GameMenu() {
    LeaveScreen();
    cache_Close();
    for (size_t i = 0; i < screens_.size(); ++i) RaiseEvent(kScreenDestroyed, {{nullptr, screens_[i]->name}});
    for (const std::unique_ptr<Screen>& screen : screens_) {
        while (!screen->windows.empty()) wnd_Delete(screen->windows.back());
    }
    wnd_FreeDeleted();
    cookie_Clear();
}

// Screens

_GameMenu::Screen* _GameMenu::FindScreen(OptionalName name) {
    if (!name) return current_;
    for (const std::unique_ptr<Screen>& screen : screens_) {
        if (str_EqualNoCase(screen->name, *name)) return screen.get();
    }
    return nullptr;
}

bool _GameMenu::SetScreen(std::string_view name, bool push) {
    _Window::ClearOverlay();
    window_cursor_ = 0;
    Screen* next = FindScreen(name);
    if (!next) return false;
    if (current_) {
        RaiseEvent(kScreenLeft, {{nullptr, current_->name}});
        if (push && current_) PushHistory(current_->name);
    }
    ForgetInput();
    current_ = next;
    RaiseEvent(kScreenEntered, {{nullptr, next->name}});
    return true;
}

void _GameMenu::LeaveScreen() {
    _Window::ClearOverlay();
    window_cursor_ = 0;
    if (current_) RaiseEvent(kScreenLeft, {{nullptr, current_->name}});
    ForgetInput();
    current_ = nullptr;
}

void _GameMenu::ForgetInput() {
    WndRoles = {};
    screen_is_new_ = true;
    if (!current_) return;
    for (_Window* window : current_->windows) window->ForgetClicks();
}

std::string_view _GameMenu::GetScreenName() const { return current_ ? current_->name : std::string_view(); }

std::optional<int> _GameMenu::GetScreenMusicVar() const {
    return current_ ? std::optional(current_->music_var) : std::nullopt;
}

// Windows

_Window* _GameMenu::FindWindow(OptionalName screen_name, std::string_view name) {
    const Screen* screen = FindScreen(screen_name);
    if (!screen) return nullptr;
    for (_Window* window : screen->windows) {
        if (_Window* found = window->FindChild(name)) return found;
    }
    return nullptr;
}

void _GameMenu::DeleteWindow(OptionalName screen_name, std::string_view name) {
    const Screen* screen = FindScreen(screen_name);
    if (!screen) return;
    const std::string screen_of_event = screen->name;
    const std::vector<_Window*> windows = screen->windows;
    for (_Window* window : windows) {
        _Window* found = screen_name ? window->FindChild(name) : window;
        if (found && !found->owned_by_parent_) found = nullptr;
        RaiseEvent(kWindowChanged, {{found, name}, screen_of_event, 0});
        wnd_Delete(found);
        if (!screen_name) return;  // only the first
    }
}

void _GameMenu::ForgetDeleted() {
    const auto is_deleted = [](const _Window* window) { return window->deleted_; };
    for (const std::unique_ptr<Screen>& screen : screens_) {
        std::erase_if(screen->windows, is_deleted);
        std::erase_if(screen->hotkeys, [&](const auto& hotkey) { return is_deleted(hotkey.second); });
    }
}

// The way back

void _GameMenu::PushHistory(std::string_view screen) {
    if (history_enabled_) history_.emplace_back(screen);
}

void _GameMenu::PushHistoryMark() {
    if (current_) PushHistory(current_->name);
    if (history_enabled_) history_.emplace_back();
}

void _GameMenu::PopScreen(bool go) {
    if (history_.empty() || !history_.back()) return;
    const std::string screen = *history_.back();
    history_.pop_back();
    if (go) SetScreen(screen);
}

void _GameMenu::PopToHistoryMark(bool go) {
    while (!history_.empty() && history_.back()) history_.pop_back();
    if (!go || history_.empty()) return;
    history_.pop_back();
    PopScreen();
}

void _GameMenu::ClearHistory() {
    history_.clear();
    history_enabled_ = true;
}

// Variables

void _GameMenu::SetVariable(std::string_view name, std::optional<std::string_view> value) {
    const auto known =
        std::ranges::find_if(variables_, [&](const auto& variable) { return str_EqualNoCase(variable.first, name); });
    if (known != variables_.end()) {
        known->second = Copy(value);
    } else {
        variables_.emplace_back(name, Copy(value));
    }
}

std::optional<std::string> _GameMenu::GetVariable(std::string_view name) const {
    for (const auto& [known, value] : variables_) {
        if (str_EqualNoCase(known, name)) return value;
    }
    return {};
}

// Handlers

void _GameMenu::AddHandler(OptionalName screen, OptionalName window, uint32_t mask, WndHandler handler,
                           intptr_t context) {
    for (Handler& known : handlers_) {
        if (!IsSame(known.screen, screen) || !IsSame(known.window, window) || known.handler != handler ||
            known.context != context) {
            continue;
        }
        if (std::exchange(known.mask, mask) != mask) InstallHandlers();
        return;
    }
    handlers_.push_back({Copy(screen), Copy(window), mask, handler, context});
    for (const std::unique_ptr<Screen>& each : screens_) Install(handlers_.back(), *each);
}

void _GameMenu::Install(const Handler& handler, Screen& screen) {
    if (!handler.screen && !handler.window) return;  // it hears the host events
    if (!Matches(handler.screen, screen.name)) return;
    for (_Window* window : screen.windows) {
        if (!handler.window) {
            window->AddListenerDeep(handler.mask, handler.handler, handler.context);
        } else if (_Window* found = window->FindChild(*handler.window)) {
            found->AddListener(handler.mask, handler.handler, handler.context);
        }
    }
}

// Each of the game's handlers would otherwise walk all windows.
void _GameMenu::InstallHandlers(Screen& screen) {
    std::vector<std::unordered_map<std::string, _Window*>>
        by_name;  // for each window of the screen, as FindChild finds
    for (_Window* window : screen.windows) {
        window->ClearListenersDeep();
        auto& names = by_name.emplace_back();
        window->ForEachInTree([&](_Window& each) { names.try_emplace(str_UpperCopy(each.GetName()), &each); });
    }
    for (const Handler& handler : handlers_) {
        if (!handler.window) {
            Install(handler, screen);
        } else if (Matches(handler.screen, screen.name)) {
            for (const auto& names : by_name) {
                const auto found = names.find(str_UpperCopy(*handler.window));
                if (found != names.end()) found->second->AddListener(handler.mask, handler.handler, handler.context);
            }
        }
    }
}

void _GameMenu::InstallHandlers() {
    for (const std::unique_ptr<Screen>& screen : screens_) InstallHandlers(*screen);
}

void _GameMenu::RaiseEvent(HostEvent event, const HostMsg& message) {
    const std::vector<Handler> handlers = handlers_;  // they may add others
    for (const Handler& handler : handlers) {
        if (!handler.screen && !handler.window) handler.handler(static_cast<WndCode>(event), message, handler.context);
    }
}

void _GameMenu::Broadcast(MenuNotice notice, const MenuNoticeData& data) {
    if (!current_) return;
    const std::vector<_Window*> windows = current_->windows;
    for (_Window* window : windows) window->Notify(notice, data);
}

void _GameMenu::AppMessage(std::string_view text) { RaiseEvent(kAppMessage, {{}, text}); }

// Hot keys

bool _GameMenu::AddHotkey(std::string_view screen_name, WndHotkey key, _Window* window) {
    Screen* screen = FindScreen(screen_name);
    if (!screen || !window) return false;
    const std::pair entry(key, window);
    if (std::ranges::find(screen->hotkeys, entry) == screen->hotkeys.end()) screen->hotkeys.push_back(entry);
    return true;
}

void _GameMenu::ClearHotkeys(std::string_view screen_name) {
    if (Screen* screen = FindScreen(screen_name)) screen->hotkeys.clear();
}

bool _GameMenu::RebuildHotkeys(std::string_view screen_name) {
    Screen* screen = FindScreen(screen_name);
    if (!screen) return false;
    screen->hotkeys.clear();
    for (_Window* window : screen->windows) window->RegisterHotkeys();
    return true;
}

bool _GameMenu::PressHotkey(WndHotkey key) {
    if (!current_) return false;
    const auto letter = [](int character) { return str_UpperChar(static_cast<char>(character)); };
    for (const auto& [known, window] : current_->hotkeys) {
        const bool pressed = known.is_virtual == key.is_virtual &&
                             (key.is_virtual ? known.key == key.key : letter(known.key) == letter(key.key));
        if (!pressed || !window->IsActive()) continue;
        window->Click();
        return true;
    }
    return false;
}

// Places

void _GameMenu::SetResolution(int width, int height) {
    scale_x_ = static_cast<float>(width) / kPageWidth;
    scale_y_ = static_cast<float>(height) / kPageHeight;
    for (const std::unique_ptr<Screen>& screen : screens_) {
        for (_Window* window : screen->windows) window->SetScale(scale_x_, scale_y_);
    }
}

WndRect _GameMenu::ScaleRect(const WndRect& units) const {
    const auto scaled = [](int value, float scale) { return static_cast<int>(static_cast<float>(value) * scale); };
    return {scaled(units.left, scale_x_), scaled(units.top, scale_y_), scaled(units.right, scale_x_),
            scaled(units.bottom, scale_y_)};
}

WndRect _GameMenu::UnscaleRect(const WndRect& pixels) const {
    const GPoint corner = UnscalePoint({pixels.left, pixels.top}), end = UnscalePoint({pixels.right, pixels.bottom});
    return {corner.x, corner.y, end.x, end.y};
}

GPoint _GameMenu::UnscalePoint(GPoint pixels) const {
    return {static_cast<int>(static_cast<float>(pixels.x) / scale_x_),
            static_cast<int>(static_cast<float>(pixels.y) / scale_y_)};
}

std::string _GameMenu::GetText(std::string_view string_file, std::string_view key) const {
    const char* text = strc_Get(string_file, key);
    return text ? text : std::string(key);
}
