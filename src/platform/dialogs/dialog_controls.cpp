// platform/dialogs/dialog_controls.cpp
#include "platform/dialogs/dialog_controls.h"

#include <imgui.h>
#include <imgui_stdlib.h>

#include <algorithm>

#include "platform/code_page.h"
#include "platform/dialogs/dialog_window.h"
#include "platform/dialogs/imgui_versions.h"

namespace {

using Events = std::vector<PlDialogEvent>;

bool Pressed(ImGuiKey key) { return ImGui::IsKeyPressed(key, false); }
bool EnterPressed() { return Pressed(ImGuiKey_Enter) || Pressed(ImGuiKey_KeypadEnter); }

ImVec2 Origin(const PlControlRow& row) { return ImVec2(row.x * kPixelsPerDialogUnit, row.y * kPixelsPerDialogUnit); }
ImVec2 Size(const PlControlRow& row) {
    return ImVec2(row.width * kPixelsPerDialogUnit, row.height * kPixelsPerDialogUnit);
}

std::string Shown(std::string text) {
    std::erase(text, '\r');
    return pl_ToUtf8(text);
}

// Without the marks of letters.
std::string Label(const std::string& text) {
    std::string label;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '&' && ++i == text.size()) break;
        label += text[i];
    }
    return Shown(label);
}

void WrappedText(const std::string& text, float right) {
    ImGui::PushTextWrapPos(right);
    ImGui::TextUnformatted(Shown(text).c_str());
    ImGui::PopTextWrapPos();
}

void DrawGroupBox(const PlControl& control) {
    const std::string title = Shown(control.text);
    const ImVec2 at = Origin(control.row), size = Size(control.row), title_size = ImGui::CalcTextSize(title.c_str());
    const float gap = ImGui::GetStyle().ItemInnerSpacing.x;
    ImDrawList& list = *ImGui::GetWindowDrawList();
    list.AddRect({at.x, at.y + title_size.y / 2}, {at.x + size.x, at.y + size.y}, ImGui::GetColorU32(ImGuiCol_Border));
    if (title.empty()) return;
    list.AddRectFilled({at.x + gap, at.y}, {at.x + title_size.x + 3 * gap, at.y + title_size.y},
                       ImGui::GetColorU32(ImGuiCol_WindowBg));
    list.AddText({at.x + 2 * gap, at.y}, ImGui::GetColorU32(ImGuiCol_Text), title.c_str());
}

// The text of a check box or a radio button wraps beside it, and a click on it counts too. Newer versions of Dear ImGui
// take Enter for a click, but the player has chosen and wants to go on.
bool DrawChoice(const PlControl& control) {
    bool checked = control.checked;
    const bool clicked = control.row.kind == PlControlKind::kCheckBox ? ImGui::Checkbox("##box", &checked)
                                                                      : ImGui::RadioButton("##box", checked);
    ImGui::SameLine();
    WrappedText(control.text, Origin(control.row).x + Size(control.row).x);
    return (clicked && !EnterPressed()) || ImGui::IsItemClicked();
}

int ReplaceText(ImGuiInputTextCallbackData* field) {
    field->DeleteChars(0, field->BufTextLen);
    field->InsertChars(0, static_cast<const std::string*>(field->UserData)->c_str());
    field->SelectAll();
    return 0;
}

// While the caret is in it, a field works on a copy. What a handler has written since then would be lost.
void DrawTextField(PlControl& control, Events& events) {
    std::string text = pl_ToUtf8(control.text), typed = text;
    const int flags = control.text != control.drawn_text ? ImGuiInputTextFlags_CallbackAlways : 0;
    if (ImGui::InputText("##field", &typed, flags, ReplaceText, &text)) control.text = pl_FromUtf8(typed);
    control.drawn_text = control.text;
    if (ImGui::IsItemDeactivated()) events.push_back({PlDialogEvent::kFocusLost, control.row.id});
}

void DrawTextView(const PlControl& control) {
    if (!ImGui::BeginListBox("##view", Size(control.row))) return;
    WrappedText(control.text, 0);
    ImGui::EndListBox();
}

// Each part after a tab begins at the next stop.
void DrawInColumns(const std::string& text, std::span<const int> tab_stops) {
    const float left = ImGui::GetStyle().FramePadding.x;
    size_t begin = 0;
    for (size_t column = 0; column <= tab_stops.size() && begin <= text.size(); ++column) {
        const size_t end = std::min(text.find('\t', begin), text.size());
        ImGui::SameLine(column == 0 ? left : left + tab_stops[column - 1] * kPixelsPerDialogUnit);
        ImGui::TextUnformatted(Shown(text.substr(begin, end - begin)).c_str());
        begin = end + 1;
    }
}

void DrawItems(PlControl& control, Events& events) {
    for (int i = 0; i < std::ssize(control.items); ++i) {
        const bool in_columns = !control.tab_stops.empty();
        ImGui::PushID(i);
        const bool pressed = ImGui::Selectable(in_columns ? "##row" : Shown(control.items[i].text).c_str(),
                                               i == control.selected, ImGuiSelectableFlags_AllowDoubleClick);
        if (in_columns) DrawInColumns(control.items[i].text, control.tab_stops);
        if (pressed) {
            control.selected = i;
            const bool twice = ImGui::IsMouseDoubleClicked(ImGuiMouseButton_Left);
            events.push_back({twice ? PlDialogEvent::kDoubleClicked : PlDialogEvent::kSelected, control.row.id});
        }
        ImGui::PopID();
    }
}

void DrawListBox(PlControl& control, Events& events) {
    if (!ImGui::BeginListBox("##list", Size(control.row))) return;
    DrawItems(control, events);
    ImGui::EndListBox();
}

void DrawDropDown(PlControl& control, Events& events) {
    const bool chosen = control.selected >= 0 && control.selected < std::ssize(control.items);
    if (!ImGui::BeginCombo("##list", chosen ? Shown(control.items[control.selected].text).c_str() : "")) return;
    DrawItems(control, events);
    ImGui::EndCombo();
}

void DrawControl(PlControl& control, Events& events) {
    const PlControlRow& row = control.row;
    ImGui::SetCursorPos(Origin(row));
    ImGui::SetNextItemWidth(Size(row).x);
    bool clicked = false;
    switch (row.kind) {
        case PlControlKind::kLabel: WrappedText(control.text, Origin(row).x + Size(row).x); break;
        case PlControlKind::kGroupBox: DrawGroupBox(control); break;
        case PlControlKind::kButton:
        case PlControlKind::kDefaultButton: clicked = ImGui::Button(Label(control.text).c_str(), Size(row)); break;
        case PlControlKind::kCheckBox:
        case PlControlKind::kRadioButton: clicked = DrawChoice(control); break;
        case PlControlKind::kTextField: DrawTextField(control, events); break;
        case PlControlKind::kTextView: DrawTextView(control); break;
        case PlControlKind::kListBox: DrawListBox(control, events); break;
        case PlControlKind::kDropDown: DrawDropDown(control, events); break;
        case PlControlKind::kMenu:
        case PlControlKind::kMenuItem: break;
    }
    if (row.kind == PlControlKind::kDefaultButton) ImGui::SetItemDefaultFocus();
    if (clicked) events.push_back({PlDialogEvent::kClicked, row.id});
}

// Draws the menu that the first control names, and answers what follows it.
std::span<PlControl> DrawMenu(std::span<PlControl> controls, Events& events) {
    const bool open = ImGui::BeginMenu(Label(controls.front().text).c_str());
    size_t next = 1;
    for (; next < controls.size() && controls[next].row.kind == PlControlKind::kMenuItem; ++next) {
        const PlControl& item = controls[next];
        if (open && ImGui::MenuItem(Label(item.text).c_str(), nullptr, item.checked, item.enabled))
            events.push_back({PlDialogEvent::kClicked, item.row.id});
    }
    if (open) ImGui::EndMenu();
    return controls.subspan(next);
}

void DrawMenuBar(std::span<PlControl> controls, Events& events) {
    if (!ImGui::BeginMenuBar()) return;
    while (!controls.empty()) {
        controls = controls.front().row.kind == PlControlKind::kMenu ? DrawMenu(controls, events) : controls.subspan(1);
    }
    ImGui::EndMenuBar();
}

bool IsListOpen() { return ImGui::IsPopupOpen("", ImGuiPopupFlags_AnyPopupId); }

}  // namespace

void pl_SetDialogLook() {
    ImGui::StyleColorsLight();
    ImGuiStyle& style = ImGui::GetStyle();
    style.WindowBorderSize = 0;
    style.FrameBorderSize = 1;
    style.FrameRounding = 3;
    style.Colors[ImGuiCol_Button] = {0.86f, 0.87f, 0.88f, 1};
    style.Colors[ImGuiCol_ButtonHovered] = {0.78f, 0.85f, 0.94f, 1};
}

PlDialogInput pl_DrawControls(std::span<PlControl> controls, ImFont* bold_font) {
    ImGui::SetNextWindowPos({0, 0});
    ImGui::SetNextWindowSize(ImGui::GetIO().DisplaySize);
    const bool has_menus = std::ranges::any_of(
        controls, [](const PlControl& control) { return control.row.kind == PlControlKind::kMenu; });
    ImGui::Begin("dialog", nullptr,
                 ImGuiWindowFlags_NoDecoration | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoScrollWithMouse |
                     (has_menus ? ImGuiWindowFlags_MenuBar : 0));
    const bool list_was_open = IsListOpen();

    PlDialogInput input;
    if (has_menus) DrawMenuBar(controls, input.events);
    for (PlControl& control : controls) {
        if (!control.visible) continue;
        ImGui::PushID(&control);
        ImGui::PushFont(control.bold ? bold_font : nullptr);
        ImGui::BeginDisabled(!control.enabled);
        DrawControl(control, input.events);
        ImGui::EndDisabled();
        ImGui::PopFont();
        ImGui::PopID();
    }
    const bool list_open = list_was_open || IsListOpen();  // the key may have closed it, or opened it
    ImGui::End();

    input.enter = !list_open && EnterPressed();
    input.escape = !list_open && Pressed(ImGuiKey_Escape);
    return input;
}
