// browser/controls/rows.cpp
#include "browser/controls/rows.h"

#include <algorithm>
#include <charconv>

#include "browser/caches.h"
#include "core/text/strings.h"

_RowsWnd::_RowsWnd(std::string_view scroll_name) : scroll_name_(scroll_name) { scroll_.SetOwnedByParent(false); }

void _RowsWnd::Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) {
    _RadioWnd::Create(name, parent, rect, element);
    Relayout();
    scroll_.CreateInside(this, scroll_name_);
}

void _RowsWnd::ReadCommonElement(const MarkupNode& element) {
    if (element.Is("MIN_ITEM_HEIGHT")) row_height_ = std::max(sys_ParseInt(element.Text()), 1);
    if (element.Is("SCROLLBAR")) ReadPart(scroll_, element);  // a broken one costs no rows
}

void _RowsWnd::SetChecked(bool checked) {
    _RadioWnd::SetChecked(checked);
    if (!checked) Deselect();
}

void _RowsWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (IsOwn(sender) && (code == kWndLeftDown || code == kWndLeftDouble)) {
        SendActivate();  // before the selection changes
        OnPress(code, static_cast<const MouseMsg&>(message).at);
    } else if (&sender == &scroll_ && code == kWndScrolled) {
        top_ = static_cast<int>(static_cast<const ItemMsg&>(message).value);
    } else if (code == kWndWheel) {
        scroll_.ScrollByWheel(static_cast<const MouseMsg&>(message));
    }
    _RadioWnd::HandleMessage(sender, code, message);
}

int _RowsWnd::GetSelectedCount() const {
    int count = 0;
    for (int row = NextSelectedRow(-1); row >= 0; row = NextSelectedRow(row)) ++count;
    return count;
}

int _RowsWnd::ShownRows() const {
    int count = 0;
    for (int row = 0; row < RowCount(); ++row) count += IsShown(row);
    return count;
}

int _RowsWnd::NthShownRow(int n) const {
    for (int row = 0; row < RowCount(); ++row) {
        if (IsShown(row) && n-- == 0) return row;
    }
    return -1;
}

int _RowsWnd::NextSelectedRow(int after) const {
    for (int row = std::max(after, -1) + 1; row < RowCount(); ++row) {
        if (RowAt(row).state == WndState::kSelected) return row;
    }
    return -1;
}

void _RowsWnd::Deselect() {
    for (int row = NextSelectedRow(-1); row >= 0; row = NextSelectedRow(row)) SetRowState(row, WndState::kNormal);
}

bool _RowsWnd::PressRow(int row, WndCode code) {
    if (RowAt(row).state == WndState::kDisabled) return false;
    const bool was_selected = RowAt(row).state == WndState::kSelected;
    if (!multi_select_) Deselect();
    SetRowState(row, multi_select_ && was_selected ? WndState::kNormal : WndState::kSelected);
    Send(code == kWndLeftDouble ? kWndItemChosen : kWndItemPressed,
         ItemMsg{{this, GetName()}, row, static_cast<int>(RowAt(row).state), ValueOf(row)});
    return true;
}

void _RowsWnd::ScrollRange(int page, int rows) {
    scroll_.SetPageSize(page);
    scroll_.SetRange(0, rows - fitting_);
    scroll_.Show(fitting_ < rows);
}

int _RowsWnd::LineHeight() const { return std::max(fontc_Measure(GetFont(), "W").height, 1); }

std::optional<int64_t> rows_LeadingNumber(std::string_view text) {
    int64_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error == std::errc::invalid_argument) return std::nullopt;
    if (error == std::errc::result_out_of_range) return text.starts_with('-') ? INT64_MIN : INT64_MAX;
    return number;
}
