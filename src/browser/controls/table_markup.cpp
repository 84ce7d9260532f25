// browser/controls/table_markup.cpp
//
// How a page describes a table: its columns, the pictures that texts stand for, and its rows.
#include <algorithm>

#include "browser/caches.h"
#include "browser/controls/table.h"
#include "core/text/strings.h"

namespace {

constexpr size_t kLongestText = 254;
constexpr int kDefaultWidth = 100;

std::string ReadText(const MarkupNode& element) { return element.Text().substr(0, kLongestText); }

int ReadNumber(const MarkupNode& element, std::string_view attribute) {
    const MarkupAttr* found = element.Attribute(attribute);
    return found ? sys_ParseInt(found->Value()) : 0;
}

bool HasType(const MarkupNode& element, std::string_view type) {
    const MarkupAttr* found = element.Attribute("TYPE");
    return found && str_EqualNoCase(found->Value(), type);
}

}  // namespace

// Reads the elements of one COLUMN. What is marked "carried" holds until a later element changes it.
struct _TableWnd::ColumnReader {
    _TableWnd& table;
    int column = 0;                // carried
    bool sorts_by_number = false;  // carried
    int width = kDefaultWidth;     // carried

    void ReadHeader(const MarkupNode& element) {
        WndLayout layout = {WndLayout::kCenter, WndLayout::kCenter};
        // From the last attribute to the first: a sort key takes the number that is written behind it.
        for (const MarkupAttr& attribute : element.attributes) {
            const std::string value = attribute.Value();
            if (attribute.Is("COLUMN")) column = sys_ParseInt(value);
            if (attribute.Is("DEFAULT_SORT") || attribute.Is("PRIMARY_SORT")) table.sort_keys_[0] = column;
            if (attribute.Is("SECONDARY_SORT")) table.sort_keys_[1] = column;
            if (attribute.Is("TERTIARY_SORT")) table.sort_keys_[2] = column;
            if (attribute.Is("SORT") && value.starts_with('1')) sorts_by_number = true;
            if (attribute.Is("SORT") && str_PrefixNoCase(value, "A")) sorts_by_number = false;
            if (attribute.Is("WIDTH")) width = sys_ParseInt(value);
            layout.Read(attribute);
        }
        layout.x_offset = layout.y_offset = 0;  // titles have none
        const std::string title = ReadText(element);
        table.SetColumn(column, sorts_by_number, width, HasType(element, "ID") ? table.LookUp(title) : title, layout);
    }

    void ReadBody(const MarkupNode& element) {
        TableColumn read;
        read.cell_layout = {WndLayout::kCenter, WndLayout::kCenter};
        for (const MarkupAttr& attribute : element.attributes) {
            if (attribute.Is("COLUMN")) column = sys_ParseInt(attribute.Value());
            if (attribute.Is("CUSTOM_DRAW")) read.kind = CellKind::kCustom;
            if (attribute.Is("BITMAP_DRAW")) read.kind = CellKind::kImage;
            if (attribute.Is("BITMAP_TEXT")) read.kind = CellKind::kImageOrText;
            if (attribute.Is("SCALE_BITMAP")) read.scales_images = true;
            if (attribute.Is("BITMAP_FLAGS")) read.image_flags = wnd_ParseRenderFlags(attribute.Value());
            read.cell_layout.Read(attribute);
        }
        if (!table.HasColumn(column)) return;
        TableColumn& changed = table.columns_[column];
        changed.cell_layout = read.cell_layout;
        changed.kind = read.kind;
        changed.scales_images = read.scales_images;
        changed.image_flags = read.image_flags;
    }

    void ReadSubst(const MarkupNode& element) {
        TableSubst subst;
        for (const MarkupAttr& attribute : element.attributes) {
            if (attribute.Is("COLUMN")) column = sys_ParseInt(attribute.Value());
            if (attribute.Is("VALUE")) subst.value = attribute.Value();
            if (attribute.Is("URL")) subst.is_url = true;
            if (attribute.Is("FILE")) subst.is_file = true;
        }
        subst.content = element.Text();
        if (subst.is_file && !subst.is_url) subst.content = wnd_FileName(subst.content, table.GetOrigin());
        if (!table.HasColumn(column)) return;
        std::vector<TableSubst>& all = table.columns_[column].substitutions;
        all.insert(all.begin(), std::move(subst));
    }

    void Read(const MarkupNode& element) {
        if (element.Attribute("COUNT")) table.ReserveColumns(ReadNumber(element, "COUNT"));
        if (element.Attribute("SPACING")) table.spacing_ = std::max(ReadNumber(element, "SPACING"), 0);
        for (const MarkupNode* child : element.children) {
            if (child->Is("HEADER")) ReadHeader(*child);
            if (child->Is("BODY")) ReadBody(*child);
            if (child->Is("SUBST")) ReadSubst(*child);
        }
    }
};

bool _TableWnd::ParseElement(const MarkupNode& element) {
    if (!_RadioWnd::ParseElement(element)) return false;
    for (const MarkupNode* child : element.children) {
        if (child->Is("COLUMN")) ColumnReader{*this}.Read(*child);
        if (child->Is("ITEMS") && !ReadItems(*child)) return false;
        ReadCommonElement(*child);
    }
    return true;
}

bool _TableWnd::ReadItems(const MarkupNode& element) {
    if (element.Attribute("MULTISELECT")) multi_select_ = true;
    for (const MarkupNode* child : element.children) {
        if (child->Is("ROW")) ReadRow(*child);
        if (child->Is("APPEARANCE") && !ReadRowLook(*child)) return false;
    }
    return true;
}

// The first ITEM makes the row and fills its first cell; each later one fills the cell of its COLUMN.
void _TableWnd::ReadRow(const MarkupNode& element) {
    int row = -1;
    for (const MarkupNode* item : element.children) {
        if (!item->Is("ITEM")) continue;
        const int column = ReadNumber(*item, "COLUMN");
        std::string text = ReadText(*item);
        const bool is_picture = HasType(*item, "BITMAP");
        if (HasType(*item, "ID")) text = LookUp(text);

        const OptionalText shown = is_picture ? OptionalText() : OptionalText(text);
        const bool first = row < 0;
        if (first) {
            row = InsertRow(shown, ReadNumber(*item, "VALUE"));
        } else {
            SetCellText(row, shown, column);
        }
        if (!HasColumn(column)) continue;
        if (is_picture) rows_[row].cells[first ? 0 : column].image = imgc_Load(wnd_FileName(text, GetOrigin()));
        WndLayout& layout = rows_[row].cells[column].layout = columns_[column].cell_layout;
        for (const MarkupAttr& attribute : item->attributes) layout.Read(attribute);
    }
}
