// tests/mission/script_commands_test.cpp
#include <set>

#include "ai/messages.h"
#include "characters/animation/actions.h"
#include "code/items/itemdef.h"
#include "code/objects/lifetime.h"
#include "core/bounded_writer.h"
#include "core/text/strings.h"
#include "effects/particle_system.h"
#include "effects/weather.h"
#include "mission/events/events.h"
#include "mission/groups.h"
#include "mission/script/command_table.h"
#include "mission/script/script_messages.h"
#include "mission/script/wac.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "session/game_record.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "tests/mission/stage.h"
#include "tests/support/armoury.h"
#include "tests/support/damage.h"
#include "weapons/rounds.h"

namespace {

using namespace std::string_view_literals;
using testing::HasSubstr;

struct Case {
    const char* line;
    int32_t result;
    bool (*effect)() = [] { return true; };
    void (*before)() = [] {};
};

constexpr auto kNoEffect = [] { return true; };

bool Said(const MsgList& list, std::string_view text) { return std::ranges::count(LinesOf(list), text) == 1; }

// Of the one round that flies.
std::optional<Placement> RoundInFlight() {
    for (const RoundSlot& round : rounds_GetTable()) {
        if (rounds_IsActive(round)) return round.loc;
    }
    return std::nullopt;
}

bool IsAbove(std::optional<Placement> round, FixVec3 least, FixVec3 most) {
    return round && round->pitch < -kQuarterTurn + 0x10000 && round->pos.x >= least.x && round->pos.x <= most.x &&
           round->pos.y >= least.y && round->pos.y <= most.y && round->pos.z >= least.z && round->pos.z <= most.z;
}

// Who has gone is nobody to the script, and not whoever comes into his place.
void GiveSlotToAnother(DCB& fallen, int32_t& known_as) {
    known_as = wac_ObjectValue(&fallen);
    dcb_Free(&fallen);
    ASSERT_EQ(dcb_Clone(Comrade()), &fallen);
}

// "a * 10 + b" shows two answers at once. The stage is in tests/mission/stage.h; it has run one pass.
const Case kCases[] = {
    {"past 1 + (before 1) + (ontick 1)", 2},
    {"IF [a] never THEN END IF elapse 9 AND previous AND chain 0 THEN reset a END", 1, SO(!WacState.if_fired[0])},
    {"eq 1 1 + (ne 1 1) + (lt 1 2) + (gt 1 2) + (le 2 2) + (ge 1 2) + (true 7) + (false 7)", 4},
    {"set V1 5 add V1 4 sub V1 2 inc V1 inc V1 dec V1 load V1 store V2", 8, SO(WacState.v[2] == 8)},
    {"random 0", 1},
    {"groupalive 2 + (groupdead 2) + (groupdead 9) + (groupdead 64)", 2},
    {"groupdead 1", 0, kNoEffect,
     GIVEN(NetGame.networked = true, MissionGroups[kPlayersGroup] = {})},  // before the first player has come
    {"dooropen 4", 0, kNoEffect, GIVEN(GateState() = PartState::kOpening)},
    {"dooropen 4", 1, kNoEffect, GIVEN(GateState() = PartState::kOpen)},
    {"event 0 + (event 1) + (event 2)", 1, kNoEffect, GIVEN(event_Frame())},
    {"SSNexists 11 + (SSNalive 11) + (SSNdead 11)", 2},
    {"SSNdead 11 + (SSNalive 11) + (SSNcritical 11)", 1, kNoEffect, GIVEN(Kill(Raider()))},
    {"SSNdead V3 + (SSNexists V3)", 0, kNoEffect, GIVEN(GiveSlotToAnother(Raider(), WacState.v[3]))},
    {"SSNwounded 11 + (SSNwounded 12) + (SSNcritical 11)", 1, kNoEffect,
     GIVEN(Raider().hit_points = 50, Comrade().hit_points = 51)},
    {"SSNcritical 11", 1, kNoEffect, GIVEN(Raider().hit_points = 20)},
    {"SSNride 20 + (SSNonSSN 11 20) + (SSNonSSN 12 20) + (SSNride 30)", 2, kNoEffect, GIVEN(Raider().parent = &Jeep())},
    {"SSNnearSSN 11 12 3 + (SSNnearSSN 11 12 2.9)", 1},
    {"SSNlosSSN 11 Player 10 + (SSNlosSSN 11 20 99) + (SSNlosSSN 11 12 9)", 2, kNoEffect,
     GIVEN(Comrade().loc.pos.z = -20 * kFixOne)},
    {"SSNseesSSN 11 Player 20 + (SSNseesSSN 12 Player 20)", 1},
    {"SSNLeadSSN2SSN 12 11 20 2 + (SSNLeadSSN2SSN 12 11 20 3)", 1},
    {"SSNarea 11 5 + (SSNarea 12 5) + (SSNarea3D 11 5) + (SSNarea 11 0)", 2},
    {"area 6 + (area3D 6) + (area 5)", 1},
    {"SSNloc 11 9 + (SSNloc 12 0) + (SSNloc 12 9)", 2},
    {"location 3 + (location 0) + (outside)", 2, kNoEffect, GIVEN(LocalPlayer.location_id = 3)},
    {"meride 20 + (meattached 20) + (medrive 20) + (meongun 20)", 3, kNoEffect,
     GIVEN(Seat(Player(), SeatKind::kGunner))},
    {"weaponfired 3 + (weaponfired 4)", 1, SO(!WacState.weapon_fired[3]), GIVEN(WacState.weapon_fired[3] = 1)},
    {"blockfire 3 7 + (blockfire 10 1)", 1, SO(WacState.weapon_blocked[3] == 1)},
    {"squadevent 6 + SquadWho", 43, SO(WacState.squad_timer[0] == 1), GIVEN(wac_PostSquadEvent(1, 42, 6, 2))},
    {"squadevent 6 squadclear squadevent 6", 0, kNoEffect,
     GIVEN(wac_PostSquadEvent(1, 42, 5, 2), wac_PostSquadEvent(1, 42, 6, 2))},

    {"SSNHP 11 7", 1, SO(Raider().hit_points == 7)},
    {"SSNADDHP 11 -500 + (SSNADDHP 12 -5)", 1, SO(Raider().hit_points == 0 && Comrade().hit_points == 95)},
    {"SSNADDHP Player 10", 0, SO(Player().hit_points == 160),
     GIVEN(GameRecord.difficulty = -1, Player().hit_points = 150)},  // the easy game gives him 200
    {"killSSN 11", 1, SO(Raider().hit_points == 0)},
    {"removeSSN 11 + (SSNexists 11)", 1, SO(!dcb_FindByKey(11))},
    {"hideSSN 11 hideSSN 12 unhideSSN 12", 1,
     SO(Raider().flags.Has(DcbFlag::kHidden) && !Comrade().flags.Has(DcbFlag::kHidden))},
    {"disableSSN 20 disableSSN 12 enableSSN 12", 1,
     SO(Jeep().flags.Has(DcbFlag::kDisabled) && !Comrade().flags.Has(DcbFlag::kDisabled))},
    {"holdSSN 11 holdSSN 12 unholdSSN 12", 1,
     SO(Raider().flags2.Has(DcbFlag2::kHoldsStill) && Comrade().flags2.Empty())},
    {"ssnguard 11 1", 1, SO(Raider().flags.Has(DcbFlag::kOnGuard))},
    {"SSNanim 11 sit anim sit", 0, SO(Raider().anim_request == 76 && Player().anim_request == 76)},
    {"forceanim sit", 0, SO(wac_ForcedAnim == 76 && Said(ConsoleLines, "force anim_sit"))},
    {"ssnturn 11 0 ssnturn 20 0", 1, SO(AsPerson(&Raider())->heading == kQuarterTurn)},
    {"ssnname 11 MOSS", 1, SO(Raider().name.view() == "Sergeant Moss")},
    {"ssnface 11 angry + (face happy)", 0},
    {"SSNSpawn 11 3", 1, SO(AsPerson(&Raider())->respawns == 3)},
    {"SSNMin 11 1 SSNAtt 11 2 SSNMax 11 3", 1,
     SO(Orders().close_range == 1 << 16 && Orders().fire_range == 2 << 16 && Orders().sight_range == 3 << 16)},
    {"setaccuracy 11 120 30", 1, SO(Orders().aim_error_new == 0 && Orders().aim_error == 70)},
    {"SSNtoWP 20 1 + (SSNtoWP 11 128)", 1, SO(Jeep().ai->target.member == 1 && Orders().order == 0)},
    {"ssnpspd 20 50 ssncspd 20 90", 1, SO(ai_MessageCount() == 2), GIVEN(ai_DropMessages(nullptr))},
    {"ssnrelease 11 + (ssnrelease 12)", 1, SO(!Raider().controlled && Orders().order == 0),
     GIVEN(Seat(Raider(), SeatKind::kPassenger), Orders().order = 4)},
    {"ssn2ssn 11 20", 1,
     SO(Orders().order == kOrderFollow && Orders().order_obj == &Jeep() && Orders().order_key == 20)},
    {"ssnuse 11", 0},
    {"teleSSN 30 7 + (teleSSN 11 8)", 1, SO(math_MatPosition(Object(30).mat) == Metres(300, -300, 10))},
    {"tele 20", 1, SO(Player().loc.pos == Jeep().loc.pos && Player().hit_points == 20000)},
    {"fall", 1, SO(Player().loc.pos.z == 510 * kFixOne)},

    {"GroupHP 2 9 GroupSpawn 2 4", 1,
     SO(Comrade().hit_points == 9 && AsPerson(&Comrade())->respawns == 4 && Jeep().hit_points == 500)},
    {"GroupMin 2 1 GroupAtt 2 2 GroupMax 2 3", 1,
     SO(Orders().close_range == 1 << 16 && Orders().fire_range == 2 << 16 && Orders().sight_range == 3 << 16)},
    {"Gsetaccuracy 2 10 30", 1, SO(Orders().aim_error_new == 90 && Orders().aim_error == 70)},
    {"GtoWP 2 1", 1, SO(Comrade().placement_rec->order == 1)},
    {"kill 2 kill 0", 0, SO(Comrade().hit_points == 0 && Player().hit_points == 100)},
    {"remove 3", 0, SO(!dcb_FindByKey(20))},
    {"teleport 2 7 teleport 0 7", 0,
     SO(Comrade().loc.pos == Metres(300, -300, 10) && Jeep().loc.pos != Comrade().loc.pos),
     GIVEN(Jeep().mission_group = 0)},
    {"opendoors 4", 1, SO(GateState() == PartState::kOpening)},
    {"closedoors 4", 1, SO(GateState() == PartState::kClosing), GIVEN(GateState() = PartState::kOpen)},
    {"Gkill pair", 0, SO(Raider().hit_points == 0 && Comrade().hit_points == 100),
     GIVEN(WacGroups.push_back({"pair", {1, kNoHandle}}))},
    {"Gremove pair", 0, SO(!dcb_FindByKey(11)), GIVEN(WacGroups.push_back({"pair", {1, 1}}))},
    {"GLOOP pair V1 = V1 * 10 + Item END V1 + (SSNseesSSN 11 Item 20)", 22, kNoEffect,
     GIVEN(WacGroups.push_back({"pair", {1, 2}}))},

    {"TOD 6:30", 1, SO(EnvDef.clock == 390 * 279620)},
    {"fogdist 1", 0, SO(EnvDef.fog_distance.target == 2 << 16 && EnvDef.fog_distance.step == 98 << 16)},
    {"movefog 5000 10", 0, SO(EnvDef.fog_distance.target == 720 << 16 && EnvDef.fog_distance.step == 1 << 16)},
    {"overcast 50 10", 0, SO(EnvDef.overcast.target == 32768 && EnvDef.overcast.step == 53)},
    {"rain 20 1 snow 200 69273666", 0,
     SO(weather_PrecipType == Precipitation::kSnow && EnvDef.weather.target == 65536)},
    {"rain 0 600", 0, SO(EnvDef.weather.step == 1), GIVEN(EnvDef.weather.current = 32768)},  // slow, but it ends
    {"sunfade 150 0", 0, SO(EnvDef.sun_fade.target == 0x640000)},
    {"fogtype 2 skyheight 9 skyspeed 3 fov 60", 0,
     SO(EnvDef.fog_type == 2 && EnvDef.sky_height.target == 9 && EnvDef.sky_speed.target == 3072 &&
        EnvDef.field_of_view.target == 60 << 16)},
    {"flash farflash quake 5", 1,
     SO(EnvDef.flash_countdown == 16 && EnvDef.far_flash_countdown == 32 && EnvDef.quake_ticks == 30)},
    {"colorfade 1 sun 0 0 62 lightning 1 2 3", 0,
     SO(EnvDef.light.step_limits[0] == 1 << 20 && EnvDef.lightning_color == 0x010203)},
    {"sky 0 0 1 ground 0 0 2 floor 0 0 3 ceiling 0 0 4 cloud 0 0 5 gain 0 0 6", 0,
     SO(EnvDef.sky.target == 1 && EnvDef.ambient.target == 2 && EnvDef.floor.target == 3 &&
        EnvDef.ceiling.target == 4 && EnvDef.cloud.target == 5 && EnvDef.gain.target == 6)},
    {"fog 1 0 0 skyfog 2 0 0", 0, SO(EnvDef.fog.target == 0x10000 && EnvDef.sky_fog.target == 0x20000)},
    {"fogcolor 1 0 0 skyfogcolor 2 0 0", 0, SO(EnvDef.fog.target == 0x10000 && EnvDef.sky_fog.target == 0x20000)},
    {"crash 1 2 3 4", 0, SO(EnvDef.sky_fog.target == 0x010203)},

    {"ammo2tgt shell 7", 0, SO(RoundInFlight() == (Placement{Metres(300, -300, 10)}))},
    {"ammo2tgt shell 8 + (ammoarea shell 4)", 2, SO(!RoundInFlight())},
    {"ammoarea shell 6", 0, SO(IsAbove(RoundInFlight(), Metres(90, -120, 210), Metres(110, -108, 260)))},
    {"ammorain shell", 0, SO(IsAbove(RoundInFlight(), Metres(75, -135, 210), Metres(125, -85, 210)))},
    {"fx2tgt smoke 7 + (fx2tgt smoke 8) + (fxrain smoke) + (targetfx 7)", 1, kNoEffect,
     GIVEN(NetGame.has_local_player = false)},
    {"sound2tgt bang 7 + (sound2tgt bang 8) + (SS2SSN bang 11) + (sound bang 5 90)", 2, kNoEffect,
     GIVEN(NetGame.has_local_player = false)},
    {"wave \"none.wav\" + (SSNwave 11 \"none.wav\" 5) + (SSNradio 11 \"../x.wav\") + (waveready) + (music 5)", 3},
    {"text \"Hello\" text# \"Left:\" 3", 1, SO(Said(ChatLines, "Hello") && Said(ChatLines, "Left: 3"))},
    {"consol \"Hello\" consol# \"Left:\" 3", 1, SO(Said(ConsoleLines, "Hello") && Said(ConsoleLines, "Left: 3"))},
    {"win 1", 1, SO(MissionRun.result == MissionResult::kWon)},
    {"lose 1", 1, SO(MissionRun.result == MissionResult::kLost)},
    {"lose 3", 0, SO(!Server.mission_ended)},
    {"Help", 1, SO(Said(ConsoleLines, "Current events.xml file saved"))},
};

// With a round "shell".
struct ArmedStage : SmallWorld {
    ArmedStage() {
        LoadFlatGround();
        PutText("ammo.def", "ammo default\nend\nammo AMMO_SHELL\nvelocity 100\nmax_age 10\nend");
        PutText("weapon.def", "");
        EXPECT_TRUE(LoadArmoury());
    }

    void Begin() const {
        GameRecord.difficulty = 0;
        Start(StageWith("when always do variable 9 = 1\nwhen group 2 dead do win"));
        rounds_Init();
        EnvDef = {.fog_distance = {100 << 16}, .max_fog_distance = 720 << 16};
        NetGame.has_local_player = true;
        NetGame.networked = false;
    }

    ArmouryScope armoury;
};

TEST(ScriptCommands, EachAnswersAndActs) {
    const ArmedStage world;
    std::set<const WacCommand*> tried;
    for (const Case& c : kCases) {
        world.Begin();
        c.before();
        wac_RunConsoleLine(c.line);
        EXPECT_EQ(WacNames.error, "") << c.line;
        EXPECT_EQ(WacCells.result, c.result) << c.line;
        EXPECT_TRUE(c.effect()) << c.line;

        std::string words = c.line;
        std::erase_if(words, [](char letter) { return letter == '(' || letter == ')'; });
        for (const std::string& word : str_SplitArgs(words)) tried.insert(wac_FindCommand(word));
    }
    for (const WacCommand& command : wac_Commands())
        EXPECT_TRUE(tried.contains(&command)) << command.name << " has no case";
}

TEST(ScriptCommands, EachTakesAnyNumberForAnyArgument) {
    const ArmedStage world;
    for (const WacCommand& command : wac_Commands()) {
        world.Begin();
        for (const int32_t odd : {0, -1, 64, 300, 0x1000, 0x2000, 0x3000, 0x4FFF, 0xFFFF, INT32_MAX, INT32_MIN}) {
            for (const int32_t first : {1, odd}) {
                int32_t variable = odd;
                command.routine({{first, odd, odd, odd}, "%s%n", &variable});
            }
        }
    }
}

TEST(ScriptCommands, TravelAsTheirRowAndArguments) {
    const ArmedStage world;
    world.Begin();
    std::array<uint8_t, 64> buffer;
    BoundedWriter out(buffer);
    wac_WriteCommand(out, *wac_FindCommand("SSNwave"), {{wac_ObjectValue(&Jeep()), 0, 7}, "abc"});
    EXPECT_EQ(AsText(out.Written()),
              "\x34\0\0\x10"
              "abc\0\x07\0\0\0"sv);
}

TEST(ScriptCommands, AClientRunsThoseThatAreNetworkedAndNoOthers) {
    const ArmedStage world;
    world.Begin();
    const auto receive = [](std::string_view message) { return wac_ClientCommand(AsBytes(message)); };
    EXPECT_EQ(receive("\x27\0Twice\0"sv), 0);  // the host has shown it already
    NetGame.networked = true;
    NetGame.is_host = false;

    receive("\x63\0Left:\0\x07\0\0\0"sv);
    receive("\x63\0Cut"sv);
    EXPECT_THAT(LinesOf(ChatLines), testing::ElementsAre("Left: 7", "Cut 0"));
    EXPECT_EQ(receive("\x29\0\0\x10"sv), 1);
    EXPECT_TRUE(Jeep().flags.Has(DcbFlag::kHidden));
    receive("\x1D\0\x02\0\0\0"sv);
    EXPECT_EQ(Raider().hit_points, 100);

    for (size_t row = 0; row < wac_Commands().size(); ++row) {
        if (!wac_Commands()[row].networked) continue;
        Bytes message = {static_cast<uint8_t>(row), 0, 1, 0, 7, 0, 0, 0, 1, 0, 0, 0, 1, 0};
        ForEachDamage(message, wac_ClientCommand);
        message.insert(message.begin() + 2, 300, 'x');
        wac_ClientCommand(message);
    }
}

TEST(ScriptCommands, HelpWritesAScriptOfCommentsAndAnEventList) {
    const SmallWorld world;
    world.Start(kStage, "IF never THEN Help END");
    EXPECT_THAT(world.Read("help.wac"), testing::AllOf(HasSubstr("//   SSNnearSSN (ssn, ssn, distance)\r\n"),
                                                       HasSubstr("//   flash ()\r\n"), HasSubstr("()+-*/%^\r\n")));
    const std::string events = world.Read("events.xml");
    for (const char* entry :
         {R"(  <ACTION id="238028"><NAME>win</NAME><FORMAT>win %1</FORMAT><WAC>win(number)</WAC></ACTION>)",
          R"(<CONDITION id="91998432"><NAME>SSNnearSSN</NAME><FORMAT>SSNnearSSN %1, %2, %3<)",
          R"("9834763"><NAME>text#<)", R"("1603520718"><NAME>SSNtoWP<)", R"("76650424"><NAME>never<)"})
        EXPECT_THAT(events, HasSubstr(entry));
    EXPECT_EQ(std::system("xmllint --noout events.xml"), 0);

    world.Start(kStage, "RUN help");
    EXPECT_EQ(WacNames.error, "");
}

}  // namespace
