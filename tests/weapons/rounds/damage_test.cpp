// tests/weapons/rounds/damage_test.cpp
//
// What rounds and kill zones do to whom.
#include <gmock/gmock.h>

#include "characters/animation/body_parts.h"
#include "code/avatars/charattr.h"
#include "hud/context.h"
#include "hud/marks/hit_directions.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "server/objects.h"
#include "server/settings.h"
#include "session/game_record.h"
#include "terrain/ground/scorches.h"
#include "tests/support/battlefield.h"
#include "weapons/local_player.h"
#include "weapons/round_query.h"

namespace {

using enum ThinkEvent;
using testing::ElementsAre;

class Damage : public testing::Test, public Battlefield {
protected:
    Damage() {
        bullet_.velocity = 901;  // which reads back as 900
        bullet_.min_stable_velocity = 0;
        bullet_.armor_density = {6, 2, 12};
    }

    // From 2 m before it.
    const RoundSlot& ShootAt(FixVec3 point, DCB* shooter = nullptr, const char* ammo = "AMMO_556") const {
        const RoundSlot& round = *Fire(ammo, Aimed(point - Metres(2, 0, 0), point), shooter);
        Follow(round);
        return round;
    }

    int DamageToBone(int bone) {
        RoundQuery hit = {};
        hit.hit_bone = bone;
        return rounds_HitDamage(*Fire("AMMO_556", {At(0, 0, 50)}), hit, bullet_, victim_);
    }

    static bool TakeHurt(DCB& soldier) { return std::exchange(soldier.hit_points, 1000) < 1000; }

    AMMODEF& bullet_ = Ammo("AMMO_556");
    PersonDcb& victim_ = PlaceSoldier(20, 0);
};

TEST_F(Damage, GoesByWeightSpeedAndThePartOfTheBody) {
    for (const auto& [bone, damage] :
         {std::pair(kPartChest, 78), {kPartLeftArm, 63}, {kPartLeftShin, 47}, {kPartRightHand, 31}})
        EXPECT_EQ(DamageToBone(bone), damage) << bone;
    EXPECT_EQ(DamageToBone(kPartNeck), 189);

    victim_.flags2.Set(DcbFlag2::kBodyArmour);
    EXPECT_EQ(DamageToBone(kPartChest), 68);  // at 785 m/s
    EXPECT_EQ(DamageToBone(kPartLeftArm), 63);
    bullet_.weight_in_grains = 0;
    EXPECT_EQ(DamageToBone(kPartChest), bullet_.min_damage);

    NetGame.networked = true;
    ServerSettings.oneshotonekill = 1;
    EXPECT_EQ(DamageToBone(kPartLeftFoot), 2000);
    NetGame.is_host = false;
    EXPECT_EQ(DamageToBone(kPartHead), 0);
}

TEST_F(Damage, WhereAnyHitKillsNoneCountsAsAShotInTheHead) {
    NetGame.networked = true;
    for (const bool any_hit_kills : {false, true}) {
        ServerSettings.oneshotonekill = any_hit_kills;
        ShootAt(Bone(victim_, kPartHead));
        EXPECT_NE(victim_.flags2.Has(DcbFlag2::kHeadShot), any_hit_kills);
    }
}

TEST_F(Damage, ARoundHitsEachOfARowOnceAndNotThroughTheWallBehindThem) {
    PersonDcb &third = PlaceSoldier(25, 0), &second = PlaceSoldier(23, 0);
    PlaceBlock(At(23.6, 0, 1), {0.1f, 2, 1});
    ShootAt(Bone(victim_, kPartChest));
    EXPECT_THAT(told, ElementsAre(kRoundHit, kRoundHit));
    EXPECT_EQ(victim_.hit_points, 1000 - 78);
    EXPECT_GT(second.hit_points, victim_.hit_points);
    EXPECT_EQ(third.hit_points, 1000);
}

TEST_F(Damage, APlayerIsToldOfHisDeathWithTheHitThatCausedIt) {
    PersonDcb &shooter = PlaceSoldier(0, 0, 1), &second = PlaceSoldier(23, 0);
    for (PersonDcb* player : {&victim_, &second}) {
        player->flags.Set(DcbFlag::kPlayer);
        player->hit_points = 10;
        player->ai_fn = [](DCB&, ThinkEvent event, const ObjectHit& hit) {
            if (event == kThink) return;
            told.push_back(event);
            EXPECT_EQ(hit.damage, 10);
        };
    }
    ShootAt(Bone(victim_, kPartChest), &shooter);
    EXPECT_THAT(told, ElementsAre(kDestroyed, kRoundHit, kDestroyed, kRoundHit));
    EXPECT_EQ(std::tuple(victim_.hit_points, victim_.killer, victim_.kill_ammo), std::tuple(0, &shooter, &bullet_));
    EXPECT_TRUE(second.flags2.Has(DcbFlag2::kSharedKill) && !victim_.flags2.Has(DcbFlag2::kSharedKill));
}

// Else the mark points behind him as he charges.
TEST_F(Damage, WhoeverRunsTowardsTheShooterStillSeesTheHitAheadOfHim) {
    victim_.flags.Set(DcbFlag::kPlayer);
    LocalPlayer.dcb = HudContext.object = &victim_;
    ShootAt(Bone(victim_, kPartChest));
    const HitRing lit = hud_LitHitRings(0).wide;
    victim_.loc.pos.x -= 5 * kFixOne;
    EXPECT_EQ(hud_LitHitRings(0).wide.hit, lit.hit);
    EXPECT_EQ(lit.hit.count(), 1u);
}

TEST_F(Damage, ComradesAreSafeFromComputerSoldiersAndFromPlayersByTheRule) {
    PersonDcb& mate = PlaceSoldier(0, 0);
    const auto hurts = [&] {
        ShootAt(Bone(victim_, kPartChest), &mate);
        return TakeHurt(victim_);
    };
    EXPECT_FALSE(hurts());
    mate.flags.Set(DcbFlag::kPlayer);
    EXPECT_TRUE(hurts());
    GameRecord.attributes.Set(GameAttribute::kNoFriendlyFire);
    EXPECT_FALSE(hurts());
    ShootAt(Bone(victim_, kPartHead), &mate);
    EXPECT_FALSE(victim_.flags2.Has(DcbFlag2::kHeadShot)) << "it has gone through him";
    victim_.placement_rec->flags.Set(PlacementFlag::kHostileToAll);
    EXPECT_TRUE(hurts());
    victim_.no_damage = 1;
    EXPECT_FALSE(hurts());
}

TEST_F(Damage, SoftSurfacesSlowARoundAndTheOthersStopIt) {
    using enum SurfaceKind;
    int row = 0;
    for (const auto& [surface, passes] :
         {std::pair(kGlass, true), {kCloth, true}, {kFoliage, true}, {kWood, false}, {kStone, false}, {kNull, false}}) {
        const double y = 10 * ++row;
        PlaceBlock(At(19, y, 1), {0.005f, 1, 1}, surface);
        PersonDcb& behind = PlaceSoldier(20, y);
        ShootAt(Bone(behind, kPartChest));
        EXPECT_EQ(behind.hit_points < 1000, passes) << row;
        EXPECT_GT(behind.hit_points, 1000 - 77) << row;
    }

    bullet_.weight_in_grains = 8;  // not enough for the glass
    EXPECT_NEAR(ShootAt(At(20, 10, 1)).loc.pos.x, At(19, 0, 0).x, kFixOne / 16);
}

TEST_F(Damage, ATruckThatDrivesAwayIsHitOnceByEachRoundThroughItsCanvas) {
    const auto loss = [&](double y, MoveFn move) {
        DCB& truck = Place("Gun Truck", At(24, y, 0));
        const int16_t whole = truck.hit_points;
        truck.move_fn = move;
        ShootAt(At(20, y, 2.2));
        return whole - truck.hit_points;
    };
    const int standing = loss(20, nullptr);
    EXPECT_GT(standing, 0);
    EXPECT_EQ(loss(30,
                   [](DCB& truck) {
                       truck.prev_loc = truck.loc;
                       truck.loc.pos.x += kFixOne / 6;
                   }),
              standing);
}

TEST_F(Damage, ArmourClassAndNoDieLimitWhatAThingTakes) {
    DCB& crate = Place("Crate", At(20, 10, 0));
    crate.def->armor_rounds = 2;
    ShootAt(At(20, 10, 0.5));
    EXPECT_EQ(crate.hit_points, 200);
    crate.def->attrib.Set(ItemAttrib::kNoDie);
    for (int shot = 0; shot < 3; ++shot) ShootAt(At(20, 10, 0.5), nullptr, "AMMO_762");
    EXPECT_EQ(crate.hit_points, 1);
}

TEST_F(Damage, ARocketExplodesOnlyOnceItIsArmed) {
    for (const auto& [arm_age, explodes] : {std::pair(30, false), {2, true}}) {
        Ammo("AMMO_ROCKET").arm_age = arm_age;
        Follow(*Fire("AMMO_ROCKET", Aimed(At(10, 2, 2), At(20, 2, 0))));
        EXPECT_EQ(TakeHurt(victim_), explodes);
        EXPECT_EQ(polytrn_Scorches().size(), explodes ? 1u : 0u);
    }
}

class KillZones : public Damage {
protected:
    KillZones() {
        blast_.kz_damage = 200;
        blast_.kz_minradius = 2 * kFixOne;
        blast_.kz_maxradius = 10 * kFixOne;
    }

    // So far from his sphere. Answers his loss.
    int BlastAtGap(double gap, DCB* owner = nullptr) {
        const FixVec3 centre = victim_.loc.pos - FixVec3{victim_.bound_radius + math_FloatToFix(gap)};
        rounds_AddImpact(centre, blast_, owner, 0, 0);
        rounds_ProcessImpacts();
        return 1000 - std::exchange(victim_.hit_points, 1000);
    }

    AMMODEF& blast_ = Ammo("kz_M406HE");
};

TEST_F(KillZones, ABlastFallsOffAndAWallKeepsItOut) {
    for (const auto& [gap, loss] : {std::pair(1.5, 200), {6.0, 100}, {10.1, 0}}) EXPECT_EQ(BlastAtGap(gap), loss);
    EXPECT_THAT(told, ElementsAre(kBlast, kBlast));

    PlaceBlock(At(19, 0, 1), {0.15f, 2, 1});
    EXPECT_EQ(BlastAtGap(1.5), 0);
    blast_.kz_type = KillZone::kRadiusBlast;
    EXPECT_EQ(BlastAtGap(6), 200);
    NetGame = {.networked = true};
    EXPECT_EQ(BlastAtGap(6), 0);
}

TEST_F(KillZones, WhoeverBurstTheBarrelAnswersForItsBlast) {
    PersonDcb& shooter = PlaceSoldier(-50, 0, 1);
    DCB& barrel = Place("Crate", At(0, 50, 0));
    barrel.hit_points = 0;
    barrel.killer = &shooter;
    EXPECT_EQ(BlastAtGap(1, &barrel), 200);
    EXPECT_EQ(victim_.killer, &shooter);
    shooter.team = victim_.team;
    EXPECT_EQ(BlastAtGap(1, &barrel), 0);
}

TEST_F(KillZones, ABuildingIsReachedWhereItsWallsStand) {
    models::ModelPlan plan("hall", "bldg");
    plan.AddLevels({0}).front().Add(models::kIron, models::Box({0, -4, 0}, {24, 4, 5}));
    plan.AddSolid(SurfaceKind::kStone, models::Box({0, -4, 0}, {24, 4, 5}));
    DCB& hall = Place(plan, At(50, 0, 0));
    hall.flags.Clear(DcbFlag::kIndestructible);
    hall.def->armor_blasts = 0;
    hall.loc.yaw = kQuarterTurn;
    const auto loss = [&](double x, double y) {
        hall.hit_points = 1000;
        rounds_AddImpact(At(x, y, 1), blast_, nullptr, 0, 0);
        rounds_ProcessImpacts();
        return 1000 - hall.hit_points;
    };
    EXPECT_EQ(loss(45, 22), 200) << "at the far end of its long side";
    EXPECT_EQ(loss(40, 12), 100);
    EXPECT_EQ(loss(50, -11), 0) << "it stands on its near end";

    const PersonDcb &within = PlaceSoldier(50, 22), &beside = PlaceSoldier(60, 0);
    server_DestroyObjectsIn(hall);
    EXPECT_EQ(std::pair(within.hit_points, beside.hit_points), std::pair(int16_t{0}, int16_t{1000}));
}

TEST_F(KillZones, TheFlagsChooseAmongPeopleMoversAndStatics) {
    DCB &crate = Place("Crate", At(18, 1.5, 0)), &wall = PlaceBlock(At(18, -2, 1), {1, 0.2f, 1});
    wall.flags.Clear(DcbFlag::kIndestructible);
    wall.def->armor_blasts = 0;
    using enum AmmoFlag;
    for (const AmmoFlag spared : {kNoOItems, kNoMItems, kNoDItems}) {
        blast_.flags = spared;
        crate.hit_points = wall.hit_points = 1000;
        EXPECT_EQ(BlastAtGap(1) > 0, spared != kNoOItems);
        EXPECT_EQ(TakeHurt(crate), spared != kNoMItems);
        EXPECT_EQ(TakeHurt(wall), spared != kNoDItems);
    }
}

TEST_F(KillZones, TheSixtyFifthOfATickIsDropped) {
    blast_.kz_damage = 1;
    for (int i = 0; i < 100; ++i) rounds_AddImpact(victim_.loc.pos, blast_, nullptr, 0, 0);
    EXPECT_EQ(rounds_NewImpact(), nullptr);
    Tick(2);
    EXPECT_EQ(std::exchange(victim_.hit_points, 1000), 1000 - kMaxImpacts);
    EXPECT_EQ(BlastAtGap(0), 1);
}

TEST_F(KillZones, AKnifeReachesOnlyWhoIsInFront) {
    PersonDcb &attacker = PlaceSoldier(18.7, 0, 1), &beside = PlaceSoldier(18.7, 1), &beyond = PlaceSoldier(22, 0);
    Fire("AMMO_KNIFE", attacker.loc, &attacker);
    Tick();
    EXPECT_THAT(told, ElementsAre(kKnife));
    EXPECT_TRUE(TakeHurt(victim_) && victim_.flags2.Has(DcbFlag2::kKnifed));
    EXPECT_FALSE(TakeHurt(attacker) || TakeHurt(beside) || TakeHurt(beyond));
}

TEST_F(KillZones, OnlyAMedicHealsAndOnlyHisOwnSide) {
    charattr_Load();
    PersonDcb &medic = PlaceSoldier(18.5, 0), &enemy = PlaceSoldier(20, 0.5, 1);
    for (const int char_class : {kClassRifleman, kClassMedic}) {
        medic.char_class = char_class;
        victim_.hit_points = enemy.hit_points = 5;
        Fire("AMMO_MEDIC", medic.loc, &medic);
        Tick();
        EXPECT_EQ(victim_.hit_points, char_class == kClassMedic ? victim_.def->hit_points : 5);
        EXPECT_EQ(enemy.hit_points, 5);
    }
}

}  // namespace
