// browser/controls/table_drawing.cpp
//
// How a table is drawn: the titles with the mark of the sorted column, the rows, and single cells for a page that
// draws a column itself.
#include <algorithm>

#include "browser/caches.h"
#include "browser/controls/table.h"
#include "glib/materials/material.h"

namespace {

constexpr int kMarkRoom = 17;  // beside a title; with less there is no mark
constexpr Argb kMarkColor = 0xFF7F7F7F;

// A triangle, line by line from its tip.
constexpr int kMarkLines[] = {1, 1, 3, 3, 5, 5, 7, 7};

WndRect Moved(const WndRect& area, GPoint by) {
    return {area.left + by.x, area.top + by.y, area.right + by.x, area.bottom + by.y};
}

bool IsEmpty(const WndRect& area) { return area.left >= area.right || area.top >= area.bottom; }

void DrawSortMark(SortMark mark, const WndRect& pixels) {
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended));
    GLib::SetDrawColor(kMarkColor);
    const int lines = std::ssize(kMarkLines);
    for (int i = 0; i < lines; ++i) {
        const int y = pixels.top + lines / 2 + i;
        if (y >= pixels.bottom) return;
        const int length = kMarkLines[mark == SortMark::kAscending ? i : lines - 1 - i];
        const int margin = (pixels.right - pixels.left - length) / 2;
        GLib::DrawLine(pixels.left + margin, y, pixels.right - margin, y);
    }
}

}  // namespace

void _TableWnd::Draw() {
    if (!BeginDraw()) return;
    if (filters_are_stale_) ApplyFilters();
    DrawFrame();
    DrawOwnLook();
    DrawHeader();
    DrawRows();
    EndDraw();
    DrawChildren();
}

void _TableWnd::DrawHeader() {
    const std::vector<WndRect> places = HeaderPlaces();
    for (int i = 0; i < GetColumnCount(); ++i) {
        if (IsEmpty(places[i])) continue;
        const WndRect area = ToScreenRect(places[i]);
        if (columns_[i].kind == CellKind::kCustom) {
            SendDrawCell({-1, i}, area);
        } else {
            DrawTitle(columns_[i], area);
        }
    }
}

void _TableWnd::DrawTitle(const TableColumn& column, const WndRect& area) {
    const GPoint end = DrawTextInRect(column.title, GetColors().Of(WndState::kNormal), column.header_layout, area, 0);
    if (column.mark == SortMark::kNone || area.right - end.x < kMarkRoom) return;
    DrawSortMark(column.mark, ToPixels({end.x + 1, area.top, end.x + kMarkRoom, end.y}));
}

void _TableWnd::DrawRows() {
    const std::vector<WndRect> places = RowPlaces();
    const int pitch = RowPitch();
    const GPoint corner = {ScreenRect().left, ScreenRect().top + LineHeight()};
    int line = -top_;
    for (int row = 0; row < GetRowCount() && line < fitting_; ++row) {
        if (!IsShown(row) || line++ < 0) continue;
        for (int column = 0; column < GetColumnCount(); ++column) {
            if (IsEmpty(places[column])) continue;
            const WndRect area = Moved(places[column], {corner.x, corner.y + (line - 1) * pitch});
            if (columns_[column].kind == CellKind::kCustom) {
                SendDrawCell({row, column}, area);
            } else {
                DrawLook(row_looks_[rows_[row].state], area);
                DrawContent(rows_[row], column, area);
            }
        }
    }
}

WndRect _TableWnd::PlaceOfCell(int row, int column) const {
    if (!HasRow(row) || !HasColumn(column)) return {};
    int line = -top_;
    for (int above = 0; above < row; ++above) line += IsShown(above);
    return ToScreenRect(Moved(RowPlaces()[column], {0, LineHeight() + line * RowPitch()}));
}

void _TableWnd::DrawCell(int row, int column, int parts) {
    if (!HasColumn(column) || (row != -1 && !HasRow(row))) return;
    if (row == -1) {
        const WndRect area = ToScreenRect(HeaderPlaces()[column]);
        const TableColumn& shown = columns_[column];
        if ((parts & kContent) && shown.kind != CellKind::kImage && !IsEmpty(area)) {
            DrawTextInRect(shown.title, GetColors().Of(WndState::kNormal), shown.header_layout, area, 0);
        }
        return;
    }
    const WndRect area = PlaceOfCell(row, column);
    if (IsEmpty(area)) return;
    if (parts & kRowLook) DrawLook(row_looks_[rows_[row].state], area);
    if (parts & kContent) DrawContent(rows_[row], column, area);
}

void _TableWnd::DrawContent(const TableRow& row, int column, const WndRect& area) {
    const TableCell& cell = row.cells[column];
    const CellKind kind = columns_[column].kind;
    if (cell.image && kind != CellKind::kText) {
        return DrawImageInRect(cell.image, cell.layout, area, columns_[column].scales_images);
    }
    if (!cell.text || kind == CellKind::kImage) return;
    const TextColors& colors = GetColors();
    const Argb color = row.text_enabled ? row.color.value_or(colors.Of(row.state)) : colors.Of(WndState::kDisabled);
    DrawTextInRect(*cell.text, color, cell.layout, area, text_flags_);
}

// Answers the text's lower right corner.
GPoint _TableWnd::DrawTextInRect(std::string_view text, Argb color, const WndLayout& layout, const WndRect& area,
                                 uint32_t flags) {
    const GSize box = {area.right - area.left, area.bottom - area.top};
    GSize size = fontc_Measure(GetFont(), text, {}, flags);
    size.width = std::min(size.width, box.width);
    const GPoint at = layout.Place(area, size);
    fontc_DrawWrapped(GetFont(), text, color, {scale_x_, scale_y_},
                      {.at = at, .size = box, .flags = kFontcLinePerParagraph | flags});
    return {at.x + size.width, at.y + size.height};
}

void _TableWnd::DrawImageInRect(int image, const WndLayout& layout, const WndRect& area, bool scaled) {
    GSize size = imgc_Size(image);
    if (scaled) size.width = size.height = std::min(area.right - area.left, area.bottom - area.top);
    const GPoint at = layout.Place(area, size);
    imgc_Draw(image, {at.x, at.y, at.x + size.width, at.y + size.height}, {scale_x_, scale_y_});
}

void _TableWnd::SendDrawCell(Place place, const WndRect& area) {
    CellMsg message = {{this, GetName()}, place.row, place.column};
    if (place.row >= 0) {
        message.state = static_cast<int>(rows_[place.row].state);
        message.value = rows_[place.row].cells[place.column].value.Data();
    }
    message.pixels = ToPixels(area);
    Send(kWndDrawCell, message);
}
