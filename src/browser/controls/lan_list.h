// browser/controls/lan_list.h
//
// The games found on the local network (TYPE "LAN_LIST"), with a button to join one and a button to search. It asks the
// game for both by host events, and shows what the browser's list holds whenever that changes.
#pragma once

#include "browser/controls/list.h"

class _LanWnd : public _ListWnd {
public:
    _LanWnd();

    void Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) override;
    bool ParseElement(const MarkupNode& element) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    void Notify(MenuNotice notice, const MenuNoticeData& data) override;

private:
    void Refill();
    void Join();
    void Search();

    _ButtonWnd join_, search_;
};
