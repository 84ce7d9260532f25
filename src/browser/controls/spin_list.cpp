// browser/controls/spin_list.cpp
#include "browser/controls/spin_list.h"

#include <algorithm>

#include "browser/caches.h"
#include "core/text/strings.h"

namespace {

constexpr size_t kLongestText = 254;

}  // namespace

_SpinListWnd::_SpinListWnd() {
    next_.SetOwnedByParent(false);
    previous_.SetOwnedByParent(false);
}

void _SpinListWnd::Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) {
    _ButtonWnd::Create(name, parent, rect, element);
    next_.Create("SPINLISTWND_UP", this, next_.GetRect(), nullptr);
    previous_.Create("SPINLISTWND_DOWN", this, previous_.GetRect(), nullptr);
}

int _SpinListWnd::InsertItem(std::string_view text, int value, int index) {
    if (index < 0 || index > GetItemCount()) index = GetItemCount();
    items_.insert(items_.begin() + index, {.text = std::string(text), .value = value, .layout = new_layout_});
    return index;
}

void _SpinListWnd::DeleteItem(int index) {
    if (index == -1) {
        items_.clear();
        current_ = 0;
    } else if (HasItem(index)) {
        items_.erase(items_.begin() + index);
    }
}

void _SpinListWnd::SetSelectedIndex(int index) {
    if (HasItem(index)) current_ = index;
}

int _SpinListWnd::SelectByValue(int value) {
    const auto found = std::ranges::find(items_, value, &SpinItem::value);
    const int index = static_cast<int>(found - items_.begin());
    current_ = HasItem(index) ? index : 0;
    return index;
}

void _SpinListWnd::ShowItem(int index, bool shown) {
    if (HasItem(index)) items_[index].hidden = !shown;
}

int _SpinListWnd::GetItemValue(int index) const { return HasItem(index) ? items_[index].value : 0; }

std::string_view _SpinListWnd::GetItemText(int index) const {
    return HasItem(index) ? items_[index].text : std::string_view();
}

bool _SpinListWnd::ParseElement(const MarkupNode& element) {
    if (!_ButtonWnd::ParseElement(element)) return false;
    for (const MarkupNode* child : element.children) {
        if (child->Is("SPINUP")) ReadPart(next_, *child);
        if (child->Is("SPINDOWN")) ReadPart(previous_, *child);
        if (!child->Is("ITEMS")) continue;
        for (const MarkupAttr& attribute : child->attributes) new_layout_.Read(attribute);
        for (const MarkupNode* item : child->children) {
            if (item->Is("ITEM")) ReadItem(*item);
        }
    }
    return true;
}

void _SpinListWnd::ReadItem(const MarkupNode& element) {
    const MarkupAttr* value = element.Attribute("VALUE");
    const MarkupAttr* type_of = element.Attribute("TYPE");
    const std::string type = type_of ? type_of->Value() : "";
    std::string text = element.Text().substr(0, kLongestText);
    if (str_EqualNoCase(type, "ID")) text = LookUp(text);

    SpinItem& item = items_[InsertItem(text, value ? sys_ParseInt(value->Value()) : 0)];
    if (str_EqualNoCase(type, "IMAGE")) item.image = imgc_Load(wnd_FileName(text, GetOrigin()));
    if (str_EqualNoCase(type, "COLOR")) item.color = sys_ParseHex(text) | 0xFF000000;
    for (const MarkupAttr& attribute : element.attributes) item.layout.Read(attribute);
}

void _SpinListWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (IsOwn(sender) && (code == kWndLeftDown || code == kWndLeftDouble)) {
        SendActivate();
        Step(1);
    }
    if (&sender == &next_ && code == kWndActivate) Step(1);
    if (&sender == &previous_ && code == kWndActivate) Step(-1);
    _ButtonWnd::HandleMessage(sender, code, message);
}

// With all items hidden it comes round to where it was.
void _SpinListWnd::Step(int direction) {
    const int count = GetItemCount();
    if (!count) return;
    int next = std::min(current_, count - 1);
    for (int tried = 0; tried < count; ++tried) {
        next = (next + direction + count) % count;
        if (!items_[next].hidden) break;
    }
    current_ = next;
    Send(kWndSpinChanged, ItemMsg{{this, GetName()}, current_, 0, items_[current_].value});
}

void _SpinListWnd::Draw() {
    if (!BeginDraw()) return;
    DrawFrame();
    DrawOwnLook();
    if (HasItem(current_) && !items_[current_].hidden) DrawItem(items_[current_]);
    EndDraw();
    DrawChildren();
}

void _SpinListWnd::DrawItem(const SpinItem& item) {
    const WndRect area = ScreenRect();
    if (item.color) return FillRect(*item.color, area);

    const GSize size = item.image ? imgc_Size(*item.image) : fontc_Measure(GetFont(), item.text, {}, text_flags_);
    const GPoint at = item.layout.Place(area, size);
    const PageScale scale = {scale_x_, scale_y_};
    if (item.image) {
        imgc_Draw(*item.image, {at.x, at.y, at.x + size.width, at.y + size.height}, scale);
    } else {
        fontc_Draw(GetFont(), item.text, at, GetColors().Of(WndState::kNormal), scale, text_flags_);
    }
}
