// server/joining/loading.cpp
#include "server/joining/loading.h"

#include <algorithm>
#include <vector>

#include "code/avatars/charattr.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/weapons/placed_charges.h"
#include "mission/areas.h"
#include "mission/mission_header.h"
#include "netgame/messages/joining.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "netgame/object_records.h"
#include "server/objects.h"
#include "server/players.h"
#include "server/players/dropped_weapons.h"
#include "server/players/player_entries.h"
#include "server/players/player_life.h"
#include "server/players/spawn_points.h"
#include "server/players/squads.h"
#include "server/rules/score_list.h"
#include "server/settings.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/session.h"
#include "session/session_info.h"
#include "terrain/ground/tiles.h"
#include "terrain/sky/env_def.h"
#include "weapons/ordnance.h"

namespace {

constexpr size_t kRecordBytes = 3600;  // in one message
constexpr size_t kTileChunkBytes = 650;

// An honest machine loads a mission once, or twice when the host's word of it came at a bad moment.
constexpr int32_t kMostLoadingRequests = 16;  // four are a load
bool MayLoad(SrvPlayer& player) { return ++player.loading_requests <= kMostLoadingRequests; }

template <class Record>
ByteSpan BytesOf(std::span<const Record> records) {
    return {reinterpret_cast<const uint8_t*>(records.data()), records.size_bytes()};
}

ByteSpan BytesOf(const auto& record) { return BytesOf(std::span<const std::decay_t<decltype(record)>>(&record, 1)); }

ServerRules Rules() {
    const auto flag = [](bool set, ServerRules::Switch which) { return set ? int{which} : 0; };
    ServerRules rules = {.class_mask = GameRecord.class_mask,
                         .char_options = charattr_PackOptions(),
                         .attributes = GameRecord.attributes.Bits(),
                         .clock = EnvDef.clock,
                         .clock_step = EnvDef.clock_step,
                         .koth_limit = ServerSettings.koth_limit};
    for (const ScoreColumn& column : hud_ScoreTable) rules.score_columns.Add(column);
    for (size_t row = 0; row < rules.availability.size(); ++row)
        rules.availability[row] = static_cast<uint8_t>(GameRecord.weapon_availability[row]);
    rules.switches = static_cast<uint8_t>(flag(GameRecord.permanent_death, ServerRules::kPermanentDeath) |
                                          flag(GameRecord.spectators_allowed, ServerRules::kSpectators) |
                                          flag(NetGame.allow_sniper_scope_zoom, ServerRules::kScopeZoom) |
                                          flag(GameRecord.realism.no_drop_weapons, ServerRules::kNoDropWeapons) |
                                          flag(GameRecord.realism.gps_icons, ServerRules::kGpsIcons));
    return rules;
}

ServerBriefings Briefings() {
    const char* own = text_GetExtra("info", "briefing2");
    return {.briefing = AsFixedText{*own ? own : text_GetExtra("info", "briefing")},
            .other = AsFixedText{text_GetExtra("info", "briefing3")}};
}

template <class Record>
void SendTable(const SrvPlayer& player, ServerPlaces::Kind kind, std::span<const Record> records) {
    constexpr size_t kInOneMessage = kRecordBytes / sizeof(Record);
    for (size_t first = 0; first < records.size(); first += kInOneMessage) {
        const auto part = records.subspan(first, std::min(kInOneMessage, records.size() - first));
        net_SendMessage(ToPlayer(player),
                        ServerPlaces{.kind = kind, .first = static_cast<uint8_t>(first), .records = BytesOf(part)});
    }
}

void SendLocationNames(const SrvPlayer& player) {
    std::vector<uint8_t> names;
    for (int number = 0, first = 0; number < MissionPlaces.location_count; ++number) {
        const std::string_view name = MissionPlaces.location_names[number];
        names.insert(names.end(), name.begin(), name.end());
        names.push_back(0);
        if (names.size() < kRecordBytes && number + 1 < MissionPlaces.location_count) continue;
        net_SendMessage(ToPlayer(player), ServerPlaces{.kind = ServerPlaces::Kind::kLocations,
                                                       .first = static_cast<uint8_t>(first),
                                                       .records = names});
        names.clear();
        first = number + 1;
    }
}

void SendTiles(const SrvPlayer& player) {
    std::array<uint8_t, kTileChunkBytes> chunk;
    for (int32_t next = 0; const size_t size = polytrn_SendTileData(chunk, next);)
        net_SendMessage(ToPlayer(player), ServerTiles{{.body = std::span(chunk).first(size)}});
}

// Puts as many records into a message as fit.
class ObjectSender {
public:
    explicit ObjectSender(const SrvPlayer& to) : to_(to) {}
    ~ObjectSender() { Send(); }

    void Add(const DCB& object) {
        if (!object.def || object.type_index == 0) return;
        const PackedMessage record(net_DescribeObject(object));
        if (!record.Ok()) return;
        if (bytes_.size() + record.Bytes().size() > kRecordBytes) Send();
        bytes_.insert(bytes_.end(), record.Bytes().begin(), record.Bytes().end());
    }

private:
    void Send() {
        if (!bytes_.empty()) net_SendMessage(ToPlayer(to_), ServerObjects{{.body = bytes_}});
        bytes_.clear();
    }

    const SrvPlayer& to_;
    std::vector<uint8_t> bytes_;
};

// His vehicles have their AI only now: what it moves, their records could not set.
void SendPartsOfVehicles(const SrvPlayer& player) {
    for (const DCB& vehicle : dcb_Vehicles()) {
        if (!vehicle.def || !vehicle.ai) continue;
        net_SendMessage(ToPlayer(player), ServerObjectChange{.object = dcb_GetHandle(&vehicle),
                                                             .type_id = static_cast<uint16_t>(vehicle.def->type_id),
                                                             .changed = {kTraitsOfAi, net_LastingTraits(vehicle)}});
    }
}

}  // namespace

void server_TellMissionStart() {
    if (!NetGame.IsNetworkHost()) return;
    for (SrvPlayer* player : server_Players()) {
        if (player->IsLocal()) continue;
        player->has_world = false;
        player->loading_requests = player->seconds_loading = 0;
        player->is_checked = false;
        player->early_requests.clear();
        net_SendMessage(ToPlayer(*player), ServerMissionStart{});
    }
}

void server_SendSessionInfo(SrvPlayer& player) {
    if (!MayLoad(player)) return;
    net_SendMessage(ToPlayer(player), ServerSessionInfo{{.body = membuf_Bytes(HostedRecords.info)}});
}

void server_SendSessionSetup(SrvPlayer& player) {
    if (!MayLoad(player)) return;
    net_SendMessage(ToPlayer(player), ServerSessionSetup{{.body = BytesOf(SessionSetup)}});
}

void server_SendMission(SrvPlayer& player) {
    if (!MayLoad(player)) return;
    net_SendMessage(ToPlayer(player), Rules());
    net_SendMessage(ToPlayer(player), Briefings());
    SendTable(player, ServerPlaces::Kind::kAreas, mission_Areas());
    SendTable(player, ServerPlaces::Kind::kZones, mission_Zones());
    SendLocationNames(player);
    net_SendMessage(ToPlayer(player), ServerMissionHeader{{.body = BytesOf(BmsHeader)}});
}

void server_SendWorld(SrvPlayer& player) {
    if (!MayLoad(player)) return;
    SendTiles(player);
    server_GiveSoldier(player);
    if (!player.soldier)  // there are too many people in this mission
        return player.connection->Close({.code = static_cast<int32_t>(NetReason::kFull)});
    {
        ObjectSender sender(player);
        for (const PoolId pool : kAllPools) {
            if (pool == PoolId::kWaypoints) continue;  // a squad's own
            for (const DCB& object : dcb_Objects(pool)) {
                if (!server_IsDroppedWeapon(object) && !objwpn_IsPlacedCharge(object)) sender.Add(object);
            }
        }
    }
    server_SendPlayerList(player);
    player.has_world = true;
    player.told_at.clear();
    player.described_at.clear();
    net_SendMessage(ToPlayer(player), ServerBeginPlay{});
}

void server_SendWelcome(const SrvPlayer& player) {
    // Their items come with the weapons, which a client reads after the objects.
    for (const DCB& object : dcb_Vehicles()) {
        if (server_IsDroppedWeapon(object)) server_SendObject(player, object);
    }
    for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics}) {
        for (const DCB& object : dcb_Objects(pool)) {
            if (object.pu_countdown <= 0 || !dcb_IsPowerup(object)) continue;
            net_SendMessage(ToPlayer(player),
                            ServerPowerupTaken{
                                .powerup = dcb_GetHandle(&object), .taker = kNoHandle, .back_in = object.pu_countdown});
        }
    }
    SendPartsOfVehicles(player);
    ord_TellOfCharges(player);
    // Soldiers who came while he loaded are only there now, so he could not tell whose they were.
    server_SendPlayerList(player);
    server_SendFlags(player);
    server_SendMissionState(player);
    server_SendCapturePoints(player);
    server_SendScores(player);
    server_TellPlans(player);
    net_SendMessage(ToPlayer(player), ServerMissionTimer{.ticks = missionTimer});
    net_SendMessage(ToPlayer(player), ServerWelcome{});
}

void server_SendObject(const SrvPlayer& player, const DCB& object) { ObjectSender(player).Add(object); }

void server_AnnounceObject(const DCB& object) {
    for (const SrvPlayer* player : server_Players()) {
        if (player->has_world) server_SendObject(*player, object);
    }
}
