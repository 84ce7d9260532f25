// tests/weapons/collision/traces_test.cpp
//
// Whom each kind of line passes over, and what it answers.
#include <gmock/gmock.h>

#include "mission/placement_rec.h"
#include "session/game_flags.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "tests/support/battlefield.h"
#include "weapons/hull_traces.h"
#include "weapons/line_of_sight.h"
#include "weapons/target_sight.h"

namespace {

using testing::ElementsAre;

class Traces : public testing::Test, public Battlefield {};

TEST_F(Traces, AProbeStopsOnTheRoofOrTheGroundAndMakesThatHisParent) {
    DCB& block = PlaceBlock(At(0, 0, 1), {2, 2, 1});
    PersonDcb& soldier = PlaceSoldier(0, 0);
    EXPECT_EQ(objhull_DropTest(soldier, Metres(0, 0, 3), 9 * kFixOne), At(0, 0, 2).z);
    EXPECT_EQ(soldier.parent, &block);
    EXPECT_EQ(objhull_DropTest2(soldier, {}, 9 * kFixOne), soldier.loc.pos.z) << "a start inside keeps no length";
    EXPECT_EQ(objhull_DropTest(soldier, Metres(3, 0, 3), 9 * kFixOne), At(0, 0, 0).z);
    EXPECT_EQ(soldier.parent, nullptr);
    soldier.flags.Set(DcbFlag::kIndoors);
    EXPECT_EQ(objhull_DropTest2(soldier, Metres(3, 0, 0), 9 * kFixOne), soldier.loc.pos.z - 9 * kFixOne);

    const SurfaceBelow roof = collide_TraceSegment(At(1, 0, 2.5), nullptr, false);
    EXPECT_EQ(roof.object, &block);
    EXPECT_NEAR(roof.height, At(0, 0, 2).z, 2);
    EXPECT_EQ(collide_TraceSegment(At(1, 0, 2.5), &block, false).height, At(0, 0, 0).z);
    EXPECT_EQ(collide_TraceSegment(At(1, 0, 2.5), &block, true).height, At(0, 0, 2.5).z);
}

TEST_F(Traces, TheNearerOfTwoIsReportedWhicheverIsListedFirst) {
    DCB &far = PlaceBlock(At(20, 0, 1), {1, 1, 1}), &near = PlaceBlock(At(10, 0, 1), {1, 1, 1});
    const FixVec3 from = At(0, 0, 1), to = At(30, 0, 1);
    EXPECT_EQ(objhull_RangeTest(from, nullptr, to).object, &near);
    EXPECT_EQ(los_NearestHit(from, to, nullptr), &near);
    EXPECT_EQ(los_NearestHit(from, to, &near), &far);
    EXPECT_EQ(los_TraceHitsSimple(from, to, nullptr).point, At(10, 0, 1));
    EXPECT_NEAR(los_TraceSimple(from, to, nullptr).point.x, At(9, 0, 1).x, 4);

    near.flags.Set(DcbFlag::kNoTarget);
    EXPECT_EQ(los_TraceHits(from, to, nullptr, false).object, &far);
    EXPECT_EQ(los_TraceHits(from, to, nullptr, true).object, &near);
    PersonDcb& soldier = PlaceSoldier(5, 0);
    EXPECT_EQ(los_TraceHits(from, to, nullptr, true).object, &soldier);
    EXPECT_EQ(los_TraceHits(from, to, &soldier, true).object, &near);
}

TEST_F(Traces, AnExtraRadiusThickensOrThinsWhatIsInTheWay) {
    PlaceBlock(At(3, 0, 1), {0.5, 0.5, 0.5});
    const PersonDcb& looker = PlaceSoldier(0, 0);
    struct {
        double beside, radius;
        bool clear;
    } const cases[] = {{0.6, 0, true}, {0.6, 0.25, false}, {0.4, 0, false}, {0.4, -0.25, true}};
    for (const auto& c : cases) {
        const LineEnd from = {At(0, c.beside, 1), &looker}, to = {At(9, c.beside, 1)};
        EXPECT_EQ(los_CheckPair(from, to, math_FloatToFix(c.radius)), c.clear) << &c - cases;
    }
}

TEST_F(Traces, ATeamMateBlocksALineOnlyFromThreeMetresOn) {
    PersonDcb &shooter = PlaceSoldier(0, 0), &mate = PlaceSoldier(2.9, 0);
    for (const auto& [x, team, clear] : {std::tuple(2.9, 2, true), {3.1, 2, false}, {2.9, 1, false}}) {
        mate.loc.pos = At(x, 0, 1);
        mate.team = static_cast<int8_t>(team);
        SegmentTrace segment = *los_InitSegment(At(0, 0, 1), At(20, 0, 1), 0);
        segment.skip[0] = &shooter;
        EXPECT_EQ(los_TracePool(PoolId::kPeople, segment, false), clear);
    }
}

TEST_F(Traces, SightPastFacesEndsAt800MetresAndSeesThroughClothUnlessItNamesATarget) {
    PlaceBlock(At(5, 0, 1), {0.1f, 1, 1}, SurfaceKind::kCloth);
    const DCB target = {};
    EXPECT_TRUE(objhull_LineOfSight(nullptr, At(0, 0, 1), nullptr, At(799, 0, 1)));
    EXPECT_FALSE(objhull_LineOfSight(nullptr, At(0, 0, 1), nullptr, At(800, 0, 1)));
    EXPECT_FALSE(objhull_LineOfSight(nullptr, At(0, 0, 1), &target, At(9, 0, 1)));
}

// Its direction has no height, and dividing by that would end the program.
TEST_F(Traces, ALongFlatSegmentCrossesTheWaterWhereItDoes) {
    EnvDef.water_level = At(0, 0, 1).z;
    const Segment skim = Segment::Between(At(0, 0, 1) + FixVec3{0, 0, 10}, At(800, 0, 1) - FixVec3{0, 0, 30});
    EXPECT_EQ(rounds_WaterCrossing(skim), 200 * kFixOne);
    EXPECT_FALSE(rounds_WaterCrossing(Segment::Between(At(0, 0, 5), At(0, 0, 1))));
}

class Sight : public Traces {
protected:
    std::vector<DCB*> Seen() const {
        std::vector<DCB*> list(kMaxSightings);
        list.resize(los_GatherTargets(query_, list).found);
        return list;
    }

    PersonDcb& asker_ = PlaceSoldier(0, 0, 1);
    SightQuery query_ = {
        .eye = asker_.loc,
        .asker = &asker_,
        .flags = {SightFlag::kEyes, SightFlag::kPeople, SightFlag::kVehicles, SightFlag::kMarkedHostile},
        .mode = SightMode::kSoldier,
        .eyes = {300 * kFixOne},
        .team = 1};
};

TEST_F(Sight, FindsTheEnemiesInViewThoseAheadFirst) {
    PersonDcb &behind = PlaceSoldier(-30, 0), &ahead = PlaceSoldier(50, 5), &far = PlaceSoldier(70, -9);
    PersonDcb& traitor = PlaceSoldier(90, 40, 1);
    PlaceSoldier(310, 0);
    PlaceSoldier(0, 20);
    PlaceBlock(At(0, 10, 1), {3, 0.2f, 3});
    Place("Scout Car", At(20, -20, 0), 0, 2);  // with nobody in it
    EXPECT_THAT(Seen(), ElementsAre(&ahead, &behind, &far));
    EXPECT_EQ(los_GatherTargets(query_).best, &ahead);

    traitor.placement_rec->flags.Set(PlacementFlag::kHostileToAll);
    behind.placement_rec->flags.Set(PlacementFlag::kCoward);
    ahead.flags.Set(DcbFlag::kDead);
    ahead.death_tick = static_cast<int32_t>(gameTick) - 16;
    EXPECT_THAT(Seen(), ElementsAre(&ahead, &far, &traitor));
    ++gameTick;
    EXPECT_THAT(Seen(), ElementsAre(&far, &traitor));

    asker_.key_obj1 = static_cast<int16_t>(traitor.ssn = 7);
    EXPECT_THAT(Seen(), ElementsAre(&traitor));
    query_.team = kNoTeam;
    EXPECT_THAT(Seen(), ElementsAre());
}

TEST_F(Sight, EachSensorHasItsConeAndItsSignature) {
    PersonDcb& enemy = PlaceSoldier(100, 17.6);  // 10 degrees off
    const uint32_t wide = math_Degrees(12), narrow = math_Degrees(9);
    using enum SightFlag;
    struct {
        FlagSet<SightFlag> sensor;
        uint32_t cone;
        int16_t heat, radar;
        bool seen;
    } const cases[] = {
        {kHeat, wide, 110, 0, true},
        {kHeat, wide, 90, 0, false},
        {kHeat, narrow, 110, 0, false},
        {kRadar, wide, 0, 0, true},
        {kRadar, wide, 0, 90, false},
        {kEyes, narrow, 0, 0, true},
        {{kEyes, kEyesCone}, narrow, 0, 0, false},
    };
    for (const auto& c : cases) {
        query_.flags = c.sensor;
        query_.heat = query_.radar = query_.eyes = {200 * kFixOne, c.cone};
        enemy.heat = c.heat;
        enemy.radar = c.radar;
        EXPECT_EQ(los_TraceForAi(query_, enemy).seen, c.seen) << &c - cases;
    }
}

TEST_F(Sight, OfTooManyCandidatesTheWorstAreLeftOut) {
    std::vector<DCB*> nearest_first;
    for (int i = 140; i > 0; --i) nearest_first.insert(nearest_first.begin(), &PlaceSoldier(2 * i + 0.5, 0));
    nearest_first.resize(kMaxSightings);
    EXPECT_EQ(Seen(), nearest_first);
}

// Else a player who calls out the enemy before him marks another on his team's maps.
TEST_F(Sight, TheNearestAheadComesBeforeOneAtTheEdgeOfTheView) {
    query_.mode = SightMode::kNearAndAhead;
    query_.flags.Set(SightFlag::kEyesCone);
    query_.eyes.cone = math_Degrees(45);
    PersonDcb &aside = PlaceSoldier(60, 50), &far = PlaceSoldier(200, 0), &near = PlaceSoldier(150, 5);
    EXPECT_THAT(Seen(), ElementsAre(&near, &far, &aside));
}

TEST_F(Sight, TheModesScoreAsTheyShould) {
    PersonDcb& enemy = PlaceSoldier(50, 0);
    const DCB& truck = Place("Crate", At(9, 9, 0));
    truck.def->type = ItemType::kVehicle;
    enemy.heat = 20;
    using enum SightMode;
    struct {
        SightMode mode;
        const DCB& candidate;
        int degrees;
        std::optional<int32_t> score;
    } const cases[] = {
        {kAny, enemy, 0, 0},
        {SightMode{77}, enemy, 0, -1600},
        {kSoldier, enemy, 59, -1600},
        {kSoldier, enemy, 61, -3200},
        {kVehiclesFirst, enemy, 0, -3200},
        {kVehiclesFirst, truck, 0, -400},
        {kSmallestAngle, enemy, 2, -math_Degrees(2)},
        {kMissilesOnly, enemy, 0, std::nullopt},
        {kHottest, enemy, 1, 20 - 2913},
    };
    for (const auto& c : cases) {
        query_.mode = c.mode;
        EXPECT_EQ(los_ScoreTarget(query_, c.candidate, math_Degrees(c.degrees), 1600), c.score) << &c - cases;
    }
}

}  // namespace
