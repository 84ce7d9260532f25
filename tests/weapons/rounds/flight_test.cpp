// tests/weapons/rounds/flight_test.cpp
//
// Firing rounds, and their way through the air.
#include <gmock/gmock.h>

#include "audio/positional.h"
#include "code/avatars/charattr.h"
#include "code/objects/lifetime.h"
#include "code/weapons/range_table.h"
#include "hud/context.h"
#include "hud/marks/hit_directions.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "session/game_record.h"
#include "terrain/sky/env_def.h"
#include "tests/support/battlefield.h"
#include "weapons/local_player.h"
#include "weapons/rounds/round_steps.h"

namespace {

using testing::ElementsAre;

constexpr Placement kHighAndLevel = {At(0, 0, 100)};

class RoundFlight : public testing::Test, public Battlefield {
protected:
    RoundFlight() {
        bullet_.velocity = 900;
        bullet_.min_stable_velocity = 0;
    }

    RoundSlot& Shoot(const Placement& muzzle = kHighAndLevel, DCB* shooter = nullptr) const {
        return *Fire("AMMO_556", muzzle, shooter);
    }

    AMMODEF& bullet_ = Ammo("AMMO_556");
    FireRequest request_ = {.loc = kHighAndLevel, .ammo = ammo_FindByName("AMMO_556")};
};

// The drag coefficient of the standard projectile by Mach number, as it is published: another form of the function than
// the game's, which owes nothing to its constants.
double StandardDragCoefficient(double mach) {
    constexpr std::pair<double, double> kCurve[] = {
        {1.0, 0.4805}, {1.05, 0.5427}, {1.1, 0.5883}, {1.15, 0.6191}, {1.2, 0.6393}, {1.3, 0.6589}, {1.4, 0.6625},
        {1.5, 0.6573}, {1.6, 0.6474},  {1.8, 0.6210}, {2.0, 0.5934},  {2.2, 0.5685}, {2.5, 0.5397}, {3.0, 0.5133}};
    const auto* above =
        std::ranges::find_if(kCurve + 1, std::end(kCurve) - 1, [&](auto row) { return row.first > mach; });
    return std::lerp(above[-1].second, above->second, (mach - above[-1].first) / (above->first - above[-1].first));
}

struct Passing {
    double speed, drop;
};

// In steps of 10 microseconds through the army's standard air, of 1.2034 kg a cubic metre.
Passing Integrate(double speed, double coefficient, double range) {
    constexpr double kStep = 1e-5, kSound = 341.46, kDragPerMetre = 1.2034 * std::numbers::pi / 8 / 703.07;
    double x = 0, z = 0, vx = speed, vz = 0;
    for (; x < range; x += vx * kStep, z += vz * kStep) {
        speed = std::hypot(vx, vz);
        const double slowing = kDragPerMetre * StandardDragCoefficient(speed / kSound) * speed / coefficient * kStep;
        vx -= vx * slowing;
        vz -= vz * slowing + 9.80665 * kStep;
    }
    return {speed, -z};
}

TEST_F(RoundFlight, ARifleRoundSlowsAndDropsAsTheStandardProjectileDoes) {
    bullet_.drag = math_FloatToFix(0.4);
    const RoundSlot& round = Shoot();
    for (const double range : {100, 300, 600}) {
        int32_t speed_before = 0;
        for (; round.loc.pos.x < At(range, 0, 0).x; Tick()) speed_before = math_Length(round.vel);
        const FixVec3 a = round.prev_loc.pos, b = round.loc.pos;
        const double share = double(At(range, 0, 0).x - a.x) / (b.x - a.x);
        const Passing game = {InMetres(62) * std::lerp(speed_before, math_Length(round.vel), share),
                              InMetres(1) * (kHighAndLevel.pos.z - std::lerp(a.z, b.z, share))};
        const Passing exact = Integrate(900, 0.4, range);
        std::printf("%3.0f m: %.1f m/s for %.1f, %.3f m of drop for %.3f\n", range, game.speed, exact.speed, game.drop,
                    exact.drop);
        EXPECT_NEAR(game.speed, exact.speed, exact.speed * 0.01);
        // It moves before it falls, which leaves it half a tick behind.
        EXPECT_NEAR(game.drop, exact.drop, 0.01 + exact.drop * 0.05);
    }
}

// Other machines must reach these very numbers.
TEST_F(RoundFlight, ItMovesThenFallsThenIsSlowed) {
    bullet_.drag = 0;
    const RoundSlot& in_vacuum = Shoot();
    Tick(3);
    EXPECT_EQ(in_vacuum.loc.pos - kHighAndLevel.pos, (FixVec3{2853987, 0, -501}));

    bullet_.drag = kFixOne;
    const RoundSlot& in_air = Shoot();
    Tick();
    EXPECT_EQ(in_air.vel, (FixVec3{946425, 0, -166}));

    for (const auto& [speed, entry] :
         {std::pair(100, 1596), {300, 20840}, {340, 39610}, {600, 160342}, {1218, 531174}, {1219, 0}}) {
        RoundSlot probe = in_air;
        const int32_t before = rounds_PerTick(speed) + 1;
        probe.vel = {before, 0, 0};
        rounds_ApplyDrag(1, probe, false);
        EXPECT_EQ(before - probe.vel.x, entry / 62) << speed;
    }
}

TEST_F(RoundFlight, TheRangeTableBringsItBackToTheMuzzlesHeight) {
    WeaponDef rifle = {.round_type = request_.ammo};
    wpn_BuildRangeTable(rifle, 6, 100 * kFixOne);
    for (const int hundreds : {1, 3, 6}) {
        const RoundSlot& round = Shoot({kHighAndLevel.pos, 0, rifle.range_table[hundreds]});
        while (round.loc.pos.x < At(100 * hundreds, 0, 0).x) Tick();
        EXPECT_NEAR(InMetres(round.loc.pos.z - kHighAndLevel.pos.z), 0, 0.04 * hundreds);
    }
}

TEST_F(RoundFlight, BelowItsStableSpeedItIsKickedOnceAndThenLosesItsWay) {
    bullet_.min_stable_velocity = 890;
    const RoundSlot& round = Shoot();
    Tick();
    const FixVec3 kicked = round.vel;
    EXPECT_LT(kicked.z, -kRoundGravity);
    Tick();
    EXPECT_NEAR(round.vel.x, kicked.x * (31 / 32.0 - 0.017), kicked.x * 0.003);
    EXPECT_NEAR(round.vel.z, kicked.z - kRoundGravity, 100);
}

TEST_F(RoundFlight, ItEndsInTheGroundInTheWaterOrOfOldAge) {
    EXPECT_EQ(Follow(Shoot()), bullet_.max_age + 1);

    const RoundSlot& into_ground = Shoot(Aimed(At(0, 0, 2), At(40, 0, 0)));
    EXPECT_EQ(Follow(into_ground), 3);
    EXPECT_NEAR(InMetres(into_ground.loc.pos.x - At(0, 0, 0).x), 40, 0.7);

    EnvDef.water_level = At(0, 0, 80).z;
    const RoundSlot& into_water = Shoot(Aimed(At(0, 0, 90), At(1, 0, 0)));
    Tick();
    const int32_t speed = math_Length(into_water.vel);
    EXPECT_NEAR(InMetres(speed) * 62, 900 / 8, 10);
    EXPECT_EQ(into_water.think_timer, bullet_.max_age / 2 - 1);
    RoundSlot in_air = into_water;
    in_air.loc = kHighAndLevel;
    rounds_ApplyDrag(25, in_air, false);
    Tick();
    EXPECT_NEAR(into_water.vel.z, in_air.vel.z - kRoundGravity, 50);
    EXPECT_LT(math_Length(into_water.vel), speed);
}

TEST_F(RoundFlight, HeIsWarnedOfWhatWhizzesPastHim) {
    PersonDcb &player = PlaceSoldier(0, 0, 1), &shooter = PlaceSoldier(-12, 2);
    LocalPlayer.dcb = HudContext.object = &player;
    sfx_Listener.pos = player.loc.pos;
    bullet_.passing_range = 30 * kFixOne;
    const auto warning = [&] {
        hud_ClearHitDirections();
        Shoot({At(-11, 2, 1)}, &shooter);
        Tick(5);
        return hud_LitHitRings(0);
    };
    EXPECT_TRUE(warning().wide.missed.any());

    shooter.char_class = kClassSniper;
    shooter.weapon_index = static_cast<uint8_t>(wpn_GetIndexByName("WPN_MARKSMAN"));
    EXPECT_TRUE(warning().narrow.missed.any());
    HudContext = {};
}

TEST_F(RoundFlight, WhatAPassengerFiresLeavesHisVehicle) {
    DCB& hull = PlaceBlock(At(2, 0, 100), {0.1f, 2, 2});
    for (const char* ammo : {"AMMO_556", "AMMO_BUCKSHOT"}) {
        rounds_Init();
        rounds_Fire({.loc = kHighAndLevel, .ammo = ammo_FindByName(ammo), .ignore_obj = &hull});
        const int fired = rounds_CountActive();
        Tick(2);
        EXPECT_EQ(rounds_CountActive(), fired) << ammo;
    }
}

TEST_F(RoundFlight, IdsCarryThePlayersNumberOrAreThoseOfTheNetwork) {
    NetGame.local_player_no = 3;
    EXPECT_EQ(&Shoot(), rounds_GetSlot(1));
    EXPECT_EQ(rounds_FindById(0x601), rounds_GetSlot(1));
    rounds_PendingId = 0x1234;
    EXPECT_EQ(Shoot().net_id, 0x1234);
    rounds_PendingId = kNoPendingRound;
    EXPECT_EQ(Shoot().net_id, 0x602);

    for (const int ammo : {-1, 9999}) EXPECT_EQ(rounds_Fire({.ammo = ammo}), nullptr);
}

TEST_F(RoundFlight, InAFullTableTheOldestPlainRoundMakesWay) {
    const RoundSlot& grenade = *Fire("AMMO_GRENADE", kHighAndLevel);
    const RoundSlot& oldest = Shoot();
    for (int shot = 2; shot < kMaxRounds; ++shot) Shoot();
    EXPECT_EQ(&Shoot(), &oldest);
    for (int shot = 0; shot < 600; ++shot) Shoot();
    EXPECT_EQ(rounds_CountActive(), kMaxRounds);
    EXPECT_TRUE(grenade.ammo_flags.Has(AmmoFlag::kFGrenade));

    for (int shot = 0; shot < 600; ++shot) Fire("AMMO_GRENADE", kHighAndLevel);
    EXPECT_EQ(rounds_CountActive(), kMaxRounds);
    Tick(300);
    EXPECT_EQ(rounds_CountActive(), 0);
}

TEST_F(RoundFlight, EveryNthShotIsATracerUnlessTheHostForbidsThem) {
    PersonDcb& shooter = PlaceSoldier(0, 0);
    bullet_.friend_tracer_item = item_FindByName("Shell");
    bullet_.tracer_rate = 3;
    std::string drawn;
    for (int shot = 0; shot < 6; ++shot) drawn += Shoot(kHighAndLevel, &shooter).graphic ? 'T' : '-';
    EXPECT_EQ(drawn, "--T--T");

    NetGame.networked = true;
    GameRecord.attributes.Set(GameAttribute::kNoTracers);
    EXPECT_EQ(Shoot().def, nullptr);
    EXPECT_NE(Fire("AMMO_GRENADE", kHighAndLevel)->move_fn, nullptr);
}

TEST_F(RoundFlight, ScatterFollowsTheIdAndFillsTheSpreadOfHisStance) {
    PersonDcb& player = PlaceSoldier(0, 0);
    player.flags.Set(DcbFlag::kPlayer);
    const WeaponDef weapon = {.error = {kFixOne, 2 * kFixOne, 4 * kFixOne, kFixOne / 4}};
    request_.shooter = &player;
    request_.weapon = &weapon;
    const auto widest = [&] {
        int32_t most = 0;
        for (int shot = 0; shot < 200; ++shot) {
            player.recoil = 0;
            const Placement& way = rounds_Fire(request_)->loc;
            most = std::max(most, math_Length(way.yaw, way.pitch));
        }
        return most / double{kOneDegree};
    };
    EXPECT_NEAR(widest(), 4, 0.02);
    EXPECT_EQ(player.recoil, bullet_.recoil[2] << 18);
    player.control_bits = Control::kProne;
    EXPECT_NEAR(widest(), 1, 0.02);
    request_.aimed = true;
    EXPECT_NEAR(widest(), 0.25, 0.02);

    rounds_PendingId = 77;
    player.recoil = 0;
    const RoundSlot& here = *rounds_Fire(request_);
    rounds_PendingId = kNoPendingRound;
    const Scatter there = rounds_Scatter(kFixOne / 4, rounds_Stir(77), 0, ScatterShape::kRound);
    EXPECT_EQ(std::pair(here.loc.yaw, here.loc.pitch), std::pair(there.yaw, there.pitch));
    EXPECT_EQ(Shoot({{}, here.loc.yaw & -0x10000, here.loc.pitch & -0x10000}).vel, here.vel);

    GameRecord.realism.no_crosshair_spread = 1;
    EXPECT_EQ(widest(), 0);
}

// Otherwise a gun misses for half a minute, and then every round hits.
TEST(Scatter, NearAndWideShotsAreMixedInAnySixtyRoundsOfAnyPlayer) {
    constexpr int kRounds = 512, kRun = 60;
    const auto is_near = [](int player, int round) {
        const int32_t seed = rounds_Stir(player * kRounds + round % kRounds);
        const Scatter shot = rounds_Scatter(kFixOne, seed, 0, ScatterShape::kRound);
        return math_Length(shot.yaw, shot.pitch) < kOneDegree / 2;
    };
    for (int player = 0; player < 128; ++player) {
        int near = 0;
        for (int round = 0; round < kRounds + kRun; ++round) {
            near += is_near(player, round) - (round >= kRun && is_near(player, round - kRun));
            if (round < kRun) continue;
            ASSERT_NEAR(near, kRun / 3, kRun / 4) << "player " << player << ", round " << round;
        }
    }
}

TEST_F(RoundFlight, AThrowsPowerScalesItsSpeed) {
    for (const auto& [scale, speed] : {std::pair(0, 951329), {255, 951329}, {128, 475665}}) {
        request_.speed_scale = static_cast<uint8_t>(scale);
        request_.no_scatter = true;
        EXPECT_EQ(rounds_Fire(request_)->vel.x, speed);
    }
}

TEST_F(RoundFlight, PelletsFillAConeAndAClaymoresTheUpperHalfOfAFan) {
    bullet_.kz_half_angle = math_Degrees(20);
    for (const AmmoFlag kind : {AmmoFlag::kShotgun, AmmoFlag::kClaymore}) {
        for (const auto& [asked, fired] : {std::pair(-1, 0), {0, 1}, {40, 32}}) {
            rounds_Init();
            bullet_.flags = kind;
            bullet_.spread_count = asked;
            rounds_Fire(request_);
            EXPECT_EQ(rounds_CountActive(), fired);
        }
        int downwards = 0, widest = 0;
        for (const RoundSlot& pellet : rounds_GetTable().subspan(1, 32)) {
            widest = std::max(widest, math_Abs(math_Bearing(pellet.vel)));
            downwards += pellet.vel.z < 0;
        }
        EXPECT_NEAR(widest, math_Degrees(18), math_Degrees(2));
        EXPECT_EQ(downwards > 0, kind == AmmoFlag::kShotgun);
    }
}

// Otherwise whoever gets his slot next is given the kill.
TEST_F(RoundFlight, RoundsAndKillZonesForgetAShooterWhoIsRemoved) {
    PersonDcb& shooter = PlaceSoldier(0, 0);
    const RoundSlot& round = Shoot(kHighAndLevel, &shooter);
    Fire("satchelboom", kHighAndLevel, &shooter);
    dcb_Free(&shooter);
    EXPECT_EQ(round.holder, nullptr);
    EXPECT_EQ(rounds_PendingImpacts()[0].owner, nullptr);
}

}  // namespace
