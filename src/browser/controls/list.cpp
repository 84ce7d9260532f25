// browser/controls/list.cpp
#include "browser/controls/list.h"

#include <algorithm>

#include "browser/caches.h"
#include "browser/http/url.h"
#include "core/text/strings.h"

namespace {

constexpr size_t kLongestItemText = 254;
constexpr int kMaxPairs = 10;  // of one record of a pairs list; those after it begin the next

// Moves the next pair, "key=value", out of the text. False when the record ends with it.
bool TakePair(std::string_view& text, std::string& key, std::string& value) {
    const size_t end = std::min(text.find_first_of("&;"), text.size());
    const std::string_view pair = text.substr(0, end);
    const size_t equals = std::min(pair.find('='), pair.size());
    key = url_Unescape(pair.substr(0, equals));
    value = url_Unescape(pair.substr(std::min(equals + 1, pair.size())));

    const bool goes_on = end < text.size() && text[end] == '&';
    text.remove_prefix(std::min(end + 1, text.size()));
    return goes_on;
}

int CompareItems(const ListItem& a, const ListItem& b, ItemOrder order, bool ascending) {
    if (!a.text || !b.text) return a.text ? -1 : b.text ? 1 : 0;
    const int direction = ascending ? 1 : -1;
    if (order == ItemOrder::kByNumber) {
        const std::optional<int64_t> x = rows_LeadingNumber(*a.text), y = rows_LeadingNumber(*b.text);
        if (x && y) return *x < *y ? -direction : *x > *y ? direction : 0;
        if (x || y) return x ? -1 : 1;
    }
    return str_CompareNoCase(*a.text, *b.text) * direction;
}

}  // namespace

int _ListWnd::InsertItem(OptionalText text, WndValue value, int index) {
    if (index < 0 || index > GetItemCount()) index = GetItemCount();
    ListItem item;
    if (text) item.text = *text;
    item.value = std::move(value);
    item.layout = new_layout_;
    items_.insert(items_.begin() + index, std::move(item));
    ScrollRange(fitting_ - 1, GetItemCount());
    return index;
}

void _ListWnd::DeleteItem(int index) {
    if (index == -1) {
        items_.clear();
    } else if (HasRow(index)) {
        items_.erase(items_.begin() + index);
    }
    top_ = std::clamp(top_, 0, std::max(ShownRows() - fitting_, 0));
}

std::string_view _ListWnd::GetItemText(int index) const {
    return HasRow(index) && items_[index].text ? *items_[index].text : std::string_view();
}

void _ListWnd::SetItemText(int index, OptionalText text) {
    if (HasRow(index)) items_[index].text = text;
}

int _ListWnd::GetSelectedIndex() const { return std::max(NextSelectedRow(-1), 0); }

intptr_t _ListWnd::GetSelectedValue() const { return GetItemValue(NextSelectedRow(-1)); }

bool _ListWnd::IsItemSelected(int index) const {
    return HasRow(index) && items_[index].state == WndState::kSelected && !items_[index].hidden;
}

bool _ListWnd::SelectItem(int index, bool selected) {
    if (!HasRow(index)) return false;
    if (!multi_select_) Deselect();
    if (items_[index].state == WndState::kDisabled) return true;
    items_[index].state = selected ? WndState::kSelected : WndState::kNormal;
    if (selected && !multi_select_) ScrollTo(index);
    return true;
}

void _ListWnd::SelectByValue(intptr_t value, bool selected) {
    if (!multi_select_) Deselect();
    for (int i = 0; i < GetItemCount(); ++i) {
        if (ValueOf(i) != value) continue;
        items_[i].state = selected ? WndState::kSelected : WndState::kNormal;
        if (multi_select_) continue;
        if (selected) ScrollTo(i);
        return;
    }
}

void _ListWnd::ShowItem(int index, bool shown) {
    if (!HasRow(index) || items_[index].hidden != shown) return;
    items_[index].hidden = !shown;
    Relayout();
}

void _ListWnd::EnableItem(int index, bool enabled) {
    if (!HasRow(index)) return;
    WndState& state = items_[index].state;
    if (!enabled) {
        state = WndState::kDisabled;
    } else if (state == WndState::kDisabled) {
        state = WndState::kNormal;
    }
}

WndRect _ListWnd::PlaceOfItem(int index) const {
    int row = -top_;
    for (int i = 0; i < std::min(index, GetItemCount()); ++i) row += IsShown(i);
    WndRect place = ScreenRect();
    place.top += row * RowHeight();
    place.bottom = place.top + RowHeight();
    return place;
}

void _ListWnd::ScrollTo(int index) {
    if (!HasRow(index)) return;
    int above = 0;
    for (int i = 0; i < index; ++i) above += IsShown(i);
    top_ = std::clamp(above, 0, std::max(ShownRows() - fitting_, 0));
    scroll_.SetPos(top_);
}

void _ListWnd::SortItems(ItemOrder order, bool ascending) {
    std::stable_sort(items_.begin(), items_.end(),
                     [&](const ListItem& a, const ListItem& b) { return CompareItems(a, b, order, ascending) < 0; });
}

void _ListWnd::Relayout() {
    const int shown = ShownRows();
    fitting_ = Height() / RowHeight();
    ScrollRange(fitting_ - 1, shown);
    top_ = std::clamp(top_, 0, std::max(shown - fitting_, 0));
}

std::optional<std::string> _ListWnd::GetValue() const {
    for (int i = NextSelectedRow(-1); i >= 0; i = NextSelectedRow(i)) {
        if (items_[i].value.text) return items_[i].value.text;
    }
    return std::nullopt;
}

bool _ListWnd::ParseElement(const MarkupNode& element) {
    if (!_RadioWnd::ParseElement(element)) return false;
    for (const MarkupNode* child : element.children) {
        if (child->Is("ITEMS") && !ReadItems(*child)) return false;
        ReadCommonElement(*child);
    }
    return true;
}

bool _ListWnd::ReadItems(const MarkupNode& element) {
    for (const MarkupAttr& attribute : element.attributes) new_layout_.Read(attribute);
    if (element.Attribute("MULTISELECT")) multi_select_ = true;
    for (const MarkupNode* child : element.children) {
        if (child->Is("ITEM")) ReadItem(*child);
        if (child->Is("APPEARANCE") && !ReadRowLook(*child)) return false;
    }
    return true;
}

void _ListWnd::ReadItem(const MarkupNode& element) {
    if (element.Attribute("PAIRS_LIST")) return ReadPairsList(element.Text());

    std::string text = element.Text().substr(0, kLongestItemText);
    const MarkupAttr* type = element.Attribute("TYPE");
    if (type && str_EqualNoCase(type->Value(), "ID")) text = LookUp(text);
    const MarkupAttr* value = element.Attribute("VALUE");
    const int index = AddItem(text, value ? sys_ParseInt(value->Value()) : 0);
    for (const MarkupAttr& attribute : element.attributes) items_[index].layout.Read(attribute);
}

// "N=Sniper&A=12;N=Medic&A=x1": each record with a name is an item, and "A" is what is kept with it.
void _ListWnd::ReadPairsList(std::string_view text) {
    while (!text.empty()) {
        std::optional<std::string> name, kept;
        std::string key, value;
        bool goes_on = true;
        for (int pairs = 0; goes_on && pairs < kMaxPairs; ++pairs) {
            goes_on = TakePair(text, key, value);
            if (str_EqualNoCase(key, "N") && !name) name = value;
            if (str_EqualNoCase(key, "A") && !kept) kept = value;
        }
        if (!name) continue;
        const bool is_number = !kept || std::ranges::all_of(*kept, str_IsDigit);
        InsertItem(*name, is_number ? WndValue(sys_ParseInt(kept.value_or("0"))) : WndValue(*kept));
    }
}

void _ListWnd::OnPress(WndCode code, GPoint mouse) {
    const WndRect area = ScreenRect();
    if (!HitTest(mouse, false)) return;
    // On the strip below the last whole row it is the item after that one, on purpose.
    const int row = NthShownRow(top_ + (mouse.y - area.top) / RowHeight());
    if (row >= 0) PressRow(row, code);
}

void _ListWnd::Draw() {
    if (!BeginDraw()) return;
    DrawFrame();
    DrawOwnLook();
    WndRect row = ScreenRect();
    row.bottom = row.top + RowHeight();
    int to_skip = top_, to_draw = fitting_;
    for (const ListItem& item : items_) {
        if (item.hidden || to_skip-- > 0) continue;
        if (to_draw-- <= 0) break;
        DrawItem(item, row);
        row.top += RowHeight();
        row.bottom += RowHeight();
    }
    EndDraw();
    DrawChildren();
}

void _ListWnd::DrawItem(const ListItem& item, const WndRect& row) {
    const int beside = scroll_.IsVisible() ? std::max(scroll_width_, scroll_.WidthAtTheRight()) : 0;
    DrawLook(row_looks_[item.state], {row.left + 1, row.top, row.right - 1 - beside, row.bottom});
    if (!item.text) return;

    const FontCut cut = fontc_Cut(GetFont(), *item.text, row.right - row.left - 2 * edge_ - beside, text_flags_);
    const GPoint at = item.layout.Place(row, cut.size);
    fontc_Draw(GetFont(), cut.text, at, GetColors().Of(item.state), {scale_x_, scale_y_}, text_flags_);
}
