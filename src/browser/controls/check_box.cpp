// browser/controls/check_box.cpp
#include "browser/controls/check_box.h"

#include "browser/caches.h"
#include "browser/menu.h"
#include "core/text/strings.h"

namespace {

constexpr int kLabelGap = 2;  // between the box and its label

}  // namespace

void _CheckWnd::SetCheck(CheckState check) {
    check_ = check;
    _GameMenu* menu = GetMenu();  // a page that is still being built has none
    if (IsGlobalVar() && menu) menu->SetVariable(GetName(), *GetValue());
}

void _CheckWnd::SetValue(std::optional<std::string_view> value) {
    if (value && str_EqualNoCase(*value, "CHECKED")) {
        SetCheck(CheckState::kChecked);
    } else if (value && str_EqualNoCase(*value, "UNCHECKED")) {
        SetCheck(CheckState::kUnchecked);
    } else {
        SetCheck(CheckState::kUndefined);
    }
}

std::optional<std::string> _CheckWnd::GetValue() const {
    switch (check_) {
        case CheckState::kUnchecked: return "UNCHECKED";
        case CheckState::kChecked: return "CHECKED";
        default: return "UNDEF";
    }
}

bool _CheckWnd::ParseElement(const MarkupNode& element) {
    if (!_ButtonWnd::ParseElement(element)) return false;
    if (element.Attribute("AS_BUTTON")) as_button_ = true;
    if (element.Attribute("CHECKED")) SetCheck(CheckState::kChecked);
    return true;
}

void _CheckWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (IsOwn(sender) && code == kWndActivate) SetChecked(check_ == CheckState::kUnchecked);
    _ButtonWnd::HandleMessage(sender, code, message);
}

void _CheckWnd::Draw() {
    if (!BeginDraw()) return;
    DrawFrame();
    if (looks_.Shown(state_)) {
        const WndState shown = check_ == CheckState::kChecked ? WndState::kSelected : state_;
        if (const WndLook* look = looks_.Shown(shown)) DrawLook(*look, ScreenRect());
    }
    if (!text_.empty()) DrawLabel();
    EndDraw();
    DrawChildren();
}

void _CheckWnd::DrawLabel() const {
    WndRect area = ScreenRect();
    WndLayout layout = layout_;
    if (!as_button_) {
        area.left = area.right + kLabelGap;
        layout.across = WndLayout::kStart;
    }
    const GPoint at = layout.Place(area, fontc_Measure(GetFont(), text_, {}, text_flags_));
    fontc_DrawLine(GetFont(), text_, GetColors().Of(ShownState()), {scale_x_, scale_y_},
                   {.at = at, .mark = hot_letter_, .flags = text_flags_});
}
