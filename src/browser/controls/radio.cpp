// browser/controls/radio.cpp
#include "browser/controls/radio.h"

#include <utility>

#include "core/text/strings.h"

void radio_ClearOthers(const _Window& chosen, int group) {
    if (!group || !chosen.GetParent()) return;
    for (_Window* sibling : chosen.GetParent()->GetChildren()) {
        auto* member = dynamic_cast<RadioGroupMember*>(sibling);
        if (member && sibling != &chosen && member->GetGroup() == group) member->Uncheck();
    }
}

void _RadioWnd::SetChecked(bool checked) {
    if (checked == checked_) return;
    checked_ = checked;
    if (checked) SendActivate();
}

bool _RadioWnd::ParseElement(const MarkupNode& element) {
    if (!_ButtonWnd::ParseElement(element)) return false;
    if (element.Attribute("CHECKED")) checked_ = true;
    if (const MarkupNode* group = element.Child("GROUP")) group_ = sys_ParseInt(group->Text());
    return true;
}

void _RadioWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (IsOwn(sender) && code == kWndActivate) {
        radio_ClearOthers(*this, group_);
        checked_ = true;
    }
    _ButtonWnd::HandleMessage(sender, code, message);
}

void _RadioWnd::Draw() {
    const WndState state = std::exchange(state_, checked_ ? WndState::kSelected : state_);
    _ButtonWnd::Draw();
    state_ = state;
}
