// What the lines of scripts and the phrases of events do to the world that the player is in. Each runs by itself, and a
// moment later its effect must be there.
#include "ai/ai_record.h"
#include "audio/music.h"
#include "characters/animation/actions.h"
#include "code/classes/anim_states.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/search.h"
#include "core/math/geometry.h"
#include "mission/events/events.h"
#include "mission/placement_rec.h"
#include "mission/script/values.h"
#include "mission/script/wac.h"
#include "render/lights/lights.h"
#include "session/messages.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/time_of_day.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"

namespace {

std::map<int, FixVec3> g_before;  // where every object stood when the line ran

DCB& Thing(int key) {
    DCB* thing = dcb_FindByKey(key);
    if (!thing) throw std::runtime_error("there is no object " + std::to_string(key));
    return *thing;
}
double Moved(int key) { return math_Distance(Thing(key).loc.pos, g_before.at(key)) / 65536.0; }
double MetresTo(int key, FixVec3 place) { return math_FlatLength(Thing(key).loc.pos - place) / 65536.0; }
bool IsDead(int key) { return Thing(key).flags.Has(DcbFlag::kDead); }
bool IsHurt(int key) { return Thing(key).hit_points < Thing(key).def->hit_points; }
DCB& Me() { return *LocalPlayer.dcb; }

void NotePlaces() {
    g_before.clear();
    for (const PoolId pool : kAllPools) {
        for (const DCB& object : dcb_Objects(pool)) g_before.emplace(object.ssn, object.loc.pos);
    }
}

// What the one street light gives.
float StreetLight() {
    for (const WorldLight& light : light_Records()) {
        if (light.animator && math_FlatLength(light.position - Thing(30).loc.pos) < 4 * kFixOne)
            return light_CurrentColor(light).x;
    }
    return -1;
}

// By the shift of its channel.
bool IsMostly(const EnvColor& color, int shift) {
    const Argb others = color.output & 0xFFFFFF & ~(255u << shift);
    return (color.output >> shift & 255) > 30 && others == 0;
}

struct Case {
    std::string line;
    double seconds;  // until the effect must be there
    bool (*shows)();
};
#define SO(...) [] { return static_cast<bool>(__VA_ARGS__); }

class Director : public ScriptedPlayer {
public:
    void Begin(const std::string& mission, const std::string& script = "") {
        PutMission(Folder(), "lines", "        terrain isle1\n        hour 10" + mission, script);
        ASSERT_TRUE(StartMission("lines.bms"));
        Wait(Seconds(2));
        Picture("lines");
    }

    void RunLines(const std::vector<Case>& cases) {
        for (const Case& c : cases) {
            NotePlaces();
            wac_RunConsoleLine(c.line);
            EXPECT_EQ(WacNames.error, "") << c.line;
            Wait(Seconds(c.seconds));
            EXPECT_TRUE(c.shows()) << c.line;
        }
    }
};

}  // namespace

// Each soldier is there for one line. The raiders see 5 m until a line opens their eyes.
PLAY(MissionLines, TheScriptOrdersSoldiersAbout) {
    Director player;
    player.Begin(R"(
        text Names MOSS "Sergeant Moss"
        weapon WPN_CARBINE
        start 264 -680
        marker field 290 -640 heading 90
        route beat 240 -640, 300 -640
        route lane once 264 -620 radius 3
        place "Guard Rifleman" 244 -660 side 1 key 1 blind
        place "Guard Rifleman" 247 -660 side 1 key 2 blind
        place "Guard Rifleman" 250 -660 side 1 key 3 blind
        place "Guard Rifleman" 253 -660 side 1 key 4 blind route beat
        place "Guard Rifleman" 256 -660 side 1 key 5 blind
        place "Guard Rifleman" 259 -660 side 1 key 6 blind
        place "Guard Rifleman" 262 -660 side 1 key 7 blind
        place "Guard Rifleman" 265 -660 side 1 key 8 blind
        place "Guard Rifleman" 268 -660 side 1 key 9 blind
        place "Guard Rifleman" 271 -660 side 1 key 10 blind group 10
        place "Guard Rifleman" 274 -660 side 1 key 11 blind group 11
        place "Guard Rifleman" 277 -660 side 1 key 12 blind group 12
        place "Guard Rifleman" 280 -660 side 1 key 13 blind group 13
        place "Guard Rifleman" 283 -660 side 1 key 14 blind
        place "Guard Rifleman" 600 -300 side 1 key 15 blind
        place "Guard Rifleman" 620 -300 side 1 key 16 blind group 16
        place "Guard Rifleman"     200 -660 side 1 key 20 blind
        place "Galesworn Rifleman" 200 -630 side 2 key 21 sight 5 fires 5 closes 5 accuracy 0 heading 180
        place "Guard Rifleman"     180 -660 side 1 key 22 blind
        place "Galesworn Rifleman" 180 -630 side 2 key 23 sight 5 fires 5 closes 5 accuracy 0 heading 180 group 23)");
    player.RunLines({
        {"killSSN 1", 2, SO(IsDead(1))},
        {"SSNHP 2 0", 2, SO(IsDead(2))},
        {"SSNADDHP 3 -500", 2, SO(IsDead(3))},
        {"holdSSN 4", 3, SO(Moved(4) < 1.2)},
        {"unholdSSN 4", 3, SO(Moved(4) > 2)},
        {"ssnguard 4 1", 3, SO(Moved(4) < 1.2)},
        {"ssnguard 4 0", 3, SO(Moved(4) > 2)},
        {"SSNtoWP 5 2", 3, SO(Moved(5) > 2)},
        {"ssnturn 6 90", 3, SO(math_AngleBetween(Thing(6).loc.yaw, 0) < math_Degrees(10))},
        {"SSNanim 7 emote_1", 1, SO(Thing(7).anim_request == kAnimEmote)},
        {"ssnname 7 MOSS", 0.1, SO(Thing(7).name.view() == "Sergeant Moss")},
        {"ssn2ssn 8 9 SSNtoWP 9 2", 4, SO(Moved(8) > 2)},
        {"teleSSN 9 1", 1, SO(MetresTo(9, Metres(290, -640)) < 3)},
        {"teleport 10 1", 1, SO(MetresTo(10, Metres(290, -640)) < 3)},
        {"kill 11", 2, SO(IsDead(11))},
        {"remove 12", 1, SO(!dcb_FindByKey(12))},
        {"GtoWP 13 2", 3, SO(Moved(13) > 2)},
        {"GroupHP 13 0", 2, SO(IsDead(13))},
        {"removeSSN 14", 1, SO(!dcb_FindByKey(14))},
        {"forceanim emote_1", 1, SO(Thing(8).anim_request == kAnimEmote)},
        {"forceanim reset", 4, SO(Thing(8).anim_request != kAnimEmote)},
        {"anim emote_1", 0.5, SO(Me().anim_request == kAnimEmote)},
        {"TOD 23:00", 1, SO(EnvDef.moon_is_light)},

        {"hideSSN 20 SSNMax 21 90 SSNAtt 21 80 SSNMin 21 70 setaccuracy 21 100 100", 8, SO(!IsHurt(20))},
        {"unhideSSN 20", 8, SO(IsHurt(20))},
        {"GroupMax 23 90 GroupAtt 23 80 GroupMin 23 70 Gsetaccuracy 23 100 100", 8, SO(IsHurt(22))},
        {"SSNSpawn 15 1 GroupSpawn 16 1 killSSN 15 kill 16 killSSN 21 kill 23", 4, SO(IsDead(15) && IsDead(16))},
        {"consol \"He comes back.\"", 25, SO(!IsDead(15) && !IsDead(16))},
    });
}

PLAY(MissionLines, TheScriptDrivesVehiclesAndOpensDoors) {
    Director player;
    player.Begin(R"(
        start 264 -690
        route lane once 264 -620 radius 8
        place "Scout Car" 250 -670 side 1 key 20
        place "Scout Car" 280 -670 side 1 key 22
        place "Yard Gate" 264 -650 group 4 key 30
        place "Guard Rifleman" 254 -672 side 1 key 21 blind)");
    player.RunLines({
        {"ssn2ssn 21 20 ssnuse 21", 1, SO(Thing(21).controlled == &Thing(20))},
        {"SSNtoWP 20 1", 4, SO(Moved(20) > 8)},
        {"disableSSN 20", 4, SO(true)},
        {"V5 = (SSNride 20) + (SSNonSSN 21 20) + (SSNride 22)", 2, SO(Moved(20) < 0.5 && WacState.v[5] == 2)},
        {"enableSSN 20", 4, SO(Moved(20) > 4)},
        {"ssnrelease 21", 2, SO(!Thing(21).controlled)},
        {"killSSN 22", 2, SO(IsDead(22))},
        {"opendoors 4", 3, SO(animstate_OfDoor(Thing(30), 0)->state == PartState::kOpen)},
        {"dooropen 4 closedoors 4", 3, SO(animstate_OfDoor(Thing(30), 0)->state == PartState::kClosed)},
        {"tele 20", 1, SO(MetresTo(20, Me().loc.pos) < 3)},
        {"fall", 3, SO(Me().flags.Has(DcbFlag::kAirborne) && Me().loc.pos.z > 100 * kFixOne)},
    });
}

// The environment has no times of day, whose colours would win over the script's.
PLAY(MissionLines, TheScriptRulesTheWeatherAndTheLight) {
    Director player;
    player.Folder().PutText("plain.env",
                            "sun_rgb 100 100 100\nsky_rgb 60 60 60\nambient_rgb 40 40 40\nfog_rgb 90 90 90\n");
    player.Begin(R"(
        environment plain
        start 264 -690 indestructible
        marker field 264 -660 above 20 pitch -90
        place "Guard Rifleman" 264 -660 side 1 key 1 blind
        place "Guard Rifleman" 300 -660 side 1 key 2 blind
        area 5 298 -662 302 -658)");
    player.RunLines({
        {"fogdist 100M", 4, SO(std::abs(env_FogDistance(false) - 100 * kFixOne) < 2 * kFixOne)},
        {"movefog 300M 2", 4, SO(std::abs(env_FogDistance(false) - 300 * kFixOne) < 4 * kFixOne)},
        {"overcast 100 1", 4, SO(env_FogDistance(false) < 160 * kFixOne)},
        {"overcast 0 1 snow 100 1 fogdist 900M", 4, SO(EnvDef.weather.current > 0xF000)},
        {"colorfade 1 sky 0 0 120 ground 0 120 0 sun 120 0 0", 2,
         SO(IsMostly(EnvDef.sky, 0) && IsMostly(EnvDef.ambient, 8) && IsMostly(EnvDef.light, 16))},
        {"fog 120 0 0 skyfog 0 120 0 cloud 0 0 120", 2,
         SO(IsMostly(EnvDef.fog, 16) && IsMostly(EnvDef.sky_fog, 8) && IsMostly(EnvDef.cloud, 0))},
        {"fogcolor 0 0 120 skyfogcolor 120 0 0", 2, SO(IsMostly(EnvDef.fog, 0) && IsMostly(EnvDef.sky_fog, 16))},
        {"crash 0 0 120 0 floor 120 0 0 ceiling 120 0 0", 2,
         SO(IsMostly(EnvDef.sky_fog, 0) && (EnvDef.base_color & 0xFFFF) == 0)},
        {"lightning 255 0 0 flash", 0.18, SO((EnvDef.sky.output >> 16 & 255) > 60)},
        {"farflash", 0.1, SO((EnvDef.sky.output >> 16 & 255) > 0)},
        {"autogain = 0 gain 8 8 8", 3, SO((EnvDef.sky.output & 255) < 40)},
        {"sunfade 100 1", 4, SO(EnvDef.sun_fade.current > 95 * kFixOne)},
        {"skyheight 6553600 skyspeed 300 fogtype 2", 1,
         SO(EnvDef.sky_height.current < 110 * kFixOne && EnvDef.sky_speed.current > 290 * 1024)},
        {"quake 10", 0.5, SO(Moved(10000) > 0)},
        {"ammo2tgt ARTYRND 1", 2, SO(IsDead(1))},
        {"ammoarea ARTYRND 5", 8, SO(IsDead(2))},
        {"ammorain ARTYRND", 1, SO(rounds_CountActive() > 0)},
    });
}

// A text for each thing that the script notices, in the order in which it happens.
PLAY(MissionLines, TheScriptNoticesWhatThePlayerDoes) {
    Director player;
    player.Begin(R"(
        weapon WPN_CARBINE
        start 264 -690
        area 6 260 -694 268 -686
        area 7 260 -694 268 -686 heights 5 30
        zone location 9 256 -698 272 -682
        place "Scout Car" 264 -670 key 20
        place "Guard Medic" 240 -690 side 1 key 1 blind
        when variable 9 = 1 do variable 9 + 1)",
                 R"(
        IF [start] past 2 AND before 60 AND never THEN text "start" END
        IF previous AND chain 2 THEN text "two seconds later" END
        IF location 9 AND area 6 AND outside AND SSNloc Player 9 AND SSNarea Player 6 ENTER text "in place" END
        IF area3D 7 AND SSNarea3D Player 7 AND SSNexists 1 AND SSNLeadSSN2SSN Player 1 20 5M ENTER text "ahead" END
        IF waveready AND eq 1 1 AND ne 1 2 AND lt 1 2 AND gt 2 1 AND le 1 1 AND ge 1 1 AND true 1 AND false 0 ENTER
            set V4 5 add V4 4 sub V4 2 load V4 store V6 text# "sum" V6 consol# "sum" V6 END
        IF weaponfired 3 ENTER text "a shot" V9 = 1 END
        IF event 0 ENTER text "an event" END
        IF SSNlosSSN Player 1 40M AND SSNseesSSN Player 1 40M ENTER text "in sight" END
        IF SSNwounded 1 AND SSNcritical 1 == 0 ENTER text "wounded" END
        IF medrive 20 AND meattached 20 AND meride 20 AND NOT meongun 20 ENTER text "at the wheel" END)");
    const auto told = [](const char* text) {
        return [text] {
            return std::ranges::any_of(ChatLines.history,
                                       [&](const MsgLine& line) { return line.text.view() == text; });
        };
    };
    const auto hears = [&](const char* text) { EXPECT_TRUE(player.WaitUntil(told(text), Seconds(6), 8)) << text; };
    hears("in place");
    hears("ahead");
    hears("sum 7");
    hears("start");
    hears("two seconds later");

    const int loaded = Me().cur_slot->clip_rounds;
    wac_RunConsoleLine("blockfire 3 1");
    player.Click();
    player.Wait(20);
    EXPECT_EQ(Me().cur_slot->clip_rounds, loaded) << "the script forbids it";
    wac_RunConsoleLine("blockfire 3 0");
    player.Click();
    player.Wait(20);
    EXPECT_LT(Me().cur_slot->clip_rounds, loaded);
    hears("a shot");
    hears("an event");

    EXPECT_FALSE(told("in sight")());
    player.AimAt(Thing(1).loc.pos);
    hears("in sight");
    wac_RunConsoleLine("SSNADDHP 1 -45");
    hears("wounded");

    const auto sees_forty_degrees = [] { return math_Abs(EnvDef.field_of_view.current - 40 * kFixOne) < kFixOne; };
    wac_RunConsoleLine("fov 40");
    ASSERT_TRUE(player.WalkTo(Metres(264, -673), 1));
    player.Wait(Seconds(2));
    EXPECT_TRUE(sees_forty_degrees());
    player.AimAt(Thing(20).loc.pos);
    player.Press('G');
    player.Press('1', kKeyCtrl);
    hears("at the wheel");
    wac_RunConsoleLine("seatbelt = 1");
    player.Press('G');
    player.Wait(Seconds(1));
    EXPECT_TRUE(Me().controlled) << "his belt is fast";
    EXPECT_TRUE(sees_forty_degrees());
    wac_RunConsoleLine("M5 = 3 Help");
    EXPECT_EQ(music_GetVar(5), 3);
    EXPECT_TRUE(std::filesystem::exists("help.wac"));
}

// Only projects have groups of their own.
PLAY(MissionLines, TheScriptGoesThroughAProjectsGroups) {
    constexpr std::string_view kMan =
        R"(<AI><ID>%</ID><TYPE_ID>5103</TYPE_ID><TEAM>1</TEAM><ATTRIBUTES>BLIND</ATTRIBUTES>
        <POSITION><X>66%</X><Z>264</Z></POSITION></AI>)";
    std::string people;
    for (const char key : {'1', '2', '3', '4'}) {
        for (const char letter : kMan) people += letter == '%' ? key : letter;
    }
    ScriptedPlayer player;
    player.Folder().PutText("lines.npj", R"(<VELD_PROJECT>
        <TERRAIN><TERRAIN_FILE>isle1</TERRAIN_FILE><ENVIRONMENT_FILE>isle1</ENVIRONMENT_FILE></TERRAIN>
        <MARKER><TYPE_ID>5305</TYPE_ID><TEAM>1</TEAM><POSITION><X>690</X><Z>264</Z></POSITION></MARKER>)" +
                                             people + R"(
        <GROUP><NAME>pair</NAME><MEMBERS>1 2</MEMBERS></GROUP>
        <GROUP><NAME>rest</NAME><MEMBERS>3 4</MEMBERS></GROUP>
        </VELD_PROJECT>)");
    player.Folder().PutText("lines.wac", "IF ontick 3 THEN GLOOP pair SSNHP Item 7 END Gremove rest END");
    ASSERT_TRUE(player.StartMission("lines.npj"));
    EXPECT_TRUE(player.WaitUntil([] { return !dcb_FindByKey(3) && !dcb_FindByKey(4); }, Seconds(6), 8));
    EXPECT_TRUE(Thing(1).hit_points == 7 && Thing(2).hit_points == 7);
    wac_RunConsoleLine("Gkill pair");
    player.Wait(Seconds(1));
    EXPECT_TRUE(IsDead(1) && IsDead(2));
}

PLAY(MissionLines, EventsActOnSoldiersAndThings) {
    const std::vector<Case> cases = {
        {"set object 3 frozen on", 3, SO(Moved(3) < 0.1)},
        {"set object 3 frozen off", 3, SO(Moved(3) > 2)},
        {"set object 3 guard on", 3, SO(Moved(3) < 1.2)},
        {"send object 4 along beat from 1", 3, SO(Thing(4).loc.pos.x > g_before.at(4).x + 2 * kFixOne)},
        {"set object 5 side 2", 12, SO(Thing(5).hit_points < Thing(5).def->hit_points)},
        {"move object 7 to field", 1, SO(MetresTo(7, Metres(300, -640)) < 2)},
        {"put object 8 into group 12, destroy group 12", 2, SO(IsDead(8))},
        {"lights 0 off", 1, SO(StreetLight() == 0)},
        {"lights 0 on", 1, SO(StreetLight() > 0)},
        {"set object 20 speed 4, set object 20 patrolling", 4, SO(Moved(20) > 1 && Moved(20) < 7)},
        {"set object 20 speed 40", 4, SO(Moved(20) > 10)},
        {"set side 1 in yard frozen on, send object 9 along beat", 3, SO(Moved(9) < 0.1)},
        {"set object 1 berserk on", 12, SO(Thing(2).hit_points < Thing(2).def->hit_points)},
        {"open group 5", 3, SO(animstate_OfDoor(Thing(31), 0)->state == PartState::kOpen)},
        {"close group 5", 3, SO(animstate_OfDoor(Thing(31), 0)->state == PartState::kClosed)},
        {"set object 11 alert green", 0.5, SO(Thing(11).placement_rec->alert == kAlertGreen)},
        {"set side 2 in pen frozen on, send object 12 along beat", 3, SO(Moved(12) < 0.1)},
        {"board object 13", 1, SO(Thing(13).controlled == &Thing(32))},
        {"variable 98 - 5", 0.5, SO(WacState.v[98] == -5)},
        {"variable 97 = 1", 0.5, SO(WacState.v[96] == 1)},
        {"rearm again", 0.5, SO(WacState.v[96] == 2)},
        {"show farm", 0.5, SO(MissionEvents.wins_shown == 2)},
        {"hide farm", 0.5, SO(MissionEvents.wins_shown == 0)},
        {"variable 95 = 1", 0.5, SO(WacState.v[94] == 1)},
        {"forget progress of object 4, rearm arrived", 0.5, SO(WacState.v[94] == 1)},
    };
    std::string events;
    for (size_t i = 0; i < cases.size(); ++i)
        events += "\n        when variable 99 = " + std::to_string(i + 1) + " do " + cases[i].line;

    Director player;
    player.Begin(R"(
        start 264 -700
        marker field 300 -640
        route beat 240 -640, 300 -640
        route lane 330 -600 radius 8, 330 -700 radius 8
        place "Street Light" 264 -690 key 30
        place "Guard Rifleman" 220 -660 side 1 key 1 accuracy 95
        place "Guard Rifleman" 220 -645 side 1 key 2
        place "Guard Rifleman" 250 -650 side 1 key 3 route beat
        place "Guard Rifleman" 264 -640 side 1 key 4
        place "Guard Rifleman" 300 -680 side 1 key 5
        place "Guard Rifleman" 300 -665 side 1 key 6 accuracy 95
        place "Guard Rifleman" 270 -680 side 1 key 7
        place "Guard Rifleman" 275 -680 side 1 key 8
        place "Guard Rifleman" 280 -700 side 1 key 9 blind
        place "Ore Train" 330 -690 heading 0 side 1 key 20 route lane
        place "Yard Gate" 200 -680 group 5 key 31
        place "Scout Car" 200 -700 side 1 key 32
        place "Guard Rifleman"     290 -700 side 1 key 11 blind alert red
        place "Galesworn Rifleman" 180 -720 side 2 key 12 blind
        place "Guard Rifleman"     203 -700 side 1 key 13 blind
        area yard 278 -702 282 -698
        area pen  178 -722 182 -718
        objective farm "Take the farm" "The farm is ours."
        event again when variable 97 = 1 do variable 96 + 1
        event arrived when variable 95 = 1 and object 4 reached beat point 1 do variable 94 + 1)" +
                     events,
                 "IF ontick 2 THEN ssn2ssn 13 32 holdSSN 13 END");
    for (size_t i = 0; i < cases.size(); ++i) {
        NotePlaces();
        WacState.v[99] = static_cast<int32_t>(i + 1);
        player.Wait(Seconds(cases[i].seconds));
        EXPECT_TRUE(cases[i].shows()) << cases[i].line;
    }
}

PLAY(MissionLines, EventsTellATankWhomToFightAndHowFast) {
    Director player;
    player.Begin(R"(
        start 264 -720 indestructible
        route up 264 -690, 264 -600
        place "Galesworn Tank" 264 -690 heading 0 side 2 key 40 ai tank route up
        place "Scout Car" 285 -600 side 1 key 41 indestructible
        place "Scout Car" 240 -560 side 1 key 42 indestructible
        when always do set object 40 patrolling
        when variable 1 = 41 do set object 40 target object 41
        when variable 1 = 42 do set object 40 target object 42
        when variable 2 = 1 do set object 40 combat_speed 10)");
    const AiRecord& tank = *Thing(40).ai;
    ASSERT_TRUE(player.WaitUntil([&] { return tank.enemy; }, Seconds(5)));
    const int other = tank.enemy == &Thing(41) ? 42 : 41;
    WacState.v[1] = other;
    EXPECT_TRUE(player.WaitUntil([&] { return tank.enemy == &Thing(other); }, Seconds(8)));

    const auto covers = [&] {
        NotePlaces();
        player.Wait(Seconds(1));
        return Moved(40);
    };
    ASSERT_TRUE(player.WaitUntil([&] { return covers() > 5; }, Seconds(10)));
    WacState.v[2] = 1;
    player.Wait(Seconds(3));
    EXPECT_NEAR(covers(), 10 / 3.6, 0.5);
}

// In the order in which the player brings them about.
PLAY(MissionLines, EventsNoticeWhatHappens) {
    const std::pair<const char*, std::function<void(ScriptedPlayer&)>> cases[] = {
        {"playing alone and variable 1 >= 0 and variable 1 <= 0 and dialog 1 silent and crew unharmed", {}},
        {"player has line to crate within 30 and not player sees crate within 30", {}},
        {"player sees crate within 30", [](ScriptedPlayer& player) { player.AimAt(Thing(2).loc.pos); }},
        {"player damaged mate and player damaged crew and not mate unharmed and mate lost 1",
         [](ScriptedPlayer& player) {
             player.Click(Button::kRight);
             for (int shots = 0; shots < 9 && !IsHurt(1); ++shots) {
                 player.AimAt(Thing(1).loc.pos - Metres(0, 0, 0.3));
                 player.Click();
                 player.Wait(12);
             }
         }},
        {"crew rides cars", [](ScriptedPlayer&) { wac_RunConsoleLine("ssn2ssn 3 4 ssnuse 3"); }},
        {"player outside for 2", [](ScriptedPlayer& player) { player.WalkTo(Metres(264, -704)); }},
        {"reinforcements under way", [](ScriptedPlayer&) { WacState.v[9] = 1; }},
    };
    std::string events;
    for (size_t i = 0; i < std::size(cases); ++i)
        events += std::string("\n        when ") + cases[i].first + " do variable " + std::to_string(50 + i) + " + 1";

    Director player;
    player.Begin(R"(
        weapon WPN_CARBINE
        start 264 -690
        marker field 290 -660
        dialog 1 call "Nobody speaks."
        area ground 250 -700 290 -640 boundary
        place "Galesworn Rifleman" 264 -680 side 2 group crew as mate key 1 blind
        place Crate 250 -690 as crate key 2
        place "Guard Rifleman" 280 -680 side 1 group crew key 3 blind
        place "Scout Car" 284 -676 side 1 group cars key 4
        when variable 9 = 1 do paradrop for mate at field)" +
                 events);
    for (size_t i = 0; i < std::size(cases); ++i) {
        const int32_t& noticed = WacState.v[50 + i];
        if (cases[i].second) {
            EXPECT_EQ(noticed, 0) << cases[i].first;
            cases[i].second(player);
        }
        EXPECT_TRUE(player.WaitUntil([&] { return noticed == 1; }, Seconds(6), 4)) << cases[i].first;
    }
}
