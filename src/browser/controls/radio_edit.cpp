// browser/controls/radio_edit.cpp
#include "browser/controls/radio_edit.h"

_RadioEditWnd::_RadioEditWnd() {
    radio_.SetOwnedByParent(false);
    field_.SetOwnedByParent(false);
}

void _RadioEditWnd::SetChecked(bool checked) {
    if (!checked) armed_ = false;
    radio_.SetChecked(checked);
}

void _RadioEditWnd::Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) {
    _Window::Create(name, parent, rect, element);
    const auto at_corner = [](const _Window& part) { return WndRect{0, 0, part.Width(), part.Height()}; };
    field_.Create("RADIOEDIT_EDIT", this, at_corner(field_), nullptr);
    radio_.Create("RADIOEDIT_RADIO", this, at_corner(radio_), nullptr);
    ShowField(false);
}

bool _RadioEditWnd::ParseElement(const MarkupNode& element) {
    return _Window::ParseElement(element) && ReadPart(field_, element, PartOf::kThisElement) &&
           ReadPart(radio_, element, PartOf::kThisElement);
}

void _RadioEditWnd::AddListener(uint32_t mask, WndHandler handler, intptr_t context) {
    field_.AddListener(mask, handler, context);
    radio_.AddListener(mask, handler, context);
}

void _RadioEditWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (&sender == &field_ && !field_.HasFocus()) {
        armed_ = false;
        ShowField(false);
        radio_.SetText(field_.GetText());
    }
    if (&sender == &radio_ && code == kWndActivate) {
        if (armed_) {
            ShowField(true);
            if (!field_.IsPassword()) field_.SetFocus();
        } else {
            KillFocus();
            armed_ = true;
        }
        radio_ClearOthers(*this, GetGroup());
    }
    _Window::HandleMessage(sender, code, message);
}

void _RadioEditWnd::Draw() {
    if (IsVisible()) DrawChildren();
}

void _RadioEditWnd::ShowField(bool shown) {
    field_.Show(shown);
    radio_.Show(!shown);
}
