// session/session_info.cpp
#include "session/session_info.h"

#include <algorithm>
#include <random>

#include "core/text/strings.h"
#include "mission/mission_header.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "server/administration/reports.h"
#include "server/settings.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/score/score_rules.h"

namespace {

constexpr int32_t kMostSessionPlayers = 251;
constexpr uint32_t kAttributesAlone = 16900;
constexpr int32_t kGrowStep = 1024;

// Visits the fields in the order in which they are written.
void ForEachField(auto& values, auto visit) {
    visit("SERVERNAME", values.server_name);
    visit("MISSIONNAME", values.mission_name);
    visit("GAMETYPE", values.game_type);
    visit("CUSTOMTEXT", values.custom_text);
    visit("MISSIONFILENAME", values.mission_file);
    visit("EXP_FANFARE", values.fanfare);
}

ByteSpan BytesOf(const auto& value) { return {reinterpret_cast<const uint8_t*>(&value), sizeof value}; }

template <size_t N>
ByteSpan BytesOf(const FixedText<N>& text) {
    return AsBytes({text.c_str(), text.view().size() + 1});
}

template <typename Value>
void Read(Value& value, ByteSpan bytes) {
    value = ByteReader(bytes).Read<Value>();
}

template <size_t N>
void Read(FixedText<N>& text, ByteSpan bytes) {
    text = ByteReader(bytes).Text(bytes.size());
}

std::string_view MissionTitle() {
    if (NetGame.game_type == GameType::kCoop) return GameRecord.game_title;
    const std::string_view title = text_GetExtra("info", "title");
    return title.empty() ? BmsHeader.name.view() : title;
}

SessionInfoValues DescribeSession() {
    SessionInfoValues values = {.game_type = NetGame.game_type,
                                .fanfare = {score_GetFanfare().low, score_GetFanfare().high}};
    values.server_name = ServerSettings.game_name;
    values.mission_name = MissionTitle();
    values.custom_text = ServerSettings.servermsg;
    values.mission_file = GameRecord.mission_file;
    return values;
}

// The numbers are the machine's own: the game's streams must run alike everywhere.
SessionSetupRecord NewSetup() {
    SessionSetupRecord setup = game_InitSessionInfo();
    std::random_device random;
    for (auto* identity : {&setup.identity, &setup.second_identity})
        std::ranges::generate(*identity, [&] { return static_cast<uint8_t>(random()); });
    setup.key = random() % UINT16_MAX + 1;
    setup.attributes = NetGame.networked ? static_cast<uint32_t>(ServerSettings.mpattrib) : kAttributesAlone;
    setup.server_name = ServerSettings.game_name;
    setup.mission_file = GameRecord.mission_file;
    setup.game_name = GameRecord.game_title;
    return setup;
}

void TakeSetup(ByteSpan bytes) {
    if (bytes.size() < sizeof SessionSetup) return;
    Read(SessionSetup, bytes);
    for (FixedText<31>* text : {&SessionSetup.server_name, &SessionSetup.mission_file, &SessionSetup.game_name})
        reinterpret_cast<char*>(text)[sizeof *text - 1] = '\0';
}

}  // namespace

void game_BuildSessionInfo(const SessionInfoValues& values, MemBuf& record) {
    membuf_InitNamed(kGrowStep, record, "ServerGameOverStats");
    ForEachField(values, [&](std::string_view name, const auto& value) {
        const auto length = static_cast<uint32_t>(BytesOf(value).size());
        for (const ByteSpan part : {AsBytes({name.data(), name.size() + 1}), BytesOf(length), BytesOf(value)})
            membuf_Append(part, record);
    });
}

SessionInfoValues game_ParseSessionInfo(ByteSpan bytes) {
    SessionInfoValues values;
    for (ByteReader in(bytes); in.Left() > 0;) {
        const std::string_view name = in.TerminatedText();
        const size_t length = in.U32();
        const ByteSpan field = in.Take(std::min(length, in.Left()));
        ForEachField(values, [&](std::string_view known, auto& value) {
            if (str_EqualNoCase(name, known)) Read(value, field);
        });
    }
    return values;
}

SessionSetupRecord game_InitSessionInfo() {
    return {.max_players = std::min(NetGame.max_players - !NetGame.has_local_player, kMostSessionPlayers),
            .game_type = NetGame.game_type,
            .unlimited_vehicles = ServerSettings.unlimited_vehicles};
}

void game_ExchangeSessionInfo() {
    if (NetGame.is_host) {
        SessionInfo = DescribeSession();
        game_BuildSessionInfo(SessionInfo, HostedRecords.info);
    } else if (const std::vector<uint8_t> bytes = client_FetchSessionInfo(); !bytes.empty()) {
        SessionInfo = game_ParseSessionInfo(bytes);
    }
}

void game_SetupSessionRecord() {
    if (!NetGame.is_host) return TakeSetup(client_FetchSessionSetup());
    SessionSetup = NewSetup();
}

void game_FreeSessionInfo() { membuf_Init(HostedRecords.info); }

void server_ResetTimers() {
    keyedlist_Init(HostedRecords.roster, kMostSessionPlayers + 1);
    if (NetGame.is_host) met_StartSession();
}

void game_EndSessionCleanup() {
    if (NetGame.is_host) met_ReportServerTimes();
    keyedlist_Free(HostedRecords.roster);
}
