// netgame/loading.cpp
#include "netgame/loading.h"

#include <algorithm>
#include <cstring>

#include "mission/areas.h"
#include "mission/mission_header.h"
#include "netgame/client.h"
#include "netgame/game_standing.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "netgame/object_records.h"
#include "netgame/online/service.h"
#include "platform/time.h"
#include "session/game_loop.h"
#include "session/game_record.h"
#include "session/session.h"
#include "session/session_info.h"
#include "terrain/ground/tiles.h"

namespace {

std::vector<uint8_t> g_info, g_setup;

bool IsLoading() { return NetGame.IsClient() && ClientSession.state == PlayerState::kLoading; }

ClientWait WaitFor(const bool& arrived) {
    while (!arrived) {
        net_Pump();
        vhu_Update();
        if (ClientSession.mission_ended) return ClientWait::kMissionEnded;
        if (ClientSession.disconnected) return ClientWait::kDisconnected;
        if (game_CheckLoadAbort()) return ClientWait::kAborted;
        if (!arrived) pl_Sleep(1);
    }
    return ClientWait::kArrived;
}

template <class Request>
ClientWait Ask(bool& arrived) {
    arrived = false;
    net_SendToHost(Request{});
    return WaitFor(arrived);
}

// Copies whole records into a table from number `first` on, as far as it goes. Answers how many it then holds.
template <class Record, size_t N>
int TakeRecords(std::array<Record, N>& table, size_t first, ByteSpan bytes) {
    const size_t count = std::min(bytes.size() / sizeof(Record), N - std::min(first, N));
    if (count > 0) std::memcpy(&table[first], bytes.data(), count * sizeof(Record));
    return static_cast<int>(std::min(first, N) + count);
}

}  // namespace

ClientWait client_WaitMissionData() {
    MissionPlaces = {};
    return Ask<ClientRequestMission>(ClientSession.got_mission);
}

ClientWait client_WaitBeginPlay() {
    ClientSession.early_messages.clear();  // this world has all of it already
    return Ask<ClientRequestWorld>(ClientSession.got_world);
}
ClientWait client_WaitWelcome() { return WaitFor(ClientSession.got_welcome); }

std::vector<uint8_t> client_FetchSessionInfo() {
    g_info.clear();
    Ask<ClientRequestSessionInfo>(ClientSession.got_info);
    return std::move(g_info);
}

std::vector<uint8_t> client_FetchSessionSetup() {
    g_setup.clear();
    Ask<ClientRequestSessionSetup>(ClientSession.got_setup);
    return std::move(g_setup);
}

void client_TakeSessionInfo(const ServerSessionInfo& info) {
    g_info.assign(info.body.begin(), info.body.end());
    ClientSession.got_info = true;
}

void client_TakeSessionSetup(const ServerSessionSetup& setup) {
    g_setup.assign(setup.body.begin(), setup.body.end());
    ClientSession.got_setup = true;
}

void client_TakeRules(const ServerRules& rules) {
    if (NetGame.is_host) return;
    const auto has = [&](ServerRules::Switch which) { return (rules.switches & which) != 0; };
    GameRecord.class_mask = rules.class_mask;
    std::ranges::copy(rules.availability, GameRecord.weapon_availability.begin());
    client_TakeRealismOptions(rules.char_options);
    GameRecord.attributes = FlagSet<GameAttribute>::FromBits(rules.attributes);
    GameRecord.permanent_death = has(ServerRules::kPermanentDeath);
    GameRecord.spectators_allowed = has(ServerRules::kSpectators);
    GameRecord.realism.no_drop_weapons = has(ServerRules::kNoDropWeapons);
    GameRecord.realism.gps_icons = has(ServerRules::kGpsIcons);
    NetGame.allow_sniper_scope_zoom = has(ServerRules::kScopeZoom);
    GameStanding.koth_limit = rules.koth_limit;
    hud_ScoreTable.assign(rules.score_columns.Items().begin(), rules.score_columns.Items().end());
    ClientSession.clock = rules.clock;
    ClientSession.clock_step = rules.clock_step;
}

void client_TakeBriefings(const ServerBriefings& briefings) {
    GameStanding.briefing = briefings.briefing.view();
    GameStanding.other_briefing = briefings.other.view();
}

void client_TakePlaces(const ServerPlaces& places) {
    if (!IsLoading()) return;
    switch (places.kind) {
        case ServerPlaces::Kind::kAreas: TakeRecords(MissionPlaces.areas, places.first, places.records); break;
        case ServerPlaces::Kind::kZones:
            MissionPlaces.zone_count = TakeRecords(MissionPlaces.zones, places.first, places.records);
            break;
        case ServerPlaces::Kind::kLocations: {
            ByteReader in(places.records);
            for (size_t number = places.first; in.Left() > 0 && number < kMaxLocations; ++number) {
                MissionPlaces.location_names[number] = in.TerminatedText();
                MissionPlaces.location_count = static_cast<int32_t>(number + 1);
            }
        }
    }
}

void client_TakeMissionHeader(const ServerMissionHeader& header) {
    if (!IsLoading() || header.body.size() != sizeof BmsHeader) return;
    std::memcpy(&BmsHeader, header.body.data(), sizeof BmsHeader);
    BmsHeader.TerminateTexts();
    BmsHeader.area_count = std::clamp<int16_t>(BmsHeader.area_count, 0, kMaxAreas);
    MissionFileName = SessionInfo.mission_file;
    ClientSession.got_mission = true;
}

void client_TakeTiles(const ServerTiles& tiles) {
    if (IsLoading()) polytrn_RecvTileData(tiles.body);
}

void client_TakeObjects(const ServerObjects& objects) {
    if (NetGame.is_host) return;
    for (ByteReader in(objects.body); in.Left() > 0;) {
        const auto record = tarn_ReadFields<ObjectRecord>(in);
        if (!in.Ok()) return;
        IsLoading() ? static_cast<void>(net_PlaceObject(record)) : net_AddObject(record);
    }
}

void client_TakeBeginPlay(const ServerBeginPlay&) { ClientSession.got_world = true; }
void client_TakeWelcome(const ServerWelcome&) { ClientSession.got_welcome = true; }
