// tools/models/rifle.cpp
//
// The rifle, as others see it and as its owner does. The barrel lies along x.
#include "tools/models/gun_parts.h"
#include "tools/models/recipes.h"

namespace models {
namespace {

// Builds a rifle as a model plan, once for onlookers and once, with arms and fingers, for the
// player who holds it. Both start from RiflePlan, which sets the name and the named points, and
// then hand each level to AddRifle, which adds the main shapes and, on level 0, the small
// fittings. The muzzle position is shared by the barrel, the flash hider and the named point.
constexpr float kMuzzle = 0.6f;

void AddRifleFittings(Level& level, int sides) {
    const Mesh flash_hider = AlongBore(kMuzzle - 0.05f, kMuzzle, 0.013f, sides);
    const Mesh butt_plate = Box({-0.302f, -0.021f, -0.028f}, {-0.29f, 0.021f, 0.1f});
    const Mesh gas_block = Plate(0.006f, {{0.44f, 0.06f}, {0.47f, 0.06f}, {0.465f, 0.115f}, {0.455f, 0.115f}});
    const Mesh trigger_guard = Rod({{0.015f, 0, 0}, {0.075f, 0, 0}, {0.09f, 0, 0.035f}}, 0.004f, 4);
    const Mesh trigger = Tube({0.05f, 0, 0.035f}, {0.056f, 0, 0.012f}, 0.004f, 0.003f, 4);
    const Mesh bolt = Box({0.06f, -0.022f, 0.068f}, {0.14f, 0.022f, 0.085f});
    level.Add(kRubber, flash_hider + butt_plate);
    level.Add(kGunMetal, gas_block + trigger_guard);
    level.Add(kIron, trigger + bolt);
    for (int i = 0; i < 6; ++i) {
        // Vents and teeth share one step, so they line up: the first pair runs from 0.215 to 0.235
        // and the last from 0.385 to 0.405, inside the handguard's 0.19 to 0.43. A vent reaches
        // 0.0006 beyond the handguard's sides, or it would be hidden in them.
        const float x = 0.215f + 0.034f * i;
        level.Add(kRubber, Box({x, -0.0236f, 0.069f}, {x + 0.02f, 0.0236f, 0.079f}));  // a vent
        level.Add(kGunMetal, Box({x, -0.009f, 0.1f}, {x + 0.02f, 0.009f, 0.106f}));    // a tooth of the rail
    }
}

void AddRifle(Level& level, int finest_sides) {
    const int sides = level.Sides(finest_sides);
    const Mesh receiver = BevelledBox({-0.06f, -0.02f, 0.032f}, {0.19f, 0.02f, 0.102f}, 0.006f);
    const Mesh handguard = BevelledBox({0.19f, -0.023f, 0.048f}, {0.43f, 0.023f, 0.1f}, 0.012f);
    const Mesh stock =
        Plate(0.019f, {{-0.15f, 0.097f}, {-0.29f, 0.097f}, {-0.29f, -0.025f}, {-0.265f, -0.025f}, {-0.15f, 0.052f}});
    // Two plates that share their middle edge, because the bend makes the whole outline concave.
    const Mesh magazine = Plate(0.012f, {{0.165f, 0.035f}, {0.1f, 0.035f}, {0.104f, -0.045f}, {0.17f, -0.035f}}) +
                          Plate(0.012f, {{0.17f, -0.035f}, {0.104f, -0.045f}, {0.126f, -0.125f}, {0.19f, -0.105f}});
    // A hollow tube, to be looked through.
    const Mesh sight =
        Turning({{0.016f, 0}, {0.02f, 0}, {0.02f, 0.05f}, {0.023f, 0.075f}, {0.019f, 0.075f}, {0.016f, 0}}, sides,
                {0.04f, 0, kSightLine});
    const Mesh mount = Box({0.05f, -0.01f, 0.1f}, {0.1f, 0.01f, 0.12f});
    level.Add(kGunMetal, receiver + AlongBore(0.19f, kMuzzle, 0.009f, sides) + AlongBore(-0.2f, -0.06f, 0.015f, sides));
    level.Add(kOlive, handguard + stock + Grip());
    level.Add(kRubber, magazine + mount + sight);
    if (level.index == 0) AddRifleFittings(level, sides);
}

ModelPlan RiflePlan(std::string_view name) {
    ModelPlan rifle(name, "ewpn");
    // The scope point repeats the place where AddRifle puts the sight, so move them together.
    rifle.points = {{"muzzle", {kMuzzle, 0, kBore}}, {"scope", {0.04f, 0, kSightLine}}};
    return rifle;
}

}  // namespace

ModelPlan Rifle() {
    ModelPlan rifle = RiflePlan("rifle");
    for (Level& level : rifle.AddLevels({14, 0})) AddRifle(level, 8);
    return rifle;
}

ModelPlan FirstPersonRifle() {
    ModelPlan rifle = RiflePlan("rifle1p");
    Level& level = rifle.AddLevels({0}).front();
    AddRifle(level, 20);
    AddRightArm(level);
    AddLeftArm(level, {0.3f, 0.008f, 0.036f});
    for (int i = 0; i < 4; ++i) {
        // The first rod is a left finger, under the handguard and up its right side; the second is
        // a right finger round the grip.
        const float x = 0.275f + 0.02f * i, z = 0.008f - 0.019f * i;
        level.Add(
            kLeather,
            Rod({{x, 0, 0.034f}, {x + 0.006f, -0.03f, 0.052f}, {x + 0.01f, -0.029f, 0.086f}}, 0.0095f, 8).Smooth());
        // Lower fingers lie further back: the last has z = -0.049, so 0.024 becomes about 0.008.
        level.Add(kLeather,
                  Rod({{-0.01f, -0.025f, z}, {0.024f + z / 3, -0.012f, z}, {0.018f + z / 3, 0.022f, z}}, 0.0095f, 8)
                      .Smooth());
    }
    level.Add(kLeather,
              Rod({{0.28f, 0.026f, 0.04f}, {0.31f, 0.032f, 0.072f}, {0.35f, 0.027f, 0.086f}}, 0.011f, 8).Smooth());
    return rifle;
}

}  // namespace models
