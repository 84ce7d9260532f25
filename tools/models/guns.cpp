// tools/models/guns.cpp
#include "tools/models/guns.h"

#include "tools/models/gun_parts.h"
#include "tools/models/recipes.h"
#include "tools/models/view_rig.h"

namespace models {
namespace {

// Screws, vents and rails are for the model before the owner's eye, which has the most sides.
bool IsCloseUp(int sides) { return sides >= kCloseUpSides; }

Mesh Trigger(float top = 0.035f) {
    return Rod({{0.015f, 0, 0}, {0.07f, 0, -0.002f}, {0.085f, 0, 0.008f}, {0.09f, 0, top}}, 0.0035f, 6).Smooth() +
           Rod({{0.046f, 0, top}, {0.045f, 0, 0.02f}, {0.052f, 0, 0.009f}}, 0.003f, 6).Smooth();
}

// So many, one behind the other.
Mesh Row(const Mesh& first, int count, float spacing) {
    Mesh row;
    for (int i = 0; i < count; ++i) row += first.Moved({spacing * static_cast<float>(i), 0, 0});
    return row;
}

Mesh Rail(float from, int teeth, float z) {
    return Box({from, -0.007f, z - 0.002f}, {from + 0.012f * static_cast<float>(teeth) - 0.005f, 0.007f, z + 0.003f}) +
           Row(Box({from, -0.0105f, z + 0.002f}, {from + 0.007f, 0.0105f, z + 0.006f}), teeth, 0.012f);
}

// Through the weapon from side to side.
Mesh Pin(float x, float z, float half_length, float radius = 0.0035f) {
    return Tube({x, -half_length, z}, {x, half_length, z}, radius, radius, 8).Smooth();
}

// A speck that faces the eye. It is shaped large, since shapes leave out faces that are as small as its.
Mesh Dot(Vec3 place, float radius) {
    return Ellipsoid({}, {0.3f, 1, 1}, 10).Scaled({radius, radius, radius}).Moved(place);
}

// A hollow tube to be looked through, with the dot in it.
void AddReflexSight(Level& level, int sides) {
    const Vec3 rear = {0.05f, 0, kSightLine};
    level.Add(kRubber, Turning({{0.0185f, 0},
                                {0.0215f, 0},
                                {0.0215f, 0.008f},
                                {0.0205f, 0.01f},
                                {0.0205f, 0.034f},
                                {0.023f, 0.037f},
                                {0.023f, 0.046f},
                                {0.0205f, 0.046f},
                                {0.0185f, 0}},
                               2 * sides, rear));
    level.Add(kGunMetal, BevelledBox({0.052f, -0.014f, 0.104f}, {0.094f, 0.014f, 0.1195f}, 0.003f));
    if (!IsCloseUp(sides)) return;

    const Mesh turret = Tube({0, 0, 0.0202f}, {0, 0, 0.028f}, 0.007f, 0.007f, 12).Smooth();
    level.Add(kGunMetal, (turret + turret.Turned(Axis::kX, 90)).Moved(rear + Vec3{0.022f, 0, 0}));
    level.Add(kIron, Pin(0.073f, 0.11f, 0.018f, 0.0045f));
    level.Add(kSightDot, Dot(rear + Vec3{0.04f, 0, 0}, 0.0009f));
}

void AddRifleFittings(Level& level, int sides) {
    const Mesh vent = BevelledBox({0.212f, -0.0236f, 0.068f}, {0.236f, 0.0236f, 0.078f}, 0.003f);
    const Mesh selector = Box({-0.022f, 0.0195f, 0.046f}, {0.002f, 0.0225f, 0.052f});
    const Mesh bolt_catch = Box({0.088f, 0.0195f, 0.046f}, {0.098f, 0.0235f, 0.072f});
    const Mesh rib = Box({0.116f, -0.0132f, -0.035f}, {0.122f, 0.0132f, 0.005f});
    level.Add(kRubber, Row(vent, 6, 0.035f) + Rail(-0.045f, 39, 0.1f) + bolt_catch);
    level.Add(kIron, selector + Pin(-0.018f, 0.049f, 0.0215f, 0.005f) + Pin(-0.045f, 0.044f, 0.021f) +
                         Pin(0.175f, 0.046f, 0.021f) + Pin(0.05f, 0.044f, 0.0205f, 0.002f) +
                         AlongBore(0.43f, 0.445f, 0.014f, sides));
    level.Add(kRubber, Row(rib, 3, 0.018f), kViewMagazine);
    level.Add(kAmber, Tube({0.108f, 0, 0.034f}, {0.16f, 0, 0.034f}, 0.005f, 0.003f, 8).Smooth(), kViewMagazine);
    level.Add(kIron, Box({0.06f, -0.0208f, 0.07f}, {0.13f, -0.01f, 0.087f}), kViewBolt);
    level.Add(kRubber, BevelledBox({-0.07f, -0.026f, 0.089f}, {-0.056f, 0.026f, 0.098f}, 0.003f), kViewBolt);
}

Mesh RocketBody(int sides) {
    return Turning({{0, 0}, {0.016f, 0}, {0.016f, 0.22f}, {0.035f, 0.3f}, {0.035f, 0.38f}, {0, 0.5f}}, sides,
                   {-0.25f, 0, 0});
}

}  // namespace

void AddRifle(Level& level, int sides) {
    const Mesh upper = BevelledBox({-0.06f, -0.02f, 0.058f}, {0.19f, 0.02f, 0.1f}, 0.009f);
    const Mesh lower = BevelledBox({-0.055f, -0.019f, 0.03f}, {0.185f, 0.019f, 0.062f}, 0.004f) +
                       Plate(0.0175f, {{0.18f, 0.035f}, {0.094f, 0.035f}, {0.096f, 0.002f}, {0.178f, 0.014f}});
    const Mesh handguard = BevelledBox({0.19f, -0.023f, 0.046f}, {0.43f, 0.023f, 0.1f}, 0.013f);
    const Mesh stock = BevelledBox({-0.29f, -0.02f, 0.05f}, {-0.14f, 0.02f, 0.098f}, 0.011f) +
                       Plate(0.013f, {{-0.17f, 0.06f}, {-0.29f, 0.06f}, {-0.29f, -0.025f}, {-0.265f, -0.025f}});
    const Mesh magazine = Plate(0.012f, {{0.168f, 0.03f}, {0.102f, 0.03f}, {0.104f, -0.045f}, {0.171f, -0.035f}}) +
                          Plate(0.012f, {{0.171f, -0.035f}, {0.104f, -0.045f}, {0.126f, -0.125f}, {0.191f, -0.105f}});
    level.Add(kGunMetal,
              upper + lower + AlongBore(0.19f, 0.6f, 0.009f, sides) + AlongBore(-0.2f, -0.06f, 0.015f, sides));
    level.Add(kOlive, handguard + stock + Grip());
    level.Add(kGunMetal, magazine, kViewMagazine);
    AddReflexSight(level, sides);
    if (level.index > 0) return;

    const Mesh gas_block = Plate(0.008f, {{0.45f, 0.062f}, {0.475f, 0.062f}, {0.472f, 0.098f}, {0.453f, 0.098f}});
    const Mesh butt_plate = Box({-0.302f, -0.021f, -0.028f}, {-0.29f, 0.021f, 0.1f});
    level.Add(kRubber, AlongBore(0.55f, 0.602f, 0.013f, sides) + butt_plate + gas_block + Trigger());
    if (IsCloseUp(sides)) AddRifleFittings(level, sides);
}

void AddMarksmanRifle(Level& level, int sides) {
    const Mesh fore_end = BevelledBox({-0.06f, -0.022f, 0.025f}, {0.42f, 0.022f, 0.074f}, 0.012f);
    const Mesh stock = Plate(0.019f, {{-0.05f, 0.068f}, {-0.33f, 0.075f}, {-0.33f, -0.05f}, {-0.05f, 0.025f}});
    const Mesh bolt =
        AlongBore(-0.065f, 0.03f, 0.0115f, sides).Moved({0, 0, 0.004f}) +
        Rod({{-0.02f, 0, 0.082f}, {-0.022f, -0.035f, 0.078f}, {-0.03f, -0.052f, 0.062f}}, 0.004f, 6).Smooth() +
        Ellipsoid({-0.03f, -0.054f, 0.06f}, {0.011f, 0.011f, 0.011f}, sides);
    const Vec3 eyepiece = {-0.05f, 0, kSightLine};
    const Mesh scope = Turning({{0, 0.004f},
                                {0.017f, 0.004f},
                                {0.017f, 0},
                                {0.021f, 0},
                                {0.021f, 0.05f},
                                {0.014f, 0.07f},
                                {0.014f, 0.2f},
                                {0.025f, 0.25f},
                                {0.025f, 0.3f},
                                {0, 0.3f}},
                               sides, eyepiece);
    const Mesh ring = Box({0.03f, -0.009f, 0.085f}, {0.044f, 0.009f, 0.128f}) +
                      AlongBore(0.03f, 0.044f, 0.0175f, sides).Moved({0, 0, kSightLine - kBore});
    level.Add(kDarkWood, fore_end + stock + Grip());
    level.Add(kGunMetal,
              AlongBore(-0.04f, 0.2f, 0.017f, sides) + AlongBore(0.2f, 0.82f, 0.01f, sides) + Row(ring, 2, 0.098f));
    level.Add(kIron, bolt, kViewBolt);
    level.Add(kGunMetal, Box({0.1f, -0.013f, -0.025f}, {0.18f, 0.013f, 0.03f}), kViewMagazine);
    level.Add(kRubber, scope + Trigger() + AlongBore(0.77f, 0.822f, 0.014f, sides));
    if (!IsCloseUp(sides)) return;

    const Mesh turret = Tube({0, 0, 0.01f}, {0, 0, 0.031f}, 0.012f, 0.012f, 14).Smooth();
    level.Add(kGunMetal,
              (turret + turret.Turned(Axis::kX, 90) + turret.Turned(Axis::kX, -90)).Moved({0.086f, 0, kSightLine}));
    level.Add(kGlass, Turning({{0, 0.0035f}, {0.0168f, 0.0035f}, {0, 0.006f}}, sides, eyepiece));
    level.Add(kIron, Turning({{0.0216f, 0.034f}, {0.0216f, 0.046f}}, sides, eyepiece) + Pin(0.07f, 0.048f, 0.0228f) +
                         Pin(0.21f, 0.048f, 0.0228f));
    level.Add(kLeather, Row(Box({0.27f, -0.0226f, 0.044f}, {0.3f, 0.0226f, 0.052f}), 3, 0.042f));
}

void AddMachineGun(Level& level, int sides) {
    const Mesh receiver = BevelledBox({-0.1f, -0.028f, 0.03f}, {0.26f, 0.028f, 0.098f}, 0.006f);
    const Mesh cover = BevelledBox({-0.02f, -0.03f, 0.097f}, {0.25f, 0.03f, 0.119f}, 0.009f);
    const Mesh stock = Plate(0.02f, {{-0.1f, 0.092f}, {-0.33f, 0.085f}, {-0.33f, -0.03f}, {-0.1f, 0.04f}});
    const Mesh bipod = Tube({0.58f, 0.012f, 0.06f}, {0.38f, 0.034f, 0.03f}, 0.006f, 0.005f, 6).Smooth().BothSides();
    const Mesh front_sight = Plate(0.005f, {{0.65f, kBore}, {0.68f, kBore}, {0.672f, 0.122f}, {0.66f, 0.122f}}) +
                             Box({0.663f, -0.0018f, 0.12f}, {0.669f, 0.0018f, kSightLine});
    const Mesh rear_sight = Turning({{0.0062f, 0}, {0.0085f, 0}, {0.0085f, 0.004f}, {0.0062f, 0.004f}, {0.0062f, 0}},
                                    sides, {-0.05f, 0, kSightLine}) +
                            Plate(0.007f, {{-0.06f, 0.095f}, {-0.035f, 0.095f}, {-0.046f, 0.131f}, {-0.05f, 0.131f}});
    level.Add(kGunMetal, receiver + AlongBore(0.5f, 0.72f, 0.012f, sides) + Trigger());
    level.Add(kGunMetal, cover, kViewCover);
    level.Add(kIron, AlongBore(0.26f, 0.5f, 0.022f, sides) + bipod);
    level.Add(kRubber, stock + Grip() + front_sight + rear_sight +
                           BevelledBox({0.26f, -0.026f, 0.036f}, {0.4f, 0.026f, 0.078f}, 0.012f));
    level.Add(kDarkOlive, BevelledBox({0.11f, -0.03f, -0.1f}, {0.23f, 0.1f, 0.03f}, 0.01f), kViewMagazine);
    if (!IsCloseUp(sides)) return;

    for (int i = 0; i < 9; ++i) {
        const Vec3 link =
            Vec3{0.135f, 0.026f, 0.036f} + Turned({0, 0.056f, 0}, Axis::kX, 11.5f * static_cast<float>(i));
        level.Add(kAmber, Turning({{0, 0}, {0.0053f, 0}, {0.005f, 0.045f}, {0.0035f, 0.052f}, {0, 0.072f}}, 8, link),
                  kViewMagazine);
        level.Add(kGunMetal, Turning({{0.006f, 0.014f}, {0.006f, 0.03f}}, 8, link), kViewMagazine);
    }
    level.Add(kRubber, Row(Pin(0.3f, 0.086f, 0.0202f, 0.005f), 8, 0.025f) +
                           Box({-0.08f, 0.027f, 0.056f}, {0.1f, 0.0295f, 0.068f}));
    level.Add(kIron, Row(Pin(-0.08f, 0.043f, 0.029f, 0.0028f), 4, 0.058f) + Pin(0.245f, 0.102f, 0.033f, 0.006f));
    level.Add(kRubber, Rail(0.02f, 10, 0.118f), kViewCover);
    level.Add(kRubber, Tube({0.15f, -0.028f, 0.06f}, {0.15f, -0.065f, 0.06f}, 0.008f, 0.01f, 10).Smooth(), kViewBolt);
}

void AddPistol(Level& level, int sides) {
    const Mesh slide = BevelledBox({-0.04f, -0.013f, 0.053f}, {0.15f, 0.013f, 0.086f}, 0.004f);
    const Mesh frame = BevelledBox({-0.048f, -0.0125f, 0.034f}, {0.14f, 0.0125f, 0.054f}, 0.003f);
    const Mesh sights = Box({0.138f, -0.0016f, 0.085f}, {0.146f, 0.0016f, kPistolSightLine}) +
                        Box({-0.034f, 0.0024f, 0.085f}, {-0.028f, 0.009f, kPistolSightLine}).BothSides();
    level.Add(kIron, slide, kViewBolt);
    level.Add(kRubber, sights, kViewBolt);
    level.Add(kGunMetal, frame + Grip() + Trigger() + AlongBore(0.06f, 0.154f, 0.006f, sides));
    if (!IsCloseUp(sides)) return;

    const Mesh dots = Dot({0.138f, 0, 0.0898f}, 0.0014f) + Dot({-0.034f, 0.0056f, 0.0895f}, 0.0011f).BothSides();
    const Mesh magazine =
        Plate(0.011f, {{0.02f, 0.03f}, {-0.014f, 0.03f}, {-0.047f, -0.068f}, {-0.013f, -0.074f}}) +
        Plate(0.016f, {{-0.005f, -0.074f}, {-0.054f, -0.066f}, {-0.056f, -0.074f}, {-0.005f, -0.082f}});
    level.Add(kWhite, dots, kViewBolt);
    level.Add(kGunMetal,
              Row(Box({-0.033f, -0.0134f, 0.058f}, {-0.0305f, 0.0134f, 0.08f}), 6, 0.0055f) +
                  Box({0.035f, -0.0133f, 0.072f}, {0.07f, 0.004f, 0.0863f}) +
                  Box({-0.0404f, -0.006f, 0.06f}, {-0.039f, 0.006f, 0.078f}),
              kViewBolt);
    level.Add(kRubber, Box({0.01f, 0.012f, 0.046f}, {0.04f, 0.0148f, 0.052f}) + Pin(0.06f, 0.044f, 0.0132f, 0.002f));
    level.Add(kRubber, magazine, kViewMagazine);
}

void AddLauncher(Level& level, int sides) {
    const Vec3 rear = {-0.55f, 0, kBore};
    const Mesh bar = Box({0.1f, -0.02f, 0.017f}, {0.106f, 0.02f, 0.02f});
    const Mesh sight = bar.Around(Axis::kX, 4).Moved({0, kLauncherSightAside, kSightLine}) +
                       Box({0.085f, 0.02f, 0.098f}, {0.125f, 0.075f, 0.118f});
    level.Add(kOlive, Turning({{0.036f, 0}, {0.042f, 0}, {0.042f, 0.98f}, {0.036f, 0.98f}, {0.036f, 0}}, sides,
                              rear + Vec3{0.01f, 0, 0}));
    level.Add(kRubber,
              Row(Turning({{0.0355f, 0}, {0.055f, 0}, {0.055f, 0.07f}, {0.0355f, 0.07f}, {0.0355f, 0}}, sides, rear), 2,
                  0.93f));
    level.Add(kAmber, Turning({{0.0428f, 0.3f}, {0.0428f, 0.32f}}, sides, {0, 0, kBore}));
    level.Add(kGunMetal, Grip() + Trigger() + sight);
    level.Add(kRubber, Grip().Moved({0.22f, 0, 0}));
    if (!IsCloseUp(sides)) return;

    level.Add(kGunMetal,
              Row(Turning({{0.042f, 0}, {0.045f, 0}, {0.045f, 0.018f}, {0.042f, 0.018f}}, sides, {-0.01f, 0, kBore}), 2,
                  0.22f));
    level.Add(kKhaki,
              Turning({{0.042f, 0}, {0.047f, 0.005f}, {0.047f, 0.2f}, {0.042f, 0.205f}}, sides, {-0.25f, 0, kBore}));
    level.Add(kDarkOlive, RocketBody(sides).Moved({0.19f, 0, kBore}), kViewMagazine);
}

void AddGrenade(Level& level, int sides) {
    const Mesh lever = Rod({{0, 0, 0.058f}, {0, -0.024f, 0.05f}, {0, -0.036f, 0}}, 0.004f, 4);
    level.Add(kDarkOlive, Ellipsoid({}, {0.031f, 0.031f, 0.039f}, sides));
    level.Add(kIron, Tube({0, 0, 0.035f}, {0, 0, 0.06f}, 0.011f, 0.009f, sides).Smooth() + lever);
    if (!IsCloseUp(sides)) return;

    const Mesh ring = Lathe({{0.011f, 0}, {0.012f, -0.001f}, {0.013f, 0}, {0.012f, 0.001f}, {0.011f, 0}}, 14).Smooth();
    level.Add(kAmber, Lathe({{0.0235f, 0.026f}, {0.0205f, 0.03f}}, sides).Smooth());
    level.Add(kSteel, ring.Turned(Axis::kY, 70).Moved({0, 0.022f, 0.05f}), kViewBolt);
}

void AddMedicKit(Level& level, int sides) {
    const Mesh stripe = Box({0.046f, 0.01f, -0.064f}, {0.114f, 0.04f, 0.084f});
    level.Add(kDarkOlive, BevelledBox({0.05f, -0.06f, -0.06f}, {0.11f, 0.14f, 0.08f}, 0.012f));
    level.Add(kWhite, stripe + stripe.Moved({0, 0.04f, 0}));
    level.Add(kRubber, Rod({{0.05f, 0, 0.04f}, {0, 0, 0.03f}, {0, 0, -0.04f}, {0.05f, 0, -0.05f}}, 0.007f, sides));
}

ModelPlan Rocket() {
    ModelPlan rocket("rocket", "gnrc");
    Level& level = rocket.AddLevels({0}).front();
    const Mesh fin = Plate(0.002f, {{-0.25f, 0.01f}, {-0.16f, 0.01f}, {-0.22f, 0.07f}, {-0.25f, 0.07f}});
    level.Add(kDarkOlive, RocketBody(8));
    level.Add(kIron, fin.Around(Axis::kX, 4));
    return rocket;
}

}  // namespace models
