// weapons/rounds/drag.cpp
//
// All that slows a round down: the air, water, what it goes through and what it bounces off.
#include "terrain/sky/env_def.h"
#include "weapons/rounds/round_steps.h"

namespace {

// The standard projectile "G1": above `border` feet a second it loses factor x speed^power of them in a second.
struct DragZone {
    int border;
    double factor, power;
};

// clang-format off
constexpr DragZone kStandardDrag[] = {
    {4230, 1.477404177730177e-4, 1.9565}, {3680, 1.920339268755614e-4, 1.925}, {3450, 2.894751026819746e-4, 1.875},
    {3295, 4.349905111115636e-4, 1.825}, {3130, 6.520421871892662e-4, 1.775}, {2960, 9.748073694078696e-4, 1.725},
    {2830, 1.453721560187286e-3, 1.675}, {2680, 2.162887202930376e-3, 1.625}, {2460, 3.209559783129881e-3, 1.575},
    {2225, 3.904368218691249e-3, 1.55},  {2015, 3.222942271262336e-3, 1.575}, {1890, 2.203329542297809e-3, 1.625},
    {1810, 1.511001028891904e-3, 1.675}, {1730, 8.609957592468259e-4, 1.75},  {1595, 4.086146797305117e-4, 1.85},
    {1520, 1.954473210037398e-4, 1.95},  {1420, 5.431896266462351e-5, 2.125}, {1360, 8.847742581674416e-6, 2.375},
    {1315, 1.456922328720298e-6, 2.625}, {1280, 2.419485191895565e-7, 2.875}, {1220, 1.657956321067612e-8, 3.25},
    {1185, 4.745469537157371e-10, 3.75}, {1150, 1.379746590025088e-11, 4.25}, {1100, 4.070157961147882e-13, 4.75},
    {1060, 2.938236954847331e-14, 5.125}, {1025, 1.228597370774746e-14, 5.25}, {980, 2.916938264100495e-14, 5.125},
    {945, 3.855099424807451e-13, 4.75},  {905, 1.185097045689854e-11, 4.25},  {860, 3.566129470974951e-10, 3.75},
    {810, 1.045513263966272e-8, 3.25},   {780, 1.291159200846216e-7, 2.875},  {740, 6.824429329105383e-7, 2.625},
    {700, 3.569169672385163e-6, 2.375},  {640, 1.839015095899579e-5, 2.125},  {600, 5.71117468873424e-5, 1.95},
    {550, 9.226557091973427e-5, 1.875},  {250, 9.337991957131389e-5, 1.875},  {100, 7.225247327590413e-5, 1.925},
    {65, 5.792684957074546e-5, 1.975},   {0, 5.206214107320588e-5, 2.0},
};
// clang-format on

constexpr int kFastestInFeet = 3999;
constexpr double kMetresPerFoot = 0.3048;
constexpr double kFixMetresPerFoot = 19975.3728;
constexpr int32_t kWaterDrag = 25;  // times that of the air
constexpr int kTumbleLossShift = 5;

constexpr struct {
    SurfaceKind surface;
    int32_t energy;
} kSoftSurfaces[] = {
    {SurfaceKind::kFlesh, 10 * kFixOne},  {SurfaceKind::kCloth, 4 * kFixOne},      {SurfaceKind::kGlass, 10 * kFixOne},
    {SurfaceKind::kFoliage, 8 * kFixOne}, {SurfaceKind::kUnderwater, 4 * kFixOne},
};

constexpr double kArmorEnergy = 2e6;  // of one unit of "armor_density", in grains x (m/s) squared
constexpr double kBounce = 0.35;

// By whole metres a second: what a tick takes from them, 16.16. The last entry stays 0.
const auto kDragTable = [] {
    std::array<int32_t, kFastestRound + 1> table = {};
    for (int feet = 1; feet <= kFastestInFeet; ++feet) {
        const DragZone& zone = *std::ranges::find_if(kStandardDrag, [&](DragZone z) { return z.border < feet; });
        const double per_second = zone.factor * std::pow(feet, zone.power) * kFixMetresPerFoot;
        table[static_cast<size_t>(feet * kMetresPerFoot)] = math_Trunc(per_second) / kTicksPerSecond;
    }
    return table;
}();

void Tumble(RoundSlot& round, const AMMODEF& ammo, int32_t speed_before) {
    FixVec3& vel = round.vel;
    if (rounds_MetresASecond(math_Length(vel)) >= ammo.min_stable_velocity) return;

    const auto loss = [](int32_t speed) { return (speed + (1 << (kTumbleLossShift - 1))) >> kTumbleLossShift; };
    vel -= {loss(vel.x), loss(vel.y), vel.z > 0 ? loss(vel.z) : 0};
    if (round.ammo_flags.Has(AmmoFlag::kNoGravity)) vel.z -= kRoundGravity;  // now it falls too, on purpose
    if (rounds_MetresASecond(speed_before) < ammo.min_stable_velocity) return;

    const Scatter kick = rounds_Scatter(ammo.tumble_error, round.net_id, ammo.tumble_error, ScatterShape::kRound);
    // Along the world's axes, and the error counts twice, on purpose.
    vel += math_Scale({kick.pitch / 2, 0, -math_Abs(4 * kick.yaw)}, ammo.tumble_error);
}

// Of a 16.16 number, to eight bits of fraction.
int32_t Root(int64_t square) { return static_cast<int32_t>(std::lround(std::sqrt(square))) << 8; }

}  // namespace

void rounds_ApplyDrag(int32_t ticks, RoundSlot& round, bool tumble) {
    const AMMODEF& ammo = rounds_AmmoOf(round);
    if (ammo.drag == 0) return;

    const int32_t speed = math_Length(round.vel);
    if (ticks <= 0) ticks = env_IsUnderWater(round.loc.pos.z) ? kWaterDrag : 1;
    const int64_t loss =
        int64_t{kDragTable[rounds_MetresASecond(speed)]} * kFixOne / ammo.drag / kTicksPerSecond * ticks;
    if (loss >= speed) {
        round.vel = {};
    } else {
        round.vel += math_Scale(math_UnitVector(-round.vel, speed), static_cast<int32_t>(loss));
    }
    if (tumble) Tumble(round, ammo, speed);
}

int32_t rounds_EnergyToPass(SurfaceKind surface) {
    for (const auto& soft : kSoftSurfaces) {
        if (soft.surface == surface) return soft.energy;
    }
    return 0;
}

void rounds_LoseEnergy(int32_t energy, RoundSlot& round) {
    if (energy == 0) return;
    const auto square = [](int64_t speed) { return (speed * speed + kFixOne / 2) >> 16; };
    const int64_t speed_squared = square(round.vel.x) + square(round.vel.y) + square(round.vel.z);
    const int64_t left = ((round.mass * speed_squared + kFixOne / 2) >> 16) - energy;
    if (left <= 0) return rounds_Free(round);
    round.vel = math_Scale(round.vel, math_DivFix(Root(left * kFixOne / round.mass), Root(speed_squared)));
}

void rounds_Penetrate(RoundSlot& round, int32_t armor_density) {
    const int32_t weight = rounds_AmmoOf(round).weight_in_grains;
    if (weight == 0 && armor_density == 0) return;

    const int32_t speed = math_Length(round.vel);
    const double before = rounds_MetresASecond(speed);
    const double left = weight != 0 ? before * before - kArmorEnergy * armor_density / weight : 0;
    const int32_t after = left > 0 ? rounds_PerTick(math_Trunc(std::sqrt(left))) : 0;
    round.vel = math_Scale(math_UnitVector(round.vel, speed), after);
    if (after == 0) round.think_timer = 0;
}

FixVec3 rounds_Deflect(RoundSlot& round, const RoundQuery& hit) {
    FixVec3& vel = round.vel;
    FixVec3 normal = rounds_HitNormal(hit).value_or(math_NormalizeFixed(-vel));
    if (math_Dot(normal, vel) > 0) normal = -normal;  // from behind: else it would be thrown through the face

    const int32_t into = math_Dot(normal, vel);
    const int32_t flat_speed = math_FlatLength(vel);
    if (flat_speed >= kFixOne) vel = math_NormalizeFixed(vel);
    vel += math_Scale(normal, kFixOne - math_Abs(into)) - math_Scale(normal, into);
    vel = math_Scale(vel, math_Trunc(kBounce * flat_speed));
    return normal;
}
