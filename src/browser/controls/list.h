// browser/controls/list.h
//
// A list of texts (TYPE "LIST"). A click on an item sends kWndItemPressed, a double click kWndItemChosen.
//
// Items are counted from 0, hidden ones too. One that is out of range is ignored, and answers 0 or an empty text.
#pragma once

#include <vector>

#include "browser/controls/rows.h"

struct ListItem : WndRow {
    std::optional<std::string> text;
    WndValue value;
    WndLayout layout;
};

enum class ItemOrder { kByText, kByNumber };  // by number, a text that begins with none comes last

class _ListWnd : public _RowsWnd {
public:
    _ListWnd() : _RowsWnd("LISTWND_SCROLL") {}

    int AddItem(OptionalText text, intptr_t value = 0) { return InsertItem(text, value); }
    int InsertItem(OptionalText text, WndValue value, int index = -1);  // -1: at the end. Answers where it is
    void DeleteItem(int index);                                         // -1: all

    int GetItemCount() const { return static_cast<int>(items_.size()); }
    std::string_view GetItemText(int index) const;
    void SetItemText(int index, OptionalText text);
    intptr_t GetItemValue(int index) const { return HasRow(index) ? ValueOf(index) : 0; }

    int GetSelectedIndex() const;  // the first one; 0 also when there is none, so see GetSelectedCount
    intptr_t GetSelectedValue() const;
    bool IsItemSelected(int index) const;

    // These send nothing. A disabled item can't be selected by its index.
    bool SelectItem(int index, bool selected = true);
    void SelectByValue(intptr_t value, bool selected = true);

    void ShowItem(int index, bool shown);
    void EnableItem(int index, bool enabled);
    void ScrollTo(int index);
    int GetTop() const { return top_; }    // where ScrollTo brings the list back to, when none of its items is hidden
    WndRect PlaceOfItem(int index) const;  // from the page's corner; outside the list while it is scrolled away
    void SortItems(ItemOrder order = ItemOrder::kByText, bool ascending = true);
    void SetScrollWidth(int width) { scroll_width_ = width; }  // left free beside the items for the scroll bar
    void Relayout() override;

    std::optional<std::string> GetValue() const override;  // the text that its page keeps with the selected item
    bool ParseElement(const MarkupNode& element) override;
    void Draw() override;

protected:
    int RowCount() const override { return GetItemCount(); }
    const WndRow& RowAt(int row) const override { return items_[row]; }
    intptr_t ValueOf(int row) const override { return items_[row].value.Data(); }
    void OnPress(WndCode code, GPoint mouse) override;

private:
    bool ReadItems(const MarkupNode& element);
    void ReadItem(const MarkupNode& element);
    void ReadPairsList(std::string_view text);
    void DrawItem(const ListItem& item, const WndRect& row);

    std::vector<ListItem> items_;
    WndLayout new_layout_ = {WndLayout::kCenter, WndLayout::kCenter};  // of new items
    int scroll_width_ = 0;
};
