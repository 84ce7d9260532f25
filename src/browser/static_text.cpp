// browser/static_text.cpp
#include "browser/static_text.h"

#include <algorithm>

#include "browser/caches.h"
#include "browser/http/url.h"
#include "browser/menu.h"
#include "core/text/strings.h"

namespace {

constexpr std::string_view kHotMark = "{hot}";  // before the letter that is a hot key

// Takes the mark out. Answers the letter's place; -1 without one.
int TakeHotMark(std::string& text) {
    const size_t mark = text.find(kHotMark);
    if (mark == std::string::npos) return -1;
    text.erase(mark, kHotMark.size());
    return mark < text.size() ? static_cast<int>(mark) : -1;
}

bool IsKey(const MarkupNode& element) {
    const MarkupAttr* type = element.Attribute("TYPE");
    return type && str_EqualNoCase(type->Value(), "ID");
}

}  // namespace

bool _StaticWnd::ParseElement(const MarkupNode& element) {
    if (!_Window::ParseElement(element)) return false;
    for (const MarkupNode* child : element.children) {
        if (!child->Is("STRING")) continue;
        for (const MarkupAttr& attribute : child->attributes) {
            layout_.Read(attribute);
            if (attribute.Is("EDGE")) edge_ = sys_ParseInt(attribute.Value());
            if (attribute.Is("WRAP")) wraps_ = true;
        }
        if (IsKey(*child)) {
            SetTextByKey(child->Text());
        } else {
            text_ = child->Text();
        }
    }
    FitToText();
    return true;
}

std::string _StaticWnd::LookUp(std::string_view key) const {
    const char* found = strc_Get(GetTextResource(), key);
    return found ? found : std::string(key);
}

void _StaticWnd::SetText(std::string_view text) {
    if (hotkey_) RemoveHotkey(*hotkey_);
    hotkey_.reset();
    hot_letter_ = -1;
    text_ = text;
    hot_letter_ = TakeHotMark(text_);
    if (hot_letter_ < 0) return;
    hotkey_ = {static_cast<uint8_t>(text_[hot_letter_]), false};
    AddHotkey(*hotkey_);
}

void _StaticWnd::SetTextByKey(std::string_view key) { SetText(LookUp(key)); }
void _StaticWnd::SetTextInt(int number) { SetText(std::to_string(number)); }
void _StaticWnd::ClearText() { SetText({}); }
int _StaticWnd::GetTextInt() const { return sys_ParseInt(text_); }
void _StaticWnd::ShowTags() { text_flags_ = kFontcRaw; }

// Check and combo boxes send their text, too, and not what was chosen, on purpose.
void _StaticWnd::AppendFormData(int form, std::string& body, bool deep) const {
    if (GetForm() == form) body += "&" + GetName() + "=" + url_Escape(text_);
    _Window::AppendFormData(form, body, deep);
}

// A centred text stands around the right or bottom edge that the page gives, and one justified to it ends there.
void _StaticWnd::FitToText() {
    WndRect rect = GetRect();
    const bool needs_width = rect.left >= rect.right, needs_height = rect.top >= rect.bottom;
    if (!needs_width && !needs_height) return;
    const GSize size = fontc_Measure(GetFont(), text_, {}, text_flags_);
    const auto fit = [](WndLayout::Side side, int& start, int& end, int length) {
        if (side == WndLayout::kCenter) start = end - length / 2;
        if (side == WndLayout::kEnd) start = end - length;
        end = start + length;
    };
    if (needs_width) fit(layout_.across, rect.left, rect.right, size.width);
    if (needs_height) fit(layout_.down, rect.top, rect.bottom, size.height);
    SetRect(rect);
}

void _StaticWnd::Draw() {
    if (!BeginDraw()) return;
    DrawFrame();
    DrawOwnLook();
    DrawText(text_, hot_letter_);
    EndDraw();
    DrawChildren();
}

void _StaticWnd::DrawText(std::string_view text, int hot_letter) const {
    const WndRect area = ScreenRect();
    const int room = Width() - 2 * edge_;
    if (text.empty() || room <= 0) return;

    const Argb color = GetColors().Of(ShownState());
    const PageScale scale = {scale_x_, scale_y_};
    if (!wraps_) {
        const FontCut seen = fontc_Cut(GetFont(), text, room, text_flags_);
        const GPoint at = layout_.Place(area, seen.size);
        fontc_DrawLine(GetFont(), seen.text, color, scale, {.at = at, .mark = hot_letter, .flags = text_flags_});
        return;
    }
    // A block that is wider than its window begins at the left, however it is justified.
    const GSize box = {room, Height()};
    GSize size = fontc_Measure(GetFont(), text, {}, text_flags_);
    size.width += 2 * edge_;
    size.height =
        fontc_CharSize(GetFont(), 'W').height * fontc_CountLines(GetFont(), text, box, scale, text_flags_).total;
    WndLayout layout = layout_;
    if (size.width >= layout.x_offset + Width()) layout.across = WndLayout::kStart;
    GPoint at = layout.Place(area, size);
    at.x += edge_;
    fontc_DrawWrapped(GetFont(), text, color, scale, {.at = at, .size = box, .flags = text_flags_});
}

bool _ButtonWnd::ParseElement(const MarkupNode& element) {
    if (!_StaticWnd::ParseElement(element)) return false;
    for (const MarkupNode* child : element.children) {
        if (!child->Is("TOGGLE_STRING")) continue;
        toggle_text_ = IsKey(*child) ? LookUp(child->Text()) : child->Text();
        toggle_hot_letter_ = TakeHotMark(toggle_text_);
    }
    return true;
}

void _ButtonWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (IsOwn(sender)) {
        if (code == kWndLeftDown || code == kWndLeftDouble) {
            SetCapture();
            if (!toggle_text_.empty()) {
                std::swap(text_, toggle_text_);
                std::swap(hot_letter_, toggle_hot_letter_);
            }
        } else if (code == kWndLeftUp) {
            EndModal();
        }
    }
    _StaticWnd::HandleMessage(sender, code, message);
}
