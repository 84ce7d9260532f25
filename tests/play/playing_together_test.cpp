// Two whole programs in one game.
#include <gmock/gmock.h>

#include "ai/ai_record.h"
#include "characters/chase_camera.h"
#include "code/ammo/ammo_counts.h"
#include "code/classes/tower.h"
#include "code/dcb_pool.h"
#include "code/objects/search.h"
#include "code/powerup.h"
#include "code/seats/seats.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "core/switches.h"
#include "effects/particle_system.h"
#include "menus/menu.h"
#include "mission/events/events.h"
#include "netgame/client.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "netgame/sessions.h"
#include "render/lights/lights.h"
#include "server/host.h"
#include "server/players.h"
#include "server/rules/rotation.h"
#include "server/settings.h"
#include "session/input/input_frame.h"
#include "session/messages.h"
#include "session/session.h"
#include "settings/mission_list.h"
#include "tarn/udp_link.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "tests/support/network_game.h"
#include "tests/support/storm.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"
#include "weapons/player/weapon_choice.h"
#include "weapons/rounds.h"

namespace {

constexpr std::string_view kArena = R"(
name "The Arena"
game team_deathmatch
terrain isle1
weapon WPN_CARBINE
weapon WPN_PISTOL
start 262 -770
start 262 -750 side 2
place "Scout Car" 268 -760 key 20
place "Gun Truck" 248 -748 key 21
place "Watchtower" 300 -720 key 22
place "Radio Mast" 310 -720 key 23
place "First Aid Box" 290 -720 key 24
place "Light Helicopter" 230 -700 above 1.5 key 25)";

constexpr std::string_view kAirfield = R"(
name "The Airfield"
game team_deathmatch
terrain isle1
weapon WPN_CARBINE
start 268 -660
start 262 -620 side 2
place "Ammunition Box" 274 -660 key 21
place "Rearming Pad" 262 -652
place "Light Helicopter" 262 -652 above 1.5 key 20)";

// Of a vehicle: its AI's turret, and the gun that is mounted on it.
struct Aims {
    int32_t turret, gun;
};

Aims AimsOf(int key) {
    const DCB* vehicle = dcb_FindByKey(key);
    Aims aims = {vehicle->ai->turret_place.yaw, 0};
    for (const VehicleDcb& gun : dcb_Vehicles()) aims.gun += gun.parent == vehicle ? gun.gun_yaw << 16 : 0;
    return aims;
}

// The sea would else stand in the cellar.
constexpr std::string_view kCellar = R"(
game coop
terrain isle1
water 7
start 224 -569
start 250 -640
place "Relay Station" 224 -560 heading 180)";

struct Guest : GameOfTwo {
    explicit Guest(SessionRole role = SessionRole::kPlayingHost, std::string_view mission = kArena)
        : GameOfTwo({.mission = mission, .role = role}) {}
};

}  // namespace

void MeetMoveShootDriveAndDie(const LineQuality& quality) {
    GameOfTwo game({.mission = kArena, .line = &quality});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    OtherMachine& host = game.host;
    ScriptedPlayer& guest = game.player;
    const auto compare = [&](double within_metres) {
        for (const int number : {0, 1}) {
            SCOPED_TRACE(number);
            ExpectSame(LookAtPlayer(number), host.Do(kLookAtPlayer, number), within_metres);
        }
        ExpectSame(LookAtKey(20), host.Do(kLookAtKey, 20), within_metres);
    };
    compare(0.2);

    // He walks, and stops.
    const Seen start = LookAtPlayer(1);
    ASSERT_TRUE(guest.WalkTo(start.pos + Metres(0, 6)));
    guest.Wait(Seconds(1));
    EXPECT_GT(MetresApart(LookAtPlayer(1), start), 4);
    compare(0.4);

    // He shoots the host's player, who comes back.
    ASSERT_TRUE(guest.AimAt(LookAtPlayer(0).pos + Metres(0, 0, 1)));
    guest.Picture("guest_aims");
    host.Do([](ScriptedPlayer& there) { there.Picture("host_is_aimed_at"); });
    const bool killed = guest.WaitUntil(
        [&] {
            guest.AimAt(LookAtPlayer(0).pos + Metres(0, 0, 1));
            guest.Click();
            return host.Do(kLookAtPlayer, 0).dead;
        },
        Seconds(20), 12);
    EXPECT_TRUE(killed);
    guest.Wait(Seconds(1));
    compare(0.5);
    guest.Picture("host_has_died");
    EXPECT_EQ(host.Do([](ScriptedPlayer&) { return server_FindPlayerByNumber(1)->stats.enemy_kills; }), 1);
    const int32_t flash_ahead = host.Do([](ScriptedPlayer&) {
        const DCB& shooter = *server_FindPlayerByNumber(1)->soldier;
        return math_FlatLength(light_Records()[light_IndexOf(shooter.light)].position - shooter.loc.pos);
    });
    EXPECT_GT(flash_ahead, kFixOne / 2) << "his head shines in place of his muzzle";

    // He drives away.
    const Seen car = LookAtKey(20);
    ASSERT_TRUE(guest.WalkTo(car.pos, 3));
    ASSERT_TRUE(guest.AimAt(car.pos + Metres(0, 0, 1)));
    guest.Press('G');
    ASSERT_TRUE(guest.WaitUntil([&] { return guest.Soldier().controlled; }, Seconds(4)));
    guest.Press('1', kKeyCtrl);  // to the wheel
    ASSERT_TRUE(guest.WaitUntil([&] { return guest.Soldier().ride_state == SeatKind::kDriver; }, Seconds(4)));
    guest.Hold('W');
    guest.Wait(Seconds(4));
    guest.Picture("guest_drives");
    guest.Release('W');
    guest.Wait(Seconds(5));  // until it stands
    EXPECT_GT(MetresApart(LookAtKey(20), car), 5);
    compare(1);
}

PLAY(PlayingTogether, AGuestCrouchesDropsHisWeaponAndFiresAMountedGun) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    ScriptedPlayer& player = guest.player;
    player.Press('X');
    player.Wait(Seconds(1));
    EXPECT_TRUE(guest.host.Do([](ScriptedPlayer&) {
        const DCB& soldier = *server_FindPlayerByNumber(1)->soldier;
        return soldier.control_bits.Has(Control::kCrouch) && soldier.anim_request != 0;
    }));
    player.Press('C');

    // It lies there for everybody, until he walks over it.
    const WeaponDef* held = player_HeldWeapon();
    const auto count_things = [](ScriptedPlayer&) {
        int count = 0;
        for ([[maybe_unused]] const VehicleDcb& thing : dcb_Vehicles()) ++count;
        return count;
    };
    const int before = count_things(player);
    input_QueueAction({kActionDropWeapon});
    player.Wait(Seconds(3));
    EXPECT_NE(player_HeldWeapon(), held);
    EXPECT_EQ(count_things(player), before + 1);
    EXPECT_EQ(guest.host.Do(count_things), before + 1);
    const FixVec3 ahead = player.Soldier().loc.pos + math_AlongYaw(player.Soldier().loc.yaw, 3 * kFixOne);
    ASSERT_TRUE(player.WalkTo(ahead, 0.7));
    player.Wait(Seconds(1));
    EXPECT_EQ(count_things(player), before);
    EXPECT_NE((*LocalPlayer.slots)[held->SlotNumber()].weapon, nullptr);

    // The second seat of the truck has the gun.
    DCB& truck = *dcb_FindByKey(21);
    ASSERT_TRUE(player.WalkTo(truck.loc.pos, 4));
    ASSERT_TRUE(player.AimAt(truck.loc.pos + Metres(0, 0, 1.5)));
    player.Press('G');
    ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().controlled; }, Seconds(4)));
    player.Press('2', kKeyCtrl);
    ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().ride_state == SeatKind::kGunner; }, Seconds(4)));
    player.Wait(Seconds(2));
    const auto shots = [](ScriptedPlayer&) { return server_FindPlayerByNumber(1)->shot_count; };
    const int shots_before = guest.host.Do(shots);
    player.Hold(Button::kLeft);
    player.Wait(Seconds(1));
    player.Release(Button::kLeft);
    player.Wait(Seconds(0.5));
    EXPECT_GT(guest.host.Do(shots), shots_before);
}

PLAY(PlayingTogether, AGuestTakesAnAmmunitionBoxOnlyWhenHeLacksSome) {
    Guest guest(SessionRole::kPlayingHost, kAirfield);
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    ScriptedPlayer& player = guest.player;
    const auto is_there = [](ScriptedPlayer&) { return dcb_FindByKey(21)->graphic != nullptr; };
    const FixVec3 start = player.Soldier().loc.pos, box = dcb_FindByKey(21)->loc.pos;
    ASSERT_TRUE(player.WalkTo(box, 0.4));
    player.Wait(Seconds(1));
    EXPECT_TRUE(is_there(player));
    EXPECT_TRUE(guest.host.Do(is_there));

    ASSERT_TRUE(player.WalkTo(start));
    const InvSlot& carbine = *player.Soldier().cur_slot;
    const int full = carbine.clip_rounds;
    player.Hold(Button::kLeft);
    player.Wait(Seconds(1));
    player.Release(Button::kLeft);
    EXPECT_LT(carbine.clip_rounds, full);
    ASSERT_TRUE(player.WalkTo(box, 0.4));
    player.Wait(Seconds(1));
    EXPECT_FALSE(is_there(player));
    EXPECT_FALSE(guest.host.Do(is_there));
    EXPECT_EQ(carbine.clip_rounds, full);
}

PLAY(PlayingTogether, AGuestsHelicopterIsRearmedAndFiresForBoth) {
    Guest guest(SessionRole::kPlayingHost, kAirfield);
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    ScriptedPlayer& player = guest.player;
    const VehicleDcb& helicopter = *AsVehicle(dcb_FindByKey(20));
    const auto rounds = [](ScriptedPlayer&) -> int { return AsVehicle(dcb_FindByKey(20))->veh_slot.clip_rounds; };
    const auto use_up = [](ScriptedPlayer&) { AsVehicle(dcb_FindByKey(20))->veh_slot.clip_rounds = 3; };
    use_up(player);
    guest.host.Do(use_up);

    ASSERT_TRUE(player.WalkTo(helicopter.loc.pos, 3.5));
    ASSERT_TRUE(player.AimAt(helicopter.loc.pos));
    player.Press('G');
    ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().controlled; }, Seconds(4)));
    player.Press('1', kKeyCtrl);
    ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().ride_state == SeatKind::kController; }, Seconds(4)));
    player.Wait(Seconds(2));
    EXPECT_EQ(guest.host.Do(rounds), 14);
    EXPECT_EQ(rounds(player), 14);

    player.Hold('E');
    player.Wait(Seconds(5));
    player.Hold(Button::kLeft);
    player.Wait(Seconds(2));
    player.Picture("guests_rockets");
    guest.host.Do([](ScriptedPlayer& there) { there.Picture("guests_rockets_at_the_host"); });
    player.Release(Button::kLeft);
    player.Wait(Seconds(1));
    EXPECT_LT(rounds(player), 12);
    EXPECT_EQ(guest.host.Do(rounds), rounds(player));
    const auto pod = [](ScriptedPlayer&) -> int { return AsVehicle(dcb_FindByKey(20))->veh_slot.effect_barrel; };
    EXPECT_EQ(guest.host.Do(pod), pod(player)) << "the others see the smoke at the other pod";
}

// What breaks without it: a guest does not know that he is being shot until he is dead.
PLAY(PlayingTogether, AGuestSeesThatHeIsHitAndWhatHeHasLeft) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    const DCB& own = guest.player.Soldier();
    const int whole = own.hit_points;
    guest.host.Do([](ScriptedPlayer&) {
        const FixVec3 chest = server_FindPlayerByNumber(1)->soldier->loc.pos + Metres(0, 0, 0.4);
        rounds_Fire({.loc = {chest + Metres(-4, 0)},
                     .shooter = server_LocalPlayer()->soldier,
                     .ammo = wpn_FindByName("WPN_PISTOL")->round_type,
                     .no_scatter = true});
    });
    EXPECT_TRUE(guest.player.WaitUntil([] { return LocalPlayer.hit_flash > 0; }, Seconds(1)));
    guest.player.Picture("guest_is_hit");
    guest.player.Wait(Seconds(0.5));
    EXPECT_LT(own.hit_points, whole);
    EXPECT_EQ(own.hit_points, guest.host.Do(kLookAtPlayer, 1).hit_points);
}

PLAY(PlayingTogether, OneWhoDiesComesBackArmedAndOneWhoVanishesFreesHisPlace) {
    Guest guest(SessionRole::kDedicated);
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    ScriptedPlayer& player = guest.player;
    const auto rounds = [&] { return inv_LoadedRounds(*player.Soldier().cur_slot, player.Soldier()); };
    const int32_t full = rounds();
    player.Click();
    player.Wait(Seconds(1));
    EXPECT_LT(rounds(), full);
    InvSlot& main = *player.Soldier().cur_slot;

    // Whatever he held last, he comes back with his main weapon in hand.
    player.Press('2');
    player.Wait(Seconds(2));
    EXPECT_NE(rounds(), full);
    main.state = WeaponState::kReload;  // as if he had fallen in one
    main.countdown = Seconds(2);
    guest.host.Do([](ScriptedPlayer&) { server_FindPlayerByNumber(0)->soldier->hit_points = 0; });
    ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().flags.Has(DcbFlag::kDead); }, Seconds(2)));
    player.Wait(Seconds(7));
    net_SendToHost(ClientRespawn{.point = kSpawnAtHome});
    ASSERT_TRUE(player.WaitUntil([&] { return !player.Soldier().flags.Has(DcbFlag::kDead); }, Seconds(2)));
    player.Wait(8);
    EXPECT_EQ(std::pair(player.Soldier().cur_slot, main.state), std::pair(&main, WeaponState::kIdle));
    player.Wait(Seconds(2));
    EXPECT_EQ(rounds(), full);
    const FixVec3 back = player.Soldier().loc.pos;
    ASSERT_TRUE(player.WalkTo(back + Metres(0, 5)));
    player.Wait(Seconds(1));
    ExpectSame(LookAtPlayer(0), guest.host.Do(kLookAtPlayer, 0), 0.4);

    // His machine goes silent.
    player.company = nullptr;
    guest.host.Do([](ScriptedPlayer& there) { there.Wait(Seconds(40)); });
    EXPECT_TRUE(guest.host.Do([](ScriptedPlayer&) { return server_Players().empty(); }));
    EXPECT_FALSE(guest.host.Do(kLookAtPlayer, 0).there);

    // It is back, too late.
    player.company = &guest.host;
    ASSERT_TRUE(player.WaitUntil([&] { return player.IsInMenu(); }, Seconds(5)));
    player.Wait(2);
    EXPECT_EQ(menu_GetText("VH_MULTI_PLAYER", "MESSAGE"), "The connection to the host was lost.");
}

PLAY(PlayingTogether, AHostWhoVanishesIsToldOfInTheMenu) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    ScriptedPlayer& player = guest.player;
    player.company = nullptr;
    ASSERT_TRUE(player.WaitUntil([&] { return player.IsInMenu(); }, Seconds(40), 8));
    player.Wait(2);
    EXPECT_EQ(menu_GetText("VH_MULTI_PLAYER", "MESSAGE"), "The connection to the host was lost.");
    ASSERT_TRUE(player.ClickWindow("BACK"));
}

PLAY(PlayingTogether, TheNextMissionBeginsForBothAndTheHostsEndEndsTheGame) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    ScriptedPlayer& player = guest.player;
    ASSERT_TRUE(player.WalkTo(player.Soldier().loc.pos + Metres(0, 5)));
    guest.host.Do([](ScriptedPlayer&) {
        server_MissionCycleReset();
        server_MissionCycleAdd({.file_name = "arena.bms", .game_type = GameType::kTeamDeathmatch, .repeat = true});
        server_MissionEnd(1);
    });
    ASSERT_TRUE(player.WaitUntil([] { return MissionRun.end_sequence; }, Seconds(1)));
    const auto shows_server_screen = [](ScriptedPlayer&) { return Server.screen_shown; };
    EXPECT_TRUE(guest.host.Do(shows_server_screen));
    ASSERT_TRUE(player.WaitUntil([&] { return player.IsInMission() && !MissionRun.end_sequence; }, Seconds(60), 4));
    EXPECT_FALSE(guest.host.Do(shows_server_screen));
    player.Wait(Seconds(2));
    for (const int number : {0, 1}) ExpectSame(LookAtPlayer(number), guest.host.Do(kLookAtPlayer, number), 0.4);
    // On the other side each has other weapons, but a rifle in hand.
    const auto held = [](ScriptedPlayer&) { return player_HeldWeapon()->category; };
    EXPECT_EQ(guest.host.Do(held), held(player));

    guest.host.Do([](ScriptedPlayer& there) {
        MissionState = MissionCode::kLeft;
        there.WaitUntil([&] { return there.IsInMenu(); });
    });
    std::string why;
    const auto is_back = [&] {
        if (why.empty()) why = net_ReportConnectError();
        return player.IsInMenu();
    };
    EXPECT_TRUE(player.WaitUntil(is_back, Seconds(5)));
    EXPECT_THAT(why, testing::HasSubstr("ended"));
}

// What breaks without it: he reads of an error, though the game was over.
PLAY(PlayingTogether, AHostWhoLeavesDuringTheResultTakesHisGuestsAlong) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    guest.host.Do([](ScriptedPlayer&) { server_MissionEnd(1); });
    ASSERT_TRUE(guest.player.WaitUntil([] { return MissionRun.end_sequence; }, Seconds(1)));
    guest.host.Do([](ScriptedPlayer&) { MissionState = MissionCode::kLeft; });
    ASSERT_TRUE(guest.player.WaitUntil([&] { return guest.player.IsInMenu(); }, Seconds(5)));
    EXPECT_EQ(MissionState, MissionCode::kLeft);
    guest.player.Wait(2);
    EXPECT_EQ(menu_GetText("VH_MULTI_PLAYER", "MESSAGE"), "");
}

PLAY(PlayingTogether, TheySeeEachOtherMoveShootDriveAndDie) { MeetMoveShootDriveAndDie({}); }

PLAY(PlayingTogether, ALineThatLosesDoublesAndReordersChangesNothing) {
    MeetMoveShootDriveAndDie({.lost_percent = 5, .doubled_percent = 2, .delay_ms = 40, .jitter_ms = 20});
}

// What breaks without it: the longer somebody's line is, the slower he runs, and his short jumps are lost.
PLAY(PlayingTogether, WhoPlaysFromFarAwayRunsAsFastAsTheOthersAndJumpsForThem) {
    const LineQuality far_away = {.lost_percent = 5, .delay_ms = 100, .jitter_ms = 30};
    GameOfTwo game({.mission = kArena, .line = &far_away});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& player = game.player;
    player.Face(0);
    player.Hold('W');
    player.Wait(Seconds(1));
    const Seen before = LookAtPlayer(1);
    player.Wait(Seconds(2));
    EXPECT_GT(MetresApart(LookAtPlayer(1), before), 7.2);
    player.Release('W');
    player.Wait(Seconds(1));
    ExpectSame(LookAtPlayer(1), game.host.Do(kLookAtPlayer, 1), 0.3);

    player.Press(kKeySpace);
    const auto is_in_the_air = [](ScriptedPlayer&) {
        return server_FindPlayerByNumber(1)->soldier->flags.Has(DcbFlag::kAirborne);
    };
    EXPECT_TRUE(player.WaitUntil([&] { return game.host.Do(is_in_the_air); }, Seconds(1)));
}

// What breaks without it: his soldier on the host jumps short of it, and nobody else sees him up there.
PLAY(PlayingTogether, AGuestWhoHasJumpedOntoACrateStandsThereForTheOthers) {
    constexpr std::string_view kYard = R"(
name "The Yard"
game team_deathmatch
terrain isle1
start 262 -770
place "Crate" 262 -764 key 20)";
    const LineQuality far_away = {.lost_percent = 5, .delay_ms = 100, .jitter_ms = 30};
    GameOfTwo game({.mission = kYard, .line = &far_away});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& player = game.player;
    const FixVec3 crate = LookAtKey(20).pos;
    const auto is_on_it = [&] {
        return math_FlatLength(player.Soldier().loc.pos - crate) < kFixOne &&
               player.Soldier().parent == dcb_FindByKey(20);
    };
    for (int jump = 0; jump < 4 && !is_on_it(); ++jump) {
        ASSERT_TRUE(player.WalkTo(crate + Metres(0, -2.5), 0.5));
        ASSERT_TRUE(player.Face(math_Bearing(crate - player.Soldier().loc.pos)));
        player.Hold('W');
        player.Press(kKeySpace);
        player.WaitUntil(is_on_it, Seconds(1.5), 1);
        player.Release('W');
        player.Wait(Seconds(0.5));
    }
    ASSERT_TRUE(is_on_it());
    player.Wait(Seconds(3));
    EXPECT_TRUE(is_on_it());
    ExpectSame(LookAtPlayer(1), game.host.Do(kLookAtPlayer, 1), 0.3);
}

// What breaks without it: whoever aims at a runner misses him, the more so the longer his line is.
PLAY(PlayingTogether, AGuestSeesARunnerWhereHisShotWillFindHim) {
    const LineQuality far_away = {.delay_ms = 180};
    GameOfTwo game({.mission = kArena, .line = &far_away});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ASSERT_TRUE(game.player.AimAt(LookAtPlayer(0).pos));
    game.host.Do([](ScriptedPlayer& there) {
        there.Soldier().loc.yaw = 0;
        there.Hold('W');
    });
    game.player.Wait(Seconds(2));
    const Seen seen = LookAtPlayer(0), then = game.host.Do(kLookAtPlayer, 0);
    game.player.Wait(Seconds(net_HostLink()->RoundTrip() / 2000.0));  // his shot's way to the host
    const Seen hit = game.host.Do(kLookAtPlayer, 0);
    EXPECT_GT(MetresApart(then, hit), 0.3) << "he does not run";
    EXPECT_LT(MetresApart(seen, hit), 0.25);
}

// What breaks without it: on a long line he slides back at each short jump, and is hit where nobody sees him.
PLAY(PlayingTogether, AGuestFarAwaySeesAShortJump) {
    const LineQuality far_away = {.delay_ms = 120};
    GameOfTwo game({.mission = kArena, .line = &far_away});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    const int32_t standing = LookAtPlayer(0).pos.z;
    game.host.Do([](ScriptedPlayer& there) { there.Hold(kKeySpace); });
    game.player.Wait(1);
    game.host.Do([](ScriptedPlayer& there) { there.Release(kKeySpace); });
    int32_t highest = standing;
    for (int tick = 0; tick < Seconds(1.5); ++tick) {
        game.player.Wait(1);
        highest = std::max(highest, LookAtPlayer(0).pos.z);
    }
    EXPECT_GT((highest - standing) / double{kFixOne}, 1);
}

// What breaks without it: he hops down the hill on the screens of guests, up to half a metre high.
PLAY(PlayingTogether, AGuestSeesWhoRunsDownhillKeepHisFeetOnTheGround) {
    constexpr std::string_view kHillside = R"(
name "The Hillside"
game team_deathmatch
terrain isle1
start 550 -251
start 570 -275 side 2)";
    const LineQuality far_away = {.delay_ms = 60};
    GameOfTwo game({.mission = kHillside, .line = &far_away});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    game.host.Do([](ScriptedPlayer& there) {
        there.Soldier().loc.yaw = math_Degrees(50);
        there.Hold('W');
    });
    int32_t highest = 0;
    for (int tick = 0; tick < Seconds(2); ++tick) {
        game.player.Wait(1);
        const FixVec3 at = LookAtPlayer(0).pos;
        highest = std::max(highest, at.z - polytrn_GetHeightInterp(at.x, at.y));
    }
    EXPECT_LT(highest / double{kFixOne}, 1.3);
}

// What breaks without it: whoever aims at a fast car hits the road behind it.
PLAY(PlayingTogether, AGuestSeesACarWhereHisShotWillFindIt) {
    const LineQuality short_line;  // on one that is timed, no machine's load moves the car
    GameOfTwo guest({.mission = kArena, .line = &short_line});
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    guest.host.Do([](ScriptedPlayer& there) {
        const Seat wheel = seat_FindFree(&there.Soldier(), *dcb_FindByKey(20)).value();
        seat_Enter(wheel.point, *wheel.carrier, there.Soldier());
        there.Hold('W');
    });
    guest.player.Wait(Seconds(3));
    ASSERT_TRUE(guest.player.AimAt(LookAtKey(20).pos));
    guest.player.Wait(Seconds(0.5));
    const Seen seen = LookAtKey(20), before = guest.host.Do(kLookAtKey, 20);
    guest.player.Wait(2);  // his shot's way to the host
    const Seen hit = guest.host.Do(kLookAtKey, 20);
    EXPECT_GT(MetresApart(before, hit), 0.4) << "it does not drive fast";
    EXPECT_LT(MetresApart(seen, hit), 0.6);
}

// What breaks without it: one player insults all the others, and the host's list of words does nothing.
PLAY(PlayingTogether, TheyHearOneAnotherButNoListedWord) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    for (const char* text : {"hello", "you 1di0t"})
        net_SendToHost(ClientChat{.channel = ChatChannel::kAll, .text = AsFixedText{text}});
    guest.player.Wait(Seconds(1));
    const auto last_line = [](ScriptedPlayer&, int) { return ChatLines.history[0].text; };
    EXPECT_THAT(std::string(ChatLines.history[0].text.view()), testing::EndsWith(": you 1di0t"));
    EXPECT_THAT(std::string(guest.host.Do(last_line, 0).view()), testing::EndsWith(": hello"));
}

PLAY(PlayingTogether, WhoSitsAtAServerReadsWhatThePlayersSay) {
    Guest guest(SessionRole::kDedicated);
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    guest.player.Press('T');
    guest.player.TypeLine("is anybody there");
    guest.player.Wait(Seconds(0.5));
    EXPECT_EQ(guest.host.Do([](ScriptedPlayer&) { return ChatLines.history[0].text; }).view(), "Ben: is anybody there");
}

PLAY(PlayingTogether, NoMessageOfAnyLengthHurtsTheHostOrMovesItsPlayer) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    const Seen before = guest.host.Do(kLookAtPlayer, 0);
    guest.host.Do([](ScriptedPlayer&) { sys_StartSwitches.no_punt = true; });  // or wrong check values end it at once
    Storm storm;
    for (size_t length = 0; length < 120; length += Storm::Step(length)) {
        storm.Gust(length, [](uint8_t id, ByteSpan body, TarnDelivery how) { net_SendToHost(id, body, how); });
        guest.player.Wait(8);
    }
    guest.player.Wait(Seconds(1));
    EXPECT_TRUE(net_IsClientConnected());
    const Seen after = guest.host.Do(kLookAtPlayer, 0);
    ExpectSame(after, before, 0.1);
    EXPECT_EQ(after.hit_points, before.hit_points);
    EXPECT_TRUE(guest.host.Do([](ScriptedPlayer& there) { return there.IsInMission(); }));
}

PLAY(PlayingTogether, NoMessageOfAHostileHostHurtsAPlayersMachine) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    for (size_t length = 0; length < 120; length += Storm::Step(length)) {
        guest.host.Do(
            [](ScriptedPlayer&, size_t bytes) {
                static Storm storm;
                storm.Gust(bytes, [](uint8_t id, ByteSpan body, TarnDelivery) {
                    if (id != ServerMissionStart::kId && id != ServerEndSequence::kId)
                        net_SendMessage(kToOthers, id, body, TarnDelivery::kReliable);
                });
            },
            length);
        guest.player.Wait(2);
    }
    guest.player.Wait(Seconds(1));
    EXPECT_FALSE(guest.player.HasEnded());
    EXPECT_TRUE(net_IsClientConnected());
}

PLAY(PlayingTogether, ALateJoinerFindsWrecksAndWeaponsAndASpectatorIsSeenByNobody) {
    const auto before = [](ScriptedPlayer& there) {
        there.Wait(Seconds(1));
        towr_BreakSection(*dcb_FindByKey(22), 2, {});
        dcb_FindByKey(22)->flags.Set(DcbFlag::kHusk);
        mission_TriggerObject(23);
        there.Wait(Seconds(10));
        there.Soldier().hit_points /= 2;
        powerup_Take(*dcb_FindByKey(24), there.Soldier());
        dcb_FindByKey(20)->hit_points = dcb_FindByKey(25)->hit_points = 0;
        input_QueueAction({kActionDropWeapon});
        for (VehicleDcb& gun : dcb_Vehicles()) gun.gun_yaw = gun.parent == dcb_FindByKey(21) ? 0x2000 : gun.gun_yaw;
        dcb_FindByKey(21)->ai->turret_place2.yaw = math_Degrees(90);
        there.Wait(Seconds(8));
        ServerSettings.mpnumspectatorsmax = 1;
    };
    GameOfTwo game(
        {.mission = kArena, .guest = {.player_name = "Eve", .spectate = true}, .before = before, .ticks = 0});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    OtherMachine& host = game.host;
    ScriptedPlayer& guest = game.player;
    EXPECT_EQ(ptl_InstanceCount(), 0) << "what fell before he came falls again";
    const auto tower = [](ScriptedPlayer&) { return dcb_FindByKey(22)->hidden_parts; };
    EXPECT_TRUE(tower(guest) == host.Do(tower) && LookAtKey(23).dead);
    guest.Wait(Seconds(2));
    for (const int key : {20, 25}) {
        SCOPED_TRACE(key);
        const auto is_wreck = [](ScriptedPlayer&, int of) { return dcb_FindByKey(of)->flags.Has(DcbFlag::kHusk); };
        ASSERT_TRUE(host.Do(kLookAtKey, key).dead);
        ExpectSame(LookAtKey(key), host.Do(kLookAtKey, key), 0.2);
        EXPECT_EQ(is_wreck(guest, key), host.Do(is_wreck, key));
    }

    // Turrets and guns point where they were left.
    const auto aims = [](ScriptedPlayer&) { return AimsOf(21); };
    const Aims here = aims(guest), there = host.Do(aims);
    EXPECT_LT(math_AngleBetween(here.turret, there.turret), math_Degrees(2));
    EXPECT_LT(math_AngleBetween(here.gun, there.gun), math_Degrees(2));
    EXPECT_EQ(there.gun, 0x20000000);

    // The weapon lies there, and the box is still away.
    const auto lying = [](ScriptedPlayer&) {
        int count = 0;
        for (const VehicleDcb& thing : dcb_Vehicles()) count += dcb_IsPowerup(thing) && thing.graphic;
        return count;
    };
    EXPECT_EQ(std::pair(lying(guest), host.Do(lying)), std::pair(1, 1));

    const Seen start = LookAtPlayer(1);
    guest.Hold('W');
    guest.Wait(Seconds(2));
    guest.Release('W');
    EXPECT_TRUE(LookAtPlayer(1).hidden && host.Do(kLookAtPlayer, 1).hidden);
    EXPECT_GT(MetresApart(LookAtPlayer(1), start), 1);
}

PLAY(PlayingTogether, ASpectatorFollowsAPlayerIntoACellarAndSeesItLitAsHeDoes) {
    const auto before = [](ScriptedPlayer& there) {
        ServerSettings.mpnumspectatorsmax = 1;
        there.Soldier().loc.pos = Metres(221.5, -553.7, 8.6);
        collide_GatherPairs();
        there.Wait(Seconds(1));
    };
    GameOfTwo game({.mission = kCellar, .guest = {.player_name = "Eve", .spectate = true}, .before = before});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    game.player.Press(kKeySpace);
    game.player.Wait(Seconds(4));
    game.Pictures("cellar");
    const FixVec3 eye = ChaseCamera.view.pos;
    EXPECT_LT(eye.z, polytrn_GetHeightInterp(eye.x, eye.y));
    const auto gain = [](ScriptedPlayer&) { return static_cast<int>(EnvDef.gain.output & 255); };
    EXPECT_NEAR(gain(game.player), game.host.Do(gain), 4);

    // The host tells him most of what is near his own soldier.
    EXPECT_LT(MetresApart(game.host.Do(kLookAtPlayer, 1), game.host.Do(kLookAtPlayer, 0)), 5);
}
