// The game types between two whole programs: what is taken is taken for both, and both read the same result.
#include <gmock/gmock.h>

#include "browser/controls/table.h"
#include "characters/animation/actions.h"
#include "code/classes/anim_states.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/carrying.h"
#include "code/objects/search.h"
#include "core/math/geometry.h"
#include "core/text/text.h"
#include "hud/marks/objective_panels.h"
#include "menus/in_game_menu.h"
#include "menus/menu.h"
#include "mission/object_record.h"
#include "netgame/capture_progress.h"
#include "netgame/game_standing.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "server/host.h"
#include "server/players.h"
#include "server/players/player_life.h"
#include "session/messages.h"
#include "session/score/game_summary.h"
#include "session/score/score_texts.h"
#include "session/session.h"
#include "session/spectator.h"
#include "settings/game_cfg.h"
#include "settings/mission_list.h"
#include "tarn/field_buffer.h"
#include "tests/support/guests.h"
#include "tests/support/mission_text.h"
#include "tests/support/network_game.h"

namespace {

constexpr int32_t kStandOfTeam1 = 4098;
constexpr int kBlueFlag = 30, kRedFlag = 31, kGate = 32, kPoint = 40;

constexpr std::string_view kFlags = R"(
name "Two Flags"
game capture_the_flag
terrain isle1
weapon WPN_CARBINE
start 262 -770
start 262 -745 side 2
place "Blue Flag"       255 -760  side 1 above 0.3 key 30
place "Blue Flag Stand" 255 -760  side 1
place "Red Flag"        262 -750  side 2 above 0.3 key 31
place "Red Flag Stand"  262 -750  side 2
place "Yard Gate"       262 -764  heading 180 key 32)";

constexpr std::string_view kOutpost = R"(
name "One Point"
game advance_and_secure
terrain isle1
weapon WPN_CARBINE
start 262 -790
start 262 -745 side 2
place Outpost       262 -755  key 40 objective 2 called "The dune"
place "Team 1 Base" 262 -790  objective 2
place "Team 2 Base" 262 -740  objective 2)";

using Page = FixedText<1000>;

constexpr auto kResult = [](ScriptedPlayer&) -> Page {
    const GameOverValues& result = GameOverResult;
    std::string text = text_Format("team %d, %d : %d, none %d", {result.winner, result.side_scores[0],
                                                                 result.side_scores[1], int{result.no_winner}});
    for (const auto& [name, score] : result.leaders) text += text_Format(", %s %d", {name.view(), score});
    return AsFixedText{text};
};

// As the page shows it; empty until it is open.
constexpr auto kStatistics = [](ScriptedPlayer&) -> Page {
    const auto* table = menu_IsOpenInGame() ? menu_Find<_TableWnd>("STAT", "RESULTLIST") : nullptr;
    std::string text;
    for (int row = 0; table && row < table->GetRowCount(); ++row) {
        for (int column = 0; column < table->GetColumnCount(); ++column)
            text += table->GetCell(row, column)->text.value_or("") + ' ';
        text += '\n';
    }
    return AsFixedText{text};
};

constexpr auto kDoorOpening = [](ScriptedPlayer&) { return animstate_OfDoor(*dcb_FindByKey(kGate), 0)->position; };

// Of a game that he had to leave.
std::string Reason() { return menu_GetText("VH_MULTI_PLAYER", "MESSAGE"); }

// The result is there, the page after it is open, and both say the same on either machine.
void ExpectSameEnd(ScriptedPlayer& guest, OtherMachine& host, std::string_view result) {
    ASSERT_TRUE(guest.WaitUntil([] { return MissionRun.end_sequence; }, Seconds(4)));
    guest.Wait(Seconds(1));
    guest.Picture("result");
    EXPECT_THAT(std::string(kResult(guest).view()), testing::StartsWith(result));
    EXPECT_EQ(kResult(guest).view(), host.Do(kResult).view());
    guest.Wait(Seconds(5.5));
    guest.Picture("statistics");
    EXPECT_FALSE(kStatistics(guest).empty()) << Reason();
    EXPECT_EQ(kStatistics(guest).view(), host.Do(kStatistics).view());
}

bool HasRead(std::string_view text, const MsgList& lines = ChatLines) {
    return std::ranges::any_of(
        lines.history, [&](const MsgLine& line) { return line.text.view().find(text) != std::string_view::npos; });
}

// They need no time to read the result.
bool EnterNextMission(ScriptedPlayer& guest, OtherMachine& host) {
    host.Do([](ScriptedPlayer&) { MissionState = MissionCode::kGameOver; });
    return guest.WaitUntil([&] { return guest.IsInMission() && !MissionRun.end_sequence; }, Seconds(60), 4);
}

void CaptureAFlagThenAPoint(const LineQuality& quality) {
    OtherMachine host;
    const uint16_t port = host.Do([](ScriptedPlayer& there) {
        there.Launch();
        GameCfg.teamchange_time = 4;
        PutMission(there.Folder(), "flags", kFlags);
        PutMission(there.Folder(), "outpost", kOutpost);
        return HostRotation(there,
                            {{.file_name = "flags.bms", .game_type = GameType::kCaptureTheFlag},
                             {.file_name = "outpost.bms", .game_type = GameType::kAdvanceAndSecure, .repeat = true}},
                            SessionRole::kPlayingHost);
    });
    ASSERT_NE(port, 0);

    const auto goals = host.Do([](ScriptedPlayer&) { return GameSummary.extras; });
    EXPECT_THAT(goals.Items(), testing::Contains(SummaryExtra{SummaryKind::kFlagsOfTeam2, 1}))
        << "the host reads his rules";

    // The host's player opens the gate and takes the red flag before anybody else is there.
    ASSERT_TRUE(host.Do([](ScriptedPlayer& there) {
        there.Wait(Seconds(1));
        return there.WalkTo(LookAtKey(kRedFlag).pos, 0.8);
    }));
    ASSERT_EQ(host.Do(kLookAtKey, kRedFlag).carrier_no, 0);

    LossyRelay line({kPlLoopback, port}, quality);
    HostAndLine company(host, line);
    ScriptedPlayer guest;
    guest.company = &company;
    ASSERT_TRUE(JoinGame(guest, {kPlLoopback, port}, &line)) << net_ReportConnectError();
    ASSERT_TRUE(EnterGame(guest));
    guest.Wait(Seconds(1));
    const auto compare = [&](double within_metres) {
        for (const int key : {kBlueFlag, kRedFlag}) {
            SCOPED_TRACE(key);
            ExpectSame(LookAtKey(key), host.Do(kLookAtKey, key), within_metres);
        }
    };
    compare(0.2);
    EXPECT_EQ(kDoorOpening(guest), host.Do(kDoorOpening));

    // He takes another class, as in an armoury. He has the flag still, and whoever follows him sees him go on.
    Spectator = {.mode = SpectateMode::kFollow, .target = client_PlayerList[0].soldier};
    host.Do([](ScriptedPlayer&) {
        SrvPlayer& player = *server_LocalPlayer();
        player.sides[game_SideOfTeam(player.team)].char_class = kClassMedic;
        server_RefreshLoadout(player);
    });
    guest.Wait(Seconds(1));
    EXPECT_EQ(client_PlayerList[0].soldier->char_class, kClassMedic);
    EXPECT_EQ(std::exchange(Spectator, {}).mode, SpectateMode::kFollow);
    compare(0.2);

    // He carries it off, and loses it with his life. The guest saves it.
    host.Do([](ScriptedPlayer& there) {
        there.WalkTo(LookAtKey(kRedFlag).pos + Metres(-6, 0));
        there.Soldier().hit_points = 0;
    });
    guest.Wait(Seconds(2));
    EXPECT_EQ(LookAtKey(kRedFlag).carrier_no, -1);
    EXPECT_FALSE(LookAtKey(kRedFlag).hidden);
    compare(0.5);
    guest.Picture("flag_lies_there");
    const FixVec3 lost = LookAtKey(kRedFlag).pos;
    ASSERT_TRUE(guest.WalkTo(lost, 0.5));
    EXPECT_TRUE(guest.WaitUntil([&] { return MetresApart(LookAtKey(kRedFlag), {.pos = lost}) > 4; }, Seconds(5)));
    compare(0.2);

    // He takes the other one, and brings it home.
    ASSERT_TRUE(guest.WalkTo(LookAtKey(kBlueFlag).pos, 0.5));
    EXPECT_TRUE(guest.WaitUntil(
        [] { return LookAtKey(kBlueFlag).carrier_no == 1 && HasRead("Ben has taken the flag", ConsoleLines); },
        Seconds(3)));
    compare(1);
    guest.Picture("flag_is_carried");
    guest.WalkTo(LookAtKey(kRedFlag).pos, 0.5, Seconds(6));  // the game may be over before he is quite there
    ExpectSameEnd(guest, host, "team 2, 0 : 1, none 0, Ben 1");

    // The next mission has a point to take.
    ASSERT_TRUE(EnterNextMission(guest, host)) << Reason();
    guest.Wait(Seconds(1));
    ASSERT_EQ(NetGame.game_type, GameType::kAdvanceAndSecure);
    EXPECT_EQ(hud_ObjectiveName(*dcb_FindByKey(kPoint)), "The dune") << "he has not the mission's texts";
    ASSERT_TRUE(guest.WalkTo(LookAtKey(kPoint).pos + Metres(0, 4)));
    const ProgressEntry* progress = obj_FindProgressEntry(*dcb_FindByKey(kPoint));
    ASSERT_NE(progress, nullptr);
    EXPECT_TRUE(guest.WaitUntil([&] { return progress->takeover.value > 0; }, Seconds(5)));  // news may get lost twice
    EXPECT_EQ(progress->team, 2);
    guest.Picture("takeover");
    ASSERT_TRUE(guest.WaitUntil([] { return LookAtKey(kPoint).team == 2; }, Seconds(7)));
    EXPECT_EQ(host.Do(kLookAtKey, kPoint).team, 2);
    ExpectSameEnd(guest, host, "team 2, 0 : 1, none 0");
    EXPECT_EQ(host.Do([](ScriptedPlayer&) { return Server.team_wins; }), (std::array<int32_t, 4>{0, 1, 0, 0}));

    // Its second half, with the sides changed.
    ASSERT_TRUE(EnterNextMission(guest, host)) << Reason();
    guest.Wait(Seconds(1));
    ASSERT_EQ(NetGame.game_type, GameType::kAdvanceAndSecure);
    for (const int number : {0, 1}) {
        EXPECT_EQ(LookAtPlayer(number).team, 2 - number);
        ExpectSame(LookAtPlayer(number), host.Do(kLookAtPlayer, number), 0.4);
    }
}

// The sample game's missions between players, each ended by its own rule.

void PutAt(ScriptedPlayer& player, const DCB& thing, double metres_south = 0) {
    player.Soldier().loc.pos = thing.loc.pos - Metres(0, metres_south);
    player.Wait(4);
}

DCB& Find(int32_t type_id, int team = kNoTeam) {
    for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics, PoolId::kMarkers}) {
        for (DCB& object : dcb_Objects(pool)) {
            if (object.def && object.def->type_id == type_id && (team == kNoTeam || object.team == team)) return object;
        }
    }
    throw std::runtime_error("the mission has no " + std::to_string(type_id));
}

void KillTheGuest(ScriptedPlayer& host) {
    PersonDcb& guest = *AsPerson(server_FindPlayerByNumber(1)->soldier);
    guest.killer = &host.Soldier();
    guest.death_action = kAnimDeathPungi;
    guest.hit_points = 0;
}

void HoldTheZone(ScriptedPlayer& host) {
    PutAt(host, Find(kZoneMarkerId));
    GameStanding.holds[0].seconds = server_LocalPlayer()->zone_seconds = 57;
    host.Wait(Seconds(4));
}

void BringFlags(ScriptedPlayer& host) {
    const bool is_flagball = NetGame.game_type == GameType::kFlagball;
    for (int left = is_flagball ? 1 : Server.flags[1]; left > 0; --left) {
        const DCB &flag = Find(is_flagball ? kFlagOfNobody : kFlagOfTeam2), &stand = Find(kStandOfTeam1);
        PutAt(host, flag, 3);
        EXPECT_TRUE(host.WalkTo(flag.loc.pos, 0.5, Seconds(4)));
        EXPECT_EQ(flag.holder, &host.Soldier());
        PutAt(host, stand, 3);
        host.WalkTo(stand.loc.pos, 0.5, Seconds(4));  // the game may be over before he is quite there
    }
}

void BringDownTheMasts(ScriptedPlayer& host) {
    for (DCB& object : dcb_Objects(PoolId::kStatics)) {
        if (!object.def || !object.def->attrib.Has(ItemAttrib::kSearchAndDestroy) || object.team != 2) continue;
        object.killer = &host.Soldier();
        object.hit_points = 0;
        object.ai_fn(object, ThinkEvent::kRoundHit, {});
    }
}

// From his own end of the chain to the other.
void TakeEveryPoint(ScriptedPlayer& host) {
    for (int slot = 1; slot <= 5; ++slot) {
        for (const ProgressEntry& entry : CaptureProgress) {
            if (!entry.object || entry.object->objective_no != slot) continue;
            PutAt(host, *entry.object, 4);
            EXPECT_TRUE(host.WaitUntil([&] { return entry.object->team == 1; }, Seconds(8))) << slot;
        }
    }
}

// First those on the quay, then all who would have come.
void BeatThemAll(ScriptedPlayer& host) {
    for (const int metres : {70, 1000}) {
        for (PersonDcb& soldier : dcb_People()) {
            const bool near = math_FlatLength(soldier.loc.pos - Metres(780, -630)) < metres * kFixOne;
            if (soldier.team == 2 && near) soldier.hit_points = 0;
        }
        host.Wait(Seconds(8));
    }
}

// What the host's player has done stands in the columns of the results, and its points are those that the page of the
// rules names: alone, and when he has killed a raider first.
struct Ending {
    const char* mission_file;
    GameType type;
    void (*deed)(ScriptedPlayer& host);
    const char* result;
    const char *alone, *in_company;
};
constexpr Ending kEndings[] = {
    {"quay.bms", GameType::kDeathmatch, KillTheGuest, "team 0, ", "", "Score 5, Kills 1, "},
    {"hilltop.bms", GameType::kKingOfTheHill, HoldTheZone, "team 0, ", "Score 1, Time in zone 5, ",
     "Score 8, Time in zone 5, Shot in zone 1, Kills 1, "},
    {"farmgate.bms", GameType::kTeamDeathmatch, KillTheGuest, "team 1, 1 : 0, none 0", "", "Score 5, Kills 1, "},
    {"headland.bms", GameType::kTeamKingOfTheHill, HoldTheZone, "team 1, 60 : 0, none 0", "Score 1, Time in zone 10, ",
     "Score 8, Time in zone 10, Shot in zone 1, Kills 1, "},
    {"cape.bms", GameType::kCaptureTheFlag, BringFlags, "team 1, 3 : 0, none 0", "Score 66, Flags home 3, ",
     "Score 76, Flags home 3, Carriers shot 1, Kills 1, "},
    {"lowwater.bms", GameType::kFlagball, BringFlags, "team 1, 1 : 0, none 0", "Score 42, Flags home 1, ",
     "Score 52, Flags home 1, Carriers shot 1, Raiders shot 1, Kills 1, "},
    {"twocamps.bms", GameType::kSearchAndDestroy, BringDownTheMasts, "team 1, ", "Score 100, Targets 2, ",
     "Score 107, Targets 2, Kills 1, "},
    {"aerial.bms", GameType::kAttackAndDefend, BringDownTheMasts, "team 1, ", "Score 100, Targets 2, ",
     "Score 105, Targets 2, Kills 1, "},
    {"southroad.bms", GameType::kAdvanceAndSecure, TakeEveryPoint, "team 1, 5 : 0, none 0",
     "Score 60, Points taken 4, ", "Score 65, Kills 1, Points taken 4, "},
    {"fourposts.bms", GameType::kConquerAndControl, TakeEveryPoint, "team 1, 4 : 0, none 0",
     "Score 60, Points taken 4, ", "Score 65, Kills 1, Points taken 4, "},
    {"m5_tide.bms", GameType::kCoopVariant, BeatThemAll, "team 1, ", "", ""},
};

// Alone, by three and by sixty-four, from the start to the results.

const DCB* FindZoneOfTeam1() {
    for (const DCB& marker : dcb_Objects(PoolId::kMarkers)) {
        if (marker.def && marker.def->type_id == kZoneMarkerId && marker.team != 2) return &marker;
    }
    for (const ProgressEntry& entry : CaptureProgress) {
        if (entry.object && entry.object->team == 1) return entry.object;
    }
    return nullptr;
}

// An enemy falls where he does most harm: in the zone of the host's side, with a flag in his hands.
void KillARaider(ScriptedPlayer& host) {
    const auto raider = std::ranges::find_if(server_Players(), [](const SrvPlayer* player) {
        const bool lives = player->soldier && player->soldier->hit_points > 0;  // the computer's men fight as well
        return lives && !player->IsLocal() && (player->team == 2 || !NetGame.IsTeamGame());
    });
    if (raider == server_Players().end()) return;
    PersonDcb& soldier = *AsPerson((*raider)->soldier);
    for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics}) {
        for (DCB& object : dcb_Objects(pool)) {
            const int32_t type = object.def ? object.def->type_id : 0;
            if (type == kFlagOfTeam1 || type == kFlagOfNobody) dcb_PickUp(object, soldier);
        }
    }
    if (const DCB* zone = FindZoneOfTeam1()) soldier.loc.pos = zone->loc.pos + Metres(6, 0);
    host.Wait(Seconds(1.1));  // the host looks every second who is in which zone
    soldier.killer = &host.Soldier();
    soldier.death_action = kAnimDeathPungi;
    soldier.hit_points = 0;
    host.Wait(Seconds(0.2));
}

// What the page of the results says of the host's player, but for what he has not done.
std::string OwnColumns() {
    const GameOverValues& result = GameOverResult;
    const auto own = std::ranges::find(result.players, GameRecord.player_name, &GameOverValues::PlayerRow::name);
    std::string text;
    for (size_t i = 0; own != result.players.end() && i < result.fields.size(); ++i) {
        if (own->values[i] > 0)
            text += text_Format("%s %d, ", {score_ColumnTitle(result.fields[i], TitleLength::kFull), own->values[i]});
    }
    return text;
}

void PlayEachToItsEnd(int players) {
    SCOPED_TRACE(players);
    Guests guests;
    ScriptedPlayer host({.ticks_per_frame = 30});
    host.Launch();
    GameCfg.max_kills = GameCfg.max_score = GameCfg.koth_limit = GameCfg.teamchange_time = 1;
    GameCfg.mpmaxplayers = 64;
    std::vector<MissionInfo> missions;
    for (const Ending& ending : kEndings) missions.push_back(*missionlist_Find(ending.mission_file));
    const uint16_t port = HostRotation(host, missions, SessionRole::kPlayingHost);
    ASSERT_NE(port, 0);
    for (int number = 1; number < players; ++number) ASSERT_TRUE(guests.LetIn(host, port, "Ben"));
    for (const Ending& ending : kEndings) {
        SCOPED_TRACE(ending.mission_file);
        KillARaider(host);
        const bool by_the_clock = players == 1 && ending.deed == KillTheGuest;  // he has nobody to kill
        if (by_the_clock) missionTimer = 1;
        if (!by_the_clock && !MissionRun.end_sequence) ending.deed(host);
        ASSERT_TRUE(host.WaitUntil([] { return MissionRun.end_sequence; }, Seconds(8)));
        EXPECT_EQ(OwnColumns(), players == 1 ? ending.alone : ending.in_company);
        EXPECT_EQ(std::ssize(GameOverResult.players), players);
        MissionState = MissionCode::kGameOver;
        ASSERT_TRUE(host.WaitUntil(
            [&] {
                return host.IsInMission() && !MissionRun.end_sequence &&
                       std::ranges::all_of(server_Players(), &SrvPlayer::IsInGame);
            },
            Seconds(90), 4));
    }
}

}  // namespace

PLAY(GameTypes, EachIsPlayedToItsEndAlone) { PlayEachToItsEnd(1); }
PLAY(GameTypes, EachIsPlayedToItsEndByThree) { PlayEachToItsEnd(3); }
PLAY(GameTypes, EachIsPlayedToItsEndBySixtyFour) { PlayEachToItsEnd(64); }

PLAY(GameTypes, AFlagAndAPointAreTakenForBothOnABadLineToo) {
    CaptureAFlagThenAPoint({.lost_percent = 5, .delay_ms = 100, .jitter_ms = 20});
}

PLAY(GameTypes, EachSampleMissionEndsByItsOwnRuleForBoth) {
    OtherMachine host;
    const uint16_t port = host.Do([](ScriptedPlayer& there) {
        there.Launch();
        GameCfg.max_kills = GameCfg.max_score = GameCfg.koth_limit = GameCfg.teamchange_time = 1;
        std::vector<MissionInfo> missions;
        for (const Ending& ending : kEndings) missions.push_back(*missionlist_Find(ending.mission_file));
        return HostRotation(there, missions, SessionRole::kPlayingHost);
    });
    ASSERT_NE(port, 0);
    ScriptedPlayer guest;
    guest.company = &host;
    ASSERT_TRUE(JoinGame(guest, {kPlLoopback, port})) << net_ReportConnectError();
    ASSERT_TRUE(EnterGame(guest));
    for (const Ending& ending : kEndings) {
        SCOPED_TRACE(ending.mission_file);
        guest.Wait(Seconds(1));
        guest.Picture(ending.mission_file);
        EXPECT_EQ(NetGame.game_type, ending.type);
        for (const ProgressEntry& entry : CaptureProgress) {
            const bool is_point = entry.object && entry.object->objective_no != 0;
            EXPECT_TRUE(!is_point || hud_ObjectiveName(*entry.object) != "") << "a point has no name";
        }
        host.Do([](ScriptedPlayer& there, void (*deed)(ScriptedPlayer&)) { deed(there); }, ending.deed);
        ASSERT_TRUE(guest.WaitUntil([] { return MissionRun.end_sequence; }, Seconds(8)));
        EXPECT_THAT(std::string(kResult(guest).view()), testing::StartsWith(ending.result));
        EXPECT_EQ(kResult(guest).view(), host.Do(kResult).view());
        if (game_IsCoop(ending.type)) {
            EXPECT_TRUE(HasRead("The quay is clear.")) << "the radio";
            EXPECT_TRUE(HasRead("Seconds taken for the quay")) << "the script";
        }
        ASSERT_TRUE(EnterNextMission(guest, host)) << Reason();
    }
}
