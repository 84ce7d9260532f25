// tools/models/soldiers.cpp
//
// Soldiers. The body is shaped on its left side and mirrored; it stands at ease, looking along x.
#include "tools/models/recipes.h"

namespace models {
namespace {

// Poses, hit zones and severing all count the parts in this order.
enum BodyPart {
    kPelvis,
    kSpine,
    kChest,
    kRightCollar,
    kLeftCollar,
    kRightArm,
    kLeftArm,
    kRightThigh,
    kLeftThigh,
    kRightForearm,
    kLeftForearm,
    kRightShin,
    kLeftShin,
    kNeck,
    kHead,
    kLeftHand,
    kRightHand,
    kRightFoot,
    kLeftFoot,
};

constexpr Vec3 kCollar = {0, 0.05f, 0.50f}, kShoulder = {-0.005f, 0.205f, 0.475f};
constexpr Vec3 kElbow = {-0.03f, 0.26f, 0.20f}, kWrist = {0.06f, 0.29f, -0.03f};
constexpr Vec3 kHip = {0, 0.09f, -0.05f}, kKnee = {0.025f, 0.11f, -0.46f}, kAnkle = {-0.01f, 0.125f, -0.86f};
constexpr float kSoles = -0.95f;

constexpr Vec3 Right(Vec3 left) { return {left.x, -left.y, left.z}; }

// A hit counts within about half of a bone's radius, so the radii are generous.
constexpr struct {
    int parent;
    Vec3 pivot;
    float hit_radius;
} kSkeleton[] = {
    {kPelvis, {0, 0, 0}, 0.42f},
    {kPelvis, {0, 0, 0.10f}, 0.40f},
    {kSpine, {0, 0, 0.27f}, 0.46f},
    {kChest, Right(kCollar), 0.22f},
    {kChest, kCollar, 0.22f},
    {kRightCollar, Right(kShoulder), 0.28f},
    {kLeftCollar, kShoulder, 0.28f},
    {kPelvis, Right(kHip), 0.40f},
    {kPelvis, kHip, 0.40f},
    {kRightArm, Right(kElbow), 0.24f},
    {kLeftArm, kElbow, 0.24f},
    {kRightThigh, Right(kKnee), 0.36f},
    {kLeftThigh, kKnee, 0.36f},
    {kChest, {0, 0, 0.55f}, 0.16f},
    {kNeck, {0.005f, 0, 0.62f}, 0.21f},
    {kLeftForearm, kWrist, 0.15f},
    {kRightForearm, Right(kWrist), 0.15f},
    {kRightShin, Right(kAnkle), 0.24f},
    {kLeftShin, kAnkle, 0.24f},
};

struct Kit {
    Paint cloth, armour, webbing;
};

struct Slice {
    Vec3 centre;
    float depth, width;  // half of each
};
using Slices = std::vector<Slice>;

Mesh Trunk(const Level& level, const Slices& slices, float squareness = 2) {
    std::vector<Ring> rings;
    for (const Slice& s : slices) rings.push_back(Oval(s.centre, {s.depth, s.width, 0}, level.Sides(12), squareness));
    return Loft(rings).Smooth();
}

// From one joint to the next, swelling on the way, with a ball that keeps the upper joint closed when it bends.
Mesh Limb(const Level& level, Vec3 from, Vec3 to, float top, float middle, float bottom) {
    const Mesh limb =
        Trunk(level, {{from, top, top}, {from + (to - from) * 0.4f, middle, middle}, {to, bottom, bottom}});
    return level.index < 2 ? limb + Ellipsoid(from, {top, top, top}, level.Sides(10)) : limb;
}

// Bevels are for close range only.
Mesh Pouch(const Level& level, Vec3 min, Vec3 max, float bevel = 0.012f) {
    return level.index == 0 ? BevelledBox(min, max, bevel).Smooth() : Box(min, max);
}

void AddPair(Level& level, const Paint& paint, const Mesh& left, BodyPart left_part, BodyPart right_part) {
    level.Add(paint, left, left_part);
    level.Add(paint, left.Mirrored(), right_part);
}

void AddTorso(Level& level, const Kit& kit) {
    const Slices hips = {
        {{0, 0, -0.15f}, 0.07f, 0.09f}, {{-0.005f, 0, -0.05f}, 0.12f, 0.178f}, {{0, 0, 0.10f}, 0.11f, 0.158f}};
    const Slices belt = {{{0, 0, 0.04f}, 0.125f, 0.176f}, {{0, 0, 0.09f}, 0.122f, 0.172f}};
    const Slices waist = {{{0, 0, 0.06f}, 0.105f, 0.153f}, {{0, 0, 0.30f}, 0.112f, 0.162f}};
    const Slices lower_vest = {{{0, 0, 0.13f}, 0.128f, 0.168f}, {{0, 0, 0.28f}, 0.136f, 0.176f}};
    const Slices upper_vest = {{{0, 0, 0.25f}, 0.132f, 0.172f},
                               {{0.004f, 0, 0.42f}, 0.146f, 0.186f},
                               {{0, 0, 0.51f}, 0.115f, 0.17f},
                               {{-0.005f, 0, 0.565f}, 0.07f, 0.08f}};
    const Mesh pack = Pouch(level, {-0.26f, -0.135f, 0.19f}, {-0.12f, 0.135f, 0.50f}, 0.035f);
    const Mesh shoulder = Tube(kCollar, kShoulder, 0.055f, 0.062f, level.Sides(8)).Smooth();
    level.Add(kit.cloth, Trunk(level, hips, 2.5f), kPelvis);
    level.Add(kit.webbing, Trunk(level, belt, 2.5f), kPelvis);
    level.Add(kit.cloth, Trunk(level, waist, 2.5f), kSpine);
    level.Add(kit.armour, Trunk(level, lower_vest, 3), kSpine);
    level.Add(kit.armour, Trunk(level, upper_vest, 3), kChest);
    level.Add(kit.webbing, pack, kChest);
    AddPair(level, kit.cloth, shoulder, kLeftCollar, kRightCollar);
    if (level.index == 2) return;

    for (const float y : {-0.12f, -0.037f, 0.046f}) {
        level.Add(kit.webbing, Pouch(level, {0.115f, y, 0.15f}, {0.175f, y + 0.074f, 0.29f}), kSpine);
    }
    level.Add(kit.webbing, Pouch(level, {-0.12f, 0.13f, -0.05f}, {-0.03f, 0.205f, 0.09f}).BothSides(), kPelvis);
    const Ring strap = {
        {0.14f, 0.1f, 0.3f}, {0.143f, 0.105f, 0.43f}, {0.1f, 0.115f, 0.52f}, {0, 0.12f, 0.55f}, {-0.14f, 0.1f, 0.49f}};
    level.Add(kit.webbing, Rod(strap, 0.018f, 4).BothSides(), kChest);
}

void AddHead(Level& level, const Kit& kit) {
    const Mesh neck = Tube({-0.005f, 0, 0.53f}, {0.005f, 0, 0.67f}, 0.056f, 0.05f, level.Sides(8));
    const Mesh scarf = Tube({-0.004f, 0, 0.54f}, {-0.012f, 0, 0.615f}, 0.08f, 0.066f, level.Sides(10));
    const Slices skull = {{{0.05f, 0, 0.605f}, 0.042f, 0.032f},
                          {{0.022f, 0, 0.645f}, 0.08f, 0.064f},
                          {{0.01f, 0, 0.71f}, 0.096f, 0.077f},
                          {{0.008f, 0, 0.78f}, 0.09f, 0.074f}};
    const std::vector<Vec2> dome = {{0, 0.01f},      {0.112f, 0},    {0.107f, 0.02f},
                                    {0.098f, 0.06f}, {0.066f, 0.1f}, {0, 0.116f}};
    const Mesh helmet = Lathe(dome, level.Sides(14)).Smooth().Scaled({1.16f, 0.98f, 1}).Turned(Axis::kY, -11);
    level.Add(kSkin, neck.Smooth(), kNeck);
    level.Add(kit.cloth, scarf.Smooth(), kNeck);
    level.Add(kSkin, Trunk(level, skull), kHead);
    level.Add(kit.armour, helmet.Moved({0.008f, 0, 0.734f}), kHead);
    if (level.index > 0) return;

    const Mesh nose = Slab({{0.098f, 0.722f}, {0.098f, 0.675f}, {0.122f, 0.682f}}, -0.012f, 0.012f);
    const Mesh mouth = Box({0.09f, -0.02f, 0.649f}, {0.1035f, 0.02f, 0.653f});
    const Ring goggles = {
        {0.01f, 0.076f, 0.728f}, {0.066f, 0.06f, 0.726f}, {0.096f, 0.02f, 0.726f}, {0.096f, 0, 0.726f}};
    const Ring chin_strap = {{0, 0.082f, 0.735f}, {0.025f, 0.066f, 0.645f}, {0.06f, 0.03f, 0.603f}, {0.065f, 0, 0.6f}};
    level.Add(kSkin, nose.Smooth(95), kHead);
    level.Add(kLeather, mouth, kHead);
    level.Add(kRubber, Rod(goggles, 0.017f, 6).Smooth().BothSides(), kHead);
    level.Add(kit.webbing, Rod(chin_strap, 0.007f, 4).BothSides(), kHead);
}

void AddLimbs(Level& level, const Kit& kit) {
    AddPair(level, kit.cloth, Limb(level, kShoulder, kElbow, 0.066f, 0.063f, 0.051f), kLeftArm, kRightArm);
    AddPair(level, kit.cloth, Limb(level, kElbow, kWrist, 0.051f, 0.052f, 0.037f), kLeftForearm, kRightForearm);
    Mesh glove = Pouch(level, {-0.04f, -0.022f, -0.145f}, {0.044f, 0.022f, 0.01f}, 0.016f);
    if (level.index == 0)
        glove += Tube({0.025f, -0.005f, -0.03f}, {0.062f, -0.018f, -0.09f}, 0.017f, 0.012f, 6).Smooth();
    AddPair(level, kLeather, glove.Turned(Axis::kY, -16).Moved(kWrist), kLeftHand, kRightHand);

    const Vec3 boot_top = kAnkle + Vec3{0.006f, -0.003f, 0.12f};
    AddPair(level, kit.cloth, Limb(level, kHip, kKnee, 0.094f, 0.096f, 0.068f), kLeftThigh, kRightThigh);
    AddPair(level, kit.cloth, Limb(level, kKnee, boot_top, 0.068f, 0.071f, 0.06f), kLeftShin, kRightShin);
    AddPair(level, kLeather, Trunk(level, {{boot_top, 0.054f, 0.05f}, {kAnkle, 0.054f, 0.046f}}), kLeftShin,
            kRightShin);
    const auto over_sole = [](float forward, float up) { return Vec3{kAnkle.x + forward, kAnkle.y, kSoles + up}; };
    AddPair(level, kLeather,
            Trunk(level,
                  {{over_sole(0.06f, 0), 0.145f, 0.056f},
                   {over_sole(0.06f, 0.045f), 0.14f, 0.054f},
                   {over_sole(0.015f, 0.085f), 0.08f, 0.048f},
                   {over_sole(0, 0.12f), 0.052f, 0.044f}},
                  2.8f),
            kLeftFoot, kRightFoot);
    if (level.index > 0) return;

    AddPair(level, kit.armour, Ellipsoid(kKnee + Vec3{0.045f, 0, -0.01f}, {0.04f, 0.056f, 0.072f}, 8), kLeftShin,
            kRightShin);
    AddPair(level, kit.cloth, Pouch(level, {-0.045f, 0.16f, -0.34f}, {0.07f, 0.21f, -0.19f}), kLeftThigh, kRightThigh);
}

ModelPlan Body(std::string_view name, const Kit& kit) {
    ModelPlan soldier(name, "bone");
    soldier.parts.clear();
    for (const auto& bone : kSkeleton) {
        soldier.AddPart({.parent = bone.parent, .pivot = bone.pivot, .hit_radius = bone.hit_radius});
    }
    for (Level& level : soldier.AddLevels({20, 7, 0})) {
        AddTorso(level, kit);
        AddHead(level, kit);
        AddLimbs(level, kit);
    }
    soldier.body_box = {{-0.35f, -0.35f, kSoles}, {0.35f, 0.35f, 0.85f}};
    return soldier;
}

}  // namespace

ModelPlan Soldier() { return Body("soldier", {kWoodlandCloth, kDarkOlive, kKhaki}); }

ModelPlan EnemySoldier() { return Body("soldierb", {kSlateCloth, kGunMetal, kIron}); }

ModelPlan SkinnedSoldier() {
    ModelPlan soldier = Soldier();
    soldier.name = "soldiers";
    soldier.skinned = true;
    return soldier;
}

}  // namespace models
