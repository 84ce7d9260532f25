// tools/models/depot/structures.cpp
//
// What can be brought down: a hut, a shed, a watchtower and a crane, and what is left of them.
#include "tools/models/depot/framework.h"
#include "tools/noise.h"

namespace models {
namespace {

constexpr float kHutHalf = 1.9f, kHutEaves = 2.4f, kHutRidge = 3.3f;
constexpr float kWallsFallBy = 84, kRoofFallsBy = 2.1f;

// A wall that stands on the y axis and faces +x.
void AddHutWall(SmallModel& hut, bool with_door, int part, auto place) {
    const Mesh boards = Box({-0.08f, -kHutHalf, 0}, {0, kHutHalf, kHutEaves});
    hut.Add(kPlanks, place(boards), part);
    hut.Add(kDarkWood, place(Box({-0.1f, kHutHalf - 0.14f, 0}, {0.04f, kHutHalf, kHutEaves}).BothSides()), part);
    if (with_door) {
        const Mesh batten = Box({0, -0.5f, 0.3f}, {0.05f, 0.5f, 0.42f});
        hut.Add(kDarkWood, place(Box({0, -0.5f, 0}, {0.03f, 0.5f, 2})), part);
        hut.Add(kLeather, place(batten + batten.Moved({0, 0, 1.25f})), part);
        hut.Add(kSteel, place(Box({0.03f, 0.36f, 0.95f}, {0.08f, 0.4f, 1.15f})), part);
    } else {
        const Mesh sill = Box({0, -0.5f, 1.14f}, {0.05f, 0.5f, 1.2f});
        const Mesh bars = Box({0, -0.02f, 1.2f}, {0.035f, 0.02f, 1.9f}) + Box({0, -0.5f, 1.53f}, {0.035f, 0.5f, 1.57f});
        hut.Add(kGlass, place(Box({0, -0.5f, 1.2f}, {0.02f, 0.5f, 1.9f})), part);
        hut.Add(
            kWhite,
            place(sill + sill.Moved({0, 0, 0.76f}) + bars + Box({0, 0.5f, 1.14f}, {0.05f, 0.56f, 1.96f}).BothSides()),
            part);
    }
}

Mesh HutRoof() {
    constexpr float kOverhang = kHutHalf + 0.35f;
    return Slab({{-kOverhang, kHutEaves}, {kOverhang, kHutEaves}, {0, kHutRidge}}, -kOverhang, kOverhang);
}

void AddHutRoof(SmallModel& hut, float drop, int part) {
    const auto [tiles, boards] =
        HutRoof().Moved({0, 0, -drop}).Split([](Vec3, Vec3 normal) { return normal.z > 0.5f; });
    hut.Add(kRoofTiles, tiles, part);
    hut.Add(kDarkWood, boards, part);
}

void AddHutFloor(SmallModel& hut) {
    hut.AddBlock(kStonework, SurfaceKind::kStone, Box({-kHutHalf, -kHutHalf, -0.8f}, {kHutHalf, kHutHalf, 0.05f}));
}

// The hut with its walls leaning out so far.
SmallModel HutAt(std::string_view name, float wall_degrees, float roof_drop) {
    SmallModel hut(name, "bldg");
    AddHutFloor(hut);
    for (int wall = 0; wall < 4; ++wall) {
        // Only the front and the back can be turned about y by a register, so those are the ones that fall outwards.
        const bool is_side = wall % 2 != 0;
        AddHutWall(hut, wall == 0, 0, [&](const Mesh& mesh) {
            return mesh.Turned(Axis::kY, is_side ? 0 : wall_degrees)
                .Moved({kHutHalf, 0, is_side ? -roof_drop : 0})
                .Turned(Axis::kZ, 90.0f * wall);
        });
    }
    AddHutRoof(hut, roof_drop, 0);
    return hut;
}

Mesh Rubble(int stones, float spread, uint32_t seed) {
    Mesh rubble;
    for (int i = 0; i < stones; ++i) {
        const auto noise = [&](int k) { return WhiteNoise(i, k, seed); };
        const float size = 0.18f + 0.3f * noise(0);
        rubble += Box({-size, -0.7f * size, -size}, {size, 0.7f * size, 0.6f * size})
                      .Turned(Axis::kY, 50 * noise(1))
                      .Turned(Axis::kZ, 360 * noise(2))
                      .Moved({spread * (2 * noise(3) - 1), spread * (2 * noise(4) - 1), 0.1f});
    }
    return rubble;
}

constexpr float kShedHalf = 2.2f, kShedHeight = 2.7f;

constexpr int kMastStoreys = 6;
constexpr float kMastFoot = 0.2f, kMastStoreyHeight = 1.45f;

Mesh MastStorey(int storey) {
    const auto half = [](int at) { return 0.5f - 0.07f * static_cast<float>(at); };
    const float from = kMastFoot + kMastStoreyHeight * static_cast<float>(storey);
    return Lattice(from, from + kMastStoreyHeight, half(storey), half(storey + 1), 0.045f);
}

void AddMastFoot(SmallModel& mast, const Paint& cabinet) {
    mast.AddBlock(kConcrete, SurfaceKind::kCement, Box({-0.9f, -0.9f, -0.8f}, {1.9f, 0.9f, kMastFoot}));
    mast.AddBlock(cabinet, SurfaceKind::kMetal, BevelledBox({0.9f, -0.6f, kMastFoot}, {1.6f, 0.6f, 1.5f}, 0.03f));
    mast.Add(kGunMetal, Box({1.6f, -0.45f, 0.9f}, {1.62f, 0.45f, 1.3f}) + Beam({0.9f, 0, 1}, {0.3f, 0, 0.8f}, 0.03f));
}

// The crane's top comes to rest as far above the ground as its base reaches further up than down.
constexpr float kCraneGround = -5, kCraneFooting = kCraneGround - 0.4f, kCraneRing = 6, kMastHalf = 0.75f;

void AddCraneFooting(SmallModel& base) {
    base.AddBlock(kPlaster, SurfaceKind::kCement,
                  Box({-1.7f, -1.7f, kCraneFooting}, {1.7f, 1.7f, kCraneGround + 0.4f}));
}

Mesh Mast(float from_z, int storeys) {
    constexpr float kStorey = (kCraneRing - kCraneGround - 0.4f) / 7;
    Mesh mast;
    for (int i = 0; i < storeys; ++i) {
        mast += Lattice(from_z + i * kStorey, from_z + (i + 1) * kStorey, kMastHalf, kMastHalf, 0.08f);
    }
    return mast;
}

Mesh Jib(int storeys) {
    Mesh jib;
    for (int i = 0; i < storeys; ++i) jib += Lattice(1.3f * i, 1.3f * (i + 1), 0.4f, 0.4f, 0.055f);
    return jib.Turned(Axis::kY, 90);
}

void AddCraneCab(SmallModel& top, float tilt) {
    const auto place = [&](const Mesh& mesh) { return mesh.Turned(Axis::kX, tilt); };
    top.AddBlock(kRedPaint, SurfaceKind::kMetal, place(Box({-1.1f, -0.95f, 0}, {1.1f, 0.95f, 1.9f})));
    top.Add(kGlass, place(Box({0.1f, -0.97f, 0.9f}, {1.12f, 0.97f, 1.65f})));
    top.AddBlock(kPlaster, SurfaceKind::kCement, place(Box({-4.2f, -0.6f, 1.1f}, {-3, 0.6f, 2.3f})));
    top.Add(kAmber, place(Jib(3).Moved({-3.9f, 0, 2.3f})));
}

}  // namespace

ModelPlan Hut() {
    SmallModel hut = HutAt("hut", 0, 0);
    hut.AddSolid(SurfaceKind::kWood, Box({-kHutHalf, -kHutHalf, 0}, {kHutHalf, kHutHalf, kHutEaves}));
    hut.AddFootprint({-kHutHalf, -kHutHalf, 0}, {kHutHalf, kHutHalf, 0});
    hut.AddSolid(SurfaceKind::kWood, HutRoof());
    return hut;
}

// The stages of its destruction tip the front and the back out, and then let the rest sink.
ModelPlan FallingHut() {
    SmallModel hut("hut_xa", "gnrc");
    AddHutFloor(hut);
    const int front =
        hut.AddPart({.pivot = {kHutHalf, 0, 0}, .rolled_by = "OBJECT_DESTROY01", .roll_degrees = kWallsFallBy});
    const int back =
        hut.AddPart({.pivot = {-kHutHalf, 0, 0}, .rolled_by = "OBJECT_DESTROY02", .roll_degrees = -kWallsFallBy});
    const int rest = hut.AddPart({.lowered_by = "OBJECT_DESTROY04", .drop = kRoofFallsBy});
    for (int wall = 0; const int part : {front, rest, back, rest}) {
        AddHutWall(hut, wall == 0, part, [&](const Mesh& mesh) {
            return mesh.Moved({kHutHalf, 0, 0}).Turned(Axis::kZ, 90.0f * wall);
        });
        ++wall;
    }
    AddHutRoof(hut, 0, rest);
    return hut;
}

ModelPlan FallenHut() {
    SmallModel hut = HutAt("hut_xb", kWallsFallBy, kRoofFallsBy);
    hut.AddSolid(SurfaceKind::kWood, HutRoof().Moved({0, 0, -kRoofFallsBy}));
    return hut;
}

ModelPlan Shed() {
    SmallModel shed("shed", "bldg");
    shed.AddBlock(kStonework, SurfaceKind::kStone,
                  Box({-kShedHalf, -kShedHalf, -0.8f}, {kShedHalf, kShedHalf, kShedHeight}));
    shed.AddFootprint({-kShedHalf, -kShedHalf, 0}, {kShedHalf, kShedHalf, 0});
    shed.AddBlock(kPlaster, SurfaceKind::kCement,
                  Box({-kShedHalf - 0.2f, -kShedHalf - 0.2f, kShedHeight},
                      {kShedHalf + 0.2f, kShedHalf + 0.2f, kShedHeight + 0.2f}));
    shed.Add(kArmyPaint, Box({kShedHalf, 0.02f, 0}, {kShedHalf + 0.06f, 0.95f, 2.1f}).BothSides());
    shed.Add(kAmber, Box({0, -0.2f, -0.2f}, {0.02f, 0.2f, 0.2f}).Turned(Axis::kX, 45).Moved({kShedHalf, 1.55f, 1.6f}));
    return shed;
}

ModelPlan ShedRuin() {
    SmallModel ruin("shedruin", "bldg");
    for (int wall = 0; const float height : {0.35f, 1.1f, 1.6f, 0.7f}) {
        const Mesh piece =
            Slab({{-kShedHalf, -0.8f}, {kShedHalf, -0.8f}, {kShedHalf, height}, {-kShedHalf, 0.4f * height}},
                 kShedHalf - 0.35f, kShedHalf);
        ruin.AddBlock(kStonework, SurfaceKind::kStone, piece.Turned(Axis::kZ, 90.0f * wall++ - 90));
    }
    ruin.Add(kStonework, Rubble(26, 3, 11));
    ruin.Add(kGunMetal, Rubble(10, 1.6f, 12));
    return ruin;
}

// A mast with a dish, in the colours that warn aircraft, and the cabinet that feeds it.
ModelPlan RadioMast() {
    SmallModel mast("radiomast", "bldg");
    AddMastFoot(mast, kArmyPaint);
    for (int storey = 0; storey < kMastStoreys; ++storey)
        mast.Add(storey % 2 == 0 ? kRedPaint : kWhite, MastStorey(storey));
    mast.AddSolid(SurfaceKind::kMetal, Frustum(kMastFoot, kMastFoot + kMastStoreys * kMastStoreyHeight, 0.55f, 0.1f));
    const Mesh bowl = Lathe({{0.7f, 0.24f}, {0.5f, 0.12f}, {0.25f, 0.03f}, {0, 0}}, 16).Smooth();
    mast.Add(kWhite, (bowl + bowl.InsideOut()).Turned(Axis::kY, 80).Moved({0.35f, 0, 6.2f}));
    mast.Add(kGunMetal, Beam({0.35f, 0, 6.2f}, {0.95f, 0, 6.3f}, 0.03f) + Tube({0, 0, 9}, {0, 0, 11}, 0.03f, 0.01f, 6));
    mast.Add(kSightDot, Ellipsoid({0, 0, 9.1f}, {0.09f, 0.09f, 0.12f}, 8));
    mast.lamps.push_back({{0, 0, 9.3f}, 5, 0xFFFF3020});
    return mast;
}

// It has snapped above its second storey and lies beside its foot.
ModelPlan RadioMastWreck() {
    SmallModel wreck("radiomast_x", "bldg");
    AddMastFoot(wreck, kGunMetal);
    for (int storey = 0; storey < kMastStoreys; ++storey) {
        const bool stands = storey < 2;
        const Mesh piece = MastStorey(storey);
        wreck.Add(kIron, stands ? piece.Turned(Axis::kX, 4) : piece.Turned(Axis::kX, 83).Moved({0.3f, 1.6f, 0.15f}));
    }
    wreck.AddSolid(SurfaceKind::kMetal, Frustum(kMastFoot, kMastFoot + 2 * kMastStoreyHeight, 0.55f, 0.4f));
    wreck.Add(kGunMetal, Rubble(12, 1.5f, 21).Moved({0.8f, 0, 0}));
    return wreck;
}

// Four sections, one on top of the other, which break off one by one. The lowest never does: it is a stump of the legs,
// so that a shot at any part of the frame brings something down.
ModelPlan Watchtower() {
    constexpr float kStorey = 2.8f, kDeck = 3 * kStorey, kStump = 0.5f;
    const auto half = [](float height) { return 1.6f - 0.2f * height / kStorey; };
    SmallModel tower("tower", "bldg");
    const auto frame = [&](float from, float to, int part) {
        tower.Add(kDarkWood, Lattice(from, to, half(from), half(to), 0.13f), part);
        tower.AddSolid(SurfaceKind::kWood, Frustum(from, to, half(from), half(to)), part);
    };
    tower.Add(kStonework, Box({1.35f, 1.35f, -0.8f}, {1.85f, 1.85f, 0.15f}).Around(Axis::kZ, 4));
    tower.Add(kDarkWood, Beam({half(0), half(0), 0}, {half(kStump), half(kStump), kStump}, 0.13f).Around(Axis::kZ, 4));
    tower.AddSolid(SurfaceKind::kWood, Frustum(0, kStump, half(0), half(kStump)));
    const int legs = tower.AddPart({});
    frame(kStump, kStorey, legs);
    frame(kStorey, 2 * kStorey, legs);
    frame(2 * kStorey, kDeck, tower.AddPart({}));
    const int cabin = tower.AddPart({});
    tower.AddBlock(kPlanks, SurfaceKind::kWood, Box({-1.4f, -1.4f, kDeck}, {1.4f, 1.4f, kDeck + 1.1f}), cabin);
    tower.Add(kDarkWood, Beam({1.3f, 1.3f, kDeck}, {1.3f, 1.3f, kDeck + 2.2f}, 0.08f).Around(Axis::kZ, 4), cabin);
    tower.AddBlock(kRoofTiles, SurfaceKind::kWood, Frustum(kDeck + 2.2f, kDeck + 3, 1.7f, 0.05f), cabin);
    return tower;
}

// The class "cran" knows its two halves by these names.
ModelPlan CraneBase() {
    SmallModel base("scrane", "bldg");
    AddCraneFooting(base);
    base.Add(kAmber, Mast(kCraneGround + 0.4f, 7));
    base.AddSolid(SurfaceKind::kMetal, Frustum(kCraneGround, kCraneRing, kMastHalf, kMastHalf));
    return base;
}

ModelPlan CraneBaseWreck() {
    SmallModel base("scrane_x", "bldg");
    AddCraneFooting(base);
    base.Add(kAmber, Mast(0, 3).Roughened(0.16f, 4).Turned(Axis::kX, 80).Moved({0.3f, -1.2f, kCraneGround + 0.6f}));
    base.Add(kGunMetal, Mast(0, 2).Roughened(0.25f, 6).Turned(Axis::kX, -95).Moved({-0.8f, 1.8f, kCraneGround + 0.7f}));
    return base;
}

ModelPlan CraneTop() {
    constexpr Vec3 kPeak = {0, 0, 4.8f}, kTip = {10.4f, 0, 2.3f};
    SmallModel top("scrane2", "bldg");
    AddCraneCab(top, 0);
    top.Add(kAmber, Jib(8).Moved({0, 0, kTip.z}) + Lattice(1.9f, kPeak.z, 0.45f, 0.08f, 0.06f));
    top.Add(kGunMetal, Beam(kPeak, {7.8f, 0, 2.7f}, kRope) + Beam(kPeak, {-3.7f, 0, 2.7f}, kRope) +
                           Beam({9.6f, 0, 1.9f}, {9.6f, 0, -2.5f}, kRope) +
                           Box({9.4f, -0.12f, -3}, {9.8f, 0.12f, -2.5f}));
    top.AddSolid(SurfaceKind::kMetal, Box({1.1f, -0.4f, 1.9f}, {kTip.x, 0.4f, 2.7f}));
    return top;
}

ModelPlan CraneTopWreck() {
    SmallModel top("scrane2_x", "bldg");
    AddCraneCab(top, 24);
    top.Add(kAmber, Jib(4).Roughened(0.1f, 7).Turned(Axis::kY, 24).Moved({0.3f, -0.9f, 2}) +
                        Jib(4).Roughened(0.14f, 8).Turned(Axis::kZ, -28).Moved({5, -0.9f, -0.2f}));
    return top;
}

}  // namespace models
