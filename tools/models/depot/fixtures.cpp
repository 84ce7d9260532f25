// tools/models/depot/fixtures.cpp
//
// What moves or works: a gate, a lift, drop targets, a machine gun on its post, and a few machines.
#include "tools/models/depot/framework.h"
#include "tools/models/ladder.h"

namespace models {
namespace {

constexpr float kLiftHalf = 1.2f;
constexpr float kLiftDeck = 0.12f, kLiftRise = 8;

constexpr Vec3 kTrunnion = {0, 0, 1.25f};

Mesh Tripod(float height, float spread, float bar) {
    return Beam({0, 0, height}, {spread, 0, -0.1f}, bar).Around(Axis::kZ, 3);
}

void AddSandbags(SmallModel& post) {
    for (int row = 0; row < 3; ++row) {
        for (int bag = 0; bag < 6 - row % 2; ++bag) {
            const Mesh lying = Ellipsoid({1.25f, 0, 0.1f + 0.21f * row}, {0.22f, 0.33f, 0.14f}, 8);
            post.Add(kCanvas, lying.Turned(Axis::kZ, 26.0f * bag - 65 + 13.0f * (row % 2)));
        }
    }
    post.AddSolid(SurfaceKind::kSand, Box({0.95f, -0.9f, 0}, {1.45f, 0.9f, 0.62f}));
    post.AddVehicleStop(Box({-0.4f, -0.9f, 0}, {1.45f, 0.9f, 1}));  // and the gun behind them
}

// About its trunnion.
void AddHeavyGun(SmallModel& post, int part, auto place) {
    post.Add(kGunMetal, place(BevelledBox({-0.42f, -0.065f, -0.05f}, {0.25f, 0.065f, 0.11f}, 0.012f)), part);
    post.Add(kIron, place(Tube({0.25f, 0, 0.03f}, {0.6f, 0, 0.03f}, 0.04f, 0.04f, 10).Smooth()), part);
    post.Add(kGunMetal,
             place((Tube({0.6f, 0, 0.03f}, {1.2f, 0, 0.03f}, 0.022f, 0.019f, 10) +
                    Tube({1.2f, 0, 0.03f}, {1.3f, 0, 0.03f}, 0.02f, 0.034f, 10))
                       .Smooth()),
             part);
    post.Add(kGunMetal,
             place(Box({0.56f, -0.004f, 0.06f}, {0.58f, 0.004f, 0.21f}) +
                   Box({-0.5f, 0.06f, 0.07f}, {-0.42f, 0.08f, 0.09f}).BothSides()),
             part);

    // What the gunner looks along: the cover with its ribs and hinge, and a notch to aim over.
    Mesh ribs = Box({-0.4f, 0.028f, 0.108f}, {0.08f, 0.04f, 0.12f}).BothSides() +
                Tube({0.2f, -0.06f, 0.112f}, {0.2f, 0.06f, 0.112f}, 0.014f, 0.014f, 8).Smooth();
    for (const float x : {-0.24f, -0.18f, -0.12f}) ribs = ribs + Box({x, -0.028f, 0.108f}, {x + 0.02f, 0.028f, 0.115f});
    const Mesh notch = Box({-0.02f, -0.03f, 0.11f}, {-0.008f, 0.03f, 0.19f}) +
                       Box({-0.02f, 0.012f, 0.19f}, {-0.008f, 0.03f, 0.215f}).BothSides();
    post.Add(kRubber, place(ribs + notch), part);

    // The belt comes out of the box in a bow.
    for (int i = 0; i < 8; ++i) {
        const Vec3 round = Vec3{-0.05f, 0.12f, 0.035f} + Turned({0, 0.065f, 0}, Axis::kX, 20.0f * i + 10);
        post.Add(kAmber, place(Tube(round, round + Vec3{0.11f, 0, 0}, 0.01f, 0.006f, 6).Smooth()), part);
    }
    post.Add(kDarkWood,
             place(Tube({-0.5f, 0.07f, -0.05f}, {-0.5f, 0.07f, 0.09f}, 0.018f, 0.018f, 8).Smooth().BothSides()), part);
    post.Add(kOlive,
             place(BevelledBox({-0.08f, 0.075f, -0.14f}, {0.08f, 0.33f, 0.035f}, 0.01f) +
                   BevelledBox({-0.088f, 0.2f, 0.01f}, {0.088f, 0.338f, 0.05f}, 0.01f)),  // its lid, half open
             part);
}

// The gun's angles count to the right and downwards.
void AddGunInFork(SmallModel& post) {
    const int fork = post.AddPart({.pivot = kTrunnion, .steered_by = "EWEAP_GUNYAW", .steer_degrees = -360});
    post.Add(kDarkOlive,
             (Box({-0.06f, 0.07f, -0.2f}, {0.06f, 0.09f, 0.03f}).BothSides() +
              Box({-0.07f, -0.09f, -0.22f}, {0.07f, 0.09f, -0.18f}))
                 .Moved(kTrunnion),
             fork);

    const int gun = post.AddPart(
        {.pivot = kTrunnion, .rolled_by = "EWEAP_GUNPITCH", .steered_by = "EWEAP_GUNYAW", .steer_degrees = -360});
    AddHeavyGun(post, gun, [](const Mesh& mesh) { return mesh.Moved(kTrunnion); });
    post.AddScreen(SurfaceKind::kMetal, Box({-0.45f, -0.07f, -0.06f}, {1.2f, 0.07f, 0.11f}).Moved(kTrunnion), gun);

    post.points = {{"UseGun", {-0.95f, 0, 0.95f}, {1, 0, 0}, fork},
                   {"CAMERA", kTrunnion + Vec3{-0.85f, 0, 0.26f}, {1, 0, 0}, gun},
                   {"MUZZLE", kTrunnion + Vec3{1.32f, 0, 0.03f}, {1, 0, 0}, gun},
                   {"EJECT", kTrunnion + Vec3{0, -0.07f, 0}, {0, -1, 0}, gun}};
}

}  // namespace

// A piece of wall along y, whose door is part 1 and swings towards -x.
ModelPlan Gate() {
    constexpr float kHalfWay = 0.8f, kLintel = 2.35f;
    SmallModel gate("gate", "door");
    const Mesh wall = Box({-0.2f, kHalfWay + 0.4f, -0.8f}, {0.2f, 5, 2.5f});
    const Mesh pillar = Box({-0.28f, kHalfWay, -0.8f}, {0.28f, kHalfWay + 0.4f, 2.85f});
    for (const Mesh& block : {wall, wall.Mirrored()}) gate.AddBlock(kPlaster, SurfaceKind::kStone, block);
    for (const Mesh& block : {pillar, pillar.Mirrored(), Box({-0.24f, -kHalfWay, kLintel}, {0.24f, kHalfWay, 2.75f})}) {
        gate.AddBlock(kStonework, SurfaceKind::kStone, block);
    }
    gate.Add(kRoofTiles, Slab({{-0.32f, 2.5f}, {0.32f, 2.5f}, {0, 2.72f}}, kHalfWay + 0.4f, 5.05f).BothSides());

    const int door = gate.AddPart({.pivot = {-0.24f, kHalfWay, 0}, .steered_by = "DOOR_00", .steer_degrees = -110});
    gate.AddBlock(kPlanks, SurfaceKind::kWood, Box({-0.28f, -kHalfWay, 0.03f}, {-0.2f, kHalfWay, kLintel}), door);
    for (const float z : {0.4f, 1.85f})
        gate.Add(kGunMetal, Box({-0.295f, -0.3f, z}, {-0.185f, kHalfWay, z + 0.09f}), door);
    gate.Add(kSteel, Box({-0.35f, -0.68f, 1.05f}, {-0.13f, -0.64f, 1.25f}), door);

    // It swings aside with the door, and is thin, so that who walks through does not shut the door on himself.
    gate.AddTrigger(GpmVolumeKind::kDoorTrigger, Box({-0.4f, -kHalfWay, 0.1f}, {-0.08f, 0.1f, 2}), door);
    return gate;
}

// It is entered from +x and left, at the top, towards -x.
ModelPlan LiftPlatform() {
    SmallModel lift("lift", "gnrc");
    const auto square = [](float half, float z) -> Ring {
        return {{half, half, z}, {-half, half, z}, {-half, -half, z}, {half, -half, z}};
    };
    lift.AddBlock(kNavyPaint, SurfaceKind::kMetal,  // its edges slope: one can crawl onto it
                  Loft({square(kLiftHalf, -0.3f), square(kLiftHalf, 0), square(kLiftHalf - 0.2f, kLiftDeck)}));
    const float edge = kLiftHalf - 0.06f;
    lift.Add(kAmber, (Rod({{-edge, edge, 0}, {-edge, edge, 1.1f}, {edge, edge, 1.1f}, {edge, edge, 0}}, 0.03f, 6) +
                      Beam({-edge, edge, 0.6f}, {edge, edge, 0.6f}, 0.025f))
                         .BothSides());
    lift.body_box = Bounds{{-kLiftHalf, -kLiftHalf, -0.3f}, {kLiftHalf, kLiftHalf, 1.1f}};
    return lift;
}

// The shaft about the lift, and the landing at its top. The lift only takes people up: a ladder leads down again.
ModelPlan LiftFrame() {
    constexpr float kPost = kLiftHalf + 0.25f, kLanding = kLiftRise + kLiftDeck, kFar = -4.6f, kHead = kLanding + 2.8f;
    constexpr float kGap = 0.55f;  // in the railing, half its width
    SmallModel frame("liftframe", "bldg");
    for (const float y : {-kPost, kPost}) {
        for (const float x : {kPost, -kPost, kFar}) {
            frame.AddBlock(kIron, SurfaceKind::kMetal,
                           Beam({x, y, -0.8f}, {x, y, x == kFar ? kLanding + 1.1f : kHead}, 0.12f));
        }
        for (float z = 0; z < kLiftRise; z += 4) {
            frame.Add(kIron, Beam({kPost, y, z}, {-kPost, y, z + 4}, 0.05f) +
                                 Beam({kFar, y, z}, {-kPost, y, z + 4}, 0.05f) +
                                 Beam({kPost, y, z + 4}, {kFar, y, z + 4}, 0.06f));
        }
        frame.AddBlock(kAmber, SurfaceKind::kMetal, Beam({-kPost, y, kLanding + 1}, {kFar, y, kLanding + 1}, 0.05f));
    }
    for (const float side : {-1.0f, 1.0f}) {
        frame.AddBlock(kAmber, SurfaceKind::kMetal,
                       Beam({kFar, side * kPost, kLanding + 1}, {kFar, side * kGap, kLanding + 1}, 0.05f));
    }
    const LadderPlan ladder = {.wall = -kFar, .foot = -0.8f, .platform = kLanding, .turned = 180};
    frame.Add(kIron, LadderMesh(ladder, frame.levels.front()).Smooth());
    MakeClimbable(frame, ladder);
    frame.AddBlock(kPlanks, SurfaceKind::kWood, Box({kFar, -kPost, kLanding - 0.15f}, {-kLiftHalf, kPost, kLanding}));
    frame.AddBlock(kNavyPaint, SurfaceKind::kMetal,
                   Box({-kPost - 0.2f, -kPost - 0.2f, kHead}, {kPost + 0.2f, kPost + 0.2f, kHead + 0.4f}));
    return frame;
}

// Three plates that face +x, parts 1 to 3; each falls backwards.
ModelPlan DropTargets() {
    constexpr float kHinge = 0.9f;
    SmallModel stand("targets", "door");
    stand.AddBlock(kPlanks, SurfaceKind::kWood, Box({-0.12f, -1.6f, -0.4f}, {0.12f, 1.6f, kHinge}));
    for (float y = -1; const std::string_view door : {"DOOR_00", "DOOR_01", "DOOR_02"}) {
        const int plate = stand.AddPart({.pivot = {0, y, kHinge}, .rolled_by = door, .roll_degrees = -95});
        const Vec3 middle = {0, y, kHinge + 0.5f};
        const auto disc = [&](float radius, float front) {
            return Tube(middle - Vec3{0.02f, 0, 0}, middle + Vec3{front, 0, 0}, radius, radius, 16);
        };
        stand.Add(kIron, Beam({-0.03f, y, kHinge}, middle - Vec3{0.03f, 0, 0}, 0.04f), plate);
        stand.AddBlock(kWhite, SurfaceKind::kMetal, disc(0.36f, 0.02f), plate);
        stand.Add(kRed, disc(0.14f, 0.03f), plate);
        y += 1;
    }
    return stand;
}

ModelPlan GunPost() {
    SmallModel post("gunpost", "ewep");
    AddSandbags(post);
    post.Add(kDarkOlive, Tripod(0.75f, 0.6f, 0.035f));
    post.AddBlock(kDarkOlive, SurfaceKind::kMetal, Tube({0, 0, 0}, {0, 0, 1.05f}, 0.06f, 0.06f, 8));
    AddGunInFork(post);
    return post;
}

ModelPlan SwivelGun() {
    SmallModel post("swivelgun", "ewep");
    post.Add(kDarkOlive, Tube({0, 0, 0}, {0, 0, 1.05f}, 0.06f, 0.06f, 8));
    AddGunInFork(post);
    return post;
}

ModelPlan GunPostWreck() {
    SmallModel post("gunpost_x", "gnrc");
    AddSandbags(post);
    post.Add(kRubber, Tripod(0.75f, 0.6f, 0.035f).Turned(Axis::kX, 65).Moved({0, 0.3f, 0.15f}));
    AddHeavyGun(post, 0, [](const Mesh& mesh) {
        return mesh.Turned(Axis::kX, 70).Turned(Axis::kY, -28).Moved({0.1f, -0.4f, 0.25f});
    });
    return post;
}

// Parts 1 and 2 follow the view of whoever holds it.
ModelPlan SpottingScope() {
    constexpr Vec3 kHead = {0, 0, 1.45f};
    SmallModel scope("spotter", "ewpn");
    const int head = scope.AddPart({}), tube = scope.AddPart({});
    scope.Add(kDarkWood, Tripod(1.35f, 0.45f, 0.02f));
    scope.Add(kGunMetal, Tube({0, 0, 1.3f}, kHead, 0.05f, 0.035f, 8), head);
    scope.Add(kOlive, Tube({-0.25f, 0, 0.05f}, {0.3f, 0, 0.05f}, 0.03f, 0.06f, 10).Smooth().Moved(kHead), tube);
    scope.AddSolid(SurfaceKind::kMetal, Tube({0, 0, 0}, kHead, 0.25f, 0.08f, 4));
    scope.offsets = {kHead};
    return scope;
}

ModelPlan Generator() {
    SmallModel generator("generator", "gnrc");
    generator.AddBlock(kArmyPaint, SurfaceKind::kMetal,
                       BevelledBox({-0.9f, -0.45f, 0.12f}, {0.9f, 0.45f, 1.1f}, 0.05f));
    generator.Add(kGunMetal, Box({-1, 0.3f, -0.2f}, {1, 0.42f, 0.12f}).BothSides() +
                                 Rod({{-0.5f, 0, 1.1f}, {-0.5f, 0, 1.5f}, {-0.65f, 0, 1.6f}}, 0.05f, 8).Smooth());
    for (const float z : {0.4f, 0.55f, 0.7f, 0.85f})
        generator.Add(kRubber, Box({-0.7f, -0.46f, z}, {0.1f, 0.46f, z + 0.06f}));
    generator.points = {{"SOUND", {0, 0, 0.6f}}};
    return generator;
}

ModelPlan GeneratorWreck() { return BurntOut(Generator(), 0); }

ModelPlan SteamVent() {
    SmallModel vent("vent", "gnrc");
    vent.AddBlock(kStonework, SurfaceKind::kStone, Box({-0.4f, -0.4f, -0.4f}, {0.4f, 0.4f, 0.25f}));
    vent.Add(kIron, Lathe({{0.12f, 0.25f}, {0.12f, 1.1f}, {0.2f, 1.25f}, {0, 1.15f}}, 10).Smooth(40));
    vent.Add(kRed, Tube({0.12f, 0, 0.7f}, {0.2f, 0, 0.7f}, 0.12f, 0.12f, 8));
    vent.points = {{"STEAM", {0, 0, 1.25f}, {0, 0, 1}}};
    return vent;
}

}  // namespace models
