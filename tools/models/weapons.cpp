// tools/models/weapons.cpp
//
// What a soldier holds. One shape makes both models of each: the one that others see, all of one part, and with more
// sides and the bones of tools/models/view_rig.h the one before his camera.
#include <stdexcept>

#include "tools/models/gun_parts.h"
#include "tools/models/guns.h"
#include "tools/models/ordnance.h"
#include "tools/models/recipes.h"
#include "tools/models/view_rig.h"

namespace models {
namespace {

enum Views { kBothViews, kOnlyHeld };

struct Weapon {
    std::string_view name;
    void (*add_shape)(Level& level, int sides);
    Vec3 muzzle = {};
    Vec3 sight = {};
    Views views = kBothViews;
};

constexpr Vec3 kReflexSight = {0.05f, 0, kSightLine}, kEyepiece = {-0.05f, 0, kSightLine};

// clang-format off
constexpr Weapon kWeapons[] = {
    {"rifle", [](Level& l, int sides) { AddGuardRifle(l, sides, {kOlive, 0.43f, 0.6f}); }, {0.6f, 0, kBore}, kReflexSight},
    {"longrifle", [](Level& l, int sides) { AddGuardRifle(l, sides, {kRubber, 0.47f, 0.72f, true}); }, {0.72f, 0, kBore}, kReflexSight},
    {"selfload", [](Level& l, int sides) { AddGuardRifle(l, sides, {kKhaki, 0.5f, 0.76f, true, true}); }, {0.76f, 0, kBore}, kEyepiece},
    {"raidgun", [](Level& l, int sides) { AddRaiderRifle(l, sides, {kDarkWood, 0.37f, 0.58f}); }, {0.58f, 0, kBore}, kReflexSight},
    {"raidlite", [](Level& l, int sides) { AddRaiderRifle(l, sides, {kRubber, 0.37f, 0.54f}); }, {0.54f, 0, kBore}, kReflexSight},
    {"raidmark", [](Level& l, int sides) { AddRaiderRifle(l, sides, {kDarkWood, 0.42f, 0.82f, true, true}); }, {0.82f, 0, kBore}, kEyepiece},
    {"marksman", [](Level& l, int sides) { AddBoltRifle(l, sides, {kDarkWood, 0.82f}); }, {0.82f, 0, kBore}, kEyepiece},
    {"shotgun", AddShotgun, {0.62f, 0, kBore}, {-0.02f, 0, kShotgunSightLine}},
    {"mgun", [](Level& l, int sides) { AddMachineGun(l, sides, kRubber); }, {0.72f, 0, kBore}, kEyepiece},
    {"raidmgun", [](Level& l, int sides) { AddMachineGun(l, sides, kDarkWood); }, {0.72f, 0, kBore}, kEyepiece},
    {"pistol", [](Level& l, int sides) { AddPistol(l, sides, {kIron, kGunMetal}); }, {0.156f, 0, kBore}, {-0.03f, 0, kPistolSightLine}},
    {"heavypis", [](Level& l, int sides) { AddPistol(l, sides, {kSteel, kDarkWood}); }, {0.156f, 0, kBore}, {-0.03f, 0, kPistolSightLine}},
    {"revolver", AddRevolver, {0.21f, 0, kBore}, {-0.03f, 0, kPistolSightLine}},
    {"launcher", AddLauncher, {0.45f, 0, kBore}, {0.1f, kLauncherSightAside, kSightLine}},
    {"raidlnch", AddRaiderLauncher, {0.6f, 0, kBore}, {0.1f, kLauncherSightAside, kSightLine}},
    {"grenade", AddGrenade},
    {"medkit", AddMedicKit, {0.11f, 0, 0}},
    {"knife", AddKnife, {0.18f, 0, 0.14f}},
    {"missile", AddMissileLauncher, {0.52f, 0, 0.09f}, {0.16f, 0.075f, kSightLine}},
    {"mortar", AddMortar, {0.42f, 0.06f, 0.22f}},
    {"flare", AddFlare, {0, 0, 0.16f}},
    {"stone", AddStone},
    {"satchel", AddSatchel},
    {"claymore", AddClaymore},
    {"mine", AddMine},
    {"detonator", AddDetonator},
    {"radio", AddRadio},

    // Nobody carries these yet: the menus' item database shows them.
    {"CR15_3RD", [](Level& l, int sides) { AddGuardRifle(l, sides, {kRubber, 0.36f, 0.5f}); }, {0.5f, 0, kBore}, kReflexSight, kOnlyHeld},
    {"CR203_3RD", [](Level& l, int sides) { AddGuardRifle(l, sides, {kRubber, 0.36f, 0.52f, false, false, true}); }, {0.52f, 0, kBore}, kReflexSight, kOnlyHeld},
    {"m203_3RD", [](Level& l, int sides) { AddGuardRifle(l, sides, {kOlive, 0.47f, 0.72f, true, false, true}); }, {0.72f, 0, kBore}, kReflexSight, kOnlyHeld},
    {"w300_3RD", [](Level& l, int sides) { AddBoltRifle(l, sides, {kOlive, 0.9f}); }, {0.9f, 0, kBore}, kEyepiece, kOnlyHeld},
    {"M82_3RD", [](Level& l, int sides) { AddBoltRifle(l, sides, {kGunMetal, 1.02f, true}); }, {1.02f, 0, kBore}, kEyepiece, kOnlyHeld},
};
// clang-format on

const Weapon& Named(std::string_view name) {
    const auto* found = std::ranges::find(kWeapons, name, &Weapon::name);
    if (found == std::end(kWeapons)) throw std::runtime_error("there is no weapon " + std::string(name));
    return *found;
}

// "weapon.def" looks a point up in the one model and uses its number in the other, so both have the same.
std::vector<Point> PointsOf(const Weapon& weapon, int part) {
    return {{.name = "muzzle", .position = weapon.muzzle, .part = part},
            {.name = "scope", .position = weapon.sight, .part = part}};
}

constexpr float kLongGun = 0.45f;  // from the grip to the muzzle

// What is seen of a long gun: a butt that narrows into the barrel, and the magazine.
Mesh FromAfar(const Bounds& gun) {
    const float muzzle = gun.max.x - 0.01f;
    return Slab({{gun.min.x, -0.02f}, {muzzle, 0.06f}, {muzzle, 0.09f}, {gun.min.x, 0.1f}}, -0.02f, 0.02f) +
           Box({0.1f, -0.015f, gun.min.z}, {0.18f, 0.015f, 0.06f});
}

// A launcher's tube is as thick at its mouth.
Mesh TubeFromAfar(const Bounds& launcher) {
    constexpr float kHalf = 0.04f;
    return Box({launcher.min.x, -kHalf, kBore - kHalf}, {launcher.max.x, kHalf, kBore + kHalf});
}

}  // namespace

ModelPlan HeldWeapon(std::string_view name) {
    ModelPlan plan(name, "ewpn");
    plan.points = PointsOf(Named(name), 0);
    for (Level& level : plan.AddLevels({20, 0})) {
        Named(name).add_shape(level, level.Sides(8));
        for (Piece& piece : level.pieces) piece.part = 0;
    }
    if (plan.levels[1].Whole().triangles.size() == plan.levels[0].Whole().triangles.size()) {
        plan.levels = {{0, 0, plan.levels[0].pieces}};
    }
    if (Named(name).muzzle.x >= kLongGun) {
        plan.levels[1].switch_size = 10;
        plan.levels.push_back({2, 0});
        const Bounds extent = plan.levels[1].Whole().Extent();
        const bool is_launcher = Named(name).sight.y != 0;  // whose sight stands beside the tube
        plan.levels[2].Add(is_launcher ? kOlive : kGunMetal, is_launcher ? TubeFromAfar(extent) : FromAfar(extent));
    }
    return plan;
}

ModelPlan FirstPersonWeapon(std::string_view name) {
    ModelPlan plan = ViewPlan(std::string(name) + "1p");
    plan.points = PointsOf(Named(name), kViewWeapon);
    Named(name).add_shape(plan.levels.front(), kCloseUpSides);
    for (Piece& piece : plan.levels.front().pieces) {
        piece.part = std::max<int>(piece.part, kViewWeapon);
        const int swatch = piece.paint.swatch;
        if (swatch == kGunMetal.swatch || swatch == kIron.swatch || swatch == kSteel.swatch)
            piece.paint.finish = Finish::kPolished;
        if (swatch == kGunMetal.swatch) {
            piece.paint = kWornMetal;
            piece.mesh = piece.mesh.Tiled(kWornMetal.metres_per_repeat);
        }
    }
    return plan;
}

std::vector<ModelPlan> HeldWeapons() {
    std::vector<ModelPlan> plans;
    for (const Weapon& weapon : kWeapons) {
        plans.push_back(HeldWeapon(weapon.name));
        if (weapon.views == kBothViews) plans.push_back(FirstPersonWeapon(weapon.name));
    }
    return plans;
}

}  // namespace models
