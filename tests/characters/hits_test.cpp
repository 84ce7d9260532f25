// What a hit does to a soldier, and small things against hulls and the ground.
#include <gmock/gmock.h>

#include "characters/ground.h"
#include "characters/hit_reaction.h"
#include "characters/hull_probes.h"
#include "characters/soldier/body.h"
#include "render/models/gpm_model.h"
#include "terrain/sky/env_def.h"
#include "tests/support/drill_ground.h"
#include "weapons/local_player.h"

namespace {

class Hits : public testing::Test, public DrillGround {};

TEST_F(Hits, ThrowHimByTheirKindAndTheDeadLess) {
    const struct {
        Knockback kind;
        FlagSet<DcbFlag> flags;
        FixVec3 before, after;
    } cases[] = {
        {Knockback::kBlast, {}, {}, {0x2400, 0, 0x1400}},
        {Knockback::kBlast, DcbFlag::kDead, {}, {0x1200, 0, 0xA00}},
        {Knockback::kBlast, {}, {0, 0, 0x1000}, {0, 0, 0x1000}},
        {Knockback::kBlast, DcbFlag::kOnGuard, {}, {}},
        {Knockback::kShove, DcbFlag::kDead, {}, {0x900, 0, 0}},
        {Knockback::kShove, {}, {0x800, -0x800, 0}, {0x800, -0x800, 0}},
        {Knockback::kNudge, {}, {0, 5, 0}, {0x400, 5, 0x400}},
    };
    PersonDcb& victim = PlaceTrooper(At(0, 0, 0));
    for (const auto& c : cases) {
        victim.flags = c.flags;
        victim.vel = c.before;
        soldier_HitKnockback(0, victim, c.kind, At(-3, 0, 0), nullptr);
        EXPECT_EQ(victim.vel, c.after) << &c - cases;
    }
}

TEST_F(Hits, StunLongerFromTheFrontAndFromStrangers) {
    PersonDcb &player = PlacePlayer(At(0, 0, 0)), &trooper = PlaceTrooper(At(0, 0, 0));
    const struct {
        double from_x;
        const DCB* attacker;
        int32_t steps, dim_decay;
    } cases[] = {{3, nullptr, 48, 105}, {-3, nullptr, 36, 105}, {3, &trooper, 2, 264}, {-3, &trooper, 1, 352}};
    for (const auto& c : cases) {
        for (DCB* victim : {&player, &trooper})
            soldier_HitKnockback(1, *victim, Knockback::kStun, At(c.from_x, 0, 0), c.attacker);
        EXPECT_EQ(trooper.state_timer, c.steps);
        EXPECT_EQ(EnvDef.dim_decay, c.dim_decay);
    }
    EXPECT_EQ(LocalPlayer.whiteout, kFullFlash);
    EnvDef.dim_level = 0;
}

TEST_F(Hits, AProbeIsShownTheShortestWayOutOfATurnedBlock) {
    DCB& block = PlaceProp(At(0, 0, 2), {2, 1, 2});
    block.loc.yaw = kQuarterTurn;
    const ProbeSphere near[] = {{At(1.25, 0, 2), kFixOne / 2}}, far[] = {{At(1.6, 0, 2), kFixOne / 2}};
    EXPECT_LT(math_Distance(collide_SphereVsHulls(block, near).value(), Metres(0.25, 0, 0)), 16);
    EXPECT_FALSE(collide_SphereVsHulls(block, far));

    const FixVec3 points[] = {At(3, 0, 2), At(0, -1.9, 2), At(0.8, 0, 2)};
    EXPECT_LT(math_Distance(collide_PointsVsHull(block, points, 0).value(), Metres(0, -0.1, 0)), 16);
}

TEST_F(Hits, AGrenadeComesBackFromAFaceWithAThirdOfItsSpeed) {
    DCB& block = PlaceProp(At(0, 0, 1), {1, 1, 1});
    const GpmCObject& part = block.graphic->collision.objects[0];
    const auto top =
        std::ranges::find_if(part.faces, [&](const GpmCFace& face) { return part.normals[face.normal].z > 0; });
    DCB grenade = {.vel = {1000, 0, -1000}};
    dcb_BounceOffHull(block, 0, static_cast<int>(top - part.faces.begin()), grenade);
    EXPECT_EQ(grenade.vel, (FixVec3{900, 0, 333}));

    for (int again = 0; again < 2; ++again) dcb_BounceOffHull(block, 0, 9999, grenade);
    EXPECT_EQ(grenade.vel, (FixVec3{-900, 0, 333}));
}

TEST_F(Hits, ADroppedItemComesToRestOnWhatIsBelowIt) {
    DCB& table = PlaceProp(At(0, 0, 0.5), {3, 3, 0.5f});
    for (const auto& [x, height] : {std::pair{0, 1}, {10, 0}}) {
        DCB& item = PlaceProp(At(x, 0, 2.5), {0.1f, 0.1f, 0.1f}, {}, ItemType::kObject);
        item.move_fn = item_FallStep;
        Tick(100);
        EXPECT_NEAR(item.loc.pos.z, At(0, 0, height).z, 16);
        EXPECT_EQ(item.parent, height ? &table : nullptr);
        EXPECT_NE(item.move_fn, item_FallStep);
    }
}

TEST_F(Hits, AWreckWithItsNoseOnAStepRestsTilted) {
    PlaceBlock(At(5.5, 0, 0), {1, 1, 1});
    DCB& wreck = PlaceProp(At(0, 0, 1), {4, 1, 1});
    const GroundTilt tilt = obj_SampleGroundTilt(wreck);
    EXPECT_NEAR(InDegrees(tilt.pitch), 5.6, 0.05);
    EXPECT_EQ(tilt.roll, 0);
    EXPECT_NEAR(tilt.height, At(0, 0, 0.25 + 240 / 256.0).z, 16);
}

}  // namespace
