// tests/weapons/ordnance/missiles_test.cpp
//
// Missiles, flares, shells and the squib.
#include <gmock/gmock.h>

#include "code/netstream.h"
#include "code/objects/lifetime.h"
#include "mission/events/events.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "tests/support/battlefield.h"
#include "weapons/local_player.h"
#include "weapons/ordnance/classes.h"

namespace {

using testing::ElementsAre;

class Missiles : public testing::Test, public Battlefield {
protected:
    // It goes along y at that speed, whatever happens to it.
    DCB& PlaceTarget(const char* item, FixVec3 position, int metres_a_second) const {
        DCB& target = Place(item, position, 90, 2);
        target.ai_fn = nullptr;
        target.hit_points = 30000;
        target.speed = metres_a_second * kFixOne / 62;
        target.move_fn = [](DCB& self) {
            self.prev_loc = self.loc;
            self.loc.pos.y += self.speed;
        };
        return target;
    }

    RoundSlot& Launch(const char* ammo, FixVec3 towards) {
        return *Fire(ammo, Aimed(At(0, 0, 1.6), towards), &gunner_);
    }

    PersonDcb& gunner_ = PlaceSoldier(0, 0, 1);
};

TEST_F(Missiles, ASeekerRunsDownACrossingHelicopterAndWarnsItsPilot) {
    DCB& helicopter = PlaceTarget("Light Helicopter", At(300, 0, 80), 30);
    helicopter.holder = LocalPlayer.dcb = &PlaceSoldier(-50, 0);
    const RoundSlot& missile = Launch("AMMO_SEEKER", helicopter.loc.pos);
    EXPECT_EQ(gunner_.placement_rec->lock_target, &helicopter);
    Follow(missile);
    EXPECT_LT(helicopter.hit_points, 30000 - 700);
    EXPECT_GT(LocalPlayer.lock_warn, 0);
}

// Where everybody fights for himself the sides still stand in the records, and half of his enemies have his own.
TEST_F(Missiles, WhereAllAreEnemiesASeekerSparesNobodysHelicopterButHisOwn) {
    NetGame.networked = NetGame.is_host = true;
    NetGame.game_type = GameType::kDeathmatch;
    gunner_.placement_rec->flags.Set(PlacementFlag::kHostileToAll);
    DCB& helicopter = PlaceTarget("Light Helicopter", At(300, 0, 80), 30);
    helicopter.team = gunner_.team;
    EXPECT_EQ(Launch("AMMO_SEEKER", helicopter.loc.pos).missile.target, &helicopter);
    gunner_.controlled = &helicopter;
    EXPECT_EQ(Launch("AMMO_SEEKER", helicopter.loc.pos).missile.target, nullptr);
    gunner_.controlled = nullptr;
}

TEST_F(Missiles, AnAirFlareDrawsASeekerOff) {
    DCB& helicopter = PlaceTarget("Light Helicopter", At(450, 0, 120), 30);
    const RoundSlot& missile = Launch("AMMO_SEEKER", helicopter.loc.pos);
    ASSERT_EQ(missile.missile.target, &helicopter);
    Tick(10);
    const RoundSlot& flare = *Fire("FLARE", {helicopter.loc.pos - Metres(0, 4, 0), -kQuarterTurn}, &helicopter);
    EXPECT_TRUE(rounds_IsFlare(&flare));
    Follow(missile);
    EXPECT_EQ(missile.missile.target, nullptr);
    EXPECT_EQ(helicopter.hit_points, 30000);
}

TEST_F(Missiles, TheClimbingOnesComeDownOnAMovingTruckBehindCover) {
    PlaceBlock(At(200, 0, 8), {1, 60, 8});
    for (const char* ammo : {"AMMO_TOP_ATTACK", "AMMO_GUIDED"}) {
        DCB& truck = PlaceTarget("Gun Truck", At(400, -20, 0), 6);
        gunner_.placement_rec->lock_target = &truck;
        const RoundSlot& missile = Launch(ammo, At(400, 0, 20));
        Follow(missile);
        EXPECT_EQ(missile.missile.phase, kTerminalPhase) << ammo;
        EXPECT_LT(missile.loc.pitch, math_Degrees(-20)) << ammo;
        EXPECT_LT(truck.hit_points, 30000 - 1500) << ammo;
    }
}

TEST_F(Missiles, TheTopAttackMissileHitsAStandingCarNearAndFar) {
    for (const int range : {20, 30, 45, 60, 80, 110, 200, 700}) {
        DCB& car = PlaceTarget("Scout Car", At(range, 0, 0), 0);
        gunner_.placement_rec->lock_target = &car;
        Follow(Launch("AMMO_TOP_ATTACK", car.loc.pos));
        EXPECT_LT(car.hit_points, 30000 - 1500) << range;
        dcb_Free(&car);
    }
}

// They used to have nothing but the world's origin to fly to.
TEST_F(Missiles, WithoutATargetOrALauncherTheyKeepTheirCourse) {
    for (const char* ammo : {"AMMO_SEEKER", "AMMO_TOP_ATTACK", "AMMO_GUIDED"}) {
        for (DCB* launcher : {static_cast<DCB*>(&gunner_), static_cast<DCB*>(nullptr)}) {
            gunner_.loc.pitch = math_Degrees(10);
            const RoundSlot& missile = *Fire(ammo, {At(0, 0, 20), 0, gunner_.loc.pitch}, launcher);
            Tick(120);
            EXPECT_GT(missile.loc.pos.x, At(50, 0, 0).x) << ammo;
            EXPECT_NEAR(missile.loc.pos.y, At(0, 0, 0).y, 2 * kFixOne) << ammo;
        }
    }
}

TEST_F(Missiles, TheHostsNewsReachAClientAndDamagedNewsChangeNothing) {
    RoundSlot &sent = Launch("AMMO_GUIDED", At(9, 0, 9)), &copy = Launch("AMMO_GUIDED", At(9, 0, 9));
    sent.missile = {.phase = 2, .aim = Metres(1, 2, -1), .target = &Place("Crate", At(50, 0, 0))};
    const auto write = [&](MissileNews news, StateMode mode, size_t room = 64) {
        Bytes bytes(room);
        StateStream stream = {sent, mode, static_cast<int8_t>(news), ByteReader({}), BoundedWriter(bytes)};
        bytes.resize(ord_NetPackMissile(stream) ? stream.out.Written().size() : 0);
        return bytes;
    };
    const auto read = [&](MissileNews news, const Bytes& bytes) {
        StateStream stream = {copy, StateMode::kClientReads, static_cast<int8_t>(news), ByteReader(bytes)};
        return ord_NetPackMissile(stream);
    };
    using enum MissileNews;
    Bytes phase = write(kPhase, StateMode::kHostWrites);
    EXPECT_THAT(phase, ElementsAre(0, 0x10, 2, 0, 0, 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0, 0xFF, 0xFF));
    EXPECT_EQ(write(kPhase, StateMode::kClientWrites).size(), 16u);
    EXPECT_THAT(write(kPhase, StateMode::kHostWrites, 17), testing::IsEmpty());

    NetGame = {.networked = true};
    EXPECT_FALSE(read(kPhase, Bytes(phase.begin(), phase.end() - 1)) || read(MissileNews{9}, phase));
    EXPECT_EQ(copy.missile.phase, 0);
    EXPECT_TRUE(read(kPhase, phase));
    EXPECT_EQ(std::tuple(copy.missile.target, copy.missile.phase, copy.missile.aim),
              std::tuple(sent.missile.target, 2, sent.missile.aim));
    phase[1] = 0x7F;
    phase[2] = 200;
    EXPECT_TRUE(read(kPhase, phase));
    EXPECT_EQ(std::tuple(copy.missile.target, copy.missile.phase), std::tuple(nullptr, kTerminalPhase));
    EXPECT_TRUE(read(kDetonate, {0}));
    EXPECT_EQ(Follow(copy), 1);
}

TEST_F(Missiles, AFlareLeavesTheRingWhenItEndsAndEndsWhenItLosesItsPlaceThere) {
    const RoundSlot& dropped = *Fire("GROUND_FLARE", {At(0, 0, 1)}, &gunner_);
    Tick(5);
    EXPECT_GT(dropped.loc.pos.z, At(0, 0, 1).z);
    EXPECT_EQ(rounds_Flares()[0].owner, &dropped);
    EXPECT_FALSE(rounds_IsFlare(&dropped));
    EXPECT_LT(Follow(dropped), 100);
    EXPECT_EQ(rounds_Flares()[0].owner, nullptr);

    for (int i = 0; i < kMaxFlares + 2; ++i) Fire("FLARE", {At(0, 0, 200)});
    Tick(4);
    EXPECT_EQ(rounds_CountActive(), kMaxFlares);
}

class Artillery : public Missiles {
protected:
    static FixVec3 Predict(const Placement& muzzle) {
        RoundProbe probe;
        int64_t budget = INT64_MAX;
        rounds_InitProbe({.loc = muzzle, .ammo = SpecialAmmo.mortar}, probe);
        rounds_RunProbe(budget, probe);
        return probe.round.loc.pos;
    }
};

TEST_F(Artillery, AShellLandsWhereItsProbeDid) {
    const Placement muzzle = {At(0, 0, 1), math_Degrees(10), math_Degrees(60)};
    const FixVec3 foretold = Predict(muzzle), from_here = foretold - At(0, 0, 0);
    const PersonDcb& enemy = PlaceSoldier(InMetres(from_here.x), InMetres(from_here.y) + 2);
    const RoundSlot& shell = *Fire("AMMO_60MM_MORTAR", muzzle, &gunner_);
    Follow(shell);
    EXPECT_EQ(shell.loc.pos, foretold);
    EXPECT_EQ(enemy.hit_points, 600);
}

TEST_F(Artillery, AimingAtSomethingNearDoesNotHurtIt) {
    Ammo("AMMO_60MM_MORTAR").min_damage = 50;
    const DCB& crate = Place("Crate", At(2, 0, 0));
    EXPECT_LT(Predict({At(0, 0, 0.5)}).x, At(3, 0, 0).x);
    Tick();
    EXPECT_EQ(crate.hit_points, 200);
}

TEST_F(Artillery, ABarrageDropsTenShellsAroundItsPlaceEvenFromAFullTable) {
    Ammo("AMMO_BARRAGE").arm_age = 62;
    RoundSlot& barrage = *Fire("AMMO_BARRAGE", {At(400, 0, 1)}, &gunner_);
    barrage.loc.roll = 5 << 16;
    Ammo("AMMO_GRENADE").flags.Set(AmmoFlag::kNoAge);
    for (int i = 1; i < kMaxRounds; ++i) Fire("AMMO_GRENADE", {At(-50, 0, 0.1)});

    std::vector<int> times;
    for (int age = 0; age < 450; ++age) {
        const int32_t chance = barrage.loc.pitch;
        Tick();
        if (barrage.loc.pitch != chance) times.push_back(age);
    }
    EXPECT_THAT(times, ElementsAre(69, 101, 133, 165, 197, 229, 261, 293, 325, 357));
    int shells = 0;
    for (const RoundSlot& round : rounds_GetTable()) {
        if (round.ammo_type != ammo_FindByName("ARTYRND")) continue;
        ++shells;
        EXPECT_LT(math_FlatLength(round.loc.pos - At(400, 0, 0)), 101 * kFixOne);
    }
    EXPECT_EQ(shells, 10);
}

class Squibs : public Missiles {
protected:
    Squibs() {
        item_.squib_interval = 15;
        item_.squib_distance = 2 * kFixOne;
        item_.squib_error = 0;
    }

    DCB& PlaceSquib(int key, FixVec3 position, int target_key) const {
        DCB& squib = Place("Strafing Run", position);
        squib.ssn = key;
        squib.target_key = target_key;
        return squib;
    }

    ItemDefS& item_ = ItemDef[item_FindByName("Strafing Run")];
};

TEST_F(Squibs, WalkTheirShotsToTheMarkerAndSetOffTheNext) {
    PlaceSquib(1, At(10, 0, 6), 2);
    PlaceSquib(2, At(20, 0, 6), 3);
    Place("Effect", At(20, -4, 6)).ssn = 3;
    const PersonDcb* line[] = {&PlaceSoldier(10, 0), &PlaceSoldier(16, 0), &PlaceSoldier(20, -4), &PlaceSoldier(16, 3)};
    std::vector<int> hit_at(std::size(line));
    mission_TriggerObject(1);
    for (int tick = 1; tick < 200; ++tick) {
        Tick();
        for (size_t i = 0; i < hit_at.size(); ++i)
            hit_at[i] = hit_at[i] || line[i]->hit_points == 1000 ? hit_at[i] : tick;
    }
    EXPECT_THAT(hit_at, ElementsAre(15, 60, 90 + 45, 0));
    for (const DCB& walker : dcb_Vehicles()) ADD_FAILURE() << walker.ssn << " still walks";
}

TEST_F(Squibs, EndWithoutARateOrAStep) {
    item_.squib_interval = item_.squib_distance = 0;
    PlaceSquib(1, At(10, 0, 6), 2);
    Place("Effect", At(20, 0, 6)).ssn = 2;
    PlaceSoldier(10, 0);
    mission_TriggerObject(1);
    Tick(10);
    EXPECT_EQ(told.size(), 2u);
}

}  // namespace
