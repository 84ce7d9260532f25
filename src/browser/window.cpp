// browser/window.cpp
#include "browser/window.h"

#include <algorithm>
#include <utility>

#include "browser/caches.h"
#include "browser/menu.h"
#include "browser/window_frame.h"
#include "browser/window_roles.h"
#include "core/text/strings.h"
#include "glib/materials/material.h"
#include "platform/gfx/device.h"
#include "platform/keys.h"

namespace {

std::vector<_Window*> g_deleted;  // taken out, and still to be freed

constexpr float kNearestDepth = 0.0f, kFarthestDepth = 0.999969482421875f;

WndRect Moved(const WndRect& rect, GPoint by) {
    return {rect.left + by.x, rect.top + by.y, rect.right + by.x, rect.bottom + by.y};
}

bool Contains(const WndRect& rect, GPoint point) {
    return point.x >= rect.left && point.x < rect.right && point.y >= rect.top && point.y < rect.bottom;
}

void SetOverlay(_Window* window) {
    if (std::exchange(WndRoles.overlay, window) != window) WndRoles.pressed_at.reset();
}

}  // namespace

_Window* wnd_ShownOverlay() {
    for (const _Window* window = WndRoles.overlay; window; window = window->GetParent()) {
        if (!window->IsVisible()) return nullptr;
    }
    return WndRoles.overlay;
}

void wnd_FreeDeleted() {
    if (DispatchScope::depth) return;
    while (!g_deleted.empty()) {
        _Window* window = g_deleted.back();
        g_deleted.pop_back();
        delete window;
    }
}

void wnd_Delete(_Window* window) {
    if (!window || window->deleted_) return;
    _GameMenu* menu = window->GetMenu();
    if (window->parent_) window->parent_->RemoveChild(window);
    window->ForEachInTree([](_Window& each) {
        each.deleted_ = true;
        each.LeaveRoles();
    });
    if (menu) menu->ForgetDeleted();
    if (window->owned_by_parent_) g_deleted.push_back(window);
}

// Life

_Window::_Window() = default;

_Window::~_Window() {
    LeaveRoles();
    if (parent_) parent_->RemoveChild(this);
    // Members of a derived class have left the list by now.
    while (!children_.empty()) {
        _Window* child = children_.back();
        children_.pop_back();
        child->parent_ = nullptr;
        if (child->owned_by_parent_) delete child;
    }
}

void _Window::LeaveRoles() {
    for (_Window** role : {&WndRoles.focus, &WndRoles.capture, &WndRoles.mouse_watcher, &WndRoles.overlay,
                           &WndRoles.under_mouse, &WndRoles.pressed}) {
        if (*role == this) *role = nullptr;
    }
}

void _Window::Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) {
    name_ = name;
    rect_ = rect;
    if (parent) {
        if (parent->origin_ == PageOrigin::kRemote) origin_ = PageOrigin::kRemote;
        parent->AddChild(this);
    }
    if (element) ParseElement(*element);
    RectMsg created;
    created.from = this;
    created.name = name_;
    created.rect = rect_;
    Send(kWndCreated, created);
}

// Messages

void _Window::Send(WndCode code, const WndMsg& message) {
    if (deleted_) return;
    const DispatchScope scope;
    HandleMessage(*this, code, message);
    // A copy: a listener may have all handlers installed anew.
    const std::vector<Listener> listeners = listeners_;
    for (const Listener& listener : listeners) {
        if (deleted_) return;
        if (listener.mask & WndMask(code)) listener.handler(code, message, listener.context);
    }
}

void _Window::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (IsOwn(sender)) {
        if (code == kWndActivate) RunActions();
        if (code == kWndKeyDown && static_cast<const KeyMsg&>(message).key == kKeyTab) RunTabActions();
    }
    if (parent_ && !deleted_) parent_->HandleMessage(*this, code, message);
}

void _Window::SendActivate() { Send(kWndActivate, {this, name_}); }

void _Window::Click() { clicked_ = true; }

void _Window::OnMouse(WndCode code, const MouseMsg& message) {
    if (!visible_ || !enabled_ || deleted_) return;
    bool hit = HitTest(message.at, false);
    for (size_t i = children_.size(); i-- > 0;) {
        if (i >= children_.size()) continue;  // a child has taken some out
        _Window* child = children_[i];
        if (child->HitTest(message.at, false)) hit = false;
        if (!WndRoles.capture) child->OnMouse(code, message);
    }
    // The browser has told the watcher already.
    if (hit && this != WndRoles.mouse_watcher) Send(code, message);
}

void _Window::Notify(MenuNotice notice, const MenuNoticeData& data) {
    const DispatchScope scope;
    for (size_t i = 0; i < children_.size(); ++i) children_[i]->Notify(notice, data);
}

void _Window::AddListener(uint32_t mask, WndHandler handler, intptr_t context) {
    const Listener listener = {mask, handler, context};
    // Two entries of a page's list can name one window.
    if (std::ranges::find(listeners_, listener) == listeners_.end()) listeners_.insert(listeners_.begin(), listener);
}

void _Window::AddListenerDeep(uint32_t mask, WndHandler handler, intptr_t context) {
    AddListener(mask, handler, context);
    for (_Window* child : children_) child->AddListenerDeep(mask, handler, context);
}

void _Window::ClearListeners() { listeners_.clear(); }

void _Window::ClearListenersDeep() {
    ForEachInTree([](_Window& window) { window.ClearListeners(); });
}

// Update

// What the mouse does to this window in this frame.
_Window::Pointing _Window::FindPointing() {
    Pointing found;
    if (!IsActive()) return found;

    _GameMenu* menu = GetMenu();
    const GPoint mouse = menu ? menu->MousePosition() : GPoint{-1, -1};
    found.over = menu && !menu->mouse_claimed_ && HitTest(mouse, false);
    if (!found.over && !clicked_) return found;

    if (WndRoles.capture) {
        if (WndRoles.capture != this) found.over = false;
    } else if (std::ranges::any_of(children_, [&](_Window* child) { return child->HitTest(mouse, true); })) {
        found.over = false;
    }
    if (!found.over && !clicked_) return found;

    const bool button_down = menu && menu->IsHeldOn(*this);
    if (clicked_ || (state_ == WndState::kSelected && !button_down)) {
        found.activates = true;
        found.state = WndState::kMouseOver;
    } else {
        found.state = button_down ? WndState::kSelected : WndState::kMouseOver;
    }
    clicked_ = false;
    return found;
}

void _Window::Update() {
    if (!visible_ || deleted_) return;
    const DispatchScope scope;
    const Pointing pointing = FindPointing();
    if (pointing.over) {
        GetMenu()->mouse_claimed_ = true;
        GetMenu()->window_cursor_ = GetCursor();
        WndRoles.under_mouse = this;
    }
    PlaySounds(pointing);
    state_ = enabled_ ? pointing.state : WndState::kDisabled;

    for (size_t i = children_.size(); i-- > 0;) {
        if (i < children_.size()) children_[i]->Update();
    }
    if (pointing.activates) SendActivate();
}

// Each once: when the mouse comes, when it goes, and for a click.
void _Window::PlaySounds(const Pointing& pointing) {
    const bool was_over = std::exchange(mouse_is_over_, pointing.over);
    if (pointing.activates) {
        PlaySoundOf(kPicked);
    } else if (pointing.over != was_over) {
        PlaySoundOf(pointing.over ? kMouseIn : kMouseOut);
    }
}

void _Window::PlaySoundOf(SoundEvent event) const {
    const SoundSlot& slot = sounds_[event];
    if (!slot.sound) return;
    SndTrigPlayParams how;
    if (const _GameMenu* menu = GetMenu()) how.volume = menu->GetSoundLevel();
    sndc_Play(slot.trigger, how, slot.sound);
}

// Drawing

void _Window::Draw() {
    if (!BeginDraw()) return;
    ClaimOverlay();
    DrawOwnLook();
    DrawFrame();
    EndDraw();
    DrawChildren();
}

bool _Window::BeginDraw() {
    if (!visible_) return false;
    gfx::Device* device = GLib::GetDevice();
    if (clip_ && device) {
        viewport_before_ = device->GetViewport();
        const WndRect pixels = ToPixels(*clip_);
        device->SetViewport({pixels.left, pixels.top, pixels.right - pixels.left + 1, pixels.bottom - pixels.top + 1,
                             kNearestDepth, kFarthestDepth});
    }
    return true;
}

void _Window::EndDraw() {
    if (viewport_before_) GLib::GetDevice()->SetViewport(*viewport_before_);
    viewport_before_.reset();
}

// A page may be shown with its MODAL window open already.
void _Window::ClaimOverlay() {
    if (!modal_ || WndRoles.overlay == this) return;
    SetOverlay(this);
    BringToFront();
}

void _Window::DrawOwnLook() {
    if (const WndLook* look = looks_.Shown(state_)) DrawLook(*look, ScreenRect());
}

void _Window::DrawLook(const WndLook& look, const WndRect& on_screen) {
    if (look.has_color) FillRect(look.color, on_screen);
    if (look.has_image) imgc_Draw(look.image, on_screen, {scale_x_, scale_y_}, look.image_frame);
    if (look.has_outline) DrawOutline(look.outline, on_screen);
    if (look.custom) {
        RectMsg message;
        message.from = this;
        message.name = name_;
        message.rect = ToPixels(on_screen);
        Send(kWndCustomDraw, message);
    }
}

void _Window::FillRect(Argb color, const WndRect& on_screen) const {
    const WndRect pixels = ToPixels(on_screen);
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), kMatNoDepth);
    GLib::SetDrawColor(color);
    GLib::DrawRect(kWholeTexture, {static_cast<float>(pixels.left), static_cast<float>(pixels.top),
                                   static_cast<float>(pixels.right), static_cast<float>(pixels.bottom)});
}

void _Window::DrawOutline(Argb color, const WndRect& on_screen) const {
    const WndRect edge = ToPixels(on_screen);
    const int right = edge.right - 1, bottom = edge.bottom - 1;
    GLib::SetDrawColor(color);
    GLib::DrawLine(edge.left, edge.top, right, edge.top);
    if (bottom <= edge.top) return;
    GLib::DrawLine(right, edge.top, right, bottom);
    GLib::DrawLine(right, bottom, edge.left, bottom);
    GLib::DrawLine(edge.left, bottom, edge.left, edge.top);
}

void _Window::DrawFrame() const {
    if (!draws_frame_) return;
    for (const _Window* window = this; window; window = window->parent_) {
        if (!window->frame_) continue;
        frame_Draw(*window->frame_, ScreenRect(), {scale_x_, scale_y_});
        return;
    }
}

void _Window::DrawChildren() {
    for (size_t i = 0; i < children_.size(); ++i) children_[i]->Draw();
}

bool _Window::SetAppearanceImage(std::initializer_list<WndState> states, std::string_view file, uint32_t render_flags) {
    ImageOptions options;
    options.format = render_flags;
    const int image = imgc_Load(file, options);
    if (!image) return false;
    for (const WndState state : states) {
        WndLook& look = looks_[state];
        look.defined = look.has_image = true;
        look.image = image;
        look.image_frame = 0;
    }
    return true;
}

// Forms and variables

void _Window::AppendFormData(int form, std::string& body, bool deep) const {
    if (!deep) return;
    for (const _Window* child : children_) child->AppendFormData(form, body, true);
}

// Place

void _Window::MoveTo(GPoint corner) { rect_ = {corner.x, corner.y, corner.x + Width(), corner.y + Height()}; }

WndRect _Window::ToScreenRect(const WndRect& inside) const {
    WndRect on_screen = inside;
    for (const _Window* window = this; window; window = window->parent_) {
        on_screen = Moved(on_screen, {window->rect_.left, window->rect_.top});
    }
    return on_screen;
}

GPoint _Window::ScreenToClient(GPoint at) const {
    const WndRect own = ScreenRect();
    return {at.x - own.left, at.y - own.top};
}

WndRect _Window::ToPixels(const WndRect& on_screen) const {
    const auto scaled = [](int units, float scale) { return static_cast<int>(static_cast<float>(units) * scale); };
    return {scaled(on_screen.left, scale_x_), scaled(on_screen.top, scale_y_), scaled(on_screen.right, scale_x_),
            scaled(on_screen.bottom, scale_y_)};
}

bool _Window::HitTest(GPoint on_screen, bool with_children) const {
    if (!visible_) return false;
    if (Contains(ScreenRect(), on_screen)) return true;
    return with_children &&
           std::ranges::any_of(children_, [&](const _Window* child) { return child->HitTest(on_screen, true); });
}

// Shown and enabled

bool _Window::Show(bool visible) {
    const bool before = std::exchange(visible_, visible);
    if (before && !visible) ForgetClicks();
    if (modal_ && visible) {
        BringToFront();
        SetOverlay(this);
    } else if (WndRoles.overlay == this) {
        ClearOverlay();
    }
    return before;
}

void _Window::ForgetClicks() {
    ForEachInTree([](_Window& window) {
        window.clicked_ = false;
        if (window.state_ == WndState::kSelected) window.state_ = WndState::kNormal;
    });
}

bool _Window::Enable(bool enabled) {
    const bool before = enabled_;
    ForEachInTree([&](_Window& window) { window.enabled_ = enabled; });
    return before;
}

bool _Window::IsActive() const {
    const _Window* overlay = wnd_ShownOverlay();
    for (const _Window* window = this; window; window = window->parent_) {
        if (!window->visible_ || !window->enabled_) return false;
        if (window == overlay) return true;
    }
    return !overlay;
}

void _Window::BringToFront() {
    for (_Window* window = this; window; window = window->parent_) window->to_front_ = true;
}

void _Window::CarryOutToFront() {
    const std::vector<_Window*> before = children_;
    for (_Window* child : before) {
        child->CarryOutToFront();
        if (!std::exchange(child->to_front_, false)) continue;
        std::erase(children_, child);
        children_.push_back(child);
    }
}

// Roles

void _Window::SetFocus() { WndRoles.focus = this; }
bool _Window::HasFocus() const { return WndRoles.focus == this; }
void _Window::SetCapture() { WndRoles.capture = this; }
bool _Window::HasCapture() const { return WndRoles.capture == this; }
void _Window::SetMouseWatcher() { WndRoles.mouse_watcher = this; }
_Window* _Window::GetMouseWatcher() { return WndRoles.mouse_watcher; }
void _Window::KillFocus() { WndRoles.focus = nullptr; }
void _Window::EndModal() { WndRoles.capture = nullptr; }
void _Window::EndPress() { WndRoles.pressed_at.reset(); }
void _Window::ClearMouseWatcher() { WndRoles.mouse_watcher = nullptr; }
void _Window::ClearOverlay() { SetOverlay(nullptr); }

// The tree

void _Window::AddChild(_Window* child) {
    if (!child || child->parent_ == this) return;
    if (child->parent_) child->parent_->RemoveChild(child);
    children_.push_back(child);
    child->parent_ = this;
    if (menu_) child->SetMenu(menu_);
}

bool _Window::RemoveChild(_Window* child) {
    if (!std::erase(children_, child)) return false;
    child->parent_ = nullptr;
    return true;
}

void _Window::SetParent(_Window* parent) {
    if (parent) {
        parent->AddChild(this);
    } else if (parent_) {
        parent_->RemoveChild(this);
    }
}

_Window* _Window::FindChild(std::string_view name) {
    if (str_EqualNoCase(name_, name)) return this;
    for (_Window* child : children_) {
        if (_Window* found = child->FindChild(name)) return found;
    }
    return nullptr;
}

bool _Window::DeleteChild(std::string_view name) {
    _Window* found = FindChild(name);
    if (!found || !found->owned_by_parent_) return false;
    wnd_Delete(found);
    return true;
}

void _Window::ForEachInTree(const std::function<void(_Window&)>& visit) {
    visit(*this);
    for (size_t i = 0; i < children_.size(); ++i) children_[i]->ForEachInTree(visit);
}

// What a window has, or else its parents

_GameMenu* _Window::GetMenu() const {
    const _Window* window = this;
    while (window->parent_ && !window->menu_) window = window->parent_;
    return window->menu_;
}

std::string_view _Window::GetScreenName() const {
    const _Window* window = this;
    while (window->parent_ && window->screen_name_.empty()) window = window->parent_;
    return window->screen_name_;
}

std::string_view _Window::GetTextResource() const {
    const _Window* window = this;
    while (window->parent_ && window->text_resource_.empty()) window = window->parent_;
    return window->text_resource_;
}

int _Window::GetCursor() const {
    const _Window* window = this;
    while (window->parent_ && !window->cursor_) window = window->parent_;
    return window->cursor_;
}

const _Window& _Window::FontOwner() const {
    const _Window* window = this;
    while (window->parent_ && !window->font_) window = window->parent_;
    return *window;
}

int _Window::GetFont() const { return FontOwner().font_; }
const TextColors& _Window::GetColors() const { return FontOwner().colors_; }

void _Window::SetMenu(_GameMenu* menu) {
    const GPointF scale = menu ? menu->GetScale() : GPointF{1, 1};
    ForEachInTree([&](_Window& window) { window.menu_ = menu; });
    SetScale(scale.x, scale.y);
}

void _Window::SetScale(float x, float y) {
    ForEachInTree([&](_Window& window) {
        window.scale_x_ = x;
        window.scale_y_ = y;
    });
}

void _Window::RegisterHotkeys() {
    if (_GameMenu* menu = GetMenu()) {
        for (const WndHotkey& key : hotkeys_) menu->AddHotkey(GetScreenName(), key, this);
    }
    for (_Window* child : children_) child->RegisterHotkeys();
}

void _Window::AddAction(_WindowAction action) { actions_.insert(actions_.begin(), std::move(action)); }
