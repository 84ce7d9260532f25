// browser/controls/table.cpp
//
// What a table holds, how it is sorted and filtered, and what a click does.
#include "browser/controls/table.h"

#include <algorithm>

#include "browser/caches.h"
#include "browser/web_text.h"
#include "core/text/strings.h"

namespace {

std::string_view TextOf(const TableCell& cell) { return cell.text ? *cell.text : std::string_view(); }

// "12 ms" sorts as 12, a cell without text as 0, and any other text as the largest number: so servers that have not
// answered come behind the others, and "-" leads a column that begins with the largest, on purpose.
int64_t SortNumber(const TableCell& cell) {
    if (cell.number) return *cell.number;
    const std::string_view text = TextOf(cell);
    return text.empty() ? 0 : rows_LeadingNumber(text).value_or(INT64_MAX);
}

bool Passes(const TableFilter& filter, const std::optional<std::string>& text) {
    if (!text) return false;
    if (filter.pattern) return web_WildMatch(*text, *filter.pattern);
    const int64_t number = rows_LeadingNumber(*text).value_or(0);
    switch (filter.test) {
        case _WindowAction::kLess: return number < filter.number;
        case _WindowAction::kLessEqual: return number <= filter.number;
        case _WindowAction::kEqual: return number == filter.number;
        case _WindowAction::kGreaterEqual: return number >= filter.number;
        case _WindowAction::kGreater: return number > filter.number;
    }
    return true;
}

bool Contains(const WndRect& area, GPoint point) {
    return point.x >= area.left && point.x < area.right && point.y >= area.top && point.y < area.bottom;
}

}  // namespace

void _TableWnd::Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) {
    _RowsWnd::Create(name, parent, rect, element);
    for (int i = 0; i < std::min(GetColumnCount(), kSortKeys - 1); ++i) {
        if (sort_keys_[i] < 0) sort_keys_[i] = i;
    }
}

// Rows

int _TableWnd::InsertRow(OptionalText text, WndValue value, int index) {
    if (index < 0 || index > GetRowCount()) index = GetRowCount();
    const TableSubst* subst = text ? FindSubst(columns_[0], text) : nullptr;
    if (subst) text = subst->content;

    TableRow row;
    row.cells.resize(columns_.size());
    TableCell& first = row.cells[0];
    if (text) first.text = *text;
    first.image = LoadPicture(columns_[0], subst);
    first.value = std::move(value);
    first.layout = columns_[0].cell_layout;
    rows_.insert(rows_.begin() + index, std::move(row));

    ScrollRange(fitting_ - 1, GetRowCount());
    filters_are_stale_ = true;
    return index;
}

void _TableWnd::DeleteRow(int index) {
    if (index == -1) {
        rows_.clear();
    } else if (HasRow(index)) {
        rows_.erase(rows_.begin() + index);
    }
    Relayout();
}

bool _TableWnd::SetCellText(int row, OptionalText text, int column) {
    if (!HasRow(row) || !HasColumn(column)) return false;
    TableCell& cell = rows_[row].cells[column];
    cell.image = LoadPicture(columns_[column], FindSubst(columns_[column], text));
    cell.text = text;
    cell.number.reset();
    cell.layout = columns_[column].cell_layout;
    return true;
}

bool _TableWnd::SetCellNumber(int row, int column, int64_t number) {
    if (!HasRow(row) || !HasColumn(column)) return false;
    rows_[row].cells[column].number = number;
    return true;
}

bool _TableWnd::SetCellValue(int row, int column, intptr_t value) {
    if (!HasRow(row) || !HasColumn(column)) return false;
    rows_[row].cells[column].value = value;
    return true;
}

const TableCell* _TableWnd::GetCell(int row, int column) const {
    return HasRow(row) && HasColumn(column) ? &rows_[row].cells[column] : nullptr;
}

bool _TableWnd::SelectRow(int row, bool selected) {
    const WndState state = selected ? WndState::kSelected : WndState::kNormal;
    if (row < 0) {
        for (TableRow& any : rows_) any.state = state;
        return true;
    }
    if (!HasRow(row)) return false;
    if (!multi_select_) Deselect();
    if (rows_[row].state != WndState::kDisabled) rows_[row].state = state;
    return true;
}

void _TableWnd::SetRowColor(int row, std::optional<Argb> color) {
    if (row < 0) {
        for (TableRow& any : rows_) any.color = color;
    } else if (HasRow(row)) {
        rows_[row].color = color;
    }
}

void _TableWnd::ShowRow(int row, bool shown) {
    if (!HasRow(row) || rows_[row].hidden != shown) return;
    rows_[row].hidden = !shown;
    Relayout();
}

void _TableWnd::SetRowTextEnabled(int row, bool enabled) {
    if (HasRow(row)) rows_[row].text_enabled = enabled;
}

// Columns

int _TableWnd::RoomForColumns(int rows) const { return Width() - (rows > fitting_ ? scroll_.WidthAtTheRight() : 0); }

bool _TableWnd::ReserveColumns(int count) {
    if (count < 1 || count > kMaxTableColumns) return false;
    columns_.resize(count);
    for (TableRow& row : rows_) row.cells.resize(count);
    return true;
}

bool _TableWnd::SetColumn(int column, bool sorts_by_number, int width, std::string_view title,
                          const WndLayout& layout) {
    if (!HasColumn(column)) return false;
    TableColumn& changed = columns_[column];
    changed.title = title;
    changed.filters.clear();
    changed.sorts_by_number = sorts_by_number;
    changed.ascending = true;
    changed.mark = SortMark::kNone;
    changed.width = std::max(width, 0);
    changed.header_layout = layout;
    changed.cell_layout.across = layout.across;
    changed.cell_layout.down = layout.down;
    return true;
}

void _TableWnd::SetColumnSortDir(int column, bool ascending) {
    if (HasColumn(column)) columns_[column].ascending = ascending;
}

const TableSubst* _TableWnd::FindSubst(const TableColumn& column, OptionalText text) const {
    for (const TableSubst& subst : column.substitutions) {
        if (!text || str_EqualNoCase(subst.value, *text)) return &subst;
    }
    return nullptr;
}

int _TableWnd::LoadPicture(const TableColumn& column, const TableSubst* subst) const {
    if (!subst || (!subst->is_url && !subst->is_file)) return 0;
    return imgc_Load(subst->content, {.format = column.image_flags, .from_web = subst->is_url});
}

// Sorting and filtering

void _TableWnd::SortByColumn(int column, int second, int third) {
    if (column != -1 && !HasColumn(column)) return;
    if (column != -1 && column != sort_keys_[0]) {
        std::rotate(sort_keys_.begin(), sort_keys_.end() - 1, sort_keys_.end());
        sort_keys_[0] = column;
        if (second != -1) sort_keys_[1] = second;
        if (third != -1) sort_keys_[2] = third;
    }
    sort_keys_[std::min(GetColumnCount(), kSortKeys - 1)] = -1;
    std::stable_sort(rows_.begin(), rows_.end(),
                     [this](const TableRow& a, const TableRow& b) { return CompareRows(a, b) < 0; });
    if (column == -1) return;

    for (TableColumn& any : columns_) any.mark = SortMark::kNone;
    columns_[column].mark = columns_[column].ascending ? SortMark::kAscending : SortMark::kDescending;
}

int _TableWnd::CompareRows(const TableRow& a, const TableRow& b) const {
    for (const int key : sort_keys_) {
        if (key == -1) break;
        if (!HasColumn(key)) continue;  // named by the page, or left from when there were more
        const TableCell &x = a.cells[key], &y = b.cells[key];
        int order;
        if (columns_[key].sorts_by_number) {
            const int64_t number_x = SortNumber(x), number_y = SortNumber(y);
            order = (number_x > number_y) - (number_x < number_y);
        } else {
            order = str_CompareNoCase(TextOf(x), TextOf(y));
        }
        if (order) return columns_[key].ascending ? order : -order;
    }
    return 0;
}

void _TableWnd::AddFilterPattern(std::string_view pattern, int column) {
    AddFilter({.pattern = std::string(pattern)}, column);
}

void _TableWnd::AddFilterNumber(int number, _WindowAction::Test test, int column) {
    AddFilter({.number = number, .test = test}, column);
}

void _TableWnd::AddFilter(TableFilter filter, int column) {
    if (!HasColumn(column) || columns_[column].filters.size() == kMaxColumnFilters) return;
    columns_[column].filters.push_back(std::move(filter));
    ApplyFilters();
}

void _TableWnd::ClearFilters(int column) {
    if (column < 0) {
        for (TableColumn& any : columns_) any.filters.clear();
        for (TableRow& row : rows_) row.filtered_out = false;
        filters_are_stale_ = true;  // for the scroll bar, which must reach them again
    } else if (HasColumn(column)) {
        columns_[column].filters.clear();
        ApplyFilters();
    }
}

void _TableWnd::ApplyFilters() {
    for (TableRow& row : rows_) {
        row.filtered_out = false;
        for (size_t i = 0; i < columns_.size() && !row.filtered_out; ++i) {
            row.filtered_out = !std::ranges::all_of(
                columns_[i].filters, [&](const TableFilter& filter) { return Passes(filter, row.cells[i].text); });
        }
    }
    filters_are_stale_ = false;
    Relayout();
}

// Places and clicks

std::vector<WndRect> _TableWnd::HeaderPlaces() const {
    std::vector<WndRect> places(columns_.size());
    int x = 0;
    for (size_t i = 0; i < columns_.size(); ++i) {
        const int width = columns_[i].width;
        if (!width || x + width > Width()) continue;
        places[i] = {x, 0, x + width, LineHeight()};
        x += width + spacing_;
    }
    return places;
}

std::vector<WndRect> _TableWnd::RowPlaces() const {
    std::vector<WndRect> places(columns_.size());
    const int height = RowHeight();
    int x = 0, y = 0;
    for (size_t i = 0; i < columns_.size(); ++i) {
        const int width = columns_[i].width;
        if (!width) continue;
        if (x + width > Width()) {
            x = 0;
            y += height;
        }
        places[i] = {x, y, x + width, y + height};
        x += width + spacing_;
    }
    return places;
}

int _TableWnd::RowPitch() const {
    int pitch = RowHeight();
    for (const WndRect& place : RowPlaces()) pitch = std::max(pitch, place.bottom);
    return pitch;
}

void _TableWnd::Relayout() {
    fitting_ = std::max((Height() - LineHeight()) / RowPitch(), 1);
    ScrollRange(fitting_ - 1, ShownRows());
    scroll_.SetPos(0);
    top_ = 0;
}

std::optional<_TableWnd::Place> _TableWnd::HitTestCell(GPoint on_screen) const {
    if (!HitTest(on_screen, false)) return std::nullopt;
    GPoint at = ScreenToClient(on_screen);
    Place hit = {-1, -1};
    const bool in_header = at.y < LineHeight();
    if (!in_header) {
        hit.row = NthShownRow(top_ + std::min((at.y - LineHeight()) / RowPitch(), fitting_ - 1));
        if (hit.row < 0) return std::nullopt;
        at.y = 0;  // a row's first line alone tells the columns, also in the strip below the last row
    }
    const std::vector<WndRect> places = in_header ? HeaderPlaces() : RowPlaces();
    for (int i = 0; i < GetColumnCount() && hit.column < 0; ++i) {
        // Titles behind one that has no room are drawn, but can't be clicked, on purpose.
        if (in_header && columns_[i].width && !places[i].right) break;
        if (Contains(places[i], at)) hit.column = i;
    }
    if (in_header && hit.column < 0) return std::nullopt;
    return hit;
}

void _TableWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (IsOwn(sender) && code == kWndMouseMove) {
        if (const auto hit = HitTestCell(static_cast<const MouseMsg&>(message).at)) SendCellEvent(*hit, code);
    }
    _RowsWnd::HandleMessage(sender, code, message);
}

void _TableWnd::OnPress(WndCode code, GPoint mouse) {
    const std::optional<Place> hit = HitTestCell(mouse);
    if (!hit) return;
    if (hit->row >= 0) {
        if (PressRow(hit->row, code)) SendCellEvent(*hit, code);
        return;
    }
    // Each click turns the directions of all columns, on purpose. Only the first on any title leaves that column's as
    // it is, so that a fresh table is sorted upwards.
    const bool was_sorted =
        std::ranges::any_of(columns_, [](const TableColumn& column) { return column.mark != SortMark::kNone; });
    for (int i = 0; i < GetColumnCount(); ++i) {
        if (was_sorted || i != hit->column) columns_[i].ascending = !columns_[i].ascending;
    }
    SortByColumn(hit->column);
}

void _TableWnd::SendCellEvent(Place place, WndCode mouse) {
    CellMsg message = {{this, GetName()}, place.row, place.column};
    if (place.row >= 0) {
        if (!HasRow(place.row)) return;  // its page has just deleted it
        message.state = static_cast<int>(rows_[place.row].state);
        if (const TableCell* cell = GetCell(place.row, place.column)) message.value = cell->value.Data();
    }
    message.mouse = mouse;
    Send(kWndCellEvent, message);
}
