// browser/controls/table.h
//
// A table under a header of column titles (TYPE "TABLE"). A click on a title sorts the rows by that column, then by
// those clicked before; filters leave rows out; and a page can draw the cells of a column itself, when it hears
// kWndDrawCell. A click on a row sends kWndItemPressed, a double click kWndItemChosen.
//
// Rows and columns are counted from 0; row -1 is the header. What is out of range is ignored, and answers 0 or false.
#pragma once

#include <array>
#include <vector>

#include "browser/controls/rows.h"

inline constexpr int kMaxTableColumns = 256;
inline constexpr int kMaxColumnFilters = 8;

enum class CellKind { kText, kImage, kCustom, kImageOrText };

struct TableFilter {
    std::optional<std::string> pattern;  // of web_WildMatch; without one the cell's number is compared with this:
    int number = 0;
    _WindowAction::Test test = _WindowAction::kLess;
};

// A cell text that stands for something else.
struct TableSubst {
    std::string value;
    std::string content;
    bool is_url = false, is_file = false;  // the content names a picture
};

enum class SortMark { kNone, kAscending, kDescending };

struct TableColumn {
    std::string title;
    int width = 0;  // page units; a column of width 0 is not there for the player
    CellKind kind = CellKind::kText;
    bool sorts_by_number = false;
    bool ascending = true;
    SortMark mark = SortMark::kNone;
    WndLayout header_layout;
    WndLayout cell_layout;
    bool scales_images = false;
    uint32_t image_flags = kStandardTransparent;
    std::vector<TableSubst> substitutions;  // the one declared last comes first
    std::vector<TableFilter> filters;       // a row must pass them all
};

struct TableCell {
    std::optional<std::string> text;
    std::optional<int64_t> number;  // what it sorts as, where the text is not written as a number
    int image = 0;                  // of the image cache
    WndValue value;
    WndLayout layout;
};

struct TableRow : WndRow {
    std::vector<TableCell> cells;  // one for each column
    bool filtered_out = false;
    bool text_enabled = true;
    std::optional<Argb> color;  // of its texts, in place of the window's
};

class _TableWnd : public _RowsWnd {
public:
    _TableWnd() : _RowsWnd("TABLEWND_SCROLL"), columns_(1) { sort_keys_.fill(-1); }

    // The text and the value are those of its first cell.
    int AddRow(OptionalText text, intptr_t value = 0) { return InsertRow(text, value); }
    int InsertRow(OptionalText text, WndValue value, int index = -1);  // -1: at the end. Answers where it is
    void DeleteRow(int index);                                         // -1: all
    int GetRowCount() const { return static_cast<int>(rows_.size()); }

    bool SetCellText(int row, OptionalText text, int column);
    bool SetCellInt(int row, int number, int column) { return SetCellText(row, std::to_string(number), column); }
    bool SetCellNumber(int row, int column, int64_t number);  // what it sorts as, until its text changes
    bool SetCellValue(int row, int column, intptr_t value);
    const TableCell* GetCell(int row, int column) const;  // null when out of range
    intptr_t GetRowValue(int row) const { return HasRow(row) ? ValueOf(row) : 0; }
    bool SetRowValue(int row, intptr_t value) { return SetCellValue(row, 0, value); }

    int GetSelectedRow() const { return NextSelectedRow(-1); }  // the first; -1 when there is none
    int GetNextSelectedRow(int row) const { return NextSelectedRow(row); }
    bool IsRowSelected(int row) const { return HasRow(row) && rows_[row].state == WndState::kSelected; }
    bool SelectRow(int row, bool selected = true);  // -1: all. Sends nothing

    void SetRowColor(int row, std::optional<Argb> color);  // -1: all. Without a colour: the window's again
    void ShowRow(int row, bool shown);
    bool IsRowShown(int row) const { return HasRow(row) && IsShown(row); }  // neither hidden nor filtered out
    void SetRowTextEnabled(int row, bool enabled);                          // else in the colour of disabled texts
    bool IsRowTextEnabled(int row) const { return HasRow(row) && rows_[row].text_enabled; }

    WndRect PlaceOfCell(int row, int column) const;  // from the page's corner; outside the table while scrolled away

    int GetColumnCount() const { return static_cast<int>(columns_.size()); }
    int RoomForColumns(int rows) const;  // the width that its scroll bar leaves them, if so many rows need one
    bool ReserveColumns(int count);      // from 1 to kMaxTableColumns; keeps what is in those that stay
    // Drops the column's filters. The cells are aligned like the title, and keep their distances from the edge.
    bool SetColumn(int column, bool sorts_by_number, int width, std::string_view title,
                   const WndLayout& layout = {WndLayout::kCenter, WndLayout::kCenter});
    void SetColumnSortDir(int column, bool ascending);

    // Sorts by this column and the next two, then by those that came first before. -1: by the same as before.
    void SortByColumn(int column, int second = -1, int third = -1);

    void AddFilterPattern(std::string_view pattern, int column);
    void AddFilterNumber(int number, _WindowAction::Test test, int column);
    void ClearFilters(int column);  // -1: of all

    // For a page that hears kWndDrawCell: what the table itself would draw there.
    enum CellParts { kRowLook = 1, kContent = 2 };
    void DrawCell(int row, int column, int parts);

    void Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) override;
    bool ParseElement(const MarkupNode& element) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    void Draw() override;

protected:
    int RowCount() const override { return GetRowCount(); }
    const WndRow& RowAt(int row) const override { return rows_[row]; }
    intptr_t ValueOf(int row) const override { return rows_[row].cells[0].value.Data(); }
    bool IsShown(int row) const override { return !rows_[row].hidden && !rows_[row].filtered_out; }
    void Relayout() override;
    void OnPress(WndCode code, GPoint mouse) override;

private:
    static constexpr int kSortKeys = 20;
    struct Place {
        int row, column;
    };
    struct ColumnReader;

    bool HasColumn(int column) const { return column >= 0 && column < GetColumnCount(); }

    // Where the cells of a line stand, from its corner. One that is not drawn has an empty place.
    std::vector<WndRect> HeaderPlaces() const;
    std::vector<WndRect> RowPlaces() const;  // these go on below when they are wider than the table
    int RowPitch() const;                    // the height of a row with all its lines
    std::optional<Place> HitTestCell(GPoint on_screen) const;
    void SendCellEvent(Place place, WndCode mouse);

    int CompareRows(const TableRow& a, const TableRow& b) const;
    void AddFilter(TableFilter filter, int column);
    void ApplyFilters();
    const TableSubst* FindSubst(const TableColumn& column, OptionalText text) const;
    int LoadPicture(const TableColumn& column, const TableSubst* subst) const;

    bool ReadItems(const MarkupNode& element);
    void ReadRow(const MarkupNode& element);

    void DrawHeader();
    void DrawRows();
    void DrawContent(const TableRow& row, int column, const WndRect& area);
    void DrawTitle(const TableColumn& column, const WndRect& area);
    GPoint DrawTextInRect(std::string_view text, Argb color, const WndLayout& layout, const WndRect& area,
                          uint32_t flags);
    void DrawImageInRect(int image, const WndLayout& layout, const WndRect& area, bool scaled);
    void SendDrawCell(Place place, const WndRect& area);

    std::vector<TableColumn> columns_;
    std::vector<TableRow> rows_;
    std::array<int, kSortKeys> sort_keys_;  // columns, the most recent first; -1 ends them
    int spacing_ = 0;                       // between columns
    bool filters_are_stale_ = false;        // rows have come
};
