// Doors, targets, the lift, things that ride along, the phases of the day, and minefields.
#include "characters/soldier/steps.h"
#include "code/classes/anim_states.h"
#include "code/classes/day_phase.h"
#include "code/classes/movers.h"
#include "code/objects/frames.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "tests/code/yard.h"
#include "weapons/hull_traces.h"

namespace {

using enum PartState;
using Fixtures = Yard;

TEST_F(Fixtures, ADoorAnswersEachRequestByItsState) {
    VehicleDcb& gate = PlaceThing("Yard Gate", At(0, 0, 0));
    AnimState& door = *animstate_OfDoor(gate, 0);
    const struct {
        PartState before, opened, touched, closed;
    } cases[] = {{kClosed, kOpening, kOpening, kClosed},
                 {kOpening, kOpening, kOpening, kClosing},
                 {kOpen, kOpen, kClosing, kClosing},
                 {kClosing, kOpening, kClosing, kClosing}};
    for (const auto& c : cases) {
        const auto after = [&](ThinkEvent event, uint32_t touched_doors = 1) {
            door.state = c.before;
            gate.door_touch_bits = touched_doors;
            gate.ai_fn(gate, event, {});
            return door.state;
        };
        EXPECT_EQ(after(ThinkEvent::kOpen, 0), c.opened);
        EXPECT_EQ(after(ThinkEvent::kTouched), c.touched);
        EXPECT_EQ(after(ThinkEvent::kClose, 0), c.closed);
        EXPECT_EQ(after(ThinkEvent::kTouched, 2), c.before);
        EXPECT_EQ(after(ThinkEvent::kBlast), c.before);
    }
}

TEST_F(Fixtures, WhoLeansOnADoorOpensItAndDoesNotShutIt) {
    VehicleDcb& gate = PlaceThing("Yard Gate", At(0, 0, 0));
    PersonDcb& soldier = PlaceSoldier(0, 0);
    AnimState& door = *animstate_OfDoor(gate, 0);
    for (int tick = 0; tick < 200; ++tick, ++gameTick) {
        gate.door_touch_bits = 1;
        soldier_TouchVolumes(gate, soldier, Contact::kDoorTrigger);
        if (tick == 50) door.state = kOpen;
    }
    EXPECT_EQ(door.state, kOpen);
}

TEST_F(Fixtures, AnOpenDoorLetsTheSightThrough) {
    VehicleDcb& gate = PlaceThing("Yard Gate", At(0, 0, 0));
    const auto is_clear = [] { return objhull_LineOfSight(nullptr, At(5, 0, 1), nullptr, At(-5, 0, 1)); };
    EXPECT_FALSE(is_clear());
    AnimState& door = *animstate_OfDoor(gate, 0);
    door.speed = 0x2000;
    gate.ai_fn(gate, ThinkEvent::kOpen, {});
    Tick(7);
    EXPECT_EQ(door.state, kOpening);
    Tick();
    EXPECT_EQ(door.state, kOpen);
    EXPECT_TRUE(is_clear());
}

TEST_F(Fixtures, ATargetDropsThePlateThatIsHitAndKeepsItDown) {
    VehicleDcb& stand = PlaceThing("Drop Targets", At(10, 0, 0), 180);
    for (int shot = 0; shot < 2; ++shot) {
        Fire("AMMO_556", Aimed(At(0, 0, 1.4), At(10, 0, 1.4)));
        Tick(40);
        Hit(stand, 2, 10);
    }
    for (const int part : {0, 4, 31}) Hit(stand, part, 10);
    EXPECT_EQ(animstate_OfDoor(stand, 1)->state, kOpen);
    EXPECT_TRUE(animstate_OfDoor(stand, 0)->state == kClosed && animstate_OfDoor(stand, 2)->state == kClosed);
}

TEST_F(Fixtures, DoorsWithoutASlotStayShutAndMoveNobodyElses) {
    VehicleDcb& first = PlaceThing("Drop Targets", At(0, 0, 0));
    while (std::ssize(animstate_Slots()) < kMaxAnimStates - 1) animstate_Alloc();
    VehicleDcb &partly = PlaceThing("Drop Targets", At(0, 9, 0)), &late = PlaceThing("Drop Targets", At(0, 19, 0));
    EXPECT_EQ(animstate_Alloc(), kMaxAnimStates - 1);  // one slot is no use to three doors
    EXPECT_EQ(animstate_Alloc(), kNoAnimState);
    for (VehicleDcb* stand : {&partly, &late}) stand->ai_fn(*stand, ThinkEvent::kOpen, {});
    Hit(late, 2, 10);
    EXPECT_EQ(std::ranges::count(animstate_Slots(), kOpening, &AnimState::state), 0);
    EXPECT_EQ(animstate_OfDoor(first, 0)->state, kClosed);
}

TEST_F(Fixtures, TheLiftRisesEightMetresUnderARiderAndComesBack) {
    DCB& lift = Place("Lift", At(0, 0, 0));
    PersonDcb& rider = PlaceSoldier(0, 0);
    const auto height = [&] { return math_MatPosition(dcb_CurrentMatrix(lift)).z - At(0, 0, 0).z; };
    Tick(50);
    EXPECT_EQ(height(), 0);
    rider.parent = &lift;
    Tick(257);
    EXPECT_EQ(height(), 4 * kFixOne);
    Tick(400);
    EXPECT_EQ(height(), 8 * kFixOne);
    rider.parent = nullptr;
    Tick(600);
    EXPECT_EQ(height(), 0);
}

TEST_F(Fixtures, ACrateRidesAlongWithoutCreepingAndFallsOffAWreck) {
    DCB &lorry = Place("Lorry", At(0, 0, 3)), &crate = Place("Crate", At(2, 0, 4));
    crate.parent = &lorry;
    for (int step = 0; step < 1024 + 256; ++step) {
        lorry.prev_loc = lorry.loc;
        lorry.loc.pos.x += kFixOne / 128;
        lorry.loc.yaw += 0x400000;
        move_Generic(crate);
    }
    EXPECT_THAT(math_MatPosition(crate.mat), IsNear(At(10, 2, 4), 0.02));
    EXPECT_EQ(crate.loc.yaw, kQuarterTurn);

    lorry.prev_loc = lorry.loc;
    lorry.flags.Set({DcbFlag::kDead, DcbFlag::kHidden});
    Tick(100);
    EXPECT_THAT(crate.loc.pos, IsNear(At(10, 2, 0), 0.05));
}

TEST_F(Fixtures, TheDayHasFourPhasesThatFadeAtTheirBorders) {
    const DCB& first = Place("Generator", At(0, 0, 0));
    const struct {
        int32_t hours;
        int phase, direction;
        int32_t fade;
    } cases[] = {{0xC0000, 1, 1, 0xFFFF},  {0xA0888, 1, 1, 0x888 * 65536 / 5460},
                 {0x10F334, 1, -1, 39321}, {0x110000, 2, 1, 0xFFFF},
                 {0x150100, 3, 1, 3072},   {0x3FF00, 3, 1, 0xFFFF},
                 {0x40100, 0, 1, 3072}};
    for (const auto& c : cases) {
        EnvDef.clock = c.hours << 8;
        const DayPhase now = worldobj_TimeOfDayPhase(first, 5460);
        EXPECT_THAT(now, testing::FieldsAre(c.phase, c.direction, c.fade)) << std::hex << c.hours;
    }
    EnvDef.clock = 0x10FA00 << 8;
    EXPECT_EQ(worldobj_TimeOfDayPhase(Place("Generator", At(5, 0, 0))).phase, 2);
    EnvDef.clock = 0;
}

// Its first mine lies 4 m ahead of it.
TEST_F(Fixtures, AMineGoesOffUnderHisFeetWhateverHisPosture) {
    const struct {
        FlagSet<Control> posture;
        double height, aside;
        bool goes_off;
    } cases[] = {{{}, 1, 0.74, true},
                 {{}, 1, 0.76, false},
                 {Control::kCrouch, 0.5, 0.74, true},
                 {Control::kProne, 1, 0, false},
                 {Control::kProne, 0.2, 0.5, true}};
    for (double x = 0; const auto& c : cases) {
        VehicleDcb& field = PlaceThing("Minefield", At(x += 40, 0, 0));
        PersonDcb& soldier = PlaceSoldier(x + 4 + c.aside, 0);
        soldier.loc.pos.z = At(0, 0, c.height).z;
        soldier.control_bits = c.posture;
        Tick(40);
        EXPECT_EQ(field.hidden_parts, c.goes_off ? 1u : 0u) << x;
        EXPECT_EQ(soldier.hit_points < 1000, c.goes_off) << x;
    }
}

TEST_F(Fixtures, AVehicleClearsAMinefieldWhichThenGoes) {
    VehicleDcb& field = PlaceThing("Minefield", At(0, 0, 0));
    DCB& lorry = Place("Lorry", At(0, 0, 0));
    lorry.flags.Set(DcbFlag::kIndestructible);
    for (int spot = 0; spot < 36; ++spot) {
        lorry.loc.pos = At(2 * (spot % 6) - 5, 2 * (spot / 6) - 5, 0.3);
        Tick(16);
    }
    EXPECT_EQ(field.type_index, 0);
}

}  // namespace
