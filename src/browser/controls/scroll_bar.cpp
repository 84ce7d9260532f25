// browser/controls/scroll_bar.cpp
#include "browser/controls/scroll_bar.h"

#include <algorithm>
#include <cmath>

#include "core/text/strings.h"
#include "platform/keys.h"

namespace {

constexpr int kShortestShuttle = 20;
constexpr int kInsideWidth = 22;  // of a bar that its page has not placed
constexpr int kLinesPerNotch = 3;

}  // namespace

_ScrollWnd::_ScrollWnd() {
    for (Part* part : {&shuttle_, &back_, &forward_}) part->SetOwnedByParent(false);
}

void _ScrollWnd::SetRange(int minimum, int maximum) {
    minimum_ = maximum < minimum ? 0 : minimum;
    maximum_ = maximum < minimum ? 0 : maximum;
    MeasureShuttle();
    SetPos(position_);
}

void _ScrollWnd::SetPos(int position) {
    position_ = std::clamp(position, minimum_, maximum_);
    PlaceShuttle();
}

void _ScrollWnd::CreateInside(_Window* owner, std::string_view name) {
    WndRect rect = GetRect();
    if (rect.left == rect.right) rect = {owner->Width() - kInsideWidth, 0, owner->Width(), owner->Height()};
    Create(name, owner, rect, nullptr);
}

int _ScrollWnd::WidthAtTheRight() const {
    if (!GetParent()) return 0;  // its window is still being built
    const int width = GetParent()->Width(), left = GetRect().left;
    return 2 * left > width ? std::max(width - left, 0) : 0;
}

void _ScrollWnd::Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) {
    _Window::Create(name, parent, rect, element);
    MeasureShuttle();
    shuttle_.Create("SCROLLWND_SHUTTLE", this, {}, nullptr);
    PlaceShuttle();
    back_.Create("SCROLLWND_UP", this, Section(0, button_size_), nullptr);
    forward_.Create("SCROLLWND_DOWN", this, Section(Length() - button_size_, Length()), nullptr);
    for (Part* part : {&shuttle_, &back_, &forward_}) part->CopySounds(*this);
}

bool _ScrollWnd::ParseElement(const MarkupNode& element) {
    if (!_Window::ParseElement(element)) return false;
    for (Part* part : {&shuttle_, &back_, &forward_}) part->SetOrigin(GetOrigin());

    const std::pair<std::string_view, Part*> looks[] = {{"SHUTTLE", &shuttle_},
                                                        {"SCROLLUP", &back_},
                                                        {"SCROLLLEFT", &back_},
                                                        {"SCROLLDOWN", &forward_},
                                                        {"SCROLLRIGHT", &forward_}};
    for (const MarkupNode* child : element.children) {
        if (child->Is("ORIENTATION")) horizontal_ = str_EqualNoCase(child->Text(), "HORIZONTAL");
        if (child->Is("HEIGHT") || child->Is("WIDTH")) button_size_ = std::max(sys_ParseInt(child->Text()), 0);
        for (const auto& [name, part] : looks) {
            if (child->Is(name) && !part->ReadLook(*child)) return false;
        }
    }
    return true;
}

void _ScrollWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (IsOwn(sender)) {
        HandleTrack(code, message);
    } else if (&sender == &shuttle_) {
        HandleShuttle(code, message);
    } else if (&sender == &back_ && code == kWndActivate) {
        ScrollTo(int64_t{position_} - 1);
    } else if (&sender == &forward_ && code == kWndActivate) {
        ScrollTo(int64_t{position_} + 1);
    } else {
        PassUp(code, message);
    }
}

// A click beside the shuttle turns a page towards it.
void _ScrollWnd::HandleTrack(WndCode code, const WndMsg& message) {
    if (code == kWndLeftUp) return;
    if (code != kWndLeftDown && code != kWndLeftDouble) return PassUp(code, message);
    if (shuttle_.HasCapture()) return;

    const int mouse = Along(ScreenToClient(static_cast<const MouseMsg&>(message).at));
    const bool before = ShuttleStart() > mouse;
    ScrollTo(int64_t{position_} + (before ? -page_ : page_));
}

void _ScrollWnd::HandleShuttle(WndCode code, const WndMsg& message) {
    if (code == kWndLeftUp) return;
    const bool pressed = code == kWndLeftDown || code == kWndLeftDouble;
    if (!pressed && !(code == kWndMouseMove && shuttle_.HasCapture())) return PassUp(code, message);

    const int mouse = Along(ScreenToClient(static_cast<const MouseMsg&>(message).at));
    if (pressed) {
        drag_from_ = mouse;
        position_before_drag_ = position_;
    } else {
        const double steps = step_length_ > 0 ? (mouse - drag_from_) / step_length_ : 0;
        ScrollTo(position_before_drag_ + std::llround(steps));
    }
}

void _ScrollWnd::ScrollByWheel(const MouseMsg& wheel) {
    ScrollTo(int64_t{position_} - int64_t{kLinesPerNotch} * wheel.buttons);
}

bool _ScrollWnd::ScrollByKey(int key) {
    if (horizontal_) return _Window::ScrollByKey(key);
    switch (key) {
        case kKeyUp: ScrollTo(int64_t{position_} - 1); return true;
        case kKeyDown: ScrollTo(int64_t{position_} + 1); return true;
        case kKeyPageUp: ScrollTo(int64_t{position_} - page_); return true;
        case kKeyPageDown: ScrollTo(int64_t{position_} + page_); return true;
        default: return false;
    }
}

// What the bar does not use is its parent's, under the bar's own name. It runs no actions.
void _ScrollWnd::PassUp(WndCode code, const WndMsg& message) {
    if (GetParent()) GetParent()->HandleMessage(*this, code, message);
}

void _ScrollWnd::ScrollTo(int64_t position) {
    SetPos(static_cast<int>(std::clamp<int64_t>(position, minimum_, maximum_)));
    ItemMsg message;
    message.from = this;
    message.name = GetName();
    message.value = position_;
    Send(kWndScrolled, message);
}

void _ScrollWnd::Update() {
    _Window::Update();
    if (shuttle_.HasCapture()) shuttle_.SetState(WndState::kSelected);
}

// As any window, but its picture covers only the track.
void _ScrollWnd::Draw() {
    if (!BeginDraw()) return;
    DrawFrame();
    if (const WndLook* look = looks_.Shown(state_)) {
        const WndLook fill = {.has_color = look->has_color, .color = look->color};
        const WndLook picture = {.has_image = look->has_image, .image = look->image, .image_frame = look->image_frame};
        const WndLook edge = {.has_outline = look->has_outline, .custom = look->custom, .outline = look->outline};
        DrawLook(fill, ScreenRect());
        DrawLook(picture, ToScreenRect(Section(button_size_, Length() - button_size_)));
        DrawLook(edge, ScreenRect());
    }
    EndDraw();
    DrawChildren();
}

WndRect _ScrollWnd::Section(int from, int to) const {
    return horizontal_ ? WndRect{from, 0, to, Height()} : WndRect{0, from, Width(), to};
}

// The shuttle is to the track as a page is to everything.
void _ScrollWnd::MeasureShuttle() {
    const int track = TrackLength();
    const double steps = static_cast<double>(maximum_) - minimum_;
    const double page = std::max(page_, 0);
    const double share = steps > 0 ? (page + 1) / (page + steps + 1) : 1;
    shuttle_length_ = std::max(static_cast<int>(share * track), kShortestShuttle);
    step_length_ = steps > 0 ? std::max(track - shuttle_length_, 0) / steps : 0;
}

int _ScrollWnd::ShuttleStart() const {
    return button_size_ + static_cast<int>((static_cast<double>(position_) - minimum_) * step_length_);
}

void _ScrollWnd::PlaceShuttle() { shuttle_.SetRect(Section(ShuttleStart(), ShuttleStart() + shuttle_length_)); }
