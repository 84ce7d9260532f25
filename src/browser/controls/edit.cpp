// browser/controls/edit.cpp
#include "browser/controls/edit.h"

#include <algorithm>

#include "browser/caches.h"
#include "browser/controls/rows.h"
#include "browser/menu.h"
#include "core/text/strings.h"
#include "platform/keys.h"
#include "platform/time.h"
#include "session/input/keyboard.h"

namespace {

bool IsLineEnd(char c) { return c == '\r' || c == '\n'; }

bool IsControl(int character) { return character < ' ' || character == 0x7F; }

}  // namespace

void _EditWnd::SetText(std::string_view text) {
    _StaticWnd::SetText(text);
    caret_ = std::min(caret_, static_cast<int>(text_.size()));
    if (!IsMultiLine()) Send(kWndTextChanged, TextMsg{{this, GetName()}, text_});
}

void _EditWnd::ClearText() {
    _StaticWnd::ClearText();
    caret_ = 0;
}

void _EditWnd::SetFocus() {
    if (!HasFocus()) caret_ = static_cast<int>(text_.size());
    _StaticWnd::SetFocus();
}

void _EditWnd::InsertChar(char character, int count) {
    if (number_ && !str_IsDigit(character)) return;
    InsertText({&character, 1}, count);
}

void _EditWnd::InsertText(std::string_view text, int count) {
    if (read_only_) return;
    std::string typed;
    const size_t room = std::max(max_length_ - static_cast<int>(text_.size()), 0);
    for (int i = 0; i < count && typed.size() < room; ++i) {
        for (const char c : text) {
            if (typed.size() < room && (IsMultiLine() || !IsLineEnd(c))) typed += c;
        }
        if (typed.empty()) break;  // there was nothing but line ends
    }
    std::string changed = text_;
    changed.insert(caret_, typed);
    const int64_t number = rows_LeadingNumber(changed).value_or(0);
    if (IsMultiLine() || !number_ || (number >= minimum_ && number <= maximum_)) {
        text_ = std::move(changed);
        caret_ += static_cast<int>(typed.size());
    }
    AfterChange();
}

void _EditWnd::DeleteChars(int count) {
    if (read_only_) return;
    text_.erase(caret_, std::max(count, 0));
    AfterChange();
}

void _EditWnd::AfterChange() {
    Send(kWndTextChanged, TextMsg{{this, GetName()}, text_});
    _GameMenu* menu = GetMenu();
    if (IsGlobalVar() && menu && !IsMultiLine()) menu->SetVariable(GetName(), text_);
}

bool _EditWnd::ParseElement(const MarkupNode& element) {
    if (!_StaticWnd::ParseElement(element)) return false;
    for (const MarkupAttr& attribute : element.attributes) {
        if (attribute.Is("PASSWORD")) password_ = true;
        if (attribute.Is("NUMBER")) number_ = true;
        if (attribute.Is("READONLY")) read_only_ = true;
        if (attribute.Is("MAXCHAR")) max_length_ = sys_ParseInt(attribute.Value());
        if (attribute.Is("MAXVAL")) maximum_ = sys_ParseInt(attribute.Value());
        if (attribute.Is("MINVAL")) minimum_ = sys_ParseInt(attribute.Value());
    }
    if (!read_only_) ShowTags();
    _GameMenu* menu = GetMenu();  // a page that is still being built has none
    if (const auto kept = IsGlobalVar() && menu ? menu->GetVariable(GetName()) : std::nullopt) text_ = *kept;
    return true;
}

void _EditWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (IsOwn(sender) && HandleTyping(code, message) && code != kWndLeftDown) SendFilters();
    _StaticWnd::HandleMessage(sender, code, message);
}

bool _EditWnd::HandleTyping(WndCode code, const WndMsg& message) {
    if (code == kWndLeftDown) {
        if (read_only_) return true;
        SetFocus();
        return true;
    }
    if (code != kWndKeyDown && code != kWndChar) return false;
    const KeyMsg& key = static_cast<const KeyMsg&>(message);
    if (code == kWndKeyDown) {
        OnKeyDown(key);
    } else if (!IsControl(key.key)) {
        InsertChar(static_cast<char>(key.key), key.repeat);
    }
    return true;
}

void _EditWnd::OnKeyDown(const KeyMsg& key) {
    const int length = static_cast<int>(text_.size());
    switch (key.key) {
        case kKeyBackspace: {
            const int count = std::clamp(key.repeat, 0, caret_);
            caret_ -= count;
            return DeleteChars(count);
        }
        case kKeyEnter: return OnEnter(key.repeat);
        case kKeyDelete: return DeleteChars(key.repeat);
        case kKeyEnd: caret_ = length; return;
        case kKeyHome: caret_ = 0; return;
        case kKeyLeft:  // not with Shift, unlike the others, on purpose
            if (IsMultiLine() || !key_IsDown(kKeyShift)) caret_ = std::max(caret_ - 1, 0);
            return;
        case kKeyRight: caret_ = std::min(caret_ + 1, length); return;
    }
}

void _EditWnd::OnEnter(int) {
    KillFocus();
    EndModal();
    Send(kWndTextEntered, TextMsg{{this, GetName()}, text_});
    if (_GameMenu* menu = GetMenu()) menu->PressHotkey({.key = kKeyEnter, .is_virtual = true});
}

// The text and the number go to the window that the action names, in the field that it names.
void _EditWnd::SendFilters() {
    _GameMenu* menu = GetMenu();
    if (!menu) return;
    for (const _WindowAction& action : GetActions()) {
        const bool by_text = action.type == _WindowAction::kFilterText;
        if (!by_text && action.type != _WindowAction::kFilterNumber) continue;
        _Window* target = menu->FindWindow({}, action.text);
        if (!target) continue;
        target->Send(by_text ? kWndFilterText : kWndFilterNumber,
                     FilterMsg{{this, GetName()}, action.FieldNumber(), text_, GetTextInt(), action.test});
    }
}

std::string _EditWnd::ShownText() const { return password_ ? std::string(text_.size(), '*') : text_; }

bool _EditWnd::IsCaretShown() const { return HasFocus() && !read_only_ && (pl_Ticks() & 1023) > 512; }

// Scrolls no further than it must, and never past the text's end.
void _EditWnd::KeepCaretInView(const std::string& text, int room) {
    const auto width = [&](int from, int to) {
        return fontc_Measure(GetFont(), std::string_view(text).substr(from, to - from), {}, text_flags_).width;
    };
    const int length = static_cast<int>(text.size());
    first_ = std::clamp(first_, std::min(std::max(caret_ - std::max(room, 0), 0), caret_), caret_);
    while (first_ < caret_ && width(first_, caret_) > room) ++first_;
    while (first_ > 0 && width(first_ - 1, length) <= room) --first_;
}

void _EditWnd::Draw() {
    if (!BeginDraw()) return;
    const bool takes_keys = HasFocus() && !read_only_;
    const WndState state = std::exchange(state_, takes_keys ? WndState::kMouseOver : state_);
    DrawFrame();
    DrawOwnLook();

    const std::string text = ShownText();
    const int caret_width = fontc_Measure(GetFont(), "_").width;
    const int room = Width() - 2 * edge_ - layout_.x_offset - caret_width;
    KeepCaretInView(text, room);
    const FontCut seen = fontc_Cut(GetFont(), std::string_view(text).substr(first_), room, text_flags_);
    WndRect area = ScreenRect();
    area.left += edge_;
    area.right -= edge_;
    fontc_DrawLine(
        GetFont(), seen.text, GetColors().Of(takes_keys ? state_ : ShownState()), {scale_x_, scale_y_},
        {.at = layout_.Place(area, seen.size), .mark = IsCaretShown() ? caret_ - first_ : -1, .flags = text_flags_});
    state_ = state;
    EndDraw();
    DrawChildren();
}

// Several lines

void _MEditWnd::Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) {
    _EditWnd::Create(name, parent, rect, element);
    scroll_.CreateInside(this, "MEDITWND_SCROLL");
    Relayout();
}

void _MEditWnd::SetText(std::string_view text) {
    _EditWnd::SetText(text);
    Relayout();
}

GSize _MEditWnd::TextBox() const {
    const int beside = scroll_.IsVisible() ? scroll_.WidthAtTheRight() : 0;
    return {std::max(Width() - beside - 2 * edge_, 1), Height()};
}

void _MEditWnd::Relayout() {
    const PageScale scale = {scale_x_, scale_y_};
    scroll_.Show(false);
    FontLineCount lines = fontc_CountLines(GetFont(), text_, TextBox(), scale, text_flags_);
    if (lines.total > lines.visible) {
        scroll_.Show(true);
        lines = fontc_CountLines(GetFont(), text_, TextBox(), scale, text_flags_);
    }
    scroll_.SetPageSize(lines.visible - 1);
    scroll_.SetRange(0, lines.total - lines.visible);
    scroll_.SetPos(0);
    first_line_ = 0;
}

bool _MEditWnd::ParseElement(const MarkupNode& element) {
    if (!_EditWnd::ParseElement(element)) return false;
    const MarkupNode* bar = element.Child("SCROLLBAR");
    return !bar || ReadPart(scroll_, *bar);
}

// It runs no actions of its own.
void _MEditWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (code == kWndWheel) return scroll_.ScrollByWheel(static_cast<const MouseMsg&>(message));
    if (IsOwn(sender)) {
        HandleTyping(code, message);
    } else if (&sender == &scroll_ && code == kWndScrolled) {
        first_line_ = static_cast<int>(static_cast<const ItemMsg&>(message).value);
    } else if (GetParent()) {
        GetParent()->HandleMessage(*this, code, message);
    }
}

void _MEditWnd::Draw() {
    if (!BeginDraw()) return;
    DrawFrame();
    DrawOwnLook();
    const std::string text = ShownText();
    const GSize box = TextBox();
    GSize size = fontc_Measure(GetFont(), text, {}, text_flags_);
    size = {std::min(size.width, box.width), std::min(size.height, box.height)};
    WndRect area = ScreenRect();
    area.left += edge_;
    area.right = area.left + box.width;
    fontc_DrawWrapped(GetFont(), text, GetColors().Of(ShownState()), {scale_x_, scale_y_},
                      {.at = layout_.Place(area, size),
                       .size = box,
                       .first_line = first_line_,
                       .caret = IsCaretShown() ? caret_ : -1,
                       .flags = kFontcStopAtBottom | text_flags_});
    EndDraw();
    DrawChildren();
}
