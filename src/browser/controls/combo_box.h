// browser/controls/combo_box.h
//
// Shows the selected item of a list that drops down when it is clicked (TYPE "COMBOBOX"). Pages fill and read `list`
// themselves. Picking an item sends kWndItemPressed, from the list and then from the combo box, and closes the list.
// Only one combo box is open at a time.
#pragma once

#include "browser/controls/list.h"

class _ComboWnd : public _StaticWnd {
public:
    _ComboWnd();

    void ShowTags() override {
        _StaticWnd::ShowTags();
        list.ShowTags();
    }
    void Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) override;
    bool ParseElement(const MarkupNode& element) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    void Update() override;
    void Draw() override;

private:
    _ButtonWnd drop_button_;

public:
    _ListWnd list;
};
