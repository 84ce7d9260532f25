// The host of a single-player game, seen from the player's seat.
#include <gmock/gmock.h>
#include <sys/socket.h>

#include <filesystem>

#include "code/ammo/ammo_counts.h"
#include "code/dcb_pool.h"
#include "code/objects/search.h"
#include "code/weapons/weapondef.h"
#include "mission/script/script_state.h"
#include "netgame/messages/to_host.h"
#include "server/host.h"
#include "server/players.h"
#include "server/rules/mission_counters.h"
#include "session/input/input_frame.h"
#include "session/messages.h"
#include "session/session.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"
#include "tests/support/storm.h"
#include "weapons/local_player.h"

namespace {

constexpr int kConsoleKey = 192;
constexpr std::string_view kYard = R"(
terrain isle1
weapon WPN_CARBINE
weapon WPN_PISTOL 2
start 264 -655 heading 0
place "Galesworn Rifleman" 264 -640 heading 0 side 2 group raiders key 11 blind
)";

bool Start(ScriptedPlayer& player, std::string_view more = "", std::string_view script = "") {
    PutMission(player.Folder(), "yard", std::string(kYard).append(more), script);
    if (!player.StartMission("yard.bms")) return false;
    player.Wait(Seconds(1));
    return true;
}

void Console(ScriptedPlayer& player, const std::string& line) {
    player.Press(kConsoleKey);
    player.TypeLine(line);
    player.Wait(5);
}

int32_t Loaded(ScriptedPlayer& player) { return inv_LoadedRounds(*player.Soldier().cur_slot, player.Soldier()); }

int NetworkSockets() {
    int count = 0;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
        const int descriptor = std::stoi(entry.path().filename());
        int family = 0;
        socklen_t size = sizeof family;
        count += getsockopt(descriptor, SOL_SOCKET, SO_DOMAIN, &family, &size) == 0 && family == AF_INET;
    }
    return count;
}

}  // namespace

PLAY(LocalHost, LetsHimInWithoutASocketAndGrantsPosturesAndReloads) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player));
    player.Wait(200);
    EXPECT_EQ(std::tuple(NetworkSockets(), wac_Humans, server_LocalPlayer()->soldier),
              std::tuple(0, 1, &player.Soldier()));
    const InvSlot& pistol = (*LocalPlayer.slots)[wpn_FindByName("WPN_PISTOL")->SlotNumber()];
    EXPECT_EQ(inv_GetClipsAvailable(player.Soldier(), pistol), 2) << "as the mission says";
    const auto clips = static_cast<uint8_t>(pistol.weapon->ammo_class);
    EXPECT_EQ(player_GetItemCount(player.Soldier(), clips), inv_GetAmmoCount(player.Soldier(), clips));
    EXPECT_GT(player.Soldier().carried_weight, 0);
    EXPECT_NE(player.Soldier().combo, nullptr);

    for (const auto& [key, crouches, lies] : {std::tuple('X', true, false), {'Z', false, true}, {'C', false, false}}) {
        player.Press(key);
        player.Wait(Seconds(1.5));
        const FlagSet<Control> bits = player.Soldier().control_bits;
        EXPECT_EQ(std::pair(bits.Has(Control::kCrouch), bits.Has(Control::kProne)), std::pair(crouches, lies)) << key;
    }

    const int32_t full = Loaded(player);
    ASSERT_TRUE(player.Face(player.Soldier().loc.yaw, kQuarterTurn / 2));
    player.Click();
    player.Wait(Seconds(1));
    EXPECT_EQ(server_LocalPlayer()->stats.shots_fired, full - Loaded(player));
    EXPECT_LT(Loaded(player), full);
    player.Press('R');
    EXPECT_TRUE(player.WaitUntil([&] { return Loaded(player) == full; }, Seconds(6)));
}

PLAY(LocalHost, CountsAKillByScoreIniAndEndsTheMissionWon) {
    ScriptedPlayer player;
    player.Folder().PutText("score.ini", "VERSION 36\nGAMETYPE COOP\nVAR ENEMYKILL 70\nVAR HEADSHOTKILL 0\n");
    ASSERT_TRUE(Start(
        player, "objective clear \"Clear\" \"Cleared\" points 300\nwhen raiders dead after 2 do achieve clear, win\n"));
    DCB& raider = *dcb_FindByKey(11);
    const int16_t hit_points = std::exchange(raider.hit_points, 5000);
    ASSERT_FALSE(player.ShootDead(raider, 1));
    EXPECT_TRUE(raider.hit_points < 5000 && ClientSession.hit_counter > 0) << "his crosshair tells of a hit too";
    raider.hit_points = hit_points;
    ASSERT_TRUE(player.WaitUntil([] { return ClientSession.hit_counter == 0; }, Seconds(2)));
    ASSERT_TRUE(player.ShootDead(raider));
    const PlayerStats stats = server_LocalPlayer()->stats;
    EXPECT_EQ(std::tuple(stats.enemy_kills, stats.experience, stats.deaths), std::tuple(1, 70, 0));
    EXPECT_TRUE(player.WaitUntil([] { return ClientSession.hit_counter > 0; }, 10));

    ASSERT_TRUE(player.WaitUntil([] { return Server.mission_ended; }));
    const MissionStats& figures = MissionCounters.stats;
    EXPECT_EQ(MissionRun.result, MissionResult::kWon);
    EXPECT_EQ(std::tuple(figures.enemies[0], figures.enemy_total, figures.bonus_earned, figures.bonus_possible,
                         figures.points[0]),
              std::tuple(1, 1, 1, 1, 300));
}

PLAY(LocalHost, ADeathThatNoEventNoticesLosesAfterFiveSeconds) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player));
    player.Soldier().hit_points = 0;
    player.Wait(Seconds(2));
    Console(player, "restart");
    EXPECT_TRUE(player.Soldier().flags.Has(DcbFlag::kDead)) << "this mission has no respawn";
    EXPECT_EQ(std::pair(server_LocalPlayer()->stats.deaths, Server.mission_ended), std::pair(1, false));
    EXPECT_TRUE(player.WaitUntil([] { return MissionRun.result == MissionResult::kLost; }, Seconds(4)));
}

// The start's later steps would wipe its end sequence.
PLAY(LocalHost, AnEndDuringTheStartWaitsForTheFirstTick) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "yard", std::string(kYard) + "at start do win\n");
    player.StartMission("yard.bms");
    EXPECT_TRUE(player.WaitUntil([] { return MissionRun.result == MissionResult::kWon; }, Seconds(1)));
}

PLAY(LocalHost, WhereTheMissionAllowsItHeComesBackArmedAtHisStart) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player, "respawn\n"));
    const FixVec3 start = player.Soldier().loc.pos;
    const int32_t full = Loaded(player), hit_points = player.Soldier().hit_points;
    ASSERT_TRUE(player.WalkTo(Metres(274, -660)));
    player.Click();
    player.Press('Z');
    player.Wait(Seconds(1));
    player.Soldier().hit_points = 0;
    player.Wait(Seconds(8));
    Console(player, "restart");
    player.Wait(Seconds(2));
    player.Picture("respawned");

    PersonDcb& soldier = player.Soldier();
    EXPECT_EQ(std::tuple(soldier.flags.Has(DcbFlag::kDead), soldier.hit_points, Loaded(player), LocalPlayer.want_prone),
              std::tuple(false, hit_points, full, false));
    EXPECT_NEAR(soldier.loc.pos.x, start.x, kFixOne);
    EXPECT_TRUE(player.ShootDead(*dcb_FindByKey(11)));
}

PLAY(LocalHost, ADroppedWeaponLiesThereUntilHeTakesItBackWithNoRoundGained) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player));
    PersonDcb& soldier = player.Soldier();
    InvSlot& slot = *soldier.cur_slot;
    const WeaponDef* carbine = slot.weapon;
    const auto rounds = [&] {
        return inv_GetAmmoCount(soldier, carbine->ammo_class) + inv_LoadedRounds(slot, soldier);
    };
    const int32_t before = rounds();
    const int32_t load = soldier.carried_weight;
    const FixVec3 ahead = soldier.loc.pos + Metres(0, 3);

    input_QueueAction({kActionDropWeapon});  // it has no key of its own
    player.Wait(Seconds(3));
    ASSERT_TRUE(player.AimAt(soldier.loc.pos + Metres(0, 1, -1)));
    player.Picture("dropped");
    EXPECT_EQ(slot.weapon, nullptr);
    EXPECT_EQ(player_HeldWeapon(), wpn_FindByName("WPN_PISTOL"));
    EXPECT_LE(soldier.carried_weight, load - carbine->weapon_weight);

    // What a case has given him meanwhile doesn't weigh on him then, either.
    WeaponDef* from_case = wpn_FindByName("WPN_SEEKER");
    inv_InitSlot((*LocalPlayer.slots)[from_case->SlotNumber()], &soldier, from_case);

    ASSERT_TRUE(player.WalkTo(ahead, 0.5));
    ASSERT_EQ(slot.weapon, carbine);
    EXPECT_EQ(rounds(), before);
    EXPECT_EQ(soldier.carried_weight, load);
}

PLAY(LocalHost, HisChatComesBackAndAnUnknownCommandIsAnswered) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player));
    net_SendToHost(ClientChat{.channel = ChatChannel::kAll, .text = AsFixedText{"I <3 this\x07 hill -> here"}});
    net_SendToHost(ClientChat{.channel = ChatChannel::kServer, .text = AsFixedText{"I am the server"}});
    Console(player, "nosuch 1");
    EXPECT_EQ(ChatLines.history[0].text.view(), GameRecord.player_name + ": I <3 this hill -> here");
    EXPECT_THAT(std::string(ConsoleLines.history[0].text), testing::HasSubstr("nosuch"));
}

PLAY(LocalHost, NoMessageOfAnyLengthUpsetsEitherSideOrMovesAnothersSoldier) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player, "place \"Scout Car\" 266.5 -640 heading 0 key 20\n"));
    const DCB& other = *dcb_FindByKey(11);
    for (uint8_t point = 0; point < 20; ++point) {
        net_SendToHost(ClientEnterSeat{
            .rider = dcb_GetHandle(&other), .carrier = dcb_GetHandle(dcb_FindByKey(20)), .point = point});
    }
    player.Wait(2);
    EXPECT_EQ(other.controlled, nullptr);

    Storm storm(1, {dcb_GetHandle(&other), dcb_GetHandle(&player.Soldier())});
    for (size_t length = 0; length < 200; ++length) {
        storm.Gust(length, [](uint8_t id, ByteSpan body, TarnDelivery) {
            net_SendToHost(id, body, TarnDelivery::kReliable);
            if (id != ServerEndSequence::kId) net_SendMessage(kToPlayers, id, body, TarnDelivery::kReliable);
        });
        player.Wait(1);
    }
    EXPECT_TRUE(player.IsInMission());
    EXPECT_FALSE(other.flags.Has(DcbFlag::kDead));
}

PLAY(LocalHost, HeBoardsAVehicleAndTheHostLetsHimOut) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player, "place \"Scout Car\" 266.5 -655 heading 0 key 20\n"));
    ASSERT_TRUE(player.AimAt(dcb_FindByKey(20)->loc.pos + Metres(0, 0, 1)));
    player.Press('G');
    ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().controlled != nullptr; }, Seconds(2)));
    player.Wait(Seconds(2));
    player.Press('G');
    EXPECT_TRUE(player.WaitUntil([&] { return player.Soldier().controlled == nullptr; }, Seconds(2)));
}
