// The world is the same after a restart, after loading, and on every machine, member by member.
#include "code/dcb_pool.h"
#include "code/objects/carrying.h"
#include "code/objects/load_request.h"
#include "code/objects/mission_actions.h"
#include "code/objects/search.h"
#include "mission/events/events.h"
#include "mission/script/wac.h"
#include "server/host.h"
#include "session/saved_game.h"
#include "session/session.h"
#include "terrain/ground/scorches.h"
#include "tests/support/mission_text.h"
#include "tests/support/network_game.h"
#include "tests/support/world_record.h"

namespace {

// clang-format off
constexpr MayDiffer kAfterARestart[] = {
    {"los_wait", "counts frames, which the first picture began"},
    {"flicker*", "runs on"},
    {"random_state", "runs on"},
    {"parity", "runs on"},
    {"mines*", "lie as they fall"},
    {"think_timer", "palms rest as long as chance will", 64 * 3, "2:*"},
    {"gain*", "the eye has adapted to the light"},
    {"*output", "so the colours are a little brighter"},
    {"*color", "so the colours are a little brighter"},
};

constexpr MayDiffer kAfterLoading[] = {
    // He looks on a tick or two later.
    {"loc.pos.*", "moves on", 0x4000},
    {"loc.*", "turns on", 1 << 27},
    {"prev_loc*", "moves on"},
    {"mat*", "moves on"},
    {"vel*", "changes", 0x800},
    {"spin*", "turns on"},
    {"speed", "changes", 0x400},
    {"heading", "turns on", 1 << 24},
    {"aim_yaw", "turns on", 1 << 24},
    {"gun_*", "turns on", 256},
    {"ai->turret_place*", "turns on"},
    {"clock", "goes on", 1000},
    {"finish_tick", "goes on", 3},
    {"tick_counter", "goes on", 3},
    {"ticks", "goes on", 3},
    {"state_timer", "goes on", 3},
    {"think_timer", "goes on", 200},
    {"think_timer", "a bird has begun its next song", -1, "2:*Pine"},
    {"think_timer", "a bird has begun its next song", -1, "2:*Oak"},
    {"think_timer", "no marker thinks", -1, "3:*"},
    {"weapon_*", "sways before the camera"},

    // Worked out anew within moments.
    {"step_*", "the feet find their place"},
    {"z_step", "the feet find their place"},
    {"target_pitch", "the body lies as the ground does"},
    {"head_roll", "the body lies as the ground does"},
    {"aim_dip", "the weapon comes up"},
    {"interior_refs*", "his room is looked for again"},
    {"pair_*", "who is within reach is looked for again"},
    {"bumped", "eases back"},
    {"ai->rope*", "hangs from where it is"},
    {"gain*", "the eye adapts on"},
    {"support_count", "the ground is looked for again"},
    {"view_*", "eases back"},
    {"goal_point*", "follows from the orders"},
    {"detour*", "is looked for again"},
    {"last_mode", "follows from the orders"},
    {"fast_turn", "follows from the orders"},
    {"exit_slot", "follows from his seat"},
    {"holder_ticks", "follows from his seat"},
    {"look_*", "follows from where he looks"},
    {"crane_partner", "is looked for again"},
    {"wheel*", "springs settle"},
    {"mid_offset*", "springs settle"},
    {"*_ticks", "the wheels find the ground"},
    {"*ground", "the wheels find the ground"},
    {"bounces", "the wheels find the ground"},
    {"steer", "eases back"},
    {"lean_prev", "eases back"},
    {"bank_*", "eases back"},
    {"bow_high", "eases back"},
    {"tumble_ground", "eases back"},
    {"powered", "follows from its speed"},
    {"wheels_down", "follows from its height"},
    {"active_tick", "its next tick notes it"},
    {"flags", "its next tick keeps it awake", 0x40},
    {"ai->think_count", "it thinks again at once"},
    {"ai->sound_ticks", "it is heard again"},
    {"ai->*speed", "its next thought sets it"},
    {"ai->goal*", "its next thought sets it", 1 << 26},
    {"ai->target.distance", "it drives on", 0x10000},
    {"ai->target.heading", "it drives on", 1 << 26},
    {"ai->target.marker", "follows from its route"},

    // The program's own.
    {"los_wait", "counts frames"},
    {"flicker*", "runs on"},
    {"random_state", "runs on"},
    {"cloud_offsets*", "drift on"},
    {"loads_done", "counts them"},
    {"mines*", "lie as they fall"},
    {"fx_emitters*", "start anew"},
    {"*effect_barrel", "is noted with each shot"},
    {"*effect_point", "is noted with each shot"},
    {"chosen_slot", "is what he holds"},
    {"countdown", "the weapon is at rest"},
    {"status", "the weapon is at rest"},
    {"switch_ticks", "the weapon is at rest"},
};

constexpr MayDiffer kBetweenMachines[] = {
    {"*", "each player has his own", -1, "the player"},
    {"*", "each player has his own", -1, "slot*"},
    {"*", "only the host needs them", -1, "the events"},
    {"*", "only the host needs them", -1, "the script"},
    {"*", "only the host needs them", -1, "the counters"},
    {"*", "only the host needs them", -1, "group*"},
    {"flicker*", "each has its own"},
    {"random_state", "each has its own"},
    {"clock", "is told at the start", 0x40000},
    {"cloud_offsets*", "drift with each machine's time"},
    {"sun_moved", "drifts with each machine's time"},
    {"gain*", "each eye adapts by itself"},
    {"*output", "each eye adapts by itself"},
    {"*color", "each eye adapts by itself"},

    // Follows what the host says of it, which is rounded, and stands where it stood when he came.
    {"loc.pos.*", "is told in steps", 0x2000},
    {"loc.*", "is told in steps", 1 << 25},
    {"prev_loc*", "follows"},
    {"start_loc*", "only the host brings it back"},
    {"mat*", "follows"},
    {"vel*", "follows", 0x100},
    {"speed", "follows", 0x100},
    {"net_*", "only those who follow have it"},
    {"step_*", "follows"},
    {"z_step", "follows"},
    {"heading", "is told in steps", 1 << 25},
    {"aim_*", "is told in steps"},
    {"view_offset*", "follows"},
    {"hit_points", "of other players a share is told", 30, "0:*"},
    {"goal_point*", "only the host decides"},
    {"respawn*", "only the host decides"},
    {"placement_rec->a*", "only the host decides"},
    {"placement_rec->c*", "only the host decides"},
    {"placement_rec->fi*", "only the host decides"},
    {"placement_rec->h*", "only the host decides"},
    {"placement_rec->lock*", "only the host decides"},
    {"placement_rec->o*", "only the host decides"},
    {"placement_rec->patrol", "only the host decides"},
    {"placement_rec->s*", "only the host decides"},
    {"ai->*", "only the host decides"},
    {"look_*", "each decides for whom he sees"},
    {"*_timer", "each counts for itself"},
    {"*_ticks", "each counts for itself"},
    {"los_wait", "counts frames"},
    {"target_pitch", "is told in steps"},
    {"last_mode", "only the host decides"},
    {"support_count", "each looks at him in its own time"},
    {"cur_slot", "is his own"},
    {"weapon_rec", "is his own"},
    {"name", "is what each calls himself", -1, "0:*"},
    {"loadout", "is what each has chosen", -1, "0:*"},
    {"face_id", "is each machine's"},
    {"shadow_id", "is each machine's"},
    {"light", "is each machine's"},
    {"wheel*", "springs settle"},
    {"ground_z", "is measured by who drives"},
    {"spin*", "springs settle", 16},
    {"attacker_id", "only the host scores"},
    {"death_tick", "each counts for itself"},
    {"collapse_step", "the ruin is finished"},
    {"move_fn", "only the host holds him still", -1, "0:*"},
    {"pair_list", "is each machine's"},
};
// clang-format on

class Comparer : public ScriptedPlayer {
public:
    using ScriptedPlayer::ScriptedPlayer;

    // Everybody begins to think at the same tick, so the same tick shows the same.
    WorldRecord SoonAfterTheStart() {
        WaitUntil([] { return gameTick >= 40; });
        return RecordWorld();
    }

    bool Load() {
        Press(kKeyPause);
        Wait(4);
        Hold('1');
        const bool asked = WaitUntil([] { return LoadRequest.pending; }, 8);
        Release('1');
        return asked && WaitUntil([&] { return IsInMission() && !LoadRequest.pending; }, Seconds(10));
    }
};

void CompareRestartAndLoading(const std::string& mission) {
    Comparer player;
    ASSERT_TRUE(player.StartMission(mission));
    const WorldRecord first = player.SoonAfterTheStart();
    player.Wait(Seconds(20));
    ASSERT_TRUE(game_Save(1, "here"));
    const WorldRecord saved = RecordWorld();
    player.Wait(Seconds(5));
    ASSERT_TRUE(player.Load());
    EXPECT_EQ(WhatDiffers(saved, RecordWorld(), kAfterLoading), "") << "after loading";
    ASSERT_TRUE(player.RestartMission());
    EXPECT_EQ(WhatDiffers(first, player.SoonAfterTheStart(), kAfterARestart), "") << "after a restart";
}

PLAY(Worlds, OfRangeOneComeBack) { CompareRestartAndLoading("m1_range.bms"); }
PLAY(Worlds, OfBlackHarbourComeBack) { CompareRestartAndLoading("m6_harbour.bms"); }
PLAY(Worlds, OfTheRelayStationComeBack) { CompareRestartAndLoading("m3_relay.bms"); }
PLAY(Worlds, OfNightTideComeBack) { CompareRestartAndLoading("m5_tide.bms"); }
PLAY(Worlds, OfTheOreRoadComeBack) { CompareRestartAndLoading("m4_oreroad.bms"); }
PLAY(Worlds, OfTheDepotComeBack) { CompareRestartAndLoading("m2_depot.bms"); }

constexpr std::string_view kOutpost = R"(
name "The Outpost"
game coop
terrain isle1
weapon WPN_CARBINE
start 262 -770
start 262 -750
place "Galesworn Rifleman" 300 -700 side 2 key 10 blind
place "Galesworn Rifleman" 304 -700 side 2 key 11 blind
place "Scout Car" 268 -760 key 20
place "Troop Carrier" 230 -700 key 21
place Hut 330 -640 key 30
place Crate 280 -760 key 32
place Crate 282 -760 key 33
place "Dispatch Case" 284 -760 key 34)";

// What events, scripts and players change, each in a way that nothing else tells of.
void ChangeEverything(ScriptedPlayer& there) {
    const auto change = [](int key, int kind, int value, int second = 0) {
        mission_ApplyStateToObject(key, {kind, value, second});
    };
    change(10, 16, 1);     // he fights everybody
    change(10, 40, 1);     // stands still
    change(11, 43, 1);     // and he cannot be hurt
    change(21, 34, 1, 1);  // the rope comes out
    dcb_FindByKey(11)->hit_points -= 20;
    dcb_FindByKey(11)->flags2.Set(DcbFlag2::kBodyArmour);
    dcb_FindByKey(20)->team = 2;
    dcb_FindByKey(32)->flags.Set(DcbFlag::kHidden);
    dcb_FindByKey(33)->name = "the bait";
    dcb_PickUp(*dcb_FindByKey(34), there.Soldier());
    mission_TriggerObject(30);
}

void CompareHostAndGuest(bool comes_late) {
    const auto change = [](ScriptedPlayer& there) { ChangeEverything(there), there.Wait(Seconds(12)); };
    OtherMachine host;
    const uint16_t port =
        host.Do([](ScriptedPlayer& there) { return HostMission(there, kOutpost, SessionRole::kPlayingHost); });
    ASSERT_NE(port, 0);
    host.Do([](ScriptedPlayer& there) { there.Wait(Seconds(2)); });
    if (comes_late) host.Do(change);
    ScriptedPlayer guest;
    guest.company = &host;
    ASSERT_TRUE(JoinGame(guest, {kPlLoopback, port}) && EnterGame(guest)) << net_ReportConnectError();
    guest.Wait(Seconds(1));
    if (!comes_late) host.Do([](ScriptedPlayer& there) { ChangeEverything(there); });
    guest.Wait(Seconds(12));
    host.Do([](ScriptedPlayer&) { Server.halted = true; });
    guest.Wait(Seconds(3));

    FixedText<63> file = {};
    file = guest.Folder().Path() + "/host.txt";
    host.Do([](ScriptedPlayer&, FixedText<63> to) { WriteRecord(RecordWorld(), to.c_str()); }, file);
    EXPECT_EQ(WhatDiffers(ReadRecord(file.c_str()), RecordWorld(), kBetweenMachines), "");
    EXPECT_EQ(polytrn_Scorches().size(), 1u) << "the crater of the hut";
}

PLAY(Worlds, OfHostAndGuestAreOne) { CompareHostAndGuest(false); }
PLAY(Worlds, OfHostAndNewcomerAreOne) { CompareHostAndGuest(true); }

}  // namespace
