// browser/window_element.cpp
//
// What a page's WINDOW element says about any window, and which class it makes.
#include "browser/caches.h"
#include "browser/controls/check_box.h"
#include "browser/controls/combo_box.h"
#include "browser/controls/edit.h"
#include "browser/controls/gopher.h"
#include "browser/controls/lan_list.h"
#include "browser/controls/list.h"
#include "browser/controls/radio.h"
#include "browser/controls/radio_edit.h"
#include "browser/controls/scroll_bar.h"
#include "browser/controls/server_table.h"
#include "browser/controls/spin_list.h"
#include "browser/controls/table.h"
#include "browser/marquee.h"
#include "browser/menu.h"
#include "browser/static_text.h"
#include "browser/window.h"
#include "browser/window_frame.h"
#include "core/text/strings.h"
#include "platform/keys.h"

namespace {

constexpr int kDeepestWindow = 64;

int Number(const MarkupNode& element) { return sys_ParseInt(element.Text()); }

void ReadPosition(const MarkupNode& element, WndRect& rect) {
    for (const MarkupNode* side : element.children) {
        if (side->Is("LEFT")) rect.left = Number(*side);
        if (side->Is("TOP")) rect.top = Number(*side);
        if (side->Is("RIGHT")) rect.right = Number(*side);
        if (side->Is("BOTTOM")) rect.bottom = Number(*side);
    }
}

void ReadColors(const MarkupNode& element, TextColors& colors) {
    constexpr std::pair<std::string_view, WndState> kPrefixes[] = {{"DEFAULT_", WndState::kNormal},
                                                                   {"MOUSEOVER_", WndState::kMouseOver},
                                                                   {"SELECTED_", WndState::kSelected},
                                                                   {"DISABLED_", WndState::kDisabled}};
    constexpr Argb kOpaque = 0xFF000000;  // as texts are drawn, so that black differs from a colour that is not given
    for (const MarkupNode* child : element.children) {
        for (const auto& [prefix, state] : kPrefixes) {
            TextColors::Pair& pair = colors.states[static_cast<int>(state)];
            if (child->Is(std::string(prefix) + "FG")) pair.text = sys_ParseHex(child->Text()) | kOpaque;
            if (child->Is(std::string(prefix) + "BG")) pair.back = sys_ParseHex(child->Text());
        }
    }
    // Without its own, a chosen row would be black on its dark bar.
    for (TextColors::Pair& pair : colors.states) {
        if (pair.text == 0) pair.text = colors.Of(WndState::kNormal);
    }
}

WndHotkey ReadHotkey(const MarkupNode& element) {
    const std::string text = element.Text();
    if (!element.Attribute("VIRTUAL")) return {text.empty() ? 0 : static_cast<uint8_t>(text[0]), false};
    if (str_EqualNoCase(text, "VK_RETURN")) return {kKeyEnter, true};
    if (str_EqualNoCase(text, "VK_ESCAPE")) return {kKeyEscape, true};
    return {kKeyNone, true};
}

int ReadCursor(const MarkupNode& element, PageOrigin origin) {
    const MarkupNode* file = element.Child("FILE");
    if (!file) return 0;
    ImageOptions options;
    if (const MarkupNode* flags = element.Child("FLAGS")) options.format = wnd_ParseRenderFlags(flags->Text());
    return imgc_Load(wnd_FileName(file->Text(), origin), options);
}

}  // namespace

void _Window::ReadAttributes(const MarkupNode& element) {
    for (const MarkupAttr& attribute : element.attributes) {
        if (attribute.Is("NAME")) name_ = attribute.Value();
        if (attribute.Is("FORM")) form_ = sys_ParseInt(attribute.Value());
        if (attribute.Is("HIDDEN")) visible_ = false;
        if (attribute.Is("DISABLE")) enabled_ = false;
        if (attribute.Is("GLOBAL_VAR")) global_var_ = true;
        if (attribute.Is("DRAW_FRAME")) draws_frame_ = true;
        if (attribute.Is("MODAL")) modal_ = true;
    }
}

bool _Window::ReadSound(const MarkupNode& element) {
    constexpr std::pair<std::string_view, SoundEvent> kEvents[] = {
        {"MOUSEIN", kMouseIn}, {"MOUSEOUT", kMouseOut}, {"SELECTED", kPicked}};
    const MarkupAttr* state = element.Attribute("STATE");
    const MarkupAttr* trigger = element.Attribute("TRIGGER");
    if (!state || !trigger) return false;
    for (const auto& [name, event] : kEvents) {
        if (!str_EqualNoCase(state->Value(), name)) continue;
        sounds_[event] = {trigger->Value(), sndc_Load(wnd_FileName(element.Text(), origin_))};
    }
    return true;
}

bool _Window::ParseElement(const MarkupNode& element) {
    ReadAttributes(element);
    for (const MarkupNode* child : element.children) {
        if (child->Is("APPEARANCE")) {
            // A look for an unknown state is never shown. Only among rows and in scroll bars does it end the reading.
            if (!looks_.Read(*child, origin_) && !child->Attribute("STATE")) return false;
        } else if (child->Is("SOUND")) {
            if (!ReadSound(*child)) return false;
        } else if (child->Is("FRAME")) {
            frame_ = frame_Read(*child, origin_);
        } else if (child->Is("POSITION")) {
            ReadPosition(*child, rect_);
        } else if (child->Is("FONT")) {
            if (const MarkupNode* name = child->Child("NAME")) font_ = fontc_Find(wnd_FileName(name->Text(), origin_));
            ReadColors(*child, colors_);
        } else if (child->Is("TEXT_RSRC")) {
            text_resource_ = wnd_FileName(child->Text(), origin_);
        } else if (child->Is("ACTION")) {
            AddAction(wnd_ReadAction(*child, origin_));
        } else if (child->Is("CURSOR")) {
            cursor_ = ReadCursor(*child, origin_);
        } else if (child->Is("HOTKEY")) {
            AddHotkey(ReadHotkey(*child));
        } else if (child->Is("PRIVATE_DATA")) {
            private_data_ = child->Text();
        }
    }
    if (rect_.top >= rect_.bottom) rect_.bottom = rect_.top + looks_.tallest;
    if (rect_.left >= rect_.right) rect_.right = rect_.left + looks_.widest;

    for (const MarkupNode* child : element.children) {
        if (builds_windows_ && child->Is("WINDOW")) mnu_CreateWindow(*child, this, origin_);
    }
    return true;
}

bool _Window::ReadPart(_Window& part, const MarkupNode& element, PartOf kind) {
    part.builds_windows_ = kind == PartOf::kElementOfItsOwn;
    part.owned_by_parent_ = false;
    part.origin_ = origin_;
    part.SetParent(this);
    const bool read = part.ParseElement(element);
    part.SetParent(nullptr);
    return read;
}

// The classes

namespace {

template <class Wnd>
_Window* Make() {
    return new Wnd;
}

struct WindowClass {
    std::string_view type;
    _Window* (*make)();
};

constexpr WindowClass kClasses[] = {
    {"STATIC", Make<_StaticWnd>},       {"BUTTON", Make<_ButtonWnd>},        {"SCROLL", Make<_ScrollWnd>},
    {"EDIT", Make<_EditWnd>},           {"MULTILINE_EDIT", Make<_MEditWnd>}, {"RADIO", Make<_RadioWnd>},
    {"LIST", Make<_ListWnd>},           {"SPINLIST", Make<_SpinListWnd>},    {"CHECKBOX", Make<_CheckWnd>},
    {"TABLE", Make<_TableWnd>},         {"GLB_TABLE", Make<_GLBTableWnd>},   {"RADIOEDIT", Make<_RadioEditWnd>},
    {"MARQUEE_WND", Make<_MarqueeWnd>}, {"COMBOBOX", Make<_ComboWnd>},       {"LAN_LIST", Make<_LanWnd>},
    {"GOPHER", Make<_GopherWnd>},
};

_Window* MakeOfType(std::string_view type) {
    for (const WindowClass& known : kClasses) {
        if (str_EqualNoCase(type, known.type)) return known.make();
    }
    return new _Window;
}

int Depth(const _Window* window) {
    int depth = 0;
    for (; window; window = window->GetParent()) ++depth;
    return depth;
}

}  // namespace

_Window* mnu_CreateWindow(const MarkupNode& element, _Window* parent, PageOrigin origin) {
    const MarkupAttr* type = element.Attribute("TYPE");
    if (!type || element.children.empty() || Depth(parent) >= kDeepestWindow) return nullptr;
    _Window* window = MakeOfType(type->Value());
    window->SetOrigin(origin);
    window->Create({}, parent, {}, &element);
    return window;
}
