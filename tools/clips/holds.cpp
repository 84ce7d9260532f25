// tools/clips/holds.cpp
#include "tools/clips/holds.h"

namespace clips {
namespace {

constexpr Vec3 kLeftElbowDown = {0, 0.35f, -1}, kRightElbowOut = {-0.3f, -0.8f, -0.7f};

// The left hand under a fore-end, palm up.
Frame Under(Vec3 place) { return {place, Facing({0.6f, -0.7f, 0.35f}, {0.8f, 0.6f, 0})}; }

// He stands side-on to a long weapon, or his left hand would not reach it.
Arms LongGun(const Frame& weapon, const Frame& support = Under({0.225f, 0, 0.04f})) {
    return {{weapon * support, kLeftElbowDown}, {weapon, kRightElbowOut}, Angles(-34), Angles(-10, -8)};
}

Arms CheekOnStock(Arms arms) {
    arms.neck = Angles(-12, -22, 8);
    arms.head = Angles(0, -4, 9);
    return arms;
}

Arms TwoHandedPistol(const Frame& weapon) {
    const Frame cup = {{0.012f, 0.012f, -0.025f}, Angles(-12, -12)};
    return {{weapon * cup, {-0.2f, 0.7f, -1}}, {weapon, {-0.2f, -0.7f, -1}}, Angles(-14), Angles(-5, -8)};
}

Arms WithLeftHand(Arms arms, const Frame& grip) {
    arms.left = {grip, {-0.3f, 0.8f, -0.7f}};
    return arms;
}

Arms LookingDown(Arms arms) {
    arms.neck = Angles(-8, -14);
    arms.head = Angles(0, -10);
    return arms;
}

Frame AtPouch() { return {{0.17f, 0.03f, -0.3f}, Angles(-70, -20)}; }
Limb GuardingLeftHand() { return {{{0.3f, 0.13f, -0.17f}, Angles(-35, 25)}, {-0.3f, 0.6f, -1}}; }

// The old magazine out and away, a new one from the pouch and home.
Arms ChangingMagazine(float time, const Arms& ready, const Arms& canted, Vec3 well) {
    const auto below_well = [&](float drop) {
        return WithLeftHand(canted, canted.right.end * Frame{well - Vec3{0, 0, drop}, Angles(-30)});
    };
    const Arms at_pouch = WithLeftHand(canted, AtPouch());
    return Keyed<Arms>(time, {{0, ready},
                              {0.12f, below_well(0)},
                              {0.22f, below_well(0.12f)},
                              {0.38f, at_pouch},
                              {0.46f, at_pouch},
                              {0.62f, below_well(0.1f)},
                              {0.7f, below_well(0)},
                              {0.76f, below_well(0.06f)},
                              {0.8f, below_well(0.01f)},
                              {1, ready}});
}

Arms ReloadingRifle(float time) {
    const Arms canted = LookingDown(LongGun({{0.24f, -0.11f, -0.15f}, Angles(18, 22, 25)}));
    return ChangingMagazine(time, RifleCarry().ready, canted, {0.14f, 0, -0.06f});
}

Arms ReloadingPistol(float time) {
    const Arms canted = LookingDown(TwoHandedPistol({{0.32f, -0.08f, -0.04f}, Angles(20, 35, 25)}));
    return ChangingMagazine(time, PistolCarry().ready, canted, {-0.03f, 0, -0.09f});
}

Arms ReloadingLauncher(float time) {
    const Arms upright = LookingDown(LongGun({{0.3f, -0.14f, -0.3f}, Angles(15, 55)}));
    const Arms at_pouch = WithLeftHand(upright, AtPouch());
    const auto at_mouth = [&](float x) { return WithLeftHand(upright, upright.right.end * Under({x, 0.02f, 0.07f})); };
    const Arms ready = LauncherCarry().ready;
    return Keyed<Arms>(time, {{0, ready},
                              {0.18f, upright},
                              {0.35f, at_pouch},
                              {0.55f, at_mouth(0.6f)},
                              {0.72f, at_mouth(0.45f)},
                              {0.82f, upright},
                              {1, ready}});
}

Arms OneHanded(const Frame& grip, Vec3 elbow, float shoulders = -10) {
    return {GuardingLeftHand(), {grip, elbow}, Angles(shoulders), Angles(0, -6)};
}

}  // namespace

Carry RifleCarry() {
    return {LongGun({{0.17f, -0.12f, -0.24f}, Angles(42, -24, -8)}), LongGun({{0.25f, -0.15f, -0.15f}}),
            CheekOnStock(LongGun({{0.27f, -0.1f, 0.04f}})), ReloadingRifle};
}

Carry PistolCarry() {
    return {TwoHandedPistol({{0.26f, -0.04f, -0.36f}, Angles(10, -45)}), TwoHandedPistol({{0.38f, -0.06f, -0.13f}}),
            TwoHandedPistol({{0.5f, -0.04f, 0.1f}}), ReloadingPistol};
}

Carry LauncherCarry() {
    const Frame support = {{0.214f, 0, -0.008f}, Angles(-15, -17)};  // round the second grip
    return {LongGun({{0.22f, -0.19f, 0.07f}, Angles(0, 20)}, support), LongGun({{0.24f, -0.18f, 0.02f}}, support),
            CheekOnStock(LongGun({{0.25f, -0.16f, 0.045f}}, support)), ReloadingLauncher};
}

Carry EmptyHands() {
    const Arms hanging = BothHands({{{0.03f, -0.25f, -0.52f}, Angles(15, -40)}, {-1, -0.5f, 0}});
    const Arms bent = BothHands({{{0.16f, -0.24f, -0.42f}, Angles(15, -15)}, {-1, -0.4f, -0.2f}});
    return {hanging, bent, bent, [](float) { return EmptyHands().at_ease; }};
}

Arms KnifeHold() { return OneHanded({{0.3f, -0.2f, -0.24f}, Angles(10, -20)}, {-1, -0.5f, -0.5f}); }

Arms GrenadeHold() { return OneHanded({{0.22f, -0.19f, -0.1f}, Angles(25, 40)}, {-0.4f, -0.5f, -1}); }

Arms DesignatorHold() { return BothHands({{{0.3f, -0.06f, -0.2f}, Angles(0, 0)}, kRightElbowOut}); }

// He stoops for it.
Arms AtAFallenMansCollar() {
    Arms arms = BothHands({{{0.17f, -0.1f, -0.455f}, Angles(10, -60)}, {-0.3f, -1, 0}});
    arms.neck = Angles(0, -25);
    arms.head = Angles(0, -15);
    return arms;
}

Limb LoweredAtHisSide() { return {{{0.12f, -0.3f, -0.38f}, Angles(20, -50)}, {-1, -0.6f, 0}}; }

// The binoculars lie in the left hand.
Arms AtTheEyes() {
    Arms arms = BothHands({{{0.22f, -0.06f, 0.19f}, Angles(0, 0)}, {0.2f, -0.7f, -1}});
    arms.right = LoweredAtHisSide();
    return arms;
}

Arms Stabbing(float time) {
    const Arms drawn = OneHanded({{0.05f, -0.27f, -0.2f}, Angles(10, -25)}, {-1, -0.5f, -0.2f}, -30);
    const Arms thrust = OneHanded({{0.66f, -0.06f, -0.06f}, Angles(8, -55, -20)}, {0, -1, -0.7f}, 25);
    return Keyed<Arms>(time, {{0, KnifeHold()}, {0.15f, drawn}, {0.4f, thrust}, {0.5f, thrust}, {1, KnifeHold()}});
}

Arms Throwing(float time) {
    Arms back = OneHanded({{-0.25f, -0.32f, 0.22f}, Angles(20, 110)}, {0.2f, -1, -0.6f}, -42);
    back.left.end.origin = {0.55f, 0.15f, 0.08f};
    const Arms over = OneHanded({{0.3f, -0.22f, 0.42f}, Angles(10, 60)}, {0.3f, -1, -0.3f}, 5);
    const Arms through = OneHanded({{0.55f, -0.02f, -0.15f}, Angles(20, -30)}, {0, -1, -0.3f}, 25);
    return Keyed<Arms>(time, {{0, GrenadeHold()}, {0.22f, back}, {0.4f, over}, {0.6f, through}, {1, GrenadeHold()}});
}

Arms Beckoning(float time) {
    const Arms at_ease = RifleCarry().at_ease;
    const auto hand_at = [&](Vec3 place) { return WithLeftHand(at_ease, {place, Angles(0, 80)}); };
    const Arms out = hand_at({0.22f, 0.52f, 0.42f}), in = hand_at({0.1f, 0.2f, 0.5f});
    return Keyed<Arms>(
        time,
        {{0, at_ease}, {0.16f, out}, {0.3f, in}, {0.43f, out}, {0.56f, in}, {0.7f, out}, {0.8f, in}, {1, at_ease}});
}

Arms Shifted(Arms arms, const Frame& by) {
    arms.left.end = by * arms.left.end;
    arms.right.end = by * arms.right.end;
    return arms;
}

Arms BothHands(const Limb& right) { return {right.Mirrored(), right}; }

}  // namespace clips
