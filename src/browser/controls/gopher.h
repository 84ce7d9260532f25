// browser/controls/gopher.h
//
// Finds a server by a walk through choices (TYPE "GOPHER"). A level shows columns of buttons; each leads to a deeper
// level or to a server table, and adds its filter to those chosen before. A back button undoes the last choice. Texts
// may tell how many players a choice would leave: "%PlayersFiltered of %PlayersCapacity".
#pragma once

#include <vector>

#include "browser/static_text.h"

class _GLBTableWnd;

class _GopherWnd : public _Window {
public:
    _GopherWnd() { back_.SetOwnedByParent(false); }

    void Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) override;
    bool ParseElement(const MarkupNode& element) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    void Notify(MenuNotice notice, const MenuNoticeData& data) override;

private:
    struct Step {
        std::string level;  // that was left
        size_t filter_length;
    };

    void ReadCategory(const MarkupNode& element);
    void ArrangeLevel(_Window& level);
    void Leave(std::string_view level);
    void GoTo(std::string_view target, const std::string& from_level);
    void GoBack();
    void FilterTables(_Window& under);
    void RefreshTexts(_Window& under);
    _Window* FindOnPage(std::string_view name);

    _ButtonWnd back_;
    std::vector<std::string> targets_;
    std::string filter_;       // those of all choices, joined by "|"
    std::vector<Step> steps_;  // the way back
};
