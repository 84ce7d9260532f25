// tests/mission/events_test.cpp
#include "mission/events/events.h"

#include <cstring>

#include "ai/messages.h"
#include "code/ammo/ammodef.h"
#include "hud/context.h"
#include "hud/hud.h"
#include "mission/areas.h"
#include "mission/dialogs.h"
#include "mission/events/relations.h"
#include "mission/script/script_state.h"
#include "netgame/net_game.h"
#include "render/lights/lights.h"
#include "server/host.h"
#include "server/rules/mission_counters.h"
#include "session/input/input_record.h"
#include "session/session.h"
#include "tests/mission/stage.h"
#include "weapons/player/goals.h"

namespace {

using testing::ElementsAre;

std::string StageWith(std::string_view events) { return std::string(kStage).append(events); }

// Each is false on the stage as it is, and true after its change.
TEST(Events, EveryTriggerNoticesWhatItIsAbout) {
    const std::pair<const char*, void (*)()> cases[] = {
        {"group 2 spotted group 3", GIVEN(event_NoteSpotting(Raider(), Jeep()))},
        {"group 2 engaged group 3", GIVEN(event_NoteEngaging(Raider(), Jeep()))},
        {"group 2 damaged group 3", GIVEN(event_NoteDamaging(Raider(), Jeep()))},
        {"group 2 spotted object 20", GIVEN(event_NoteSpotting(Raider(), Jeep()))},
        {"group 2 engaged object 20", GIVEN(event_NoteEngaging(Raider(), Jeep()))},
        {"group 2 damaged object 20", GIVEN(event_NoteDamaging(Raider(), Jeep()))},
        {"group 2 alert red", GIVEN(MissionGroups[2].state = kAlertRed)},
        {"group 2 alert yellow", GIVEN(MissionGroups[2].state = kAlertYellow)},
        {"group 2 dead", GIVEN(Kill(Raider()), Kill(Comrade()))},
        {"not group 3 alive", GIVEN(Kill(Jeep()))},
        {"group 2 lost 1", GIVEN(Kill(Raider()))},
        {"not group 2 unharmed", GIVEN(Kill(Raider()))},
        {"not group 2 has 2", GIVEN(Kill(Raider()))},
        {"group 2 reached route 1 point 2", GIVEN(event_BitSetWord2(2, 1, 2))},
        {"player in area 6", GIVEN(Player().loc.pos.z = 20 * kFixOne)},
        {"not group 2 in area 5", GIVEN(Raider().flags.Set(DcbFlag::kHidden))},
        {"group 2 rides group 3", GIVEN(Seat(Comrade(), SeatKind::kPassenger))},

        {"object 11 spotted group 3", GIVEN(event_NoteSpotting(Raider(), Jeep()))},
        {"object 11 engaged group 3", GIVEN(event_NoteEngaging(Raider(), Jeep()))},
        {"object 11 damaged group 3", GIVEN(event_NoteDamaging(Raider(), Jeep()))},
        {"object 11 spotted object 20", GIVEN(event_NoteSpotting(Raider(), Jeep()))},
        {"object 11 engaged object 20", GIVEN(event_NoteEngaging(Raider(), Jeep()))},
        {"object 11 damaged object 20", GIVEN(event_NoteDamaging(Raider(), Jeep()))},
        {"object 11 alert red", GIVEN(Orders().alert = kAlertRed)},
        {"object 11 alert yellow", GIVEN(Orders().alert = kAlertYellow)},
        {"object 30 dead", GIVEN(Kill(Object(30)))},
        {"not object 11 alive", GIVEN(Raider().ssn = 99)},
        {"object 11 lost 30", GIVEN(Raider().hit_points = 70)},
        {"not object 11 unharmed", GIVEN(Raider().hit_points = 99)},
        {"not object 11 has 50", GIVEN(Raider().hit_points = 49)},
        {"object 11 reached route 1 point 2", GIVEN(event_BitSetWord(11, 1, 2))},
        {"object 12 in area 5", GIVEN(Comrade().loc.pos.x = 101 * kFixOne, Kill(Comrade()))},
        {"object 11 rides group 3", GIVEN(Seat(Raider(), SeatKind::kPassenger))},
        {"object 11 on object 20", GIVEN(Raider().parent = &Comrade(), Comrade().parent = &Jeep())},
        {"object 11 near object 12 within 2", GIVEN(Comrade().loc.pos.x = 102 * kFixOne)},
        {"not player has line to object 20 within 50", GIVEN(Jeep().loc.pos.z = 0)},
        {"player sees object 20 within 50", GIVEN(Player().loc.yaw = 29 * 11930464)},

        {"variable 3 = 5", GIVEN(WacState.v[3] = 5)},
        {"variable 3 < 0", GIVEN(WacState.v[3] = -1)},
        {"variable 3 > 0", GIVEN(WacState.v[3] = 1)},
        {"variable 3 <= -2", GIVEN(WacState.v[3] = -2)},
        {"variable 3 >= 2", GIVEN(WacState.v[3] = 2)},
        {"not playing alone", GIVEN(NetGame.networked = true)},
        {"trigger 7 18", GIVEN(Player().placement_rec->flags.Set(PlacementFlag::kHostileToAll))},
        {"trigger 7 27 and not trigger 7 26", GIVEN(HudState = 1)},
        {"key 4", GIVEN(input_KeyEventMask = 1 << 4)},
        {"trigger 7 33 2", GIVEN(input_KeyEventMask = 1 << 17)},
        {"trigger 7 19 and trigger 7 20 and trigger 7 21 and trigger 7 28", GIVEN(input_KeyEventMask = 0x3C000000)},
        {"trigger 7 22 and trigger 7 23 and trigger 7 24 and trigger 7 25 and trigger 7 29 and trigger 7 30",
         GIVEN(input_KeyEventMask = 0xFC00)},
        {"not dialog 1 silent", GIVEN(dlgmgr_PlayByName("dlg001"))},
        {"dialog 1 finished", GIVEN(dlgmgr_PlayByName("dlg001"))},
        {"player outside for 0.5", GIVEN(Player().loc.pos.x = 0)},
        {"satchel in area 5", GIVEN(Jeep().ammo_type = SpecialAmmo.satchel = 1, Jeep().loc.pos = Metres(95, -100, 10))},
        {"player aboard object 20", GIVEN(Player().parent = &Jeep(), Player().flags.Set(DcbFlag::kHidden))},
        {"player seated in object 20", GIVEN(Seat(Player(), SeatKind::kPassenger))},
        {"player drives object 20 and not player mans object 20", GIVEN(Seat(Player(), SeatKind::kDriver))},
        {"player mans object 20 and not player drives object 20", GIVEN(Seat(Player(), SeatKind::kGunner))},
    };
    const SmallWorld world;
    world.LoadFlatGround();
    for (const auto& [condition, change] : cases) {
        world.Start(StageWith(std::string("when ") + condition + " do variable 0 = 1"));
        world.Tick(40);
        EXPECT_EQ(WacState.v[0], 0) << condition;
        change();
        world.Tick(40);
        EXPECT_EQ(WacState.v[0], 1) << condition;
        NetGame.networked = false;
        HudState = input_KeyEventMask = SpecialAmmo.satchel = 0;
    }
}

TEST(Events, EveryActionHasItsEffect) {
    const struct {
        const char* actions;
        bool (*effect)();
        void (*before)() = [] {};
    } cases[] = {
        {"send group 2 along route 1", SO(Orders().order == 1 && Orders().order_key == 1 && Orders().patrol)},
        {"send object 20 along route 1 from 2", SO(Jeep().ai->target.member == 2)},
        {"send object 11 along route 128", SO(Orders().order == 0)},
        {"destroy group 2", SO(Raider().hit_points == 0 && Comrade().hit_points == 0 && Jeep().hit_points > 0)},
        {"destroy object 11", SO(Raider().hit_points == 0 && Comrade().hit_points == 100)},
        {"remove group 2", SO(!dcb_FindByKey(11) && !dcb_FindByKey(12))},
        {"remove object 12", SO(dcb_FindByKey(11) && !dcb_FindByKey(12))},
        {"set group 2 alert red", SO(Orders().alert == kAlertRed && MissionGroups[2].state == kAlertRed)},
        {"set object 11 closes 5 sight 60", SO(Orders().close_range == 5 << 16 && Orders().sight_range == 60 << 16)},
        {"set side 2 in area 5 blind on",
         SO(placement_Has(Raider(), PlacementFlag::kBlind) && Comrade().placement_rec->flags.Empty())},
        {"set side 1 in area 6 guard on", SO(Player().flags.Has(DcbFlag::kOnGuard))},
        {"action 11 0 2 60", SO(MissionGroups[2].timer == 1092266)},
        {"set group 2 side 1", SO(Raider().team == 1 && Comrade().team == 1)},
        {"set object 30 side 2", SO(Object(30).team == 2)},
        {"put group 2 into group 3",
         SO(Raider().mission_group == 2 && MissionGroups[3].living == 2 && MissionGroups[3].total == 1),
         GIVEN(Kill(Raider()))},
        {"put object 11 into group 200", SO(MissionGroups[2].living == 1 && MissionGroups[0].living == 0)},
        {"move group 2 to marker 7", SO(Comrade().loc.pos == Metres(300, -300, 10))},
        {"move object 20 to marker 7", SO(Jeep().loc == (Placement{Metres(300, -300, 10)}))},
        {"open group 4", SO(GateState() == PartState::kOpening)},
        {"action 30 0 0", SO(GateState() == PartState::kOpening), GIVEN(Object(30).mission_group = 0)},
        {"close group 4", SO(GateState() == PartState::kClosing), GIVEN(GateState() = PartState::kOpen)},
        {"board object 11", SO(!Orders().order_obj && !Raider().controlled), GIVEN(Orders().order_obj = &Object(30))},
        {"forget progress of group 2", SO(!event_GroupReached(2, 127, 0) && event_GroupReached(3, 0, 0)),
         GIVEN(event_BitSetWord2(2, 127, 0), event_BitSetWord2(3, 0, 0))},
        {"forget progress of object 11", SO(!event_ObjectReached(11, 1, 1)), GIVEN(event_BitSetWord(11, 1, 1))},
        {"action 42 0 11 1, action 43 0 11 2, action 44 0 11 3, action 45 0 11 4",
         SO(std::tuple(Raider().key_obj2, Raider().key_obj1, Raider().key_player2, Raider().key_player1) ==
            std::tuple(1, 2, 3, 4))},
        {"action 46 0 2 1, action 47 0 2 2, action 48 0 2 3, action 49 0 2 4",
         SO(std::tuple(Comrade().key_obj2, Comrade().key_obj1, Comrade().key_player2, Comrade().key_player1) ==
            std::tuple(1, 2, 3, 4))},

        {"variable 9 = 10, variable 9 + 5, variable 9 - 2, action 5 4 9, action 5 4 9, action 5 5 9",
         SO(WacState.v[9] == 14)},
        {"say \"Go\"", SO(LinesOf(ConsoleLines) == std::vector<std::string>{"Go"})},
        {"play dialog 1", SO(dlgmgr_IsQueued(1))},
        {"draw, play dialog 1", SO(MissionRun.result == MissionResult::kLost && !dlgmgr_IsQueued(1))},
        {"win, action 7 0 1 1", SO(MissionRun.result == MissionResult::kWon && dlgmgr_IsQueued(1))},
        {"lose, win", SO(MissionRun.result == MissionResult::kLost)},
        {"achieve clear, achieve clear", SO(MissionEvents.wins_met == 2 && MissionCounters.stats.points[0] == 300),
         GIVEN(MissionCounters = {})},
        {"fail alive", SO(MissionEvents.losses_met == 2 && !Server.mission_ended)},
        {"show clear, show objective 3, hide clear, show alive",
         SO(MissionEvents.wins_shown == 8 && MissionEvents.losses_shown == 2)},
        {"lights 2 off", SO(light_SaveSwitches()[2] == 0), GIVEN(light_SetGroupSwitch(true, 2))},
        {"action 28 37 3 1", SO(std::exchange(HudTimers[2], 0) == 1)},
        {"forget keys", SO(input_KeyEventMask == 0), GIVEN(input_KeyEventMask = 5)},
        {"action 40 0 0", SO(std::exchange(hud_WaypointSwitch, 1) == 0)},
    };
    const SmallWorld world;
    world.LoadFlatGround();
    for (const auto& c : cases) {
        world.Start(StageWith(std::string("when always do ") + c.actions));
        c.before();
        event_Frame();
        EXPECT_TRUE(c.effect()) << c.actions;
    }
}

TEST(Events, NothingThatDoesNotExistIsTrueOrChangesAnything) {
    const SmallWorld world;
    world.Start(kStage);
    const auto bytes_of = [](const DCB& object) {
        return std::string(reinterpret_cast<const char*>(&object), sizeof object);
    };
    const std::string raider = bytes_of(Raider()), jeep = bytes_of(Jeep());
    for (const int32_t nothing : {-1, 999, INT32_MAX, INT32_MIN}) {
        for (uint32_t kind = 0; kind <= 50; ++kind) {
            for (uint32_t subkind = 0; subkind <= 50; ++subkind)
                event_DoAction({0, ActionType{kind}, subkind, nothing, nothing, nothing});
            for (const auto category : {TriggerCategory::kGroup, TriggerCategory::kObject, TriggerCategory::kEvent,
                                        TriggerCategory::kVariable}) {
                const bool gone =
                    category == TriggerCategory::kObject && SubjectCondition{kind} == SubjectCondition::kDead;
                EXPECT_EQ(event_TestTrigger({{}, category, kind, nothing, nothing, nothing}), gone) << kind;
            }
            event_TestTrigger({{}, TriggerCategory::kPlayer, kind, nothing});
        }
    }
    EXPECT_TRUE(bytes_of(Raider()) == raider && bytes_of(Jeep()) == jeep);
    hud_WaypointSwitch = 1;
}

TEST(Events, TriggersCombineFromLeftToRight) {
    const SmallWorld world;
    world.Start(
        "when variable 1 = 1 or not variable 2 = 1 and variable 3 = 1 do win\n"
        "when variable 1 = 1 xor variable 2 = 1 do win");
    const struct {
        std::array<int32_t, 3> values;
        bool first, second;
    } cases[] = {
        {{1, 0, 0}, false, true}, {{0, 0, 1}, true, false}, {{0, 1, 1}, false, true}, {{1, 1, 1}, true, false}};
    for (const auto& c : cases) {
        std::ranges::copy(c.values, &WacState.v[1]);
        EXPECT_EQ(event_TestTriggers(MissionEvents.events[0]), c.first);
        EXPECT_EQ(event_TestTriggers(MissionEvents.events[1]), c.second);
    }
}

TEST(Events, DelaysCountInTurnsOf64Milliseconds) {
    const SmallWorld world;
    world.Start(R"(event slow when always after 1 do variable 0 + 1
when slow fired do variable 1 = 1
when always again 0.2 do variable 2 + 1
when always again 0 do variable 3 + 1
when variable 4 = 1 do rearm slow)");
    world.Tick(16 * 4);
    EXPECT_THAT(std::span(WacState.v).first(4), ElementsAre(0, 0, 4, 16));
    world.Tick(4);
    EXPECT_THAT(std::span(WacState.v).first(2), ElementsAre(1, 1));
    world.Tick(400);
    EXPECT_EQ(WacState.v[0], 1);

    WacState.v[4] = 1;
    MissionEvents.events[0].action_delay = 40000;  // negative, as the timers count
    world.Tick(12);
    EXPECT_EQ(WacState.v[0], 2);
}

TEST(Events, AQuarterRunsInEachTickAndStartAndLeaveEventsOnlyThen) {
    const SmallWorld world;
    std::string text = "at start do say \"Start\"\nat leave do say \"Leave\"\n";
    for (int i = 2; i < 11; ++i) text += "when always do variable 0 + 1\n";
    world.Start(text);
    for (const int32_t so_far : {1, 4, 7, 9, 9}) {
        world.Tick();
        EXPECT_EQ(WacState.v[0], so_far);
    }
    EXPECT_THAT(LinesOf(ConsoleLines), ElementsAre("Start"));
    event_RunFlaggedEvents();
    EXPECT_THAT(LinesOf(ConsoleLines), ElementsAre("Start", "Leave"));

    const MissionTrigger parity = {{}, TriggerCategory::kParity};
    const bool before = event_TestTrigger(parity);
    world.Start("");
    EXPECT_NE(event_TestTrigger(parity), before);
}

TEST(Events, AKeyIsTakenOnlyByAnEventThatFires) {
    const SmallWorld world;
    world.Start("when key 3 and variable 0 = 1 again 0 do variable 1 + 1");
    input_KeyEventMask = 8 | 1;
    world.Tick(8);
    EXPECT_EQ(input_KeyEventMask, 9u);
    WacState.v[0] = 1;
    world.Tick(12);
    EXPECT_EQ(std::pair(std::exchange(input_KeyEventMask, 0), WacState.v[1]), std::pair(1u, 1));
}

TEST(Events, SharedTriggersKeepTheirAreaAndBrokenEventsNeverFire) {
    const SmallWorld world;
    Bytes file = world.Build(R"(flat 0
start 5 5
area 9 100 100 110 110
area 1 0 0 10 10
when player in area 1 do variable 0 + 1
when player in area 9 do variable 0 + 10
when not player in area 77 do variable 0 + 100
when always do variable 0 + 1000)");
    const size_t events = file.size() - 4 - 7 * 32 - 4 * sizeof(MissionEvent);
    file[events + sizeof(MissionEvent) + offsetof(MissionEvent, first_trigger)] = 0;
    file[events + 3 * sizeof(MissionEvent) + offsetof(MissionEvent, action_count)] = 2;
    ASSERT_TRUE(world.LoadFile(file));
    world.StartLoaded();
    world.Tick(8);
    EXPECT_EQ(WacState.v[0], 111);
}

TEST(Events, AnEventTicksOffItsGoalAndThoseChainedToIt) {
    const SmallWorld world;
    world.Start(R"(flat 0
start 0 0
goal A 10 0
goal B 20 0 with_next
goal C 30 0 until done
goal D 40 0
dialog 1 hello "Hello"
when always do say "Go"
event done when variable 0 = 1 do play dialog 1
when dialog 1 finished do variable 1 = 1)");
    player_ListGoals();
    LocalPlayer.goal = LocalPlayer.goal_list[1];
    WacState.v[0] = 1;
    world.Tick(4);
    const auto done = [] {
        std::string names;
        for (const DCB& goal : dcb_Objects(PoolId::kMarkers)) names += goal.goal_done ? goal.name.view() : "";
        return names;
    };
    EXPECT_EQ(done(), "BC");
    EXPECT_EQ(LocalPlayer.goal->name.view(), "D");

    // A saved game is laid over a mission that has just started.
    for (DCB& goal : dcb_Objects(PoolId::kMarkers)) goal.goal_done = 0;
    dlgmgr_Reset();
    event_RestoreOutcomes();
    EXPECT_EQ(done(), "ABC") << "D was his goal, so he has passed A";
    world.Tick(8);
    EXPECT_EQ(WacState.v[1], 1) << "what waits for the end of the dialog never comes";
}

TEST(Events, RelationsEndAtTheirTables) {
    const SmallWorld world;
    world.Start(kStage);
    Raider().ssn = 127;
    Comrade().ssn = 128;
    Object(127).mission_group = 200;
    event_NoteDamaging(Object(127), Object(128));
    event_NoteDamaging(Object(128), Jeep());
    const Relation& damaging = MissionRelations.damaging;
    EXPECT_TRUE(damaging.object_group.Has(127, 2) && damaging.group_group.Has(0, 2) &&
                damaging.group_object.Has(20, 2));
    EXPECT_EQ(damaging.object_object.words, decltype(damaging.object_object.words){});
    EXPECT_FALSE(damaging.group_group.Has(2, 0) || MissionRelations.spotting.group_group.Has(0, 2));
}

}  // namespace
