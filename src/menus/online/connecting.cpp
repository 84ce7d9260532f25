// menus/online/connecting.cpp
//
// From the gate, which tells where the service is, over its hub to its first page.
#include "core/switches.h"
#include "core/text/text.h"
#include "menus/online/online.h"
#include "menus/online/online_screen.h"
#include "netgame/discovery.h"
#include "netgame/online/gate.h"
#include "netgame/online/service.h"
#include "netgame/sessions.h"
#include "settings/game_cfg.h"

namespace {

enum class Step { kIdle, kGate, kHub };
Step g_step = Step::kIdle;

// The first text is for a number that has none of its own.
struct ErrorTexts {
    int32_t otherwise, first, count;

    std::string KeyOf(int32_t error) const {
        const int32_t place = -error - 1;
        return text_Format("VHEC%i", {place >= 0 && place < count ? first + place : otherwise});
    }
};
constexpr ErrorTexts kGateErrors = {16, 17, 9};
constexpr ErrorTexts kHubErrors = {17, 26, 23};

void Fail(const std::string& text_key) {
    online_StopConnecting();
    menu_ShowError(menu_PageText(text_key));
}

void ClearJunction() {
    const VhuGateValues values = vhu_GateValues();
    if (values.use_junction && values.clear_junction) Menu.browser->SetCookie("JUNCTIONCODE", "");
}

void AskGate() {
    ClearJunction();
    vhu_StopHostingOrPlaying();
    net_SetConnectType(ConnectType::kOnline);
    net_SetRole(SessionRole::kNone);
    net_SetUpSocket(SocketMode::kOnline);
    const VhuGateError error = vhu_GateStart();
    if (error != VhuGateError::kNone) return Fail(kGateErrors.KeyOf(static_cast<int32_t>(error)));
    g_step = Step::kGate;
}

void FollowGate() {
    const std::optional<VhuGateError> error = vhu_GatePoll();
    if (!error) return;
    if (*error != VhuGateError::kNone) return Fail(kGateErrors.KeyOf(static_cast<int32_t>(*error)));
    vhu_BeginConnect();
    g_step = Step::kHub;
}

void OpenFirstPage() {
    const VhuGateValues values = vhu_GateValues();
    if (values.use_junction && !values.junction_code.empty())
        Menu.browser->SetCookie("JUNCTIONCODE", values.junction_code);
    const bool chosen = !sys_StartSwitches.start_page.empty();
    const std::string url = vhu_ExpandStartupUrl(chosen ? sys_StartSwitches.start_page : values.start_url);
    online_LogConnect("HTTP Getting", url);
    Menu.browser->OpenURL(url, false, chosen ? PageOrigin::kLocal : PageOrigin::kRemote);
}

void FollowHub() {
    const std::optional<int32_t> error = vhu_ConnectResult();
    if (!error) return;
    if (*error != 0) return Fail(kHubErrors.KeyOf(*error));
    g_step = Step::kIdle;
    OpenFirstPage();
}

}  // namespace

void online_OpenStartPage() {
    if (!Menu.browser->LoadPage("mp.mnu", kOnlineScreen)) return;
    Menu.browser->DeleteWindow(kOnlineScreen, kOnlineContents);
    Menu.browser->LoadDataFile("vh_startup.mnx");
    GameCfg.networkconnecttype = static_cast<int32_t>(ConnectType::kOnline);
    Menu.browser->SetScreen(kOnlineScreen, true);
    Menu.return_to_online = false;
    AskGate();
}

void menu_LeaveOnlineService() {
    vhu_Disconnect();
    Menu.browser->CancelRefresh();
    vhu_BeginConnect();
    g_step = Step::kHub;
}

void online_StopConnecting() { g_step = Step::kIdle; }

void online_Tick() {
    vhu_Update();
    if (g_step == Step::kGate) FollowGate();
    if (g_step == Step::kHub) FollowHub();
    online_FollowLanSearch();
}
