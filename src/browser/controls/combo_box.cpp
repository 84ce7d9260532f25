// browser/controls/combo_box.cpp
#include "browser/controls/combo_box.h"

#include "core/text/strings.h"

_ComboWnd::_ComboWnd() {
    drop_button_.SetOwnedByParent(false);
    list.SetOwnedByParent(false);
}

void _ComboWnd::Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) {
    _StaticWnd::Create(name, parent, rect, element);
    list.Create("LISTBOX_WND", this, list.GetRect(), nullptr);
    list.Show(false);
    drop_button_.Create("DROPBTN_WND", this, {}, nullptr);
}

bool _ComboWnd::ParseElement(const MarkupNode& element) {
    if (!_StaticWnd::ParseElement(element)) return false;
    for (const MarkupNode* child : element.children) {
        if (!child->Is("LIST_BOX")) continue;
        if (const MarkupAttr* pad = child->Attribute("SB_EDGE_PAD")) list.SetScrollWidth(sys_ParseInt(pad->Value()));
        ReadPart(list, *child);
    }
    return true;
}

void _ComboWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    const bool own = IsOwn(sender);
    if (own && (code == kWndLeftDown || code == kWndLeftDouble)) {
        const GPoint mouse = static_cast<const MouseMsg&>(message).at;
        if (GetMouseWatcher() == this && !HitTest(mouse, false) && !list.HitTest(mouse, true)) SendActivate();
    }
    if (own && code == kWndActivate) {
        if (list.Show(!list.IsVisible())) {
            ClearMouseWatcher();
        } else {
            if (_Window* open = GetMouseWatcher()) open->SendActivate();  // which closes it
            SetMouseWatcher();
            EndPress();
            list.BringToFront();
        }
    }
    if (&sender == &list && code == kWndItemPressed) {
        Send(code, message);
        list.Show(false);
        ClearMouseWatcher();
        EndPress();
    }
    _StaticWnd::HandleMessage(sender, code, message);
}

// The page was left while the list was open: then nobody would close it.
void _ComboWnd::Update() {
    if (GetMouseWatcher() != this) list.Show(false);
    _StaticWnd::Update();
}

void _ComboWnd::Draw() {
    if (!BeginDraw()) return;
    DrawFrame();
    DrawOwnLook();
    DrawText(list.GetItemText(list.GetSelectedIndex()));
    EndDraw();
    DrawChildren();
}
