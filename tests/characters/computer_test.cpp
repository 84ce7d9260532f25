// The computer soldier's rules that the sample missions do not bring about.
#include <gmock/gmock.h>

#include <regex>

#include "characters/animation/skeleton.h"
#include "characters/hit_reaction.h"
#include "characters/model_points.h"
#include "characters/soldier.h"
#include "characters/soldier/body.h"
#include "code/objects/lifetime.h"
#include "core/files/file.h"
#include "mission/script/script_state.h"
#include "mission/waypoints.h"
#include "netgame/net_game.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "tests/support/drill_ground.h"
#include "weapons/local_player.h"

namespace {

using enum DcbFlag;

class Trooper : public testing::Test, public DrillGround {
protected:
    static double MetresFrom(const DCB& object, FixVec3 place) {
        return InMetres(math_FlatLength(object.loc.pos - place));
    }
    static double Height(const DCB& object) { return InMetres(object.loc.pos.z - At(0, 0, 0).z); }

    static void Send(PersonDcb& trooper, const DCB& object, int32_t order = kFirstObjectOrder) {
        trooper.placement_rec->order = order;
        trooper.placement_rec->order_key = object.ssn;
    }

    // An enemy who neither shoots back nor dies.
    PersonDcb& PlaceDummy(FixVec3 feet) const {
        PersonDcb& dummy = PlaceTrooper(feet, 0, 2);
        dummy.placement_rec->flags.Set(PlacementFlag::kBlind);
        dummy.flags.Set(kIndestructible);
        return dummy;
    }
};

TEST_F(Trooper, HisAimSweepsAsFarAsHisErrorSays) {
    PersonDcb& trooper = PlaceTrooper(At(0, 0, 0));
    trooper.placement_rec->close_range = 99 * kFixOne;
    trooper.def->clip_size = 0;
    PlaceDummy(At(45, 0, 0));
    for (const auto& [error, degrees] : {std::pair{0, 0.0}, {100, 10.0}}) {
        trooper.placement_rec->aim_error = trooper.placement_rec->aim_error_new = error;
        Tick(300);
        double widest = 0;
        for (int tick = 0; tick < 512; ++tick, Tick()) widest = std::max(widest, std::abs(InDegrees(trooper.aim_yaw)));
        EXPECT_NEAR(widest, degrees, 0.7);
    }
}

TEST_F(Trooper, LeadsARunnerByTheRoundsTimeOfFlight) {
    PersonDcb& player = PlacePlayer(At(100, -18, 0), 90);
    player.flags.Set(kIndestructible);
    player.control_bits = Control::kMoving;
    PersonDcb& trooper = PlaceTrooper(At(0, 0, 0), 0, 2);
    trooper.placement_rec->sight_range = 400 * kFixOne;
    trooper.placement_rec->close_range = 300 * kFixOne;
    Tick(200);
    const FixVec3 before = trooper.aim_point;
    ASSERT_TRUE(TickUntil([&] { return trooper.aim_point != before; }, 16));
    EXPECT_NEAR(InMetres(trooper.aim_point.y - player.loc.pos.y), 13 * 4.5 / 62.5, 0.05);
}

TEST_F(Trooper, HuntsWhomHeHasLostAndThenCalmsDown) {
    PersonDcb& trooper = PlaceTrooper(At(0, 0, 0));
    trooper.placement_rec->close_range = 50 * kFixOne;
    PersonDcb& enemy = PlaceDummy(At(25, 0, 0));
    ASSERT_TRUE(TickUntil([&] { return trooper.anim_request == kAnimAttack; }, 200));
    Tick(500);
    EXPECT_LT(MetresFrom(trooper, At(0, 0, 0)), 0.1) << "while he sees him he is near enough";
    enemy.flags.Set(kHidden);

    EXPECT_TRUE(TickUntil([&] { return MetresFrom(trooper, At(25, 0, 0)) < 2; }, 600));
    EXPECT_TRUE(TickUntil([&] { return trooper.anim_request == kAnimIdle2; }, 40));
    EXPECT_TRUE(TickUntil([&] { return trooper.anim_request == kAnimIdle; }, 30 * 64));
    EXPECT_LT(MetresFrom(trooper, At(25, 0, 0)), 2);
}

// Or he would run to wherever the next owner of that slot is.
TEST_F(Trooper, ForgetsAnEnemyWhoIsFreed) {
    PersonDcb& trooper = PlaceTrooper(At(0, 0, 0));
    trooper.placement_rec->close_range = 50 * kFixOne;
    PersonDcb& enemy = PlaceDummy(At(15, 0, 0));
    const auto fires_at_him = [&] { return trooper.fired_at == &enemy; };
    ASSERT_TRUE(TickUntil(fires_at_him, 300));
    soldier_Reset(enemy);
    EXPECT_LT(InMetres(math_Distance(trooper.aim_point, enemy.loc.pos)), 2) << "he aims at the map's corner";
    ASSERT_TRUE(TickUntil(fires_at_him, 300));
    dcb_Free(&enemy);
    Tick(300);
    EXPECT_LT(MetresFrom(trooper, At(0, 0, 0)), 0.1);
    EXPECT_EQ(trooper.fired_at, nullptr);
}

TEST_F(Trooper, StaggersUnderAStunAndDoesNotFireMeanwhile) {
    PersonDcb& trooper = PlaceTrooper(At(0, 0, 0));
    trooper.mission_group = 1;
    const PersonDcb& enemy = PlaceDummy(At(15, 0, 0));
    soldier_HitKnockback(2, trooper, Knockback::kStun, enemy.loc.pos, &enemy);
    Tick(16);
    EXPECT_EQ(trooper.anim_request, kAnimBurn + 1);
    EXPECT_FALSE(TickUntil([&] { return trooper.fired_at; }, 46 * 16));
    EXPECT_TRUE(TickUntil([&] { return trooper.fired_at; }, 200));
}

TEST_F(Trooper, ABodyAlarmsHimAndHeLooksAtAFriend) {
    TeachRiflemen("anim_idle_look r_look");
    PersonDcb &trooper = PlaceTrooper(At(0, 0, 0)), &mate = PlaceTrooper(At(2, 1.5, 0));
    ASSERT_TRUE(TickUntil([&] { return trooper.look_target == &mate; }, 800));
    Tick(60);
    EXPECT_NEAR(InDegrees(trooper.loc.yaw), 37, 2);
    EXPECT_EQ(trooper.prev_loc.yaw, 0);
    EXPECT_EQ(trooper.alert_count, 0);

    mate.hit_points = 0;
    EXPECT_TRUE(TickUntil([&] { return trooper.alert_count == 25; }, 800));
}

TEST_F(Trooper, OnWatchHeTurnsHisBackToWallsAndFriends) {
    PlaceBlock(At(1.5, 0, 1), {0.2f, 5, 2});
    PersonDcb* watch[] = {&PlaceTrooper(At(0, 0, 0)), &PlaceTrooper(At(0, 50, 0)), &PlaceTrooper(At(0, 52, 0))};
    PlaceTrooper(At(2, 50, 0)).flags.Set(kHidden);
    for (PersonDcb* trooper : watch) trooper->placement_rec->alert = kAlertYellow;
    Tick(200);
    EXPECT_GT(std::abs(InDegrees(watch[0]->prev_loc.yaw)), 150);
    EXPECT_NEAR(InDegrees(watch[1]->prev_loc.yaw), -90, 1);
    EXPECT_NEAR(InDegrees(watch[2]->prev_loc.yaw), 90, 1);
}

TEST_F(Trooper, OnWatchHeAlsoMakesRoomWhileHeLooksAtSomebody) {
    TeachRiflemen("anim_idle_2_look r_look");
    const PersonDcb& trooper = PlaceTrooper(At(0, 0, 0));
    trooper.placement_rec->alert = kAlertYellow;
    PlaceTrooper(At(10, 0, 0));
    ASSERT_TRUE(TickUntil([&] { return trooper.anim_main->action == kAnimIdle2Look; }, 800));
    PlaceTrooper(At(0, 2, 0));
    Tick(200);
    EXPECT_NEAR(InDegrees(trooper.prev_loc.yaw), -90, 1);
}

TEST_F(Trooper, EachTakesAnApproachPointOfHisOwnAndGoesRoundToIt) {
    const DCB& hull = PlaceProp(At(0, 0, 1), {2, 2, 1}, {{"E1", {-4, 0, 0}}, {"E2", {0, 4, 0}}, {"E3", {0, -4, 0}}});
    std::vector<PersonDcb*> squad;
    for (const double y : {0, 3, -3}) Send(*squad.emplace_back(&PlaceTrooper(At(-15, y, 0))), hull, kOrderFollow);
    Tick(1500);
    std::set<int> slots;
    for (const PersonDcb* trooper : squad) {
        slots.insert(trooper->exit_slot);
        EXPECT_EQ(trooper->approach_step > 1, true) << "he has been at his point";
    }
    EXPECT_THAT(slots, testing::ElementsAre(1, 2, 3));
}

TEST_F(Trooper, TakesAPostFacesAsItSaysAndKeepsItInAFight) {
    TeachRiflemen("anim_guard r_at_ease\r\nanim_guard_attack s_attack");
    const DCB& hut = PlaceProp(At(0, 0, 1), {1, 1, 1}, {{"E1", {-6, 0, -1}}, {"S1", {-3, 0, -1}, {0, 1, 0}}});
    PersonDcb& sentry = PlaceTrooper(At(-15, 0, 0));
    sentry.placement_rec->close_range = 5 * kFixOne;
    Send(sentry, hut);
    Tick(1000);
    EXPECT_TRUE(sentry.flags.Has(kOnGuard));
    EXPECT_EQ(sentry.anim_request, kAnimGuard);
    EXPECT_NEAR(InDegrees(sentry.prev_loc.yaw), 90, 4);

    PlaceDummy(At(-3, 30, 0));
    EXPECT_TRUE(TickUntil([&] { return sentry.fired_at; }, 400));
    Tick(400);
    EXPECT_LT(MetresFrom(sentry, At(-3, 0, 0)), 0.05);

    const DCB& helicopter = PlaceProp(At(-3, 0, 21), {1, 1, 0.5f}, {{"attach", {0, 0, -19}}});
    dcb_AttachToKeyObject(helicopter.ssn, sentry);
    Tick(64);
    EXPECT_LT(MetresFrom(sentry, At(-3, 0, 0)), 0.05) << "a rope does not lift him off it";
}

// Or the game ends as he looks for the carrier that he no longer has.
TEST_F(Trooper, LetsGoOfHisRopeAtAPostWhereHeCannotStandGuard) {
    const MemBytes known = file_Load("rifleman.adm");
    Put("rifleman.adm", AsBytes(std::regex_replace(std::string(AsText(known)), std::regex("anim_guard.*"), "")));
    const DCB& hut = PlaceProp(At(0, 0, 1), {1, 1, 1}, {{"E1", {-6, 0, -1}}, {"S1", {-3, 0, -1}, {0, 1, 0}}});
    PersonDcb& trooper = PlaceTrooper(At(-15, 0, 0));
    Send(trooper, hut);
    Tick(1000);
    const DCB& helicopter = PlaceProp(At(-3, 0, 21), {1, 1, 0.5f}, {{"attach", {0, 0, -19}}});
    dcb_AttachToKeyObject(helicopter.ssn, trooper);
    Tick(64);
    EXPECT_FALSE(trooper.attached_to);
}

TEST_F(Trooper, BoardsWhenOrderedAndDiesWithTheVehicle) {
    DCB& truck = Place("Gun Truck", At(0, 0, 0), 0, 1);
    truck.ssn = 50;
    truck.move_fn = nullptr;
    PersonDcb &rider = PlaceTrooper(At(-15, 4, 0)), &culprit = PlaceDummy(At(300, 0, 0));
    Send(rider, truck);
    ASSERT_TRUE(TickUntil([&] { return rider.controlled == &truck; }, 1500));

    truck.killer = &culprit;
    truck.graphicx = PlaceProp(At(600, 0, 0), {1, 1, 1}).graphic;  // a wreck without seats
    truck.flags.Set({kDead, kHusk});
    Tick(2);
    EXPECT_TRUE(rider.flags.Has(kDead));
    EXPECT_EQ(rider.controlled, nullptr);
    EXPECT_EQ(rider.killer, &culprit);
}

TEST_F(Trooper, TheEscortsFetchABodyAndDragItBackwardsToTheirTransport) {
    DCB& transport = PlaceProp(At(0, 0, 3), {0.3f, 0.3f, 0.3f});
    PersonDcb &casualty = PlaceTrooper(At(20, 5, 0)), &bearer = PlaceTrooper(At(10, 0, 0)),
              &guard = PlaceTrooper(At(10, -10, 0));
    transport.ssn = 11000;
    bearer.ssn = 12000;
    guard.ssn = 12001;
    casualty.def->attrib.Set(ItemAttrib::kLeaveCorpse);
    casualty.hit_points = 0;
    Send(bearer, casualty, kOrderFollow);
    Tick(900);
    EXPECT_LT(MetresFrom(bearer, math_VecFromD3DMatrixPos(anim_ComputeBodyPoints(casualty).head)), 0.5);

    casualty.drag_link = bearer.drag_link = &bearer;
    for (PersonDcb* escort : {&bearer, &guard}) Send(*escort, transport, kOrderFollow);
    Tick(400);
    EXPECT_EQ(std::pair(bearer.anim_request, casualty.anim_request), std::pair(+kAnimDraggerWalk, +kAnimDraggee));
    EXPECT_LT(math_AngleBetween(bearer.prev_loc.yaw, math_Bearing(bearer.loc.pos - At(0, -4, 0))), math_Degrees(10));
    for (int tick = 0; tick < 2000; ++tick, Tick()) {
        ASSERT_LT(MetresFrom(casualty, bearer.loc.pos), 2) << tick;  // his hips, at arm's length and half his own
        ASSERT_NEAR(Height(casualty), 0.5, 0.5) << tick;
    }
    EXPECT_EQ(bearer.anim_request, kAnimDraggerIdle);
    EXPECT_LT(MetresFrom(bearer, At(0, 0.75, 0)), 1.25);
    EXPECT_LT(MetresFrom(guard, transport.loc.pos), 2.5);
    EXPECT_FALSE(soldier_ActionIs(guard, AnimFlag::kLocomotion));

    bearer.hit_points = 0;
    Tick(100);
    const FixVec3 left_at = casualty.loc.pos;
    bearer.loc.pos.x += 5 * kFixOne;
    Tick(100);
    EXPECT_LT(MetresFrom(casualty, left_at), 0.1);
}

TEST_F(Trooper, StandsWhenHisOrdersLeadNowhere) {
    PersonDcb& trooper = PlaceTrooper(At(0, 0, 0));
    WaypointGroups[5] = {.count = 1, .points = {700}};
    for (const int32_t order : {-1, 0, 4, 5, 123, 125, 126, 127, 128, INT32_MAX}) {
        trooper.placement_rec->patrol = 1;
        trooper.placement_rec->order = order;
        trooper.placement_rec->order_key = 4000;
        Tick(64);
        EXPECT_LT(MetresFrom(trooper, At(0, 0, 0)), 0.01) << order;
    }
    trooper.placement_rec = nullptr;
    Tick(64);
}

TEST_F(Trooper, ClimbsALadderOnlyIfHeMayAndOneAtATime) {
    const DCB& tower = Place("Lookout", At(0, 0, 0), 180);
    const DCB& lure = PlaceProp(At(0.5, 0, 5.05), {0.05f, 0.05f, 0.05f});
    PersonDcb &first = PlaceTrooper(At(-5, 0, 0)), &second = PlaceTrooper(At(-7, 0, 0));
    for (PersonDcb* trooper : {&first, &second}) Send(*trooper, lure);
    first.placement_rec->flags.Set(PlacementFlag::kMayClimb);
    second.placement_rec->flags.Set(PlacementFlag::kMayClimb);

    ASSERT_TRUE(TickUntil([&] { return second.anim_request == kAnimClimbIdle; }, 600));
    EXPECT_GT(Height(first), Height(second));
    first.flags.Set(kHidden);
    EXPECT_TRUE(TickUntil([&] { return second.anim_request == kAnimClimbUp; }, 4)) << "nobody sees whom he waits for";
    first.flags.Clear(kHidden);
    Tick(1200);
    for (const PersonDcb* trooper : {&first, &second}) {
        EXPECT_EQ(trooper->parent, &tower);
        EXPECT_NEAR(Height(*trooper), 5 + kPelvis, 0.1);
    }

    PersonDcb& grounded = PlaceTrooper(At(-5, 0, 0));
    Send(grounded, lure);
    EXPECT_FALSE(TickUntil([&] { return grounded.flags.Has(kOnLadder); }, 400));
}

TEST_F(Trooper, SlidesDownARopeToItsEnd) {
    const DCB& helicopter = PlaceProp(At(0, 0, 21), {1, 1, 0.5f}, {{"attach", {0, 2, -19}}});
    PersonDcb& trooper = PlaceTrooper(At(0, 1.5, 20));
    dcb_AttachToKeyObject(helicopter.ssn, trooper);
    Tick(300);
    EXPECT_LT(InMetres(math_Distance(trooper.loc.pos, At(0, 2, 2))), 0.01);
    EXPECT_EQ(trooper.anim_request, kAnimHoldRope);
    EXPECT_EQ(trooper.hit_points, trooper.def->hit_points);
}

TEST_F(Trooper, SwimsAtTheSurfaceAndDrowns) {
    PersonDcb& trooper = PlaceTrooper(At(0, 0, 0));
    Send(trooper, PlaceProp(At(50, 0, 3), {1, 1, 1}));
    EnvDef.water_level = At(0, 0, 3).z;
    Tick(300);
    EXPECT_EQ(trooper.anim_request, kAnimSwimForward);
    EXPECT_GT(MetresFrom(trooper, At(0, 0, 0)), 2);
    EXPECT_NEAR(Height(trooper), 2.7, 0.1);
    trooper.hit_points = 0;
    Tick();
    EXPECT_EQ(trooper.anim_request, kAnimDeathDrown);
}

TEST_F(Trooper, HisBodySinksWithItsFallAndDoesNotHangInTheAir) {
    PersonDcb& trooper = PlaceTrooper(At(0, 0, 0));
    Tick(130);
    trooper.hit_points = 0;
    for (int tick = 0; tick < 120; ++tick) {
        Tick();
        ASSERT_NEAR(Height(trooper), InMetres(trooper.anim_main->last_height), 0.05) << tick;
    }
    EXPECT_LT(Height(trooper), 0.3);
}

TEST_F(Trooper, GoesAndComesBackOnlyWhereThePlayerDoesNotSee) {
    PersonDcb& player = PlacePlayer(At(-10, 0, 0));
    PlaceBlock(At(-10, 20, 2), {8, 0.5f, 4});
    PersonDcb &once = PlaceTrooper(At(0, 0, 0)), &again = PlaceTrooper(At(0, 3, 0));
    once.def->death_time = 100;
    again.respawns = 1;
    again.loc.pos = At(5, 3, kPelvis);
    once.hit_points = again.hit_points = 0;
    Tick(400);
    EXPECT_TRUE(once.flags.Has(kDead) && again.flags.Has(kDead));

    player.loc.pos = At(-10, 22, kPelvis);
    Tick(kTicksPerSecond + 30);
    EXPECT_EQ(once.type_index, 0);
    EXPECT_EQ(again.hit_points, again.def->hit_points);
    EXPECT_EQ(again.respawns, 0);
    EXPECT_LT(MetresFrom(again, At(0, 3, 0)), 0.05);
    EXPECT_NEAR(Height(again), kPelvis, 0.05);
    EXPECT_LT(again.anim_request, kAnimDeathFire);
}

TEST_F(Trooper, WaitsUnseenWhileTheEnemyHoldsHisSpawner) {
    DCB& spawner = PlaceProp(At(20, 0, 0), {1, 1, 1});
    spawner.def->attrib.Set(ItemAttrib::kSpawnPoint);
    spawner.team = 2;
    PersonDcb& trooper = PlaceTrooper(At(0, 0, 0));
    trooper.mission_group = spawner.mission_group = 3;
    trooper.def->ai.init(trooper);
    for (const auto& [team, capture] : {std::pair{2, kFullyCaptured}, {1, kFullyCaptured - 1}, {1, kFullyCaptured}}) {
        EXPECT_TRUE(trooper.flags.Has(kHidden));
        spawner.team = static_cast<int8_t>(team);
        spawner.capture = capture;
        Tick();
    }
    EXPECT_FALSE(trooper.flags.Has(kHidden));
}

}  // namespace
