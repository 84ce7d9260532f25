#include "code/objects/mission_actions.h"

#include "ai/ai_record.h"
#include "ai/bound_guns.h"
#include "ai/messages.h"
#include "code/objects/frames.h"
#include "code/objects/mission_queries.h"
#include "code/seats/seats.h"
#include "mission/groups.h"
#include "mission/placement_rec.h"
#include "mission/waypoints.h"
#include "netgame/net_game.h"
#include "tests/code/yard.h"

namespace {

class MissionActions : public Yard {
protected:
    template <class Record>
    static Record& InGroup(Record& object, int16_t group, int32_t ssn) {
        object.mission_group = group;
        object.ssn = ssn;
        return object;
    }

    PersonDcb& soldier_ = InGroup(PlaceSoldier(0, 0), 2, 11);
    PlacementRec& record_ = *soldier_.placement_rec;
};

TEST_F(MissionActions, StateChangesAreStoredInTheRecordsUnits) {
    const struct {
        StateChange change;
        int32_t& field;
        int32_t expected;
    } cases[] = {{{7, 90}, record_.heading, 16384},
                 {{8, 30}, record_.aim_error, 70},
                 {{8, 0}, record_.aim_error, 70},
                 {{8, 130}, record_.aim_error, 0},
                 {{9, 50}, record_.skill[0], 32768},
                 {{10, 2}, record_.respawn_time, 124},
                 {{13, 90}, record_.angle, 64},
                 {{41, 80}, record_.fire_range, 80 << 16},
                 {{42, 5, 9}, record_.close_range, 5 << 16},
                 {{42, 5, 9}, record_.sight_range, 9 << 16}};
    for (const auto& c : cases) {
        mission_ApplyStateToObject(11, c.change);
        EXPECT_EQ(c.field, c.expected) << "kind " << c.change.kind;
    }
    for (const int kind : {15, 16, 21}) mission_ApplyState(soldier_, {kind, 1});
    mission_ApplyState(soldier_, {16, 0});
    EXPECT_EQ(record_.flags, (FlagSet{PlacementFlag::kBlind, PlacementFlag::kCoward}));
}

TEST_F(MissionActions, EveryKindIsHarmlessToWhatLacksItsRecord) {
    DCB &crate = Place("Crate", At(5, 0, 0)), &car = InGroup(Place("Crate", At(9, 0, 0)), 3, 12);
    ai_CreateRecord(car, "none");
    for (int kind = -1; kind < 50; ++kind) {
        for (DCB* object : {&crate, &car, static_cast<DCB*>(&soldier_)}) mission_ApplyState(*object, {kind, 1, 1, 0});
    }
    EXPECT_EQ(car.ai->attachments[0].rate, kFixOne);
    mission_ApplyState(car, {34, 2, -1, 2 * kFixOne});
    EXPECT_EQ(car.ai->attachments[1].rate, 524);
    EXPECT_EQ(ai_MessageCount(), 10);
    EXPECT_FALSE(crate.flags.Has(DcbFlag::kOnGuard));
    EXPECT_TRUE(crate.flags.Has(DcbFlag::kIndestructible));
}

TEST_F(MissionActions, WhatIsFrozenNoLongerTellsThatItMoves) {
    DCB& boat = Place("Crate", At(5, 0, 0));
    ai_CreateRecord(boat, "none");
    boat.prev_loc.pos = At(4, 0, 0);
    boat.vel = At(1, 0, 0);
    boat.ai->want_speed = kFixOne;
    soldier_.prev_loc = {At(1, 0, 0), kQuarterTurn};
    for (DCB* object : {&boat, static_cast<DCB*>(&soldier_)}) mission_ApplyState(*object, {40, 1});
    EXPECT_EQ(boat.prev_loc, boat.loc);
    EXPECT_EQ(boat.vel, FixVec3{});
    EXPECT_EQ(boat.ai->want_speed, 0) << "guests see it drive on and jump back";
    EXPECT_EQ(soldier_.prev_loc, (Placement{soldier_.loc.pos, kQuarterTurn})) << "enemies aim ahead of him";
}

TEST_F(MissionActions, AVehicleTakesItsGunsAlongAgainWhenItIsNoLongerFrozen) {
    DCB &carrier = Place("Crate", At(5, 0, 0)), &gun = Place("Crate", At(5, 2, 0));
    ai_CreateRecord(carrier, "none");
    carrier.gun_group = gun.gun_group = 7;
    ai_BindGuns(carrier);
    const MoveFn carries_guns = carrier.move_fn;
    gun.vel = At(1, 0, 0);
    for (const int frozen : {1, 0}) {
        mission_ApplyState(carrier, {kStateFrozen, frozen});
        EXPECT_EQ(carrier.move_fn == carries_guns, !frozen);
        EXPECT_EQ(gun.vel, FixVec3{}) << "enemies aim ahead of it";
    }
}

TEST_F(MissionActions, AGroupOrAnAreaIsAlertedAsAWhole) {
    PersonDcb &mate = InGroup(PlaceSoldier(20, 0), 2, 12), &stranger = InGroup(PlaceSoldier(1, 0, 1), 3, 13);
    mission_ApplyStateToGroup(2, {5});
    EXPECT_TRUE(mission_ObjectStateIs(12, kAlertRed));
    EXPECT_EQ(MissionGroups[2].state, kAlertRed);

    mission_ApplyStateInArea(2, {At(0, 0, 0).x, At(10, 0, 0).x, At(0, 0, 0).y, At(0, 0, 0).y}, {22});
    EXPECT_EQ(record_.alert, kAlertYellow);
    EXPECT_EQ(mate.placement_rec->alert, kAlertRed);
    EXPECT_EQ(stranger.placement_rec->alert, kAlertGreen);
}

TEST_F(MissionActions, AnOrderedGunnerGetsUpAndHeadsForTheNearestPoint) {
    WaypointGroups[4] = {.count = 3, .points = {0, 1, 2}};
    for (const double x : {90, 10, 50}) Place("Effect", At(x, 0, 0));
    seat_Enter(kUseGunPoint, Place("Gun Post", At(1, 0, 0)), soldier_);
    mission_OrderGroup(kNearestWaypoint, 2, 4);
    EXPECT_EQ(soldier_.controlled, nullptr);
    EXPECT_TRUE(record_.patrol && record_.order == 4 && record_.order_key == 1);
    mission_OrderObject(11, 4, 7);
    EXPECT_EQ(record_.order_key, 7);
}

TEST_F(MissionActions, MovesToAMarkerAndRemovesOnTheHostOnly) {
    DCB &marker = Place("Effect", At(60, 10, 1), 90), &hut = InGroup(Place("Hut", At(9, 0, 0)), 2, 20),
        &lorry = InGroup(Place("Lorry", At(20, 0, 0)), 2, 21);
    marker.marker_key = 5;
    mission_MoveObjectToMarker(6, 20);
    EXPECT_EQ(hut.loc.pos, At(9, 0, 0));
    mission_MoveGroupToMarker(5, 2);
    EXPECT_EQ(math_MatPosition(dcb_CurrentMatrix(hut)), marker.loc.pos);
    EXPECT_EQ(hut.prev_loc, hut.loc) << "whoever steps onto it is thrown as far as it was moved";
    EXPECT_EQ(lorry.prev_loc.pos, At(20, 0, 0));
    EXPECT_THAT(soldier_.loc.pos, IsNear(marker.loc.pos, 1));

    NetGame = {.networked = true, .is_host = false};
    mission_RemoveGroup(2);
    NetGame = {.is_host = true};
    mission_RemoveGroup(0);
    mission_RemoveObject(0);
    EXPECT_TRUE(hut.def && soldier_.def && marker.def);
    mission_RemoveGroup(2);
    EXPECT_FALSE(hut.def || soldier_.def);
}

}  // namespace
