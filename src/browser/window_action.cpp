// browser/window_action.cpp
#include "browser/window_action.h"

#include "browser/menu.h"
#include "browser/window.h"
#include "browser/window_roles.h"
#include "core/text/strings.h"

namespace {

constexpr std::string_view kTypeNames[] = {
    "",           "SCREEN",         "WINDOW",   "URL",      "FORM_POST", "GLB_LOAD",   "GLB_LOADANDPING",
    "GLB_FILTER", "GLB_FILTER_NUM", "GLB_PING", "GLB_JOIN", "TAB",       "POP_SCREEN", "APPMSG",
    "LAN_SEARCH", "LAN_JOIN",       "MNX"};
static_assert(std::size(kTypeNames) == _WindowAction::kGopher);
constexpr std::string_view kTestNames[] = {"LT", "LE", "EQ", "GE", "GT"};
constexpr std::string_view kDeedNames[] = {"", "HIDE", "SHOW", "ENABLE", "DISABLE"};

// Its place among the names; 0 for one that is not there.
template <class Enum, size_t kCount>
Enum Named(const std::string_view (&names)[kCount], std::string_view name) {
    for (size_t i = 0; i < kCount; ++i) {
        if (str_EqualNoCase(names[i], name)) return static_cast<Enum>(i);
    }
    return Enum{};
}

// Another page or another window is coming: nobody keeps the keys or the mouse.
void LetGo() {
    WndRoles.focus = WndRoles.capture = WndRoles.under_mouse = nullptr;
    WndRoles.pressed_at.reset();
}

}  // namespace

int _WindowAction::FieldNumber() const { return sys_ParseInt(field); }

_WindowAction wnd_ReadAction(const MarkupNode& element, PageOrigin origin) {
    _WindowAction action;
    action.text = element.Text();
    for (const MarkupAttr& attribute : element.attributes) {
        const std::string value = attribute.Value();
        if (attribute.Is("TYPE")) action.type = Named<_WindowAction::Type>(kTypeNames, value);
        if (attribute.Is("TEST")) action.test = Named<_WindowAction::Test>(kTestNames, value);
        if (attribute.Is("STATE")) action.deed = Named<_WindowAction::Deed>(kDeedNames, value);
        if (attribute.Is("FILE")) action.file = wnd_FileName(value, origin);
        if (attribute.Is("TARGET_FORM")) action.target_form = sys_ParseInt(value);
        if (attribute.Is("EXTERNAL_BROWSER")) action.external_browser = true;
        if (attribute.Is("TOGGLE")) action.toggle = true;
        // The attribute written first comes last, and counts.
        if (attribute.Is("FIELD") || attribute.Is("SOURCE") || attribute.Is("NAME")) action.field = value;
    }
    if (action.type == _WindowAction::kPageData) action.text = wnd_FileName(action.text, origin);
    return action;
}

void _Window::RunActions() {
    const std::vector<_WindowAction> actions = actions_;  // one of them may add another
    for (const _WindowAction& action : actions) {
        if (!deleted_) RunAction(action);
    }
}

void _Window::RunTabActions() {
    _GameMenu* menu = GetMenu();
    for (const _WindowAction& action : actions_) {
        if (action.type != _WindowAction::kTab || !menu) continue;
        if (_Window* next = menu->FindWindow({}, action.text)) next->SetFocus();
    }
}

void _Window::RunAction(const _WindowAction& action) {
    _GameMenu* menu = GetMenu();
    if (!menu) return;
    switch (action.type) {
        case _WindowAction::kScreen:
            if (menu->LoadPage(action.file, action.text)) menu->SetScreen(action.text, true);
            break;
        case _WindowAction::kWindow:
            LetGo();
            if (_Window* target = menu->FindWindow(GetScreenName(), action.text)) target->Obey(action);
            break;
        case _WindowAction::kUrl: {
            LetGo();
            _Window* source = action.field.empty() ? nullptr : menu->FindWindow({}, action.field);
            if (!action.field.empty() && !source) break;
            // Where nothing is chosen, the page that he is on.
            const std::string url = source ? source->GetValue().value_or(menu->GetBaseURL()) : action.text;
            // A page from the network may have written the value that a button of the game's own opens.
            const bool remote = source && source->GetOrigin() == PageOrigin::kRemote;
            menu->OpenURL(url, action.external_browser, remote ? PageOrigin::kRemote : origin_);
            break;
        }
        case _WindowAction::kFormPost:
            LetGo();
            menu->SubmitForm(action.text, action.target_form);
            break;
        case _WindowAction::kLoadServers:
        case _WindowAction::kLoadAndPingServers:
            menu->LoadServerList(action.text, action.type == _WindowAction::kLoadAndPingServers);
            break;
        case _WindowAction::kPingServers: menu->PingServers(); break;
        case _WindowAction::kJoinServer: menu->Broadcast(MenuNotice::kJoinServer, {&action}); break;
        case _WindowAction::kPopScreen: menu->PopScreen(); break;
        case _WindowAction::kAppMessage: menu->AppMessage(action.text); break;
        case _WindowAction::kSearchLan: menu->Broadcast(MenuNotice::kSearchLan); break;
        case _WindowAction::kJoinLan: menu->Broadcast(MenuNotice::kJoinLan, {&action}); break;
        case _WindowAction::kPageData: menu->LoadDataFile(action.text); break;
        case _WindowAction::kGopher: {
            _Window* target = menu->FindWindow(GetScreenName(), action.file);
            if (!target) break;
            ActionMsg message;
            message.from = target;
            message.name = target->GetName();
            message.action = &action;
            target->Send(kWndGopherRequest, message);
            break;
        }
        case _WindowAction::kNone:
        case _WindowAction::kFilterText:
        case _WindowAction::kFilterNumber:
        case _WindowAction::kTab: break;
    }
}

void _Window::Obey(const _WindowAction& action) {
    switch (action.deed) {
        case _WindowAction::kHide:
        case _WindowAction::kShow: Show(action.toggle ? !visible_ : action.deed == _WindowAction::kShow); break;
        case _WindowAction::kEnable:
        case _WindowAction::kDisable: Enable(action.toggle ? !enabled_ : action.deed == _WindowAction::kEnable); break;
        case _WindowAction::kNoDeed: break;
    }
}
