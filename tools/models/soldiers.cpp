// tools/models/soldiers.cpp
//
// Soldiers. The body is shaped on its left side and mirrored; it stands in the rest pose of
// tools/models/body_frame.h.
#include "tools/models/hands.h"
#include "tools/models/recipes.h"
#include "tools/models/soldier_parts.h"

namespace models {
namespace {

// What a round must pass to hit a part: a sphere on the way from its joint to the next, as wide as the body is there.
constexpr struct {
    BodyPart left, right;
    Vec3 centre;
    float reach;
} kHitSpheres[] = {
    {kPartPelvis, kPartPelvis, {0, 0, -0.02f}, 0.175f},
    {kPartSpine, kPartSpine, {0, 0, 0.18f}, 0.17f},
    {kPartChest, kPartChest, {-0.01f, 0, 0.38f}, 0.185f},
    {kPartLeftCollar, kPartRightCollar, Mix(kCollar, kShoulder, 0.7f), 0.085f},
    {kPartLeftArm, kPartRightArm, Mix(kShoulder, kElbow, 0.55f), 0.12f},
    {kPartLeftForearm, kPartRightForearm, Mix(kElbow, kWrist, 0.4f), 0.11f},
    {kPartLeftHand, kPartRightHand, Mix(kElbow, kWrist, 1.15f), 0.08f},
    {kPartLeftThigh, kPartRightThigh, Mix(kHip, kKnee, 0.6f), 0.175f},
    {kPartLeftShin, kPartRightShin, Mix(kKnee, kAnkle, 0.4f), 0.17f},
    {kPartLeftFoot, kPartRightFoot, kAnkle + Vec3{0.04f, 0, -0.01f}, 0.115f},
    {kPartNeck, kPartNeck, {0, 0, 0.58f}, 0.065f},
    {kPartHead, kPartHead, {0.015f, 0, 0.735f}, 0.125f},
};

// The radius that the file must give for a hit to count within `reach`: the game takes a share of it, and adds a
// margin.
constexpr float BoneRadius(BodyPart part, float reach) { return (reach - 0.05f) / (part == kPartHead ? 0.65f : 0.45f); }

constexpr Kit kGuardKit = {kWoodlandCloth, kDarkOlive, kKhaki, kGuardFace};
constexpr Kit kRaiderKit = {kSlateCloth, kGunMetal, kIron, kRaiderFace};

// From one joint to the next, swelling on the way, with a ball that keeps the upper joint closed when it bends. The end
// within the ball is open: its rim would catch the light, and show as a bright line.
Mesh Limb(const Level& level, Vec3 from, Vec3 to, float top, float middle, float bottom) {
    const float length = Length(to - from);
    const Mesh upright =
        Trunk(level, {{{}, top, top}, {{0, 0, 0.4f * length}, middle, middle}, {{0, 0, length}, bottom, bottom}});
    const Frame place = {from, Facing(to - from, {1, 0, 0}) * Angles(0, -90)};
    const Mesh open = upright.Split([](Vec3, Vec3 normal) { return normal.z > -0.9f; }).first;
    return place * open + Ellipsoid(from, {top, top, top}, level.Sides(10));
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
    // Where one of these ends within the next, it must stay within: a rim that stands out catches the light.
    const Slices hips = {
        {{0, 0, -0.15f}, 0.07f, 0.09f}, {{-0.005f, 0, -0.05f}, 0.12f, 0.178f}, {{0, 0, 0.10f}, 0.1f, 0.148f}};
    const Slices belt = {{{0, 0, 0.04f}, 0.125f, 0.176f}, {{0, 0, 0.09f}, 0.122f, 0.172f}};
    const Slices waist = {{{0, 0, 0.06f}, 0.105f, 0.153f}, {{0, 0, 0.30f}, 0.112f, 0.162f}};
    const Slices lower_vest = {{{0, 0, 0.13f}, 0.128f, 0.168f}, {{0, 0, 0.28f}, 0.13f, 0.17f}};
    const Slices upper_vest = {{{0, 0, 0.25f}, 0.132f, 0.172f},
                               {{0.004f, 0, 0.42f}, 0.146f, 0.186f},
                               {{0, 0, 0.51f}, 0.115f, 0.17f},
                               {{-0.005f, 0, 0.565f}, 0.07f, 0.08f}};
    const Mesh pack = Pouch(level, {-0.26f, -0.135f, 0.19f}, {-0.12f, 0.135f, 0.50f}, 0.035f);
    const Mesh shoulder = Tube(kCollar, kShoulder, 0.055f, 0.062f, level.Sides(8)).Smooth();
    level.Add(kit.cloth, Trunk(level, hips, 2.5f), kPartPelvis);
    level.Add(kit.webbing, Trunk(level, belt, 2.5f), kPartPelvis);
    level.Add(kit.cloth, Trunk(level, waist, 2.5f), kPartSpine);
    level.Add(kit.armour, Trunk(level, lower_vest, 3), kPartSpine);
    level.Add(kit.armour, Trunk(level, upper_vest, 3), kPartChest);
    level.Add(kit.webbing, pack, kPartChest);
    AddPair(level, kit.cloth, shoulder, kPartLeftCollar, kPartRightCollar);

    for (const float y : {-0.12f, -0.037f, 0.046f}) {
        level.Add(kit.webbing, Pouch(level, {0.115f, y, 0.15f}, {0.175f, y + 0.074f, 0.29f}), kPartSpine);
    }
    level.Add(kit.webbing, Pouch(level, {-0.12f, 0.13f, -0.05f}, {-0.03f, 0.205f, 0.09f}).BothSides(), kPartPelvis);
    const Ring strap = {
        {0.14f, 0.1f, 0.3f}, {0.143f, 0.105f, 0.43f}, {0.1f, 0.115f, 0.52f}, {0, 0.12f, 0.55f}, {-0.14f, 0.1f, 0.49f}};
    level.Add(kit.webbing, Rod(strap, 0.018f, 4).BothSides(), kPartChest);
}

Frame RightGripAtRest() { return Frame{Right(kWrist)} * GripFromWrist(); }

// The right one, in the frame of what it grips.
Mesh Fist(const Level& level) {
    const Vec3 wrist = GripFromWrist().Inverse().origin;
    const Mesh root = Tube(wrist, {-0.05f, -0.028f, -0.018f}, 0.032f, 0.03f, level.Sides(8)).Smooth();
    if (level.index > 0) return root + Box({-0.05f, -0.042f, -0.055f}, {0.04f, 0.026f, 0.028f});
    return root + Palm(10) + Fingers(FirstFinger::kOnTrigger, 6) + Thumb(ThumbPlace::kRoundGrip, 6);
}

void AddLimbs(Level& level, const Kit& kit) {
    AddPair(level, kit.cloth, Limb(level, kShoulder, kElbow, 0.066f, 0.063f, 0.051f), kPartLeftArm, kPartRightArm);
    AddPair(level, kit.cloth, Limb(level, kElbow, kWrist, 0.051f, 0.052f, 0.037f), kPartLeftForearm, kPartRightForearm);
    AddPair(level, kGlove, (RightGripAtRest() * Fist(level)).Mirrored(), kPartLeftHand, kPartRightHand);

    const Vec3 boot_top = kAnkle + Vec3{0.006f, -0.003f, 0.12f};
    AddPair(level, kit.cloth, Limb(level, kHip, kKnee, 0.094f, 0.096f, 0.068f), kPartLeftThigh, kPartRightThigh);
    AddPair(level, kit.cloth, Limb(level, kKnee, boot_top, 0.068f, 0.071f, 0.06f), kPartLeftShin, kPartRightShin);
    AddPair(level, kLeather, Trunk(level, {{boot_top, 0.054f, 0.05f}, {kAnkle, 0.054f, 0.046f}}), kPartLeftShin,
            kPartRightShin);
    const auto over_sole = [](float forward, float up) { return Vec3{kAnkle.x + forward, kAnkle.y, kSoles + up}; };
    AddPair(level, kLeather,
            Trunk(level,
                  {{over_sole(0.06f, 0), 0.145f, 0.056f},
                   {over_sole(0.06f, 0.045f), 0.14f, 0.054f},
                   {over_sole(0.015f, 0.085f), 0.08f, 0.048f},
                   {over_sole(0, 0.11f), 0.046f, 0.038f}},  // within the shaft, or its rim catches the light
                  2.8f),
            kPartLeftFoot, kPartRightFoot);
    if (level.index > 0) return;

    AddPair(level, kit.armour, Ellipsoid(kKnee + Vec3{0.045f, 0, -0.01f}, {0.04f, 0.056f, 0.072f}, 8), kPartLeftShin,
            kPartRightShin);
    AddPair(level, kit.cloth, Pouch(level, {-0.045f, 0.16f, -0.34f}, {0.07f, 0.21f, -0.19f}), kPartLeftThigh,
            kPartRightThigh);
}

// Square bars, but no thinner than the limbs that they stand for: he must be as easy to see as from nearer.
void AddBodyFromAfar(Level& level, const Kit& kit) {
    const auto bar = [](Vec3 from, Vec3 to, float top, float bottom) {
        constexpr float kToCorners = 1.3f;
        return Tube(from, to, kToCorners * top, kToCorners * bottom, 4).Smooth(95);
    };
    const Slices hips = {{{0, 0, -0.13f}, 0.1f, 0.15f}, {{0, 0, 0.09f}, 0.125f, 0.178f}};
    const Slices vest = {{{0, 0, 0.08f}, 0.13f, 0.172f}, {{0, 0, 0.42f}, 0.15f, 0.2f}, {{0, 0, 0.56f}, 0.1f, 0.14f}};
    level.Add(kit.cloth, Trunk(level, hips, 3), kPartPelvis);
    level.Add(kit.armour, Trunk(level, vest, 3), kPartChest);
    level.Add(kit.webbing, Box({-0.26f, -0.135f, 0.19f}, {-0.12f, 0.135f, 0.50f}), kPartChest);
    level.Add(kit.webbing, Box({0.1f, -0.12f, 0.15f}, {0.175f, 0.12f, 0.29f}), kPartSpine);
    level.Add(kit.webbing, Box({-0.13f, -0.19f, 0.02f}, {0.13f, 0.19f, 0.09f}), kPartPelvis);

    AddPair(level, kit.cloth, bar(kShoulder, kElbow, 0.066f, 0.056f), kPartLeftArm, kPartRightArm);
    AddPair(level, kit.cloth, bar(kElbow, kWrist, 0.052f, 0.04f), kPartLeftForearm, kPartRightForearm);
    AddPair(level, kGlove, (RightGripAtRest() * Box({-0.06f, -0.042f, -0.055f}, {0.04f, 0.026f, 0.028f})).Mirrored(),
            kPartLeftHand, kPartRightHand);
    AddPair(level, kit.cloth, bar(kHip, kKnee, 0.096f, 0.07f), kPartLeftThigh, kPartRightThigh);
    AddPair(level, kit.cloth, bar(kKnee, kAnkle, 0.071f, 0.056f), kPartLeftShin, kPartRightShin);
    const Vec3 sole = {kAnkle.x + 0.06f, kAnkle.y, kSoles};
    AddPair(level, kLeather, Box(sole + Vec3{-0.13f, -0.05f, 0}, sole + Vec3{0.115f, 0.05f, 0.1f}), kPartLeftFoot,
            kPartRightFoot);
}

ModelPlan Bones(std::string_view name) {
    ModelPlan soldier(name, "bone");
    soldier.parts.clear();
    for (const Joint& joint : kSkeleton) soldier.AddPart({.parent = joint.parent, .pivot = joint.pivot});
    for (const auto& sphere : kHitSpheres) {
        for (const BodyPart part : {sphere.left, sphere.right}) {
            soldier.parts[part].hit_centre = part == sphere.left ? sphere.centre : Right(sphere.centre);
            soldier.parts[part].hit_radius = BoneRadius(part, sphere.reach);
        }
    }
    soldier.AddLevels({20, 18, 0});
    soldier.body_box = {{-0.35f, -0.35f, kSoles}, {0.35f, 0.35f, 0.85f}};
    return soldier;
}

ModelPlan WithoutHead(std::string_view name, const Kit& kit) {
    ModelPlan soldier = Bones(name);
    for (Level& level : soldier.levels) {
        if (level.index == 2) {
            AddBodyFromAfar(level, kit);
            continue;
        }
        AddTorso(level, kit);
        AddLimbs(level, kit);
    }
    return soldier;
}

ModelPlan Body(std::string_view name, const Kit& kit) {
    ModelPlan soldier = WithoutHead(name, kit);
    for (Level& level : soldier.levels) AddHead(level, kit);
    return soldier;
}

// A player's face moves as that of the item "soldier" does, so all of them have that one.
ModelPlan HeadOnly(std::string_view name, Kit kit, Headgear headgear) {
    ModelPlan head = Bones(name);
    kit.face = kGuardFace;
    for (Level& level : head.levels) AddHead(level, kit, headgear);
    return head;
}

// The game draws no weapon for a computer soldier: his is a part of his hand.
ModelPlan Armed(std::string_view side, const Kit& kit, const ModelPlan& weapon) {
    ModelPlan soldier = Body(std::string(side) + weapon.name, kit);
    const Frame grip = RightGripAtRest();
    for (Level& level : soldier.levels) {
        const int weapon_level = std::min<int>(level.index, std::ssize(weapon.levels) - 1);
        for (const Piece& piece : weapon.levels[weapon_level].pieces) {
            level.pieces.push_back({piece.paint, grip * piece.mesh, kPartRightHand});
        }
    }
    soldier.points = {{"muzzle", grip * weapon.points.front().position, grip.turn.forward, kPartRightHand}};
    return soldier;
}

}  // namespace

ModelPlan Soldier() { return Body("soldier", kGuardKit); }

ModelPlan EnemySoldier() { return Body("soldierb", kRaiderKit); }

std::vector<ModelPlan> ArmedSoldiers() {
    std::vector<ModelPlan> soldiers;
    for (const std::string_view weapon : {"rifle", "marksman", "mgun", "pistol", "launcher"}) {
        soldiers.push_back(Armed("guard", kGuardKit, HeldWeapon(weapon)));
        soldiers.push_back(Armed("raider", kRaiderKit, HeldWeapon(weapon)));
    }
    return soldiers;
}

std::vector<ModelPlan> PlayersPieces() {
    return {WithoutHead("bodyguard", kGuardKit),
            WithoutHead("bodyraider", kRaiderKit),
            HeadOnly("headbrann", kGuardKit, Headgear::kHelmet),
            HeadOnly("headisolde", kGuardKit, Headgear::kBeret),
            HeadOnly("headkestrel", kRaiderKit, Headgear::kHelmet),
            HeadOnly("headwren", kRaiderKit, Headgear::kWoollenCap)};
}

ModelPlan SkinnedSoldier() {
    ModelPlan soldier = Soldier();
    soldier.name = "soldiers";
    soldier.skinned = true;
    return soldier;
}

}  // namespace models
