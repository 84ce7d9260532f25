// netgame/online/service.cpp
#include "netgame/online/service.h"

#include <algorithm>

#include "browser/http/url.h"
#include "core/files/expansion.h"
#include "core/files/parse.h"
#include "core/release_marks.h"
#include "core/sys.h"
#include "core/text/strings.h"
#include "netgame/discovery.h"
#include "netgame/online/gate.h"
#include "server/administration/reports.h"
#include "server/host.h"
#include "session/game_record.h"
#include "tarn/tarn_system.h"

namespace {

constexpr int32_t kNoHub = -1, kUnknownHub = -2, kNoAnswer = -3;
constexpr int32_t kUnknownReason = -24;       // stands for all numbers from there on
constexpr uint32_t kMsBetweenSigns = 20'000;  // of a player
constexpr uint32_t kLeastMsBetweenReports = 1000;

struct Client {
    VhuState state = VhuState::kOff;
    std::optional<int32_t> result;  // of connecting
    bool lost = false;
    bool renews = false;     // it is asked for a new session, in the middle of a game
    bool renewed = false;    // and has given one, by which it has not been told anything yet
    bool asks_gate = false;  // before that, since the service may have moved
    std::string hub_name;    // as the gate gave it
    std::string hub;         // the address that has answered
    std::string session;     // as the hub calls this connection
    VhuTicket ticket;
    VhuQuestion question;  // one at a time
    uint32_t told_at = 0;
    bool tell_now = false;
};
Client g_client;

bool Ask(VhuLines lines) {
    const std::string& hub = g_client.hub.empty() ? g_client.hub_name : g_client.hub;
    lines.insert(lines.begin(), {"session", g_client.session});
    return g_client.question.Ask({&hub, 1}, std::move(lines));
}

bool AskForSession() {
    g_client.hub_name = vhu_GateValues().hub;
    g_client.hub.clear();
    return Ask({{"ask", "connect"},
                {"version", sys_VersionText},
                {"expansion", sys_ExpansionFolder},
                {"channel", sys_ReleaseMarks.channel_code}});
}

int32_t Judge(VhuQuestion::State state) {
    if (state == VhuQuestion::State::kUnknownHost) return kUnknownHub;
    if (state != VhuQuestion::State::kAnswered) return kNoAnswer;
    const int32_t error = parse_Int(vhu_ValueOf(g_client.question.Answer(), "error"));
    return -std::abs(std::clamp(error, kUnknownReason, -kUnknownReason));
}

void TakeSession() {
    const PlAddress hub = g_client.question.AnsweredBy();
    g_client.hub = tarn_IpToText(hub.ip) + ":" + std::to_string(hub.port);
    g_client.session = vhu_ValueOf(g_client.question.Answer(), "session");
}

void EndConnecting(int32_t result) {
    g_client.result = result;
    g_client.state = result == 0 ? VhuState::kConnected : VhuState::kOff;
    if (result == 0) TakeSession();
    g_client.told_at = pl_Ticks();
}

uint32_t MsBetweenSigns() {
    if (g_client.state != VhuState::kHosting) return kMsBetweenSigns;
    const VhuGateValues values = vhu_GateValues();
    const int32_t interval = Server.game_over ? values.glsvssagrms : values.glsvssrims;
    return std::max(static_cast<uint32_t>(std::max(interval, 0)), kLeastMsBetweenReports);
}

// A sign of life, with whatever the service shows of him.
void Tell() {
    VhuLines lines = {{"ask", "here"}};
    if (g_client.state == VhuState::kPlaying) {
        lines = {{"ask", "play"}, {"check", g_client.ticket.key}, {"server", g_client.ticket.server}};
    } else if (g_client.state == VhuState::kHosting && !net_OwnSessionId().empty()) {  // he may still prepare it
        server_LobbyReport();
        lines = {{"ask", "host"}, {"key", g_client.ticket.key}};
        lines.insert(lines.end(), VhuListing.begin(), VhuListing.end());
    }
    if (g_client.state != VhuState::kConnected)
        lines.insert(lines.end(), GameRecord.online_values.begin(), GameRecord.online_values.end());
    Ask(std::move(lines));
    g_client.told_at = pl_Ticks();
    g_client.tell_now = g_client.renews = g_client.asks_gate = false;
}

// The players of this host whom the service has sent to him.
void TakeConfirmations() {
    for (const NamedValue& line : g_client.question.Answer()) {
        if (str_EqualNoCase(line.name, "valid")) server_ConfirmOnlineId(static_cast<uint32_t>(parse_Int(line.value)));
    }
}

void RenewSession() {
    g_client.told_at = pl_Ticks();
    g_client.renews = true;
    g_client.asks_gate = vhu_GateStart() == VhuGateError::kNone;
    if (!g_client.asks_gate) AskForSession();
}

void Lose() { g_client = {.lost = true}; }

// What a hub says to everybody while it is full, closed for the moment, or overrun.
bool IsBusy(int32_t result) { return result == -6 || result == -7 || result == -22; }

// False when there is nothing to tell it at present. Players should not suffer from the service's troubles: it may be
// silent, or have begun anew and know nobody. Only when it refuses somebody with a new session does it mean him.
bool JudgeAnswer(VhuQuestion::State state) {
    if (state != VhuQuestion::State::kAnswered || IsBusy(Judge(state))) {
        if (pl_Ticks() - g_client.told_at >= kMsBetweenSigns) RenewSession();
        return false;
    }
    if (Judge(state) != 0) {
        g_client.renews || g_client.renewed ? Lose() : RenewSession();
        return false;
    }
    g_client.renewed = g_client.renews;
    if (!g_client.renews) return true;
    TakeSession();
    Tell();
    return false;
}

}  // namespace

void vhu_BeginConnect() {
    const bool stands = g_client.state != VhuState::kOff && !g_client.renews;
    if (stands && g_client.hub_name == vhu_GateValues().hub) return;
    vhu_Disconnect();
    g_client.state = VhuState::kConnecting;
    if (vhu_GateValues().hub.empty()) return EndConnecting(kNoHub);
    if (!AskForSession()) EndConnecting(kNoAnswer);
}

std::optional<int32_t> vhu_ConnectResult() {
    if (g_client.state == VhuState::kConnecting) return std::nullopt;
    return g_client.state == VhuState::kOff ? g_client.result.value_or(kNoAnswer) : 0;
}

std::string vhu_ExpandStartupUrl(std::string_view url) {
    std::string expanded(url);
    const NamedValue values[] = {
        {"@SESSION@", g_client.session}, {"@VERSION@", sys_VersionText}, {"@EXP@", sys_ExpansionFolder}};
    for (const auto& [name, value] : values) str_ReplaceNoCase(expanded, name, url_Escape(value));
    return expanded;
}

bool vhu_StartHostingOrPlaying(VhuState what, const VhuTicket& ticket) {
    g_client.lost = false;  // a player needs no connection
    const bool is_connected = g_client.state > VhuState::kConnecting;
    if (!is_connected) return what != VhuState::kHosting;
    g_client.state = what;
    g_client.ticket = ticket;
    g_client.tell_now = what == VhuState::kPlaying;  // a host has no game yet
    return true;
}

void vhu_StopHostingOrPlaying() {
    if (g_client.state <= VhuState::kConnected) return;
    g_client.state = VhuState::kConnected;
    Tell();
}

void vhu_Update() {
    if (g_client.state == VhuState::kOff) return;
    if (g_client.asks_gate) {
        if (!vhu_GatePoll()) return;
        g_client.asks_gate = false;
        AskForSession();
    }
    using enum VhuQuestion::State;
    const VhuQuestion::State state = g_client.question.Poll();
    if (state == kWaiting) return;
    if (g_client.state == VhuState::kConnecting) return EndConnecting(Judge(state));
    if (state != kNone) {
        if (!JudgeAnswer(state)) return;
        if (g_client.state > VhuState::kConnected) TakeConfirmations();
    }
    if (g_client.tell_now || pl_Ticks() - g_client.told_at >= MsBetweenSigns()) Tell();
}

void vhu_Disconnect() {
    if (g_client.state > VhuState::kConnecting && Ask({{"ask", "leave"}})) g_client.question.Poll();
    g_client = {};
}

bool vhu_IsConnectionLost() { return g_client.lost; }

void vhu_SendHostUpdate() { g_client.tell_now = true; }
