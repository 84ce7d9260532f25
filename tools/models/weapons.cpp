// tools/models/weapons.cpp
//
// The weapons beside the rifle. One shape makes both models of each: the one that others see, and with more sides and
// the owner's arms the one before his camera.
#include "tools/models/gun_parts.h"
#include "tools/models/recipes.h"

namespace models {
namespace {

struct Weapon {
    std::string_view name;
    void (*add_shape)(Level& level, int sides);
    Vec3 muzzle;
    Vec3 sight;
    std::optional<Vec3> left_hand;
};

Mesh TriggerGuard() { return Rod({{0.015f, 0, 0}, {0.075f, 0, 0}, {0.09f, 0, 0.04f}}, 0.004f, 4); }

void AddMarksmanRifle(Level& level, int sides) {
    const Mesh fore_end = BevelledBox({-0.06f, -0.022f, 0.025f}, {0.42f, 0.022f, 0.074f}, 0.012f);
    const Mesh stock = Plate(0.02f, {{-0.05f, 0.07f}, {-0.33f, 0.08f}, {-0.33f, -0.05f}, {-0.05f, 0.025f}});
    const Mesh bolt_handle = Tube({0.01f, 0, 0.085f}, {0, -0.055f, 0.06f}, 0.004f, 0.009f, 6);
    const Mesh scope = Turning({{0, 0},
                                {0.019f, 0},
                                {0.019f, 0.05f},
                                {0.013f, 0.07f},
                                {0.013f, 0.2f},
                                {0.024f, 0.25f},
                                {0.024f, 0.3f},
                                {0, 0.3f}},
                               sides, {-0.05f, 0, kSightLine});
    const Mesh mount = Box({0.03f, -0.008f, 0.085f}, {0.14f, 0.008f, 0.128f});
    const Mesh magazine = Box({0.1f, -0.013f, -0.02f}, {0.18f, 0.013f, 0.03f});
    level.Add(kDarkWood, fore_end + stock + Grip());
    level.Add(kGunMetal, AlongBore(-0.04f, 0.2f, 0.017f, sides) + AlongBore(0.2f, 0.82f, 0.01f, sides) + bolt_handle);
    level.Add(kRubber, scope + mount + magazine + TriggerGuard());
}

void AddMachineGun(Level& level, int sides) {
    const Mesh receiver = BevelledBox({-0.1f, -0.028f, 0.03f}, {0.26f, 0.028f, 0.118f}, 0.008f);
    const Mesh stock = Plate(0.02f, {{-0.1f, 0.1f}, {-0.33f, 0.1f}, {-0.33f, -0.03f}, {-0.1f, 0.04f}});
    const Mesh belt_box = BevelledBox({0.11f, -0.03f, -0.1f}, {0.23f, 0.1f, 0.03f}, 0.008f);
    const Mesh bipod = Tube({0.56f, 0.012f, 0.06f}, {0.36f, 0.03f, 0.025f}, 0.006f, 0.005f, 4).BothSides();
    const Mesh front_sight = Box({0.66f, -0.002f, kBore}, {0.672f, 0.002f, kSightLine});
    const Mesh rear_sight = Box({-0.05f, 0.005f, 0.115f}, {-0.044f, 0.014f, kSightLine}).BothSides();
    level.Add(kGunMetal, receiver + AlongBore(0.5f, 0.72f, 0.012f, sides) + front_sight + rear_sight + TriggerGuard());
    level.Add(kIron, AlongBore(0.26f, 0.5f, 0.024f, sides) + bipod);
    level.Add(kRubber, stock + Grip());
    level.Add(kDarkOlive, belt_box);
}

void AddPistol(Level& level, int sides) {
    const Mesh slide = BevelledBox({-0.04f, -0.013f, 0.048f}, {0.15f, 0.013f, 0.086f}, 0.004f);
    const Mesh frame = Box({-0.03f, -0.012f, 0.032f}, {0.13f, 0.012f, 0.05f});
    const Mesh sights = Box({0.138f, -0.0015f, 0.085f}, {0.146f, 0.0015f, 0.092f}) +
                        Box({-0.034f, 0.003f, 0.085f}, {-0.028f, 0.008f, 0.092f}).BothSides();
    level.Add(kIron, slide);
    level.Add(kRubber, frame + Grip() + TriggerGuard() + sights + AlongBore(0.14f, 0.156f, 0.006f, sides));
}

void AddLauncher(Level& level, int sides) {
    const Vec3 rear = {-0.55f, 0, kBore};
    const Mesh sight = Box({0.06f, 0.04f, 0.1f}, {0.066f, 0.07f, kSightLine});
    level.Add(kOlive, Turning({{0, 0}, {0.042f, 0}, {0.042f, 0.98f}, {0, 0.98f}}, sides, rear + Vec3{0.01f, 0, 0}));
    for (const float x : {0.0f, 0.93f}) {
        level.Add(kRubber, Turning({{0.036f, 0}, {0.055f, 0}, {0.055f, 0.07f}, {0.036f, 0.07f}, {0.036f, 0}}, sides,
                                   rear + Vec3{x, 0, 0}));
    }
    level.Add(kAmber, AlongBore(0.3f, 0.32f, 0.0435f, sides));
    level.Add(kGunMetal, Grip() + TriggerGuard() + sight);
}

void AddGrenade(Level& level, int sides) {
    const Mesh lever = Rod({{0, 0, 0.058f}, {0.024f, 0, 0.05f}, {0.036f, 0, 0}}, 0.004f, 4);
    level.Add(kDarkOlive, Ellipsoid({}, {0.032f, 0.032f, 0.04f}, sides));
    level.Add(kSteel, Tube({0, 0, 0.035f}, {0, 0, 0.06f}, 0.011f, 0.009f, sides).Smooth() + lever);
}

void AddMedicKit(Level& level, int sides) {
    const Mesh stripe = Box({0.046f, 0.01f, -0.064f}, {0.114f, 0.04f, 0.084f});
    level.Add(kDarkOlive, BevelledBox({0.05f, -0.06f, -0.06f}, {0.11f, 0.14f, 0.08f}, 0.012f));
    level.Add(kWhite, stripe + stripe.Moved({0, 0.04f, 0}));
    level.Add(kRubber, Rod({{0.05f, 0, 0.04f}, {0, 0, 0.03f}, {0, 0, -0.04f}, {0.05f, 0, -0.05f}}, 0.007f, sides));
}

constexpr Weapon kMarksmanRifle = {
    "marksman", AddMarksmanRifle, {0.82f, 0, kBore}, {-0.05f, 0, kSightLine}, Vec3{0.3f, 0.008f, 0.012f}};
constexpr Weapon kMachineGun = {
    "mgun", AddMachineGun, {0.72f, 0, kBore}, {-0.05f, 0, kSightLine}, Vec3{0.32f, 0.008f, 0.03f}};
constexpr Weapon kPistol = {"pistol", AddPistol, {0.156f, 0, kBore}, {-0.03f, 0, 0.092f}, Vec3{-0.01f, 0.02f, -0.05f}};
constexpr Weapon kLauncher = {
    "launcher", AddLauncher, {0.45f, 0, kBore}, {0.06f, 0.055f, kSightLine}, Vec3{0.22f, 0.008f, 0.015f}};
constexpr Weapon kGrenade = {"grenade", AddGrenade, {}, {}, std::nullopt};
constexpr Weapon kMedicKit = {"medkit", AddMedicKit, {0.11f, 0, 0}, {}, std::nullopt};

// "weapon.def" looks a point up in the one model and uses its number in the other, so both have the same.
ModelPlan PlanOf(const Weapon& weapon, std::string_view suffix) {
    ModelPlan plan(std::string(weapon.name) + std::string(suffix), "ewpn");
    plan.points = {{"muzzle", weapon.muzzle}, {"scope", weapon.sight}};
    return plan;
}

ModelPlan SeenByOthers(const Weapon& weapon) {
    ModelPlan plan = PlanOf(weapon, "");
    for (Level& level : plan.AddLevels({24, 0})) weapon.add_shape(level, level.Sides(8));
    return plan;
}

ModelPlan SeenByOwner(const Weapon& weapon) {
    ModelPlan plan = PlanOf(weapon, "1p");
    Level& level = plan.AddLevels({0}).front();
    weapon.add_shape(level, 20);
    AddRightArm(level);
    if (weapon.left_hand) AddLeftArm(level, *weapon.left_hand);
    return plan;
}

}  // namespace

ModelPlan MarksmanRifle() { return SeenByOthers(kMarksmanRifle); }
ModelPlan FirstPersonMarksmanRifle() { return SeenByOwner(kMarksmanRifle); }
ModelPlan MachineGun() { return SeenByOthers(kMachineGun); }
ModelPlan FirstPersonMachineGun() { return SeenByOwner(kMachineGun); }
ModelPlan Pistol() { return SeenByOthers(kPistol); }
ModelPlan FirstPersonPistol() { return SeenByOwner(kPistol); }
ModelPlan Launcher() { return SeenByOthers(kLauncher); }
ModelPlan FirstPersonLauncher() { return SeenByOwner(kLauncher); }
ModelPlan Grenade() { return SeenByOthers(kGrenade); }
ModelPlan FirstPersonGrenade() { return SeenByOwner(kGrenade); }
ModelPlan MedicKit() { return SeenByOthers(kMedicKit); }
ModelPlan FirstPersonMedicKit() { return SeenByOwner(kMedicKit); }

ModelPlan Rocket() {
    ModelPlan rocket("rocket", "gnrc");
    Level& level = rocket.AddLevels({0}).front();
    const Mesh fin = Plate(0.002f, {{-0.25f, 0.01f}, {-0.16f, 0.01f}, {-0.22f, 0.07f}, {-0.25f, 0.07f}});
    level.Add(kDarkOlive, Turning({{0, 0}, {0.016f, 0}, {0.016f, 0.22f}, {0.036f, 0.3f}, {0.036f, 0.38f}, {0, 0.5f}}, 8,
                                  {-0.25f, 0, 0}));
    level.Add(kIron, fin.Around(Axis::kX, 4));
    return rocket;
}

}  // namespace models
