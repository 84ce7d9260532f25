// menus/multiplayer/pre_game.cpp
#include "menus/multiplayer/pre_game.h"

#include <algorithm>
#include <optional>

#include "audio/music.h"
#include "core/files/expansion.h"
#include "core/files/parse.h"
#include "core/switches.h"
#include "core/sys.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "menus/game_data.h"
#include "menus/menu.h"
#include "menus/menu_input.h"
#include "menus/menu_states.h"
#include "menus/multiplayer/pages.h"
#include "netgame/discovery.h"
#include "netgame/online/service.h"
#include "netgame/sessions.h"
#include "platform/time.h"
#include "server/administration/reports.h"
#include "server/rules/rotation.h"
#include "session/game_loop.h"
#include "session/game_text.h"
#include "session/session.h"
#include "session/session_info.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"
#include "tarn/tarn_system.h"
#include "tarn/udp_link.h"

namespace {

constexpr char kScreen[] = "PRE_GAME_MENU";
constexpr char kProgressTexts[] = "Generic Strings";
constexpr char kStartErrors[] = "Generic Error Strings";
constexpr char kNetworkErrors[] = "MP Errors";

enum class Step { kBegin, kFind, kAsk, kOpen, kJoining, kFailed };

enum class Question : uint32_t {
    kNone = 0x1,
    kGamePassword = 0x2,
    kSpectate = 0x4,
    kSpectatorPassword = 0x8,
    kSidePassword = 0x10,
};

struct PreGame {
    std::optional<OnlineGame> online;   // where to look for `host`
    std::optional<TarnNPSession> host;  // whom to join; without either this machine hosts
    FlagSet<SessionFlag> flags = {};
    Step step = Step::kBegin;
    Question question = Question::kNone;
    JoinRecord player;
};
PreGame g_game;

// The page

struct Group {
    const char* window;
    FlagSet<Question> shown_for;
};
constexpr FlagSet<Question> kTypedBelow = {Question::kSpectatorPassword, Question::kSidePassword};
constexpr FlagSet<Question> kAnswered = {Question::kGamePassword, Question::kSpectate, Question::kSpectatorPassword,
                                         Question::kSidePassword};
constexpr Group kGroups[] = {
    {"GAME_PASSWORD_WRAPPER", Question::kGamePassword},
    {"SPECTATE_WRAPPER", Question::kSpectate},
    {"SPECTATOR_STATIC_WRAPPER", Question::kSpectatorPassword},
    {"TEAM_STATIC_WRAPPER", Question::kSidePassword},
    {"TEAM_PASSWORD_WRAPPER", kTypedBelow},
    {"ERROR_WRAPPER", Question::kNone},
    {"ABORT_WRAPPER", Question::kNone},
    {"ABORTRETRY_WRAPPER", kAnswered},
};

std::string Text(const char* group, const char* key) { return menu_Text(group, GameTexts.errors.get(), key); }

void Say(std::string_view text) { menu_SetText(kScreen, "MESSAGES", text); }
void SayProgress(const char* key) { Say(Text(kProgressTexts, key)); }

// A server without a player has nobody to read it, and to try again.
void Fail(const std::string& text) {
    if (sys_StartSwitches.serve_only) sys_FatalError(text);
    g_game.step = Step::kFailed;
    Say(text);
}

void Ask(Question question) {
    g_game.question = question;
    for (const Group& group : kGroups) menu_Show(kScreen, group.window, group.shown_for.Has(question));
    _Window::KillFocus();
    if (question == Question::kNone) return;
    const bool wants_password = question != Question::kSpectate;
    const char* field = question == Question::kGamePassword ? "GAME_PASSWORD" : "TEAM_PASSWORD";
    if (auto* window = menu_Find<_Window>(kScreen, field); window && wants_password) window->SetFocus();
    Say(wants_password ? Text(kNetworkErrors, "CVNEEDPW") : Text(kProgressTexts, "PRE_JOINSESSIONCHOICE"));
}

// The questions, in their order. A host knows his own passwords.

Question AfterSpectate() {
    if (!g_game.host) return Question::kNone;
    if (g_game.player.spectate)
        return g_game.flags.Has(SessionFlag::kSpectatorPassword) ? Question::kSpectatorPassword : Question::kNone;
    const bool has_sides = g_game.flags.HasAny({SessionFlag::kSidePasswordA, SessionFlag::kSidePasswordB});
    return has_sides ? Question::kSidePassword : Question::kNone;
}

Question AfterGamePassword() {
    return g_game.flags.Has(SessionFlag::kSpectators) ? Question::kSpectate : AfterSpectate();
}

Question FirstQuestion() {
    return g_game.host && g_game.flags.Has(SessionFlag::kPassword) ? Question::kGamePassword : AfterGamePassword();
}

constexpr size_t kLongestSidePassword = 16;  // what a host keeps of his; spectators type theirs in the same field

std::string PasswordIn(const char* field) { return cfg_Storable(menu_GetText(kScreen, field)); }

// Takes the answer, and names the question that follows it. Who is asked has named his side by its password, if at all.
Question Answer() {
    JoinRecord& player = g_game.player;
    GameCfg.side_req = -1;
    switch (g_game.question) {
        case Question::kGamePassword: player.game_password = PasswordIn("GAME_PASSWORD"); break;
        case Question::kSpectate: player.spectate = menu_IsChecked(kScreen, "SPECTATE"); return AfterSpectate();
        case Question::kSpectatorPassword: player.spectator_password = PasswordIn("TEAM_PASSWORD"); break;
        case Question::kSidePassword:
            player.side_password = PasswordIn("TEAM_PASSWORD").substr(0, kLongestSidePassword);
            break;
        case Question::kNone: break;
    }
    return g_game.question == Question::kGamePassword ? AfterGamePassword() : Question::kNone;
}

void Continue(Question next) {
    Ask(next);
    g_game.step = next == Question::kNone ? Step::kOpen : Step::kAsk;
}

// The state after a game leaves the network, and goes back to the menus.
void GiveUp() {
    MissionState = MissionCode::kLeft;
    state_Switch(&kPostMenuState);
}

void OnAccept(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    if (g_game.step == Step::kFailed) return GiveUp();
    if (g_game.step == Step::kAsk) Continue(Answer());
}

void OnBack(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) GiveUp();
}

void Load() {
    menu_Listen(
        kScreen,
        {{"ACCEPT", kWndActivate, OnAccept}, {"BACK", kWndActivate, OnBack}, {"ABORT_CANCEL", kWndActivate, OnBack}});
}

// The steps

void ApplySettings() {
    cfg_ApplyToGame();
    g_game.player.player_name = GameRecord.player_name;
    g_game.player.sides = GameRecord.sides;
    if (g_game.online) g_game.player.online_id = static_cast<uint32_t>(parse_Int(g_game.online->player_id));
}

// The service's pages write these, and the player may have come by an old one.
void LookForHost() {
    constexpr size_t kShortestAddress = 8;
    const std::optional<uint32_t> ip = tarn_ParseIp(g_game.online->address);
    const int32_t port = parse_Int(g_game.online->port);
    if (!ip || g_game.online->address.size() < kShortestAddress || port < 1 || port > UINT16_MAX)
        return Fail(Text(kNetworkErrors, "CVSTATCLIENTERR"));
    net_SetConnectType(ConnectType::kOnline);
    net_SetRole(SessionRole::kClient);
    if (!net_SetUpSocket(SocketMode::kOnline)) return Fail(Text(kStartErrors, "STRE_NOINITPRO"));
    net_ClearDiscoveredSessions();
    net_StartSessionSearch({*ip, static_cast<uint16_t>(port)});
    SayProgress("PRE_ENUMSESSION");
    g_game.step = Step::kFind;
}

// Until the host answers, or the player gives up.
void FollowSearch() {
    if (!net_DiscoveredSessions().empty()) {
        g_game.host = net_DiscoveredSessions()[0];
        net_StopSessionSearch();
        g_game.step = Step::kBegin;
    } else if (!net_IsSearching()) {
        LookForHost();
    }
}

void Begin() {
    if (g_game.online && !g_game.host) return LookForHost();
    if (g_game.host) {
        g_game.flags = FlagSet<SessionFlag>::FromBits(g_game.host->record.flags);
    } else {
        const MissionInfo* mission = server_MissionCycleCurrent();
        if (!mission) return Fail(Text(kNetworkErrors, "CVUNKNOWN3"));
        server_PlayMission(*mission);
        ApplySettings();
        if (NetGame.has_local_player) g_game.flags = net_GetSessionFlags();
    }
    Continue(FirstQuestion());
}

void EnterGame() {
    SayProgress("PRE_CONNECTED");
    server_ResetTimers();
    MissionState = MissionCode::kRunning;
    state_Switch(&kGameLoopState);
}

void Host() {
    SayProgress("PRE_STARTINGSESSION");
    const SessionDescription session = {GameCfg.game_name, GameCfg.mpmaxplayers, NetGame.game_type};
    g_game.player.wanted_team = GameCfg.side_req;
    PreviousMission.clock_carried = false;  // the day goes on from mission to mission, but not from game to game
    switch (net_CreateSession(session, g_game.player)) {
        case CreateResult::kOk: return EnterGame();
        case CreateResult::kRefused: return Fail(Text(kNetworkErrors, "CVUNKNOWN3"));
        case CreateResult::kNoNetwork: return Fail(Text(kStartErrors, "STRE_NOINITPRO"));
        case CreateResult::kCannotHost: return Fail(Text(kStartErrors, "STRE_CANTHOST"));
    }
}

// A host's word becomes a folder's name only when there is such an expansion. Without it he refuses the join.
void SwitchToHostsExpansion() {
    const std::string_view name = g_game.host->record.expansion;
    if (str_EqualNoCase(name, sys_ExpansionFolder)) return;
    if (name.empty() || sys_IsExpansionInstalled(name)) data_SwitchExpansion(name);
}

void Join() {
    SayProgress("PRE_JOININGSESSION");
    SwitchToHostsExpansion();
    GameRecord.mission_file.clear();  // the host names it
    ApplySettings();
    g_game.player.wanted_team = GameCfg.side_req;
    if (!net_JoinSession(*g_game.host, g_game.player)) return Fail(Text(kNetworkErrors, "CVUNKNOWNJOIN1"));
    g_game.step = Step::kJoining;
}

std::string DescribeQueue(const JoinProgress& progress) {
    if (progress.place < 1 || progress.place > progress.queue_length) return Text(kProgressTexts, "WAITTOJOIN");
    const int ahead = progress.place - 1;
    const char* key = ahead == 0   ? "WAITXXXPEOPLEINFRONT3"
                      : ahead == 1 ? "WAITXXXPEOPLEINFRONT2"
                                   : "WAITXXXPEOPLEINFRONT1";
    const TarnDuration waited = tarn_SplitMillis(pl_Ticks() - progress.waiting_since);
    return text_Format(Text(kProgressTexts, key), {ahead}) + ' ' +
           text_Format(Text(kProgressTexts, "WAITTIMEDISPLAY"), {waited.hours, waited.minutes, waited.seconds});
}

// The service wants to know how far its players are from their hosts, but not from everybody who tries again.
void ReportPing() {
    static std::optional<uint32_t> g_reported_at;
    constexpr uint32_t kMsInMinute = 60'000;
    const int32_t minutes = g_game.online ? g_game.online->report_minutes : 0;
    if (minutes <= 0 || (g_reported_at && (pl_Ticks() - *g_reported_at) / kMsInMinute < static_cast<uint32_t>(minutes)))
        return;
    g_reported_at = pl_Ticks();
    if (const TarnUdpLink* line = net_HostLink())
        met_ReportPing(g_game.online->player_id, g_game.online->server_id, line->RoundTrip());
}

void FollowJoin() {
    const JoinProgress progress = net_GetJoinProgress();
    switch (progress.stage) {
        case JoinStage::kConnecting: return SayProgress("PRE_CONNECTING");
        case JoinStage::kVerifying: return SayProgress("PRE_VERIFYING");
        case JoinStage::kQueued: return Say(DescribeQueue(progress));
        case JoinStage::kAdmitted: return ReportPing(), EnterGame();
        case JoinStage::kNone:
        case JoinStage::kFailed: return Fail(net_ReportConnectError());
    }
}

// The state

void Enter() {
    profile_CopyStartValues();
    if (!sys_StartSwitches.serve_only) cfg_Write();  // a server changes its settings for itself only
    profile_Save();
    data_NoteExpansion();
    music_Close();
    Menu.music_started = false;
    if (!Menu.browser) return;
    Menu.browser->LoadPage("pre.mnu", kScreen);
    Menu.browser->SetScreen(kScreen);
    for (const char* edit : {"GAME_PASSWORD", "TEAM_PASSWORD"}) menu_SetText(kScreen, edit, "");
    menu_SetChecked(kScreen, "SPECTATE", false);
    Ask(Question::kNone);
    menu_TakeInput();
}

int32_t Tick() {
    sys_PumpMessages();
    if (sys_QuitFlag || MissionState == MissionCode::kQuit) {
        state_Switch(nullptr);
        return 1;
    }
    if (state_Next) return 1;
    net_Pump();
    vhu_Update();
    switch (g_game.step) {
        case Step::kBegin: Begin(); break;
        case Step::kFind: FollowSearch(); break;
        case Step::kOpen: g_game.host ? Join() : Host(); break;
        case Step::kJoining: FollowJoin(); break;
        case Step::kAsk:
        case Step::kFailed: break;
    }
    if (Menu.browser) Menu.browser->Update();
    Menu.redraw = true;
    return state_Next != nullptr;
}

void Draw() { kMainMenuState.draw(); }

void Leave() {
    g_game = {};
    if (!Menu.browser) return;
    menu_ReleaseInput();
    Menu.browser->LeaveScreen();
    mnu_UpdateCaches();
    Menu.redraw = false;
}

}  // namespace

const GameState kPreMenuState = {"PreMenu", Enter, Tick, Draw, Leave};
const MenuPage kPreGamePage = {.screen = kScreen, .load = Load};

void premenu_Host() {
    g_game = {};
    state_Switch(&kPreMenuState);
}

void premenu_JoinOnline(const OnlineGame& game) {
    g_game = {.online = game};
    state_Switch(&kPreMenuState);
}

void premenu_Join(const TarnNPSession& session) {
    g_game = {.host = session};
    state_Switch(&kPreMenuState);
}
