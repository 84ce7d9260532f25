// menus/menu.cpp
#include "menus/menu.h"

#include "browser/controls/check_box.h"
#include "browser/controls/combo_box.h"
#include "browser/controls/radio.h"
#include "code/avatars/charattr.h"
#include "core/state.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "hud/hud.h"
#include "menus/online/online.h"
#include "session/game_text.h"
#include "session/session.h"

_ListWnd* menu_ListOf(OptionalName screen, std::string_view window) {
    if (auto* combo = menu_Find<_ComboWnd>(screen, window)) return &combo->list;
    return menu_Find<_ListWnd>(screen, window);
}

void menu_SetText(OptionalName screen, std::string_view window, std::string_view text) {
    if (auto* found = menu_Find<_StaticWnd>(screen, window)) found->SetText(text);
}

std::string menu_GetText(OptionalName screen, std::string_view window) {
    const auto* found = menu_Find<_StaticWnd>(screen, window);
    return found ? found->GetText() : "";
}

void menu_Show(OptionalName screen, std::string_view window, bool shown) {
    if (auto* found = menu_Find<_Window>(screen, window)) found->Show(shown);
}

void menu_Enable(OptionalName screen, std::string_view window, bool enabled) {
    if (auto* found = menu_Find<_Window>(screen, window)) found->Enable(enabled);
}

void menu_SetChecked(OptionalName screen, std::string_view window, bool checked) {
    if (auto* box = menu_Find<_CheckWnd>(screen, window)) box->SetChecked(checked);
    if (auto* radio = menu_Find<_RadioWnd>(screen, window)) radio->SetChecked(checked);
}

bool menu_IsChecked(OptionalName screen, std::string_view window) {
    const auto* found = menu_Find<_ButtonWnd>(screen, window);
    return found && found->IsChecked() == 1;
}

void menu_SetHotkeys(std::string_view screen, std::string_view window, std::initializer_list<int> keys) {
    auto* found = menu_Find<_Window>(screen, window);
    if (!found) return;
    found->ClearHotkeys();
    for (const int key : keys) {
        if (key != 0) found->AddHotkey({key, true});
    }
    Menu.browser->RebuildHotkeys(screen);
}

void menu_Listen(std::string_view screen, std::initializer_list<MenuListener> listeners) {
    for (const auto& [window, code, handler, context] : listeners) {
        Menu.browser->AddHandler(screen, window, WndMask(code), handler, context);
    }
}

void menu_DrawChat(WndCode code, const WndMsg& message, intptr_t) {
    if (code == kWndCustomDraw) hud_DrawMessageLog(static_cast<const RectMsg&>(message).rect);
}

std::string menu_PageText(std::string_view key, const _Window* window) {
    const std::string_view table = window ? window->GetTextResource() : std::string_view();
    return Menu.browser ? Menu.browser->GetText(table.empty() ? "menutxt.bin" : table, key) : std::string(key);
}

std::string menu_Text(std::string_view group, const TextTable* table, std::string_view key) {
    const char* text = text_Find(table, group, key);
    return text ? text : "??" + std::string(key) + "??";
}

std::string menu_ClassName(int char_class) {
    constexpr const char* kKeys[] = {"CHARCLASS_MEDIC", "CHARCLASS_SNIPER", "CHARCLASS_GUNNER", "CHARCLASS_RIFLEMAN",
                                     "CHARCLASS_ENGINEER"};
    const bool has_name = char_class >= kClassMedic && char_class <= kClassEngineer;
    return has_name ? text_GetMenu("Menu", kKeys[char_class - kClassMedic]) : "";
}

void menu_ShowError(std::string_view text) {
    if (Menu.browser == nullptr) return;
    online_StopConnecting();
    const NamedValue message = {"@ERROR_MSG@", std::string(text)};
    Menu.browser->LoadPage("mp.mnu", kOnlineScreen);
    if (!str_EqualNoCase(Menu.browser->GetScreenName(), kOnlineScreen)) Menu.browser->SetScreen(kOnlineScreen, true);
    Menu.browser->LoadDataFile("vh_error.mnx", {&message, 1});
}

void menu_EndProgram() {
    Menu.destroy_on_leave = true;
    MissionState = MissionCode::kQuit;
}
