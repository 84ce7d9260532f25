// tests/mission/reinforcements_test.cpp
//
// Nobody moves by himself here: the tests put the troopers and the transport where they would have gone.
#include "mission/events/reinforcements.h"

#include "code/objects/lifetime.h"
#include "mission/events/events.h"
#include "mission/script/script_state.h"
#include "mission/script/voice.h"
#include "tests/mission/stage.h"
#include "tests/support/ear.h"

namespace {

using enum InsertionState;

constexpr std::string_view kRescuers = R"(begin Medic|id 104529|type person|hp 100|attrib: Aidata|end
begin Escort|id 104520|type person|hp 100|attrib: Aidata|end
begin Transport|id 101281|type vehicle|hp 900|attrib: Aidata|ai_function CHel|end)";

InsertionState State() { return event_InsertionsSave().slots[0].state; }
DCB& Medic() { return Object(12000); }
DCB& Escort() { return Object(12001); }
DCB& Transport() { return Object(11000); }

TEST(Reinforcements, AHelicopterFetchesItsManAndLeaves) {
    const SmallWorld world(kRescuers);
    world.LoadFlatGround();
    world.Start(
        StageWith("when always do helicopter for object 11 at marker 7\n"
                  "when reinforcements under way do variable 0 = 1"));
    EXPECT_TRUE(event_HasReinforcements());
    world.Tick(20);
    AiTarget& course = Transport().ai->target;
    EXPECT_EQ(std::tuple(State(), Transport().loc.pos, course.point),
              std::tuple(kApproach, Metres(900, -300, 90), Metres(300, -300, 45)));
    EXPECT_EQ(std::tuple(Medic().parent, Medic().team, WacState.v[0]), std::tuple(&Transport(), 2, 1));

    course.distance = 4 * kFixOne;
    world.Tick(20);
    EXPECT_EQ(State(), kHover);
    Transport().loc.pos = Transport().prev_loc.pos = Metres(300, -300, 12);
    Transport().flags.Clear(DcbFlag::kAirborne);
    world.Tick();
    EXPECT_EQ(std::tuple(State(), Medic().placement_rec->order_obj, Escort().placement_rec->order_obj),
              std::tuple(kMeet, &Raider(), &Medic()));

    Medic().loc.pos = Raider().loc.pos;
    world.Tick(310);
    EXPECT_TRUE(State() == kTalk && Medic().flags.Has(DcbFlag::kOnGuard));
    world.Tick(20);
    EXPECT_EQ(std::tuple(State(), Medic().placement_rec->order_key, AsPerson(&Raider())->drag_link),
              std::tuple(kBoard, 11000, &Medic()));

    Medic().loc.pos = Transport().loc.pos;
    world.Tick(20);
    EXPECT_EQ(std::pair(State(), course.point.z), std::pair(kLiftOff, 65 * kFixOne));
    Transport().loc.pos.z = 50 * kFixOne;
    world.Tick(20);
    EXPECT_EQ(std::pair(State(), course.point), std::pair(kLeave, Metres(900, -300, 90)));
    course.distance = 20 * kFixOne;
    world.Tick(2);
    EXPECT_FALSE(event_InsertionsRunning() || dcb_FindByKey(11) || dcb_FindByKey(11000) || dcb_FindByKey(12000) ||
                 dcb_FindByKey(12001));
}

TEST(Reinforcements, AFriendOfThePlayerGreetsThoseWhoJump) {
    const Ear ear;
    const SmallWorld world(kRescuers);
    world.Put("DltB086C.wav", EncodeWave(Tone(882, 30000), 44100));
    world.Start(kStage);
    event_StartParadrop(11, 7);
    EXPECT_EQ(wac_Speaker(), nullptr) << "there are only enemies";
    Player().team = 2;
    event_StartParadrop(11, 7);
    EXPECT_EQ(wac_Speaker(), &Raider());
}

TEST(Reinforcements, WhoeverHasTakenADeadTroopersSlotIsLeftAlone) {
    const SmallWorld world(kRescuers);
    world.Start(kStage);
    event_StartParadrop(10000, 7);
    DCB& slot = Medic();
    const PersonDcb stranger = *AsPerson(&Comrade());
    dcb_Free(&slot);
    slot.type_index = stranger.type_index;
    slot.def = stranger.def;
    slot.ssn = 77;
    world.Tick(400);
    EXPECT_FALSE(event_InsertionsRunning() || dcb_FindByKey(12001));
    EXPECT_TRUE(dcb_FindByKey(77) && dcb_FindByKey(10000));  // nor is the player taken away
}

TEST(Reinforcements, EightRunAtOnceAndNoneWithoutItsManAndMarker) {
    const SmallWorld world;  // without their items: they come to nothing
    world.Start(kStage);
    EXPECT_FALSE(event_HasReinforcements());
    event_StartParadrop(99, 7);
    event_StartInsertion(11, 99);
    EXPECT_FALSE(event_InsertionsRunning());
    for (int i = 0; i < 9; ++i) (i % 2 ? event_StartParadrop : event_StartInsertion)(11, 7);
    const InsertionTable saved = event_InsertionsSave();
    EXPECT_EQ(saved.count, 8);
    world.Tick(400);
    EXPECT_FALSE(event_InsertionsRunning());
    event_InsertionsLoad(saved);
    EXPECT_TRUE(event_InsertionsRunning());
}

}  // namespace
