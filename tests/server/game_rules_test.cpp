// How games between players are won.
#include <gmock/gmock.h>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/carrying.h"
#include "code/objects/search.h"
#include "mission/dialogs.h"
#include "mission/events/reinforcements.h"
#include "mission/script/script_state.h"
#include "netgame/game_standing.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "server/players.h"
#include "server/players/respawning.h"
#include "server/rules/scoring.h"
#include "server/settings.h"
#include "session/game_record.h"
#include "session/input/input_frame.h"
#include "session/input/key_actions.h"
#include "session/score/score_events.h"
#include "session/session.h"
#include "tests/support/guests.h"
#include "tests/support/mission_text.h"
#include "tests/support/network_game.h"
#include "tests/support/scripted_player.h"

namespace {

using enum GameType;

// The host's player, of team 1, stands in the zone.
constexpr std::string_view kGround = R"(
game team_deathmatch
terrain isle1
start 262 -770
place "Capture Zone" 262 -770 radius 10
route rounds 262 -740 radius 5, 262 -770
place "Red Flag" 262 -740 side 2 key 30
place "Crate" 262 -730 side 2 key 31
place "Galesworn Rifleman" 262 -700 side 2 key 32 blind)";

DCB& Soldier() { return *server_LocalPlayer()->soldier; }

void Kill() { score_Event(NetGame.game_type, &Soldier(), ScoreEvent::kKill, dcb_FindByKey(32)); }
void HoldLongEnough() { GameStanding.holds[0].seconds = server_LocalPlayer()->zone_seconds = 59; }

void BringFlag() {
    dcb_PickUp(*dcb_FindByKey(30), Soldier());
    server_ReturnCarriedObject(Soldier());
}

void DestroyTarget() {
    dcb_FindByKey(31)->def->attrib.Set(ItemAttrib::kSearchAndDestroy);
    Server.targets[1] = 1;
    dcb_FindByKey(31)->flags.Set(DcbFlag::kDead);
}

// Plays on as if nobody had won yet.
void Reopen(GameType type) {
    server_ResetPlayerScores();
    GameOverResult = {};
    GameStanding.holds = {};
    Server.mission_running = true;
    Server.mission_ended = Server.game_over = MissionRun.end_sequence = false;
    Server.targets[0] = Server.targets[1] = 0;
    NetGame.game_type = type;
    missionTimer = 600 * kTicksPerSecond;
}

}  // namespace

PLAY(GameRules, EachGameTypeEndsByItsOwnRuleOrWhenTheTimeIsUp) {
    ScriptedPlayer player;
    ASSERT_NE(HostMission(player, kGround, SessionRole::kPlayingHost), 0);
    player.Wait(Seconds(1));
    ServerSettings.max_kills = 2;
    ServerSettings.koth_limit = 1;
    ServerSettings.max_score = 1;
    ServerSettings.startdelay = Server.start_delay = 0;
    const struct {
        GameType type;
        void (*deed)();
        int times;
        bool time_is_up;
        bool ends;
        int32_t winner, score;
    } cases[] = {
        {kTeamDeathmatch, Kill, 1, false, false, 0, 0},
        {kTeamDeathmatch, Kill, 2, false, true, 1, 2},
        {kTeamDeathmatch, Kill, 1, true, true, 1, 1},
        {kTeamDeathmatch, Kill, 0, true, true, 0, 0},
        {kDeathmatch, Kill, 2, false, true, 0, 2},
        {kTeamKingOfTheHill, HoldLongEnough, 1, false, true, 1, 60},
        {kKingOfTheHill, HoldLongEnough, 1, false, true, 0, 60},
        {kCaptureTheFlag, BringFlag, 1, false, true, 1, 1},
        {kSearchAndDestroy, DestroyTarget, 1, false, true, 1, 0},
        {kCoopVariant, Kill, 2, true, false, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << static_cast<uint32_t>(c.type) << " " << c.times);
        Reopen(c.type);
        for (int i = 0; i < c.times; ++i) c.deed();
        if (c.time_is_up) missionTimer = 1;
        player.Wait(Seconds(1.1));
        EXPECT_EQ(Server.game_over, c.ends);
        if (!c.ends) continue;
        const GameOverValues& result = GameOverResult;
        EXPECT_EQ(std::tuple(result.winner, result.no_winner), std::tuple(c.winner, c.score == 0 && c.winner == 0));
        EXPECT_EQ(NetGame.IsTeamGame() ? result.side_scores[0] : result.leaders[0].score, c.score);
        EXPECT_EQ(result.players.size(), 1u);
    }
}

PLAY(GameRules, AHillIsHeldInItsZoneAndNotWhereTheComputersMenPass) {
    ScriptedPlayer player;
    ASSERT_NE(HostMission(player, kGround, SessionRole::kPlayingHost), 0);
    const auto seconds_held_at = [&](FixVec3 place) {
        place.z = Soldier().loc.pos.z;
        Soldier().loc.pos = place;
        server_ResetPlayerScores();
        player.Wait(Seconds(2.1));
        return server_LocalPlayer()->zone_seconds;
    };
    EXPECT_GT(seconds_held_at(Metres(262, -770)), 0);
    EXPECT_EQ(seconds_held_at(Metres(262, -740)), 0);
}

// Who fell in a co-operative mission neither waits nor lies penalised in the team game behind it.
PLAY(GameRules, ACoopMissionIsLostWhenNobodyMayComeBackAndLeavesNothingToTheNext) {
    Guests guests;
    ScriptedPlayer player;
    player.Launch();
    PutMission(player.Folder(), "quay", "game coop\nterrain isle1\nstart 262 -770");
    PutMission(player.Folder(), "arena", kGround);
    const uint16_t port = HostRotation(player,
                                       {{.file_name = "quay.bms", .game_type = kCoopVariant},
                                        {.file_name = "arena.bms", .game_type = kTeamDeathmatch}},
                                       SessionRole::kPlayingHost);
    ASSERT_NE(port, 0);
    SrvPlayer* guest = guests.LetIn(player, port, "Wren");
    ASSERT_TRUE(guest);

    ServerSettings.timeout = 60;
    SrvPlayer &ann = *server_LocalPlayer(), &wren = *guest;
    for (SrvPlayer* fallen : {&ann, &wren}) {
        EXPECT_EQ(fallen->team, 1);
        fallen->soldier->flags.Set(DcbFlag::kDead);
        server_AskForRespawn(*fallen, 0xFFFF);
        fallen->penalty_ticks = 1;
    }
    player.Wait(Seconds(1.1));
    EXPECT_FALSE(Server.game_over) << "they may come back";
    GameRecord.permanent_death = true;
    player.Wait(Seconds(1.1));
    EXPECT_EQ(std::pair(Server.game_over, GameOverResult.winner), std::pair(true, 2));

    MissionState = MissionCode::kGameOver;
    ASSERT_TRUE(
        player.WaitUntil([&] { return NetGame.game_type == kTeamDeathmatch && wren.IsInGame(); }, Seconds(60), 2));
    EXPECT_NE(ann.team, wren.team);
    for (const SrvPlayer* again : {&ann, &wren})
        EXPECT_EQ(std::tuple(again->waits_to_return, again->penalty_ticks, again->medic_ticks),
                  std::tuple(false, 0, 0));
}

PLAY(GameRules, WhoOnlyWatchesIsNobodyToTheMission) {
    Guests guests;
    ScriptedPlayer player;
    const uint16_t port = HostMission(player, R"(
        game coop
        terrain isle1
        start 262 -770
        area 5 200 -800 300 -700 boundary
        when player outside for 1 do variable 1 = 1
        when player lost 1 do variable 2 = 1
        when player dead do variable 3 = 1)",
                                      SessionRole::kPlayingHost);
    ASSERT_NE(port, 0);
    ServerSettings.mpnumspectatorsmax = 1;
    const SrvPlayer* watcher = guests.LetIn(player, port, {.player_name = "Eve", .spectate = true});
    ASSERT_TRUE(watcher);
    watcher->soldier->loc.pos = Metres(500, -770);
    player.Wait(Seconds(3));
    const auto fired = [] { return std::array{WacState.v[1], WacState.v[2], WacState.v[3]}; };
    EXPECT_THAT(fired(), testing::Each(0));
    Soldier().hit_points = 0;
    player.Wait(Seconds(1));
    EXPECT_THAT(fired(), testing::ElementsAre(0, 1, 1));
}

PLAY(GameRules, ACoopMissionSpeaksToItsGuestsAlsoWhenTheHostFalls) {
    Guests guests;
    ScriptedPlayer player;
    const uint16_t port = HostMission(player, R"(
        game coop
        terrain isle1
        start 262 -770
        place "Guard Rifleman" 270 -770 side 1 key 11
        place "Guard Rifleman" 262 -600 side 1 key 12
        marker drop 300 -700
        dialog 1 call "Base here." answer "Out.")",
                                      SessionRole::kPlayingHost);
    ASSERT_NE(port, 0);
    ASSERT_TRUE(guests.LetIn(player, port, "Ben"));
    const uint32_t& orders = guests.all[0]->heard[ServerScriptCommand::kId];
    const uint32_t before = orders;
    event_StartParadrop(12, 1);
    player.Wait(Seconds(0.5));
    EXPECT_EQ(orders, before + 1) << "a friend greets those who jump";

    Soldier().hit_points = 0;
    ASSERT_TRUE(player.WaitUntil([] { return Soldier().flags.Has(DcbFlag::kDead); }, Seconds(2)));
    ASSERT_TRUE(dlgmgr_PlayByName("dlg001"));
    key_DoAction({kActionRestart});
    EXPECT_TRUE(dlgmgr_IsQueued(1)) << "the host's return silences the radio for all";
}

PLAY(GameRules, WhereNobodyComesBackTheLastOneStandingWinsWhateverTheFallenHaveScored) {
    Guests guests;
    ScriptedPlayer player;
    const uint16_t port = HostMission(player, kGround, SessionRole::kPlayingHost);
    ASSERT_TRUE(port != 0 && guests.LetIn(player, port, "Wren"));
    Reopen(kDeathmatch);
    Kill();
    GameRecord.permanent_death = true;
    Soldier().hit_points = 0;
    player.Wait(Seconds(1.5));
    ASSERT_TRUE(Server.game_over);
    EXPECT_FALSE(GameOverResult.no_winner);
    EXPECT_EQ(GameOverResult.leaders[0].name.view(), "Wren");
    EXPECT_EQ(GameOverResult.leaders[1].score, 1) << "the host's player, who has fallen";
}
