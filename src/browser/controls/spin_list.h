// browser/controls/spin_list.h
//
// Shows one item of a list at a time, a text, a picture or a colour, with two arrows to step to the next one
// (TYPE "SPINLIST"). It goes round, and passes over hidden items. A step sends kWndSpinChanged.
//
// Items are counted from 0. One that is out of range is ignored, and answers 0 or an empty text.
#pragma once

#include <vector>

#include "browser/static_text.h"

struct SpinItem {
    std::string text;
    int value = 0;
    bool hidden = false;
    WndLayout layout;
    std::optional<Argb> color;  // fills the window in place of the text
    std::optional<int> image;   // of the image cache, in place of the text; 0 when it is missing
};

class _SpinListWnd : public _ButtonWnd {
public:
    _SpinListWnd();

    int InsertItem(std::string_view text, int value, int index = -1);  // -1: at the end. Answers where it is
    void DeleteItem(int index);                                        // -1: all

    // These send nothing.
    void SetSelectedIndex(int index);
    int SelectByValue(int value);  // the first item when none has it; then it answers the number of items
    void ShowItem(int index, bool shown);

    int GetItemCount() const { return static_cast<int>(items_.size()); }
    int GetItemValue(int index) const;
    std::string_view GetItemText(int index) const;
    int GetSelectedIndex() const { return current_; }
    int GetSelectedValue() const { return GetItemValue(current_); }
    std::string_view GetSelectedText() const { return GetItemText(current_); }

    void Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) override;
    bool ParseElement(const MarkupNode& element) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    void Draw() override;

private:
    bool HasItem(int index) const { return index >= 0 && index < GetItemCount(); }
    void ReadItem(const MarkupNode& element);
    void Step(int direction);
    void DrawItem(const SpinItem& item);

    std::vector<SpinItem> items_;
    int current_ = 0;
    WndLayout new_layout_ = {.across = WndLayout::kCenter, .down = WndLayout::kCenter};  // of new items
    _ButtonWnd next_, previous_;
};
