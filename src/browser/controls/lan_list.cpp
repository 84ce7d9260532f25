// browser/controls/lan_list.cpp
#include "browser/controls/lan_list.h"

#include "browser/menu.h"
#include "browser/server_list.h"

_LanWnd::_LanWnd() {
    join_.SetOwnedByParent(false);
    search_.SetOwnedByParent(false);
}

void _LanWnd::Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) {
    _ListWnd::Create(name, parent, rect, element);
    ShowTags();
    join_.Create("LANJOIN", this, join_.GetRect(), nullptr);
    search_.Create("LANSEARCH", this, search_.GetRect(), nullptr);
    join_.Enable(false);
}

bool _LanWnd::ParseElement(const MarkupNode& element) {
    if (!_ListWnd::ParseElement(element)) return false;
    for (const MarkupNode* child : element.children) {
        if (child->Is("JOIN_BUTTON")) ReadPart(join_, *child);
        if (child->Is("SEARCH_BUTTON")) ReadPart(search_, *child);
    }
    return true;
}

void _LanWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (IsOwn(sender) && code == kWndItemPressed) join_.Enable();
    if (IsOwn(sender) && code == kWndItemChosen) Join();
    if (&sender == &join_ && code == kWndActivate) Join();
    if (&sender == &search_ && code == kWndActivate) Search();
    _ListWnd::HandleMessage(sender, code, message);
}

void _LanWnd::Notify(MenuNotice notice, const MenuNoticeData& data) {
    if (notice == MenuNotice::kLanCleared) Refill();
    if (notice == MenuNotice::kJoinLan) Join();
    if (notice == MenuNotice::kSearchLan) Search();
    _ListWnd::Notify(notice, data);
}

// Each item keeps its place in the browser's list, which sorting does not change.
void _LanWnd::Refill() {
    DeleteItem(-1);
    if (!GetMenu()) return;
    intptr_t place = 0;
    for (const LanSession& session : GetMenu()->GetLanList()) AddItem(session.name, place++);
    SortItems();
}

void _LanWnd::Join() {
    if (!GetMenu() || !GetSelectedCount()) return;
    const std::vector<LanSession>& sessions = GetMenu()->GetLanList();
    const intptr_t place = GetSelectedValue();
    if (place < 0 || place >= std::ssize(sessions)) return;  // a page can bring items of its own
    HostMsg message;
    message.from = this;
    message.name = GetName();
    message.text = sessions[place].name;
    message.id = sessions[place].id;
    GetMenu()->RaiseEvent(kLanJoin, message);
}

void _LanWnd::Search() {
    if (GetMenu()) GetMenu()->RaiseEvent(kLanSearch);
}
