// What a vehicle's AI decides, with nothing moving it.
#include <gmock/gmock.h>

#include <deque>

#include "ai/ai_record.h"
#include "ai/gunnery.h"
#include "ai/messages.h"
#include "ai/net_state.h"
#include "ai/route.h"
#include "ai/saved_record.h"
#include "ai/states.h"
#include "ai/targets.h"
#include "code/items/itemdef.h"
#include "code/netstream.h"
#include "code/weapons/gun_groups.h"
#include "core/math/geometry.h"
#include "mission/events/relations.h"
#include "mission/placement_rec.h"
#include "mission/waypoints.h"
#include "netgame/net_game.h"
#include "server/settings.h"
#include "tests/support/armoury.h"
#include "tests/support/damage.h"
#include "tests/support/test_terrain.h"

namespace {

using enum AiState;
using enum AiMessageKind;

constexpr std::string_view kHunter =
    "view_fov 90\nview_dist 300\npriority_ground 2\npriority_organics 3\npatrol_speed 40\ncombat_speed 60\n"
    "radar_dist 300\nmax_chase_dist 150\naim_skill 4\n"
    "primary_weap shell\nprimary_ammo 3\nprimary_rate 0.5\nprimary_fov 45\n";

class VehicleMind : public testing::Test, public Armoury {
protected:
    VehicleMind() {
        math_InitSinTable();
        Load("", "ammo default\nend\nammo shell\nend");
        ai_RegisterClasses();
        NetGame.is_host = true;
    }
    ~VehicleMind() override {
        ai_ResetAll();
        NetGame.is_host = NetGame.networked = false;
        WaypointGroups = {};
        MissionRelations = {};
    }

    // High above whatever ground there is, so that all see each other.
    DCB& Thing(PoolId pool, double x, double y, int team) {
        DCB& thing = pools.Add(pool, &item);
        thing.loc.pos = Metres(x, y, 300);
        thing.team = static_cast<int8_t>(team);
        thing.hit_points = 100;
        thing.heat = 1000;
        return thing;
    }

    DCB& Vehicle(const std::string& type, std::string_view lines) {
        const std::string name = "def" + std::to_string(placements.size());
        folder.PutText(name + ".aip", "type " + type + "\n" + std::string(lines));
        DCB& vehicle = Thing(PoolId::kVehicles, 0, 0, 1);
        vehicle.placement_rec = &placements.emplace_back(PlacementRec{.object = &vehicle});
        vehicle.placement_rec->ai_name = name;
        aifn_Link(type == "HELO" ? "CHel" : "cveh", item);
        vehicle.ai_fn = item.ai.think;
        item.ai.init(vehicle);
        vehicle.ai->home_state = type == "HELO" ? kHeloFollowWp : kGroundFollowWp;
        ai_ForceState(*vehicle.ai, vehicle.ai->home_state);
        return vehicle;
    }

    static void Tick(DCB& vehicle, int ticks) {
        for (; ticks > 0; --ticks) {
            if (--vehicle.think_timer <= 0) vehicle.ai_fn(vehicle, ThinkEvent::kThink, {});
            ai_MessagesFrame();
        }
    }

    static void Tell(DCB& vehicle, const AiMessage& message) {
        ai_PostMessage(*vehicle.ai, message);
        ai_MessagesFrame();
    }

    ObjectPools pools;
    ItemDefS item = {};
    std::deque<PlacementRec> placements;
};

TEST_F(VehicleMind, ADefinitionIsReadInTheFilesUnits) {
    using enum TargetCategory;
    folder.PutText(
        "a.aip",
        "drive_skill 3\ntype HELO\naim_skill 9\nview_fov 90\nturn_rate 90\npatrol_speed 225\nreact_time 1.5\n"
        "combat_climb 5\nsubtype BOAT\nrank\nCOMBAT_FLAGS flee nonsense ATEAM\nsecondary_weap shell\n"
        "priority_air 5\npriority_ground 5\npriority_organics 1\npriority_decorations 9\n");
    const AiDef& def = ai_FindOrLoadDef("a.aip");
    EXPECT_EQ(&ai_FindOrLoadDef("A.AIP"), &def);
    EXPECT_EQ(std::tuple(def.drive_skill, def.aim_skill, def.view_fov, def.turn_rate),
              std::tuple(0, 4, 1073741760, 17318415));
    EXPECT_EQ(std::tuple(def.patrol_speed, def.react_time, def.combat_climb), std::tuple(65535, 93, 5242));
    EXPECT_EQ(std::tuple(def.subtype, def.combat_flags.Bits(), def.secondary.weapon),
              std::tuple(AiSubtype::kStandard, 0x24u, 1));
    EXPECT_EQ(def.target_order, (std::array{kDecorations, kAir, kGround, kOrganics}));
    EXPECT_EQ(ai_FindOrLoadDef("missing.aip").target_order, (std::array{kAir, kDecorations, kOrganics, kGround}));
}

TEST_F(VehicleMind, ADamagedDefinitionStillGivesAVehicleThatThinks) {
    Thing(PoolId::kPeople, 50, 0, 2);
    ForEachDamage(
        ToBytes(kHunter),
        [&](const Bytes& lines) {
            DCB& vehicle = Vehicle("HELO", AsText(lines));
            Tick(vehicle, 40);
            ai_FreeRecord(vehicle);
            vehicle.type_index = 0;
            ai_ResetAll();
        },
        2);
}

// What breaks without it: told "alert red" and then "patrolling", some of a group patrol and the others fight.
TEST_F(VehicleMind, MessagesComeInTheOrderInWhichTheyWereGiven) {
    DCB &carrier = Vehicle("GROUND", ""), &truck = Vehicle("GROUND", "");
    item.type = ItemType::kVehicle;
    item.attrib = ItemAttrib::kEWeap;
    const auto give_speeds = [&] {
        for (const int32_t speed : {1, 2, 225}) ai_PostMessage(*truck.ai, {kSetPatrolSpeed, speed});
        ai_MessagesFrame();
        EXPECT_EQ(std::exchange(truck.ai->patrol_speed, 0), 65536);
    };
    give_speeds();

    // Behind one that waits, for a vehicle that goes down with its carrier.
    DCB& load = Vehicle("GROUND", "");
    for (DCB* member : {&carrier, &load}) objwpn_JoinGroup(*member, 1);
    ai_PostMessage(*load.ai, {kDead, 0, 1});
    ai_PostMessage(*carrier.ai, {kDead});
    give_speeds();
    EXPECT_EQ(std::pair(load.type_index, ai_MessageCount()), std::pair(0, 0));
}

TEST_F(VehicleMind, MessagesComeAfterTheirDelayAndNotToTheRecordsNextOwner) {
    DCB& truck = Vehicle("GROUND", "");
    Tell(truck, {kSetCombatSpeed, 225, 0.02f});
    EXPECT_EQ(truck.ai->cruise_speed, 0);
    Tell(truck, {kSetPatrolSpeed, -5});
    EXPECT_EQ(std::pair(truck.ai->cruise_speed, truck.ai->patrol_speed), std::pair(65536, 0));
    Tell(truck, {kOrder, static_cast<int32_t>(AiOrder::kLand)});
    EXPECT_EQ(truck.ai->state, kGroundFollowWp);
    truck.ai->alert = AiAlert::kRed;
    Tell(truck, {kSetAlert, 0});
    EXPECT_EQ(std::pair(truck.ai->state, truck.ai->alert), std::pair(kGroundFollowWp, AiAlert::kGreen));
    Tell(truck, {kSetAlert, 1});
    EXPECT_EQ(std::pair(truck.ai->state, truck.ai->alert), std::pair(kGroundEvade, AiAlert::kRed));

    DCB& watchful = Vehicle("GROUND", "alert YELLOW\n");
    watchful.holder = &Thing(PoolId::kPeople, 0, 0, 1);
    Tick(watchful, 16);
    EXPECT_EQ(std::pair(watchful.ai->state, watchful.ai->alert), std::pair(kGroundFollowWp, AiAlert::kYellow));

    Tell(truck, {kDead, 0, 1});
    ai_FreeRecord(truck);
    DCB& next = Vehicle("GROUND", "");
    Tick(next, 100);
    EXPECT_EQ(next.ai->state, kGroundFollowWp);
}

TEST_F(VehicleMind, ItFollowsItsRouteAndStopsAtTheEnd) {
    for (const double x : {30, 60}) Thing(PoolId::kMarkers, x, 40, 0).bound_radius = 5 * kFixOne;
    WaypointGroups[3] = {WaypointFlag::kEndsAtLast, 2, {0, 1}};
    DCB& truck = Vehicle("GROUND", kHunter);
    AiRecord& ai = *truck.ai;
    truck.ssn = 7;
    ai.target = {GoalKind::kWaypoint, 3};
    Tick(truck, 16);
    EXPECT_EQ(std::pair(ai.goal.yaw, ai.ai_speed), std::pair(math_Atan2(40, 30), ai.patrol_speed));
    EXPECT_EQ(ai.target.distance, 40 * kFixOne + 150);

    truck.loc.pos = Metres(30, 38, 300);
    Tick(truck, 32);
    EXPECT_EQ(ai.goal.pos.x, 60 * kFixOne);
    EXPECT_TRUE(event_ObjectReached(7, 3, 0));
    EXPECT_EQ(ai_NearestGroupPoint(3, truck), 0);
    truck.loc.pos = Metres(60, 38, 300);
    Tick(truck, 16);
    EXPECT_EQ(std::pair(ai.target.kind, ai.ai_speed), std::pair(GoalKind::kNone, 0));
}

TEST_F(VehicleMind, ItChoosesTheNearerEnemyAheadUnlessOthersHaveHimOrOneIsAssigned) {
    DCB& tank = Vehicle("GROUND", kHunter);
    Thing(PoolId::kPeople, 10, 0, 1);
    Thing(PoolId::kPeople, -10, 0, 2);
    Thing(PoolId::kPeople, 20, 0, 2).flags.Set(DcbFlag::kHidden);  // he watches, or has yet to choose where he begins
    DCB& near = Thing(PoolId::kPeople, 50, 0, 2);
    DCB& far = Thing(PoolId::kVehicles, 80, 0, 2);
    for (DCB* held : {static_cast<DCB*>(nullptr), &near}) {
        ai_SetTarget(tank, held);
        EXPECT_EQ(ai_SelectTargetGround(tank), &near);
    }
    ai_SetTarget(tank, nullptr);
    near.attackers = 1;
    EXPECT_EQ(ai_SelectTargetGround(tank), &far);
    near.ssn = 9;
    ai_FindByKey(*tank.ai, 9);
    EXPECT_EQ(ai_SelectTargetGround(tank), &near);

    ai_SetTarget(tank, &far);
    EXPECT_EQ(far.attackers, 1);
    for (DCB* gone : {&near, &far}) ai_ForgetDcb(*gone);
    EXPECT_FALSE(tank.ai->enemy || tank.ai->assigned_target || far.attackers != 0);
}

TEST_F(VehicleMind, AnAircraftThatSeesBehindItselfAttacksOnlyWhomItIsAssigned) {
    DCB& enemy = Thing(PoolId::kPeople, -50, 0, 2);
    enemy.ssn = 9;
    for (const char* field : {"view_fov 200", "view_fov 360"}) {
        DCB& helicopter = Vehicle("HELO", std::string(kHunter) + field);
        EXPECT_EQ(ai_SelectTargetHelo(helicopter), nullptr);
        ai_FindByKey(*helicopter.ai, 9);
        EXPECT_EQ(ai_SelectTargetHelo(helicopter), &enemy) << field;
    }
}

TEST_F(VehicleMind, ItFiresItsRoundsThenFleesAndGoesBackToItsRouteWhenTheEnemyIsDead) {
    for (const auto& [type, combat] : {std::pair("GROUND", kGroundCombat), {"HELO", kHeloCombat}}) {
        SCOPED_TRACE(type);
        DCB& vehicle = Vehicle(type, kHunter);
        DCB& enemy = Thing(PoolId::kPeople, 100, 0, 2);
        Tick(vehicle, 60);
        EXPECT_EQ(std::pair(vehicle.ai->state, vehicle.ai->primary.rounds), std::pair(combat, 2));
        Tick(vehicle, 120);
        EXPECT_EQ(vehicle.ai->primary.rounds, 0);
        EXPECT_GT(math_Abs(vehicle.ai->goal.yaw), math_Degrees(179));

        enemy.hit_points = 0;
        Tick(vehicle, 700);
        EXPECT_EQ(std::pair(vehicle.ai->state, enemy.attackers), std::pair(vehicle.ai->home_state, int16_t{0}));
    }
}

TEST_F(VehicleMind, ItTakesItsTimeWithEachNewEnemy) {
    DCB& gunship = Vehicle("HELO", std::string(kHunter) + "react_time 2\nprimary_ammo 999\nprimary_rate 0.26\n");
    const AiRecord& ai = *gunship.ai;
    for (int i = 0; i < 2; ++i) {
        DCB& enemy = Thing(PoolId::kPeople, 100, 0, 2);
        for (int tick = 0; ai.enemy != &enemy && tick < 99; ++tick) Tick(gunship, 1);
        const int32_t rounds = ai.primary.rounds;
        Tick(gunship, 100);
        EXPECT_EQ(ai.primary.rounds, rounds) << i;
        Tick(gunship, 150);
        EXPECT_LT(ai.primary.rounds, rounds) << i;
        enemy.hit_points = 0;
    }
}

// Otherwise a man whom the mission hides is shot at for seconds.
TEST_F(VehicleMind, ItTurnsToANearerEnemyInAFightAndLeavesAHiddenOne) {
    for (const char* type : {"GROUND", "HELO"}) {
        SCOPED_TRACE(type);
        DCB& vehicle = Vehicle(type, std::string(kHunter) + "primary_ammo -1\n");
        DCB &first = Thing(PoolId::kPeople, 150, 0, 2), &second = Thing(PoolId::kPeople, -50, 0, 2);
        Tick(vehicle, 60);
        ASSERT_EQ(vehicle.ai->enemy, &first);
        second.loc.pos.x = 50 * kFixOne;
        Tick(vehicle, 600);
        ASSERT_EQ(vehicle.ai->enemy, &second);
        second.flags.Set(DcbFlag::kHidden);
        Tick(vehicle, 32);
        EXPECT_EQ(vehicle.ai->enemy, &first);
        first.hit_points = second.hit_points = 0;
    }
}

// Otherwise whoever has once been seen keeps a convoy at combat speed for the rest of the mission.
TEST_F(VehicleMind, ItGivesUpAnEnemyWhomItNoLongerSees) {
    for (const char* type : {"GROUND", "HELO"}) {
        for (const char* tactics : {"", "COMBAT_FLAGS FOLLOW_WP\n"}) {
            SCOPED_TRACE(std::string(type) + tactics);
            DCB& vehicle = Vehicle(type, std::string(kHunter) + "primary_ammo -1\n" + tactics);
            DCB& enemy = Thing(PoolId::kPeople, 100, 0, 2);
            Tick(vehicle, 600);
            ASSERT_EQ(vehicle.ai->enemy, &enemy);

            enemy.loc.pos.x = -100 * kFixOne;
            Tick(vehicle, 1000);
            EXPECT_EQ(std::pair(vehicle.ai->state, enemy.attackers), std::pair(vehicle.ai->home_state, int16_t{0}));
        }
    }
}

// Otherwise the barrel points one way and the shell flies another.
TEST_F(VehicleMind, ASlowTurretTurnsFromTheHullsNoseBeforeItFires) {
    DCB& tank = Vehicle("GROUND", std::string(kHunter) + "primary_flags WEAPON_TURRET WEAPON_SLOW\n");
    AiRecord& ai = *tank.ai;
    tank.loc.yaw = math_Degrees(80);
    ai.think_interval = 1;
    ai_SetTarget(tank, &Thing(PoolId::kVehicles, 0, 100, 2));

    int calls = 1;
    std::optional<Placement> muzzle;
    while (calls < 9 && !(muzzle = ai_AimWeapon(tank, ai.def->primary, ai.primary, tank.loc, Sight::kTraced))) ++calls;
    ASSERT_EQ(calls, 4);
    EXPECT_LT(math_AngleBetween(muzzle->yaw, math_Degrees(90)), kOneDegree);
    EXPECT_LT(math_AngleBetween(ai.turret_place.yaw, math_Degrees(-10)), kOneDegree);

    tank.loc.yaw = math_Degrees(60);
    EXPECT_FALSE(ai_AimWeapon(tank, ai.def->primary, ai.primary, tank.loc, Sight::kTraced));
}

TEST_F(VehicleMind, AHelicopterHitFromAheadJinksAndThenFights) {
    DCB& helicopter = Vehicle("HELO", kHunter);
    DCB& gunner = Thing(PoolId::kPeople, 400, 10, 2);
    Tell(helicopter, {kHit, dcb_GetHandle(&gunner)});
    const AiRecord& ai = *helicopter.ai;
    EXPECT_EQ(std::tuple(ai.state, ai.cursor.step, ai.goal.yaw),
              std::tuple(kHeloEvade, Maneuver::kJink, math_Degrees(90)));
    Tick(helicopter, 200);
    EXPECT_LT(math_Abs(ai.goal.yaw), math_Degrees(2));
    Tick(helicopter, 230);
    EXPECT_EQ(std::pair(ai.state, ai.enemy), std::pair(kHeloCombat, &gunner));
}

TEST_F(VehicleMind, OneLeftAloneFarFromItsPlaceBlowsUpAfterAMinute) {
    DCB& car = Thing(PoolId::kVehicles, 13, 0, 1);
    car.start_loc.pos = Metres(0, 0, 300);
    DCB& walker = Thing(PoolId::kPeople, 20, 0, 1);
    for (int tick = 0; tick < 4800; ++tick) aiveh_AbandonCheck(car);
    walker.loc.pos.x = 90 * kFixOne;
    int ticks = 0;
    for (; car.hit_points > 0 && ticks < 9999; ++ticks) aiveh_AbandonCheck(car);
    EXPECT_EQ(ticks, 3728);

    car.hit_points = 100;
    ServerSettings.unlimited_vehicles = 0;
    for (int tick = 0; tick < 9999; ++tick) aiveh_AbandonCheck(car);
    ServerSettings = {};
    EXPECT_EQ(car.hit_points, 100) << "and it would be lost for good";
}

TEST_F(VehicleMind, ASavedFightGoesOnAndADamagedOneHarmsNothing) {
    DCB& saved = Vehicle("HELO", kHunter);
    DCB& enemy = Thing(PoolId::kPeople, 100, 0, 2);
    Tick(saved, 60);
    saved.ai->attachments[0].direction = 1;  // its rope is on the way down
    Bytes record(kSavedAiEnd), again(kSavedAiEnd);
    ai_SaveRecord(saved, record);
    EXPECT_EQ(record[344], 8);

    DCB& loaded = Vehicle("HELO", kHunter);
    ai_LoadRecord(loaded, record);
    EXPECT_EQ(std::tuple(loaded.ai->enemy, loaded.ai->cursor.step, loaded.ai->primary.rounds,
                         loaded.ai->attachments[0].direction),
              std::tuple(&enemy, Maneuver::kHeloAttack, 2, 1));
    ai_SaveRecord(loaded, again);
    EXPECT_EQ(again, record);

    DCB &car = Vehicle("GROUND", kHunter), &again_driven = Vehicle("GROUND", kHunter);
    Tell(car, {kHit, dcb_GetHandle(&enemy)});
    ASSERT_EQ(car.ai->state, kGroundEvade);
    for (const int32_t speed : {7, 0}) {
        car.ai->want_speed = speed;
        ai_SaveRecord(car, again);
        ai_LoadRecord(again_driven, again);
        EXPECT_EQ(again_driven.ai->ai_speed, speed);
    }
    Tick(again_driven, 16);
    EXPECT_EQ(again_driven.ai->ai_speed, again_driven.ai->cruise_speed) << "it stands for good";

    ForEachDamage(record, [&](const Bytes& damaged) {
        loaded.hit_points = 100;
        ai_LoadRecord(loaded, damaged);
        if (loaded.ai->state == kHeloCombat) Tick(loaded, 2);
    });
}

TEST_F(VehicleMind, AClientLearnsWhereItIsAndIgnoresAStateThatIsCutShort) {
    DCB& there = Vehicle("GROUND", "");
    DCB& here = Vehicle("GROUND", "");
    there.parent = &Thing(PoolId::kVehicles, 500, 0, 0);
    there.loc = {Metres(503, 1, 301), math_Degrees(45)};
    there.hit_points = 77;
    uint8_t body[32];
    StateStream out = {there, StateMode::kHostWrites, kVehicleStateKind};
    out.out = BoundedWriter(body);
    ASSERT_TRUE(ai_NetPackVehicle(out));
    ASSERT_EQ(out.out.Written().size(), 21u);

    for (const size_t size : {20, 21}) {
        StateStream in = {here, StateMode::kClientReads, kVehicleStateKind, ByteReader({body, size})};
        EXPECT_EQ(ai_NetPackVehicle(in), size == 21);
        EXPECT_EQ(here.hit_points, size == 21 ? 77 : 100);
    }
    EXPECT_LT(math_Length(here.net_target - there.loc.pos), kFixOne / 100);
    EXPECT_EQ(here.parent, there.parent);
}

}  // namespace
