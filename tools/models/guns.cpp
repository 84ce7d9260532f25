// tools/models/guns.cpp
#include "tools/models/guns.h"

#include "tools/models/gun_parts.h"
#include "tools/models/recipes.h"
#include "tools/models/view_rig.h"

namespace models {
namespace {

// Builds guns, a grenade, a medic's kit and a rocket by adding painted meshes to a level. Pieces
// given a bone such as kViewBolt or kViewMagazine move with it in a clip and the rest stay put, so
// what rides on a moving piece has to name the same bone. Many of the functions add the main
// shapes first and go on to fine details for a close-up only. RocketBody, centred on x = 0, serves
// both the loaded launcher and Rocket.
Mesh RocketBody(int sides) {
    return Turning({{0, 0}, {0.016f, 0}, {0.016f, 0.22f}, {0.035f, 0.3f}, {0.035f, 0.38f}, {0, 0.5f}}, sides,
                   {-0.25f, 0, 0});
}

}  // namespace

// style.muzzle is where the barrel ends and must lie beyond 0.2, where its thin part starts.
// style.heavy thickens barrel and brake, deepens the magazine and adds the bipod.
void AddBoltRifle(Level& level, int sides, const BoltRifleStyle& style) {
    const Mesh fore_end = BevelledBox({-0.06f, -0.022f, 0.025f}, {0.42f, 0.022f, 0.074f}, 0.012f);
    const Mesh stock = Plate(0.019f, {{-0.05f, 0.068f}, {-0.33f, 0.075f}, {-0.33f, -0.05f}, {-0.05f, 0.025f}});
    // Raised by 0.004, the cylinder of radius 0.0115 reaches 0.0155 from the bore and stays inside
    // the receiver's 0.017; what shows is its end behind -0.04 and the handle.
    const Mesh bolt =
        AlongBore(-0.065f, 0.03f, 0.0115f, sides).Moved({0, 0, 0.004f}) +
        Rod({{-0.02f, 0, 0.082f}, {-0.022f, -0.035f, 0.078f}, {-0.03f, -0.052f, 0.062f}}, 0.004f, 6).Smooth() +
        Ellipsoid({-0.03f, -0.054f, 0.06f}, {0.011f, 0.011f, 0.011f}, sides);
    const float brake = style.heavy ? 0.024f : 0.014f;
    level.Add(style.stock, fore_end + stock + Grip());
    level.Add(kGunMetal, AlongBore(-0.04f, 0.2f, 0.017f, sides) +
                             AlongBore(0.2f, style.muzzle, style.heavy ? 0.0135f : 0.01f, sides));
    level.Add(kIron, bolt, kViewBolt);
    level.Add(kGunMetal, Box({0.1f, -0.013f, style.heavy ? -0.09f : -0.025f}, {0.18f, 0.013f, 0.03f}), kViewMagazine);
    level.Add(kRubber, Trigger() + AlongBore(style.muzzle - 0.05f, style.muzzle + 0.002f, brake, sides));
    AddScope(level, sides);
    if (style.heavy)
        level.Add(kIron, Tube({0.4f, 0.012f, 0.05f}, {0.44f, 0.13f, -0.17f}, 0.007f, 0.005f, 6).Smooth().BothSides());
    if (!IsCloseUp(sides)) return;

    level.Add(kIron, Pin(0.07f, 0.048f, 0.0228f) + Pin(0.21f, 0.048f, 0.0228f));
    level.Add(kLeather, Row(Box({0.27f, -0.0226f, 0.044f}, {0.3f, 0.0226f, 0.052f}), 3, 0.042f));
}

// He pumps it with the hand that holds it up. The shell in its loading port comes and goes with that hand too.
void AddShotgun(Level& level, int sides) {
    // Height of the tube under the barrel. The same 0.03 is written out below where the tube and
    // its end band are moved, so change all three together, or the pump leaves its tube.
    const float tube = kBore - 0.03f;
    const Mesh receiver = BevelledBox({-0.05f, -0.0185f, 0.03f}, {0.17f, 0.0185f, 0.094f}, 0.008f);
    const Mesh stock = Plate(0.018f, {{-0.045f, 0.09f}, {-0.31f, 0.066f}, {-0.31f, -0.055f}, {-0.045f, 0.034f}});
    const Mesh pump =
        Turning({{0.0135f, 0}, {0.022f, 0.01f}, {0.022f, 0.13f}, {0.0135f, 0.14f}}, sides, {0.28f, 0, tube});
    const Mesh front_sight =
        Plate(0.004f, {{0.59f, 0.08f}, {0.61f, 0.08f}, {0.606f, kShotgunSightLine}, {0.6f, kShotgunSightLine}});
    level.Add(kGunMetal, receiver + AlongBore(0.17f, 0.62f, 0.0125f, sides) +
                             AlongBore(0.17f, 0.54f, 0.0125f, sides).Moved({0, 0, -0.03f}));
    level.Add(kDarkWood, IsCloseUp(sides) ? Grip() : stock + Grip());  // his own would fill the picture when he aims
    level.Add(kDarkWood, pump, kViewBolt);
    // Its lowest point is 0.04 - 0.0095 = 0.0305, just above the receiver's underside at 0.03, so
    // the shell is hidden until a clip moves its bone.
    level.Add(kRed, Tube({0.07f, 0, 0.04f}, {0.125f, 0, 0.04f}, 0.0095f, 0.0095f, 10).Smooth(), kViewMagazine);
    level.Add(kGunMetal, front_sight + PeepSight({-0.02f, 0, kShotgunSightLine}, sides) +
                             Box({-0.022f, -0.005f, 0.09f}, {-0.014f, 0.005f, kShotgunSightLine - 0.008f}));
    if (level.index > 0) return;

    level.Add(kRubber, Trigger());
    // The pad closes the end of the stock at -0.31, and the close-up has no stock for it to sit
    // on.
    if (!IsCloseUp(sides)) return level.Add(kRubber, Box({-0.322f, -0.019f, -0.057f}, {-0.31f, 0.019f, 0.067f}));

    const Mesh groove = Turning({{0.0222f, 0}, {0.0222f, 0.004f}}, sides, {0.3f, 0, tube});
    level.Add(kLeather, Row(groove, 8, 0.0135f), kViewBolt);
    level.Add(kIron, Box({0.06f, -0.0192f, 0.062f}, {0.12f, -0.01f, 0.084f}) + Pin(0.01f, 0.05f, 0.0192f) +
                         Pin(0.14f, 0.045f, 0.0192f) + AlongBore(0.52f, 0.545f, 0.0145f, sides).Moved({0, 0, -0.03f}));
    level.Add(kAmber, Tube({0.064f, 0, 0.04f}, {0.0705f, 0, 0.04f}, 0.01f, 0.01f, 10).Smooth(), kViewMagazine);
}

// The cover and the rail on it share kViewCover and move together; the rear sight stands behind
// the cover, on the receiver, and stays where it is.
void AddMachineGun(Level& level, int sides, const Paint& furniture) {
    const Mesh receiver = BevelledBox({-0.1f, -0.028f, 0.03f}, {0.26f, 0.028f, 0.098f}, 0.006f);
    const Mesh cover = BevelledBox({-0.02f, -0.03f, 0.097f}, {0.25f, 0.03f, 0.119f}, 0.009f);
    const Mesh stock = Plate(0.02f, {{-0.1f, 0.092f}, {-0.33f, 0.085f}, {-0.33f, -0.03f}, {-0.1f, 0.04f}});
    const Mesh bipod = Tube({0.58f, 0.012f, 0.06f}, {0.38f, 0.034f, 0.03f}, 0.006f, 0.005f, 6).Smooth().BothSides();
    const Mesh front_sight = Plate(0.005f, {{0.65f, kBore}, {0.68f, kBore}, {0.672f, 0.122f}, {0.66f, 0.122f}}) +
                             Box({0.663f, -0.0018f, 0.12f}, {0.669f, 0.0018f, kSightLine});
    // Its ring stands on two legs: a plate would be a black slab in the middle of his view.
    const Mesh leg = Plate(0.0012f, {{-0.06f, 0.095f}, {-0.035f, 0.095f}, {-0.046f, 0.133f}, {-0.05f, 0.133f}});
    const Mesh rear_sight = PeepSight({-0.05f, 0, kSightLine}, sides) + leg.Moved({0, 0.0062f, 0}).BothSides() +
                            Box({-0.062f, -0.0095f, 0.095f}, {-0.033f, 0.0095f, 0.102f});
    level.Add(kGunMetal, receiver + AlongBore(0.5f, 0.72f, 0.012f, sides) + Trigger());
    level.Add(kGunMetal, cover, kViewCover);
    level.Add(kIron, AlongBore(0.26f, 0.5f, 0.022f, sides) + AlongBore(0.565f, 0.595f, 0.019f, sides) + bipod);
    level.Add(furniture, stock + Grip() + BevelledBox({0.26f, -0.026f, 0.036f}, {0.4f, 0.026f, 0.078f}, 0.012f));
    level.Add(kRubber, front_sight + rear_sight);
    if (!IsCloseUp(sides)) {
        // Narrower: his left arm passes beside it.
        return level.Add(kDarkOlive, BevelledBox({0.1f, -0.04f, -0.11f}, {0.18f, 0.035f, 0.03f}, 0.01f));
    }
    level.Add(kDarkOlive, BevelledBox({0.11f, -0.03f, -0.1f}, {0.23f, 0.1f, 0.03f}, 0.01f), kViewMagazine);

    // Lays nine rounds on a quarter circle from the box to the feed. The first is at y = 0.082,
    // right above the box; the last, turned by 8 * 11.5 = 92 degrees, is at about y = 0.024, z =
    // 0.092, within the receiver's side and beneath the cover.
    for (int i = 0; i < 9; ++i) {
        const Vec3 link =
            Vec3{0.135f, 0.026f, 0.036f} + Turned({0, 0.056f, 0}, Axis::kX, 11.5f * static_cast<float>(i));
        level.Add(kAmber, Turning({{0, 0}, {0.0053f, 0}, {0.005f, 0.045f}, {0.0035f, 0.052f}, {0, 0.072f}}, 8, link),
                  kViewMagazine);
        // Neighbours are about 0.0112 apart, more than the rounds' 0.0106 across and less than the
        // links' 0.012, so the rounds stay apart while the links join into a belt.
        level.Add(kGunMetal, Turning({{0.006f, 0.014f}, {0.006f, 0.03f}}, 8, link), kViewMagazine);
    }
    // The vents are the ends of pins: 0.011 above the bore, the sleeve of radius 0.022 is only
    // about 0.019 wide to each side, so a half length of 0.0202 pokes through.
    level.Add(kRubber, Row(Pin(0.3f, 0.086f, 0.0202f, 0.005f), 8, 0.025f) +
                           Box({-0.08f, 0.027f, 0.056f}, {0.1f, 0.0295f, 0.068f}));
    level.Add(kIron, Row(Pin(-0.08f, 0.043f, 0.029f, 0.0028f), 4, 0.058f) + Pin(0.245f, 0.102f, 0.033f, 0.006f));
    level.Add(kRubber, Rail(0.02f, 10, 0.118f), kViewCover);
    level.Add(kRubber, Tube({0.15f, -0.028f, 0.06f}, {0.15f, -0.065f, 0.06f}, 0.008f, 0.01f, 10).Smooth(), kViewBolt);
}

// The sights, dots and grooves name kViewBolt as the slide does, or they would hang in the air
// when it moves. The barrel has no bone and stays with the frame; at rest it shows by 0.004 before
// the slide.
void AddPistol(Level& level, int sides, const PistolStyle& style) {
    const Mesh slide = BevelledBox({-0.04f, -0.013f, 0.053f}, {0.15f, 0.013f, 0.086f}, 0.004f);
    const Mesh frame = BevelledBox({-0.048f, -0.0125f, 0.034f}, {0.14f, 0.0125f, 0.054f}, 0.003f);
    const Mesh sights = Box({0.138f, -0.0016f, 0.085f}, {0.146f, 0.0016f, kPistolSightLine}) +
                        Box({-0.034f, 0.0024f, 0.085f}, {-0.028f, 0.009f, kPistolSightLine}).BothSides();
    level.Add(style.slide, slide, kViewBolt);
    level.Add(kRubber, sights, kViewBolt);
    level.Add(kGunMetal, frame + Trigger() + AlongBore(0.06f, 0.154f, 0.006f, sides));
    level.Add(style.grip, Grip());
    if (!IsCloseUp(sides)) return;

    const Mesh dots = Dot({0.138f, 0, 0.0898f}, 0.0014f) + Dot({-0.034f, 0.0056f, 0.0895f}, 0.0011f).BothSides();
    // The body, 0.011 to each side, is hidden in the grip's 0.015 until its bone moves; the foot
    // below it is 0.016 and shows.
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

// Its cylinder is the part that a clip takes for the magazine. It hangs on an arm below the barrel.
void AddRevolver(Level& level, int sides) {
    // Set 0.012 under the bore, so that the top chamber, 0.0125 from this axis, comes to 0.0755,
    // all but in line with the barrel at 0.075.
    const float axis = kBore - 0.012f;
    const Mesh frame = Plate(0.009f, {{-0.05f, 0.032f}, {0.075f, 0.032f}, {0.075f, 0.041f}, {-0.05f, 0.041f}}) +
                       Plate(0.009f, {{-0.05f, 0.04f}, {0.004f, 0.04f}, {0.004f, 0.087f}, {-0.035f, 0.08f}}) +
                       Plate(0.008f, {{0, 0.083f}, {0.075f, 0.083f}, {0.075f, 0.089f}, {0, 0.089f}}) +
                       Plate(0.009f, {{0.058f, 0.035f}, {0.085f, 0.042f}, {0.085f, 0.089f}, {0.058f, 0.089f}});
    const Mesh barrel = AlongBore(0.08f, 0.21f, 0.0095f, sides) +
                        Plate(0.005f, {{0.08f, 0.08f}, {0.2f, 0.08f}, {0.2f, 0.0885f}, {0.08f, 0.0885f}}) +
                        Plate(0.006f, {{0.08f, 0.052f}, {0.17f, 0.056f}, {0.17f, 0.07f}, {0.08f, 0.07f}});
    const Mesh sights =
        Plate(0.0016f, {{0.185f, 0.087f}, {0.203f, 0.087f}, {0.2f, kPistolSightLine}, {0.192f, kPistolSightLine}}) +
        Box({-0.03f, 0.0024f, 0.08f}, {-0.024f, 0.008f, kPistolSightLine}).BothSides();
    const Mesh cylinder =
        Turning({{0, 0}, {0.0195f, 0}, {0.0205f, 0.003f}, {0.0205f, 0.03f}, {0.018f, 0.048f}, {0, 0.048f}}, 2 * sides,
                {0.007f, 0, axis});
    level.Add(kSteel, frame + barrel);
    level.Add(kRubber, sights);
    level.Add(kSteel, cylinder, kViewMagazine);
    level.Add(kDarkWood, Grip());
    level.Add(kIron,
              Trigger() + Plate(0.003f, {{-0.05f, 0.078f}, {-0.036f, 0.07f}, {-0.03f, 0.085f}, {-0.052f, 0.094f}}));
    if (!IsCloseUp(sides)) return;

    const Mesh flute = Tube({0.03f, 0, 0.0205f}, {0.0555f, 0, 0.02f}, 0.0045f, 0.004f, 8).Smooth();
    const Mesh round = Tube({0.0045f, 0, 0.0125f}, {0.0072f, 0, 0.0125f}, 0.0055f, 0.0055f, 10).Smooth() +
                       Tube({0.0072f, 0, 0.0125f}, {0.035f, 0, 0.0125f}, 0.0048f, 0.0048f, 10).Smooth();
    // The six copies are made about x while the piece is still centred on the origin, and only
    // then moved onto the cylinder's axis. Copied after the move, they would circle the wrong
    // line.
    level.Add(kIron, flute.Around(Axis::kX, 6).Moved({0, 0, axis}), kViewMagazine);
    // The rounds have another bone than the cylinder, so a clip can move them apart from it.
    level.Add(kAmber, round.Around(Axis::kX, 6).Moved({0, 0, axis}), kViewCover);
    level.Add(kIron, Pin(0.02f, 0.036f, 0.0096f, 0.002f) + Pin(-0.03f, 0.045f, 0.0096f, 0.002f));
}

// The tube is open at both ends, since its profile returns to its first point without touching the
// axis. It runs from -0.54 to 0.44, and the two end rings reach 0.01 beyond it at either end.
void AddLauncher(Level& level, int sides) {
    const Vec3 rear = {-0.55f, 0, kBore};
    // One side of the square frame of the sight, 0.017 off its centre. Around makes the other
    // three, and as each is 0.04 long they meet at the corners.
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
    // Moved by 0.19, the rocket runs from -0.06 to 0.44, its nose level with the tube's mouth, and
    // its bulb of 0.035 fits the bore of 0.036.
    level.Add(kDarkOlive, RocketBody(sides).Moved({0.19f, 0, kBore}), kViewMagazine);
}

// The bulb of its rocket stands out before a narrow tube.
void AddRaiderLauncher(Level& level, int sides) {
    const auto turned = [&](const std::vector<Vec2>& profile) { return Turning(profile, sides, {0, 0, kBore}); };
    const Mesh rear =
        turned({{0.022f, -0.36f}, {0.026f, -0.36f}, {0.026f, 0.32f}, {0.022f, 0.32f}, {0.022f, -0.36f}}) +
        turned({{0.044f, -0.55f}, {0.048f, -0.55f}, {0.027f, -0.36f}, {0.023f, -0.36f}, {0.044f, -0.55f}});
    // The stem of radius 0.02 fits into the tube's 0.022 and starts to swell at 0.33, just past
    // the mouth at 0.32. The amber band added below lies on its widest part and needs the same
    // bone.
    const Mesh warhead =
        turned({{0, 0.1f}, {0.02f, 0.1f}, {0.02f, 0.33f}, {0.042f, 0.41f}, {0.042f, 0.45f}, {0.01f, 0.58f}, {0, 0.6f}});
    const Mesh bar = Box({0.1f, -0.02f, 0.017f}, {0.106f, 0.02f, 0.02f});
    const Mesh sight = bar.Around(Axis::kX, 4).Moved({0, kLauncherSightAside, kSightLine}) +
                       Box({0.085f, 0.016f, 0.096f}, {0.125f, 0.075f, 0.118f});
    const Mesh rail = BevelledBox({-0.03f, -0.013f, 0.028f}, {0.243f, 0.013f, 0.056f}, 0.004f);  // with both grips
    level.Add(kGunMetal, rear + rail + Trigger() + sight);
    level.Add(kDarkWood, turned({{0.0262f, -0.28f}, {0.035f, -0.26f}, {0.035f, -0.03f}, {0.0262f, -0.01f}}) + Grip());
    level.Add(kDarkWood, Grip().Moved({0.22f, 0, 0}));
    level.Add(kDarkOlive, warhead, kViewMagazine);
    if (IsCloseUp(sides)) level.Add(kAmber, turned({{0.0425f, 0.425f}, {0.0425f, 0.435f}}), kViewMagazine);
}

// Stands upright on z about its own middle, so its round parts come straight from Lathe, without
// the turn onto x that Turning makes.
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
    level.Add(kDarkOlive, BevelledBox({0.05f, -0.06f, -0.06f}, {0.11f, 0.14f, 0.08f}, 0.012f));
    level.Add(kWhite, Box({0.048f, 0.026f, -0.034f}, {0.112f, 0.054f, 0.054f}) +  // a cross, on both sides
                          Box({0.048f, -0.004f, -0.004f}, {0.112f, 0.084f, 0.024f}));
    level.Add(kRubber, Rod({{0.05f, 0, 0.04f}, {0, 0, 0.03f}, {0, 0, -0.04f}, {0.05f, 0, -0.05f}}, 0.007f, sides));
}

// The fins reach 0.07 from the axis and would not fit the launcher's bore of 0.036; the rocket
// that AddLauncher loads is the bare body.
ModelPlan Rocket() {
    ModelPlan rocket("rocket", "gnrc");
    // Kept by reference: with a copy, the shapes below would be lost and the plan returned without
    // them.
    Level& level = rocket.AddLevels({0}).front();
    const Mesh fin = Plate(0.002f, {{-0.25f, 0.01f}, {-0.16f, 0.01f}, {-0.22f, 0.07f}, {-0.25f, 0.07f}});
    level.Add(kDarkOlive, RocketBody(8));
    level.Add(kIron, fin.Around(Axis::kX, 4));
    return rocket;
}

}  // namespace models
