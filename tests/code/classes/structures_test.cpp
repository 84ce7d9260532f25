// What can be brought down.
#include "code/classes/palm.h"
#include "code/objects/frames.h"
#include "netgame/net_game.h"
#include "server/objects.h"
#include "terrain/ground/scorches.h"
#include "tests/code/yard.h"
#include "weapons/hull_traces.h"

namespace {

class Structures : public Yard {
protected:
    static bool IsWrecked(const DCB& object) { return object.flags.HasAll({DcbFlag::kDead, DcbFlag::kHusk}); }

    static void Destroy(DCB& object) {
        object.hit_points = 0;
        Hit(object, 0, 0);
    }

    static DCB& Newest(PoolId pool) { return *dcb_Pool(pool).Slot(dcb_Pool(pool).used - 1); }

    static bool IsInTheWay(double height) {
        collide_BuildLists();
        return !objhull_LineOfSight(nullptr, At(0.3, -0.9, height), nullptr, At(0.3, 3, height));
    }
};

TEST_F(Structures, AHutBlowsUpOnceAndLeavesACrater) {
    DCB& hut = Place("Hut", At(0, 0, 0));
    const PersonDcb& bystander = PlaceSoldier(3, 0);
    Tick(20);
    EXPECT_FALSE(IsWrecked(hut));
    Destroy(hut);
    EXPECT_EQ(rounds_PendingImpacts().size(), 2u);
    Tick(2);
    const int hurt = bystander.hit_points;
    EXPECT_LT(hurt, 1000);
    Tick(1500);
    EXPECT_TRUE(IsWrecked(hut));
    EXPECT_EQ(bystander.hit_points, hurt);
    EXPECT_EQ(polytrn_Scorches().size(), 1u);
}

TEST_F(Structures, AClientWaitsForTheHostsWord) {
    NetGame = {.networked = true, .is_host = false};
    for (const char* item : {"Hut", "Ammunition Shed", "Crane Base", "Old Oak", "Palm", "Gun Post", "Watchtower"}) {
        DCB& object = Place(item, At(0, 0, 0));
        Destroy(object);
        Tick(40);
        EXPECT_FALSE(IsWrecked(object)) << item;
        object.ai_fn(object, ThinkEvent::kDestroyed, {.part = kWholeObject});
        EXPECT_TRUE(IsWrecked(object)) << item;
        EXPECT_EQ(object.hidden_parts, 0u) << item;
    }
}

TEST_F(Structures, AShedTakesWhatIsInItAlongAndThenGoesUp) {
    DCB &shed = Place("Ammunition Shed", At(0, 0, 0)), &inside = Place("Crate", At(1, 1, 0.5)),
        &on_its_roof = Place("Crate", At(0, 0, 2.9)), &outside = Place("Crate", At(30, 0, 0));
    PersonDcb &sentry = PlaceSoldier(0, 1), &beside = PlaceSoldier(0, 6);
    sentry.loc.pos.z = At(0, 0, 3.9).z;
    Destroy(shed);
    EXPECT_TRUE(IsWrecked(shed));
    EXPECT_LE(inside.hit_points, 0);
    EXPECT_LE(on_its_roof.hit_points, 0);
    EXPECT_LE(sentry.hit_points, 0);
    EXPECT_GT(beside.hit_points, 0);
    EXPECT_GT(outside.hit_points, 0);

    PlaceSoldier(5, 0);
    Tick(400);
    EXPECT_THAT(told, testing::ElementsAre(ThinkEvent::kBlast));
}

TEST_F(Structures, ACranesTopFallsWhenItsOwnBaseGoes) {
    DCB &base = Place("Crane Base", At(0, 0, 5)), &top = Place("Crane Top", At(0, 0, 11)),
        &beside = Place("Crane Top", At(0.1, 0, 11));
    Destroy(base);
    Tick(200);
    EXPECT_TRUE(IsWrecked(top));
    EXPECT_THAT(math_MatPosition(top.mat), IsNear(At(0, 0, 0.6), 0.05));
    EXPECT_EQ(top.prev_loc, top.loc) << "whoever steps onto it sinks into it";
    EXPECT_EQ(beside.loc.pos, At(0.1, 0, 11));
}

TEST_F(Structures, ATowerLosesTheSectionThatIsWornThroughAndAllAboveIt) {
    DCB& tower = Place("Watchtower", At(0, 2, 0));
    Hit(tower, 0, 200);
    Hit(tower, 2, 14);
    EXPECT_EQ(tower.hidden_parts, 0u);
    Hit(tower, 2, 1);
    Hit(tower, 2, 200);
    ASSERT_EQ(CountOf(PoolId::kStatics, "Watchtower"), 2);
    EXPECT_FALSE(tower.flags.Has(DcbFlag::kDead));

    DCB& piece = Newest(PoolId::kStatics);
    Tick(600);
    EXPECT_EQ(piece.move_fn, nullptr);
    EXPECT_GT(piece.loc.pos.x, At(2, 0, 0).x);
    EXPECT_NEAR(InMetres(piece.loc.pos.z), 10.25, 0.01);
    EXPECT_NEAR(piece.loc.pitch, kQuarterTurn, kOneDegree);
    EXPECT_EQ(piece.prev_loc, piece.loc) << "whoever steps onto it is whirled away";
    EXPECT_TRUE(IsInTheWay(4));
    EXPECT_FALSE(IsInTheWay(7));

    // Its cabin went with the piece, unharmed: nothing is left to shoot at.
    Hit(tower, 1, 14);
    EXPECT_TRUE(tower.flags.Has(DcbFlag::kDead));
}

TEST_F(Structures, EveryPieceOfATowerComesToRest) {
    for (int i = 0; i < 30; ++i) Hit(Place("Watchtower", At(20 * i, 0, 0), 37 * i), 1 + i % 3, 20);
    Tick(1500);
    for (const DCB& piece : dcb_Statics())
        EXPECT_TRUE(!piece.flags.Has(DcbFlag::kDead) || !piece.move_fn || piece.move_fn == movefn_Null);
}

TEST_F(Structures, APalmBreaksWhereItIsHit) {
    DCB& palm = Place("Palm", At(0, 0, 0));
    Hit(palm, 2, 60);
    Hit(palm, 0, 60);
    EXPECT_EQ(palm.break_state, kPalmWhole);
    Hit(palm, 2, 50);
    EXPECT_EQ(Newest(PoolId::kVehicles).break_state, kPalmCrown);
    EXPECT_TRUE(IsInTheWay(4));

    Hit(palm, 1, 50);
    Hit(palm, 0, 500);
    EXPECT_EQ(CountOf(PoolId::kVehicles, "Palm Piece"), 2);
    const DCB& trunk = Newest(PoolId::kVehicles);
    EXPECT_EQ(trunk.break_state, kPalmTrunk);
    Tick(400);
    EXPECT_FALSE(IsInTheWay(4));
    EXPECT_EQ(trunk.loc, trunk.prev_loc);
    EXPECT_GT(trunk.loc.pitch, math_Degrees(60));
}

TEST_F(Structures, APalmsPieceFliesAlikeOnEveryMachine) {
    for (int slot = 0; slot < 5; ++slot) Place("Generator", At(0, 0, 0));
    DCB& palm = Place("Palm", Metres(100, 200.5, 0) - FixVec3{math_FloatToFix(0.1), 0, 0});
    Hit(palm, 0, 101);
    EXPECT_EQ(Newest(PoolId::kVehicles).vel, (FixVec3{2129, 2036, 9100}));
}

TEST_F(Structures, AnOakLeavesItsStump) {
    DCB& oak = Place("Old Oak", At(0, 1, 0));
    EXPECT_TRUE(IsInTheWay(2));
    Destroy(oak);
    EXPECT_TRUE(IsWrecked(oak));
    Fire("AMMO_556", Aimed(At(0, -5, 2), At(0, 1, 2)));
    const PersonDcb& behind = PlaceSoldier(0, 6);
    Fire("AMMO_556", Aimed(At(0, -5, 1.3), At(0, 6, 1.3)));
    Tick(5);
    EXPECT_LT(behind.hit_points, 1000);
}

}  // namespace
