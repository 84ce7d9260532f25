// browser/controls/rows.h
//
// What lists and tables have in common: rows, of which some are scrolled away or hidden, and of which the player
// selects one, or several with MULTISELECT.
#pragma once

#include <utility>

#include "browser/controls/radio.h"
#include "browser/controls/scroll_bar.h"

using OptionalText = std::optional<std::string_view>;

// What a page keeps with an item or a cell: a number, or a text.
struct WndValue {
    WndValue(intptr_t number = 0) : number(number) {}
    explicit WndValue(std::string text) : text(std::move(text)) {}

    // As messages carry it: the number, or the address of the text, which ends in a zero.
    intptr_t Data() const { return text ? reinterpret_cast<intptr_t>(text->c_str()) : number; }

    intptr_t number = 0;
    std::optional<std::string> text;
};

struct WndRow {
    WndState state = WndState::kNormal;  // or kDisabled, or kSelected
    bool hidden = false;                 // by its page
};

class _RowsWnd : public _RadioWnd {
public:
    int GetSelectedCount() const;

    // Clearing it also deselects everything.
    void SetChecked(bool checked) override;

    void Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    bool ScrollByKey(int key) override { return scroll_.ScrollByKey(key); }

protected:
    explicit _RowsWnd(std::string_view scroll_name);

    virtual int RowCount() const = 0;
    virtual const WndRow& RowAt(int row) const = 0;
    virtual intptr_t ValueOf(int row) const = 0;  // what its page keeps with it
    virtual bool IsShown(int row) const { return !RowAt(row).hidden; }
    virtual void Relayout() = 0;  // after the size or the number of shown rows has changed
    virtual void OnPress(WndCode code, GPoint mouse) = 0;

    bool HasRow(int row) const { return row >= 0 && row < RowCount(); }
    int ShownRows() const;
    int NthShownRow(int n) const;          // -1 when there are fewer
    int NextSelectedRow(int after) const;  // -1 when there is none
    void SetRowState(int row, WndState state) { const_cast<WndRow&>(RowAt(row)).state = state; }
    void Deselect();                       // all but the disabled ones
    bool PressRow(int row, WndCode code);  // selects it, and tells; false for a disabled one
    void ScrollRange(int page, int rows);  // of the scroll bar, which is shown when it is needed
    int LineHeight() const;                // of a "W"
    int RowHeight() const { return row_height_ ? row_height_ : LineHeight(); }

    // Whichever of the elements it is that lists and tables both have.
    void ReadCommonElement(const MarkupNode& element);
    bool ReadRowLook(const MarkupNode& element) { return row_looks_.Read(element, GetOrigin()); }

    _ScrollWnd scroll_;
    bool multi_select_ = false;
    int top_ = 0;      // shown rows scrolled past
    int fitting_ = 0;  // rows that there is room for
    WndLooks row_looks_;

private:
    std::string scroll_name_;
    int row_height_ = 0;  // 0: that of a line
};

// The whole number that a text begins with: "12 ms" has 12. Nothing for a text that begins with anything else.
std::optional<int64_t> rows_LeadingNumber(std::string_view text);
