// tests/support/network_game.cpp
#include "tests/support/network_game.h"

#include "code/dcb_pool.h"
#include "code/objects/search.h"
#include "menus/menu_states.h"
#include "netgame/discovery.h"
#include "netgame/sessions.h"
#include "platform/time.h"
#include "server/rules/rotation.h"
#include "session/game_loop.h"
#include "session/session.h"
#include "session/session_info.h"
#include "settings/game_cfg.h"
#include "tarn/tarn_np_manager.h"
#include "tests/support/mission_text.h"

namespace {

Seen Look(const DCB* object) {
    if (!object || object->type_index == 0) return {.carrier_no = -1};
    return {.pos = object->loc.pos,
            .yaw = object->loc.yaw,
            .hit_points = object->hit_points,
            .team = object->team,
            .there = true,
            .dead = object->flags.Has(DcbFlag::kDead),
            .hidden = object->flags.Has(DcbFlag::kHidden),
            .carrier_no = object->holder && dcb_IsPerson(*object->holder) ? object->holder->player_no : -1};
}

bool EnterLoop(ScriptedPlayer& player) {
    server_ResetTimers();
    MissionState = MissionCode::kRunning;
    state_Switch(&kGameLoopState);
    return player.WaitUntil([&] { return player.IsInMission() && gameTick > 0; }, Seconds(60));
}

// The mission that GameRecord names.
uint16_t Host(ScriptedPlayer& player, SessionRole role) {
    GameCfg.mpipaddressstring = "127.0.0.1";
    GameCfg.mphostpuntplayerswithsamepcids = false;
    GameCfg.balance_join = 0;  // the tests say who is on which side
    net_SetConnectType(ConnectType::kLan);
    net_SetRole(role);
    cfg_ApplyToGame();
    const SessionDescription session = {"Harbour", GameCfg.mpmaxplayers, GameType::kTeamDeathmatch};
    if (!net_SetUpSocket(SocketMode::kLanHost) || net_CreateSession(session, {"Ann"}) != CreateResult::kOk) return 0;
    return EnterLoop(player) ? NetGame.manager->Address().port : 0;
}

}  // namespace

uint16_t HostMission(ScriptedPlayer& player, std::string_view mission_text, SessionRole role) {
    player.Launch();
    PutMission(player.Folder(), "arena", mission_text);
    GameRecord.mission_file = "arena.bms";
    return Host(player, role);
}

uint16_t HostRotation(ScriptedPlayer& player, const std::vector<MissionInfo>& missions, SessionRole role) {
    player.Launch();
    server_MissionCycleReset();
    for (const MissionInfo& mission : missions) server_MissionCycleAdd(mission);
    server_PlayMission(*server_MissionCycleCurrent());
    return Host(player, role);
}

bool JoinGame(ScriptedPlayer& player, PlAddress host, const LossyRelay* relay, const JoinRecord& record) {
    player.Launch();
    GameCfg.mpipaddressstring = "127.0.0.1";
    net_SetConnectType(ConnectType::kLan);
    net_SetRole(SessionRole::kClient);
    if (!net_SetUpSocket(SocketMode::kLanClient)) return false;

    const auto pump_until = [&](auto condition) {
        return player.WaitUntil([&] { return net_Pump(), condition(); }, Seconds(20));
    };
    net_ClearDiscoveredSessions();
    net_StartSessionSearch(host);
    if (!pump_until([] { return !net_DiscoveredSessions().empty(); })) return false;
    TarnNPSession session = net_DiscoveredSessions()[0];
    net_StopSessionSearch();
    if (relay) session.address = relay->Address();

    if (!net_JoinSession(session, record)) return false;
    pump_until([] { return !net_GetJoinProgress().IsUnderWay(); });
    return net_GetJoinProgress().stage == JoinStage::kAdmitted;
}

bool EnterGame(ScriptedPlayer& player) { return EnterLoop(player); }

void HostAndLine::EndTicks() {
    host_.EndTicks();
    line_.Pump(pl_Ticks());
}

GameOfTwo::GameOfTwo(const Visit& visit) {
    port = host.Do(
        [](ScriptedPlayer& there, std::string_view mission, SessionRole role, void (*settings)(),
           void (*before)(ScriptedPlayer&)) {
            there.Launch();
            settings();
            const uint16_t opened = HostMission(there, mission, role);
            before ? before(there) : there.Wait(Seconds(1));
            return opened;
        },
        visit.mission, visit.role, visit.settings, visit.before);
    if (port == 0) return;
    player.company = &host;
    if (visit.line) {
        line = std::make_unique<LossyRelay>(PlAddress{kPlLoopback, port}, *visit.line);
        host_and_line = std::make_unique<HostAndLine>(host, *line);
        player.company = host_and_line.get();
    }
    if (visit.knows_mission) PutMission(player.Folder(), "arena", visit.mission);
    in = JoinGame(player, {kPlLoopback, port}, line.get(), visit.guest) && EnterGame(player);
    if (visit.ticks > 0) player.Wait(visit.ticks);
}

void GameOfTwo::Pictures(const char* name) {
    player.Picture(std::string("guest_") + name);
    host.Do([](ScriptedPlayer& there, const char* what) { there.Picture(std::string("host_") + what); }, name);
}

Seen LookAtPlayer(int number) {
    for (const PersonDcb& soldier : dcb_People()) {
        if (soldier.flags.Has(DcbFlag::kPlayer) && soldier.player_no == number) return Look(&soldier);
    }
    return Look(nullptr);
}

Seen LookAtKey(int key) { return Look(dcb_FindByKey(key)); }

double MetresApart(const Seen& a, const Seen& b) {
    const FixVec3 way = a.pos - b.pos;
    return std::hypot(way.x, way.y, way.z) / kFixOne;
}

void ExpectSame(const Seen& here, const Seen& there, double within_metres) {
    const auto facts = [](const Seen& seen) {
        return std::tuple(seen.there, seen.dead, seen.hidden, seen.team, seen.carrier_no);
    };
    EXPECT_EQ(facts(here), facts(there));
    EXPECT_LT(MetresApart(here, there), within_metres);
}
