// tools/models/rifles.cpp
//
// The two patterns of automatic rifle: the Guard's, of light metal, and the raiders', of pressed steel and wood. Their
// magazines and bolts are in the same places, so that all of them share one set of clips.
#include "tools/models/gun_parts.h"
#include "tools/models/guns.h"
#include "tools/models/view_rig.h"

namespace models {
namespace {

// It hangs under the handguard, loaded.
void AddGrenadeLauncher(Level& level, int sides) {
    // With a radius of 0.027 the tube's top is at 0.045, just below the Guard handguard's
    // underside at 0.046.
    const Vec3 breech = {0.215f, 0, 0.018f};
    // Pairs of radius and distance from the breech. The profile goes up the outside to 0.25, turns
    // in to the bore and comes back only to 0.2, where it closes on the axis. That end disc is the
    // round seen in the muzzle.
    level.Add(kGunMetal, Turning({{0, 0},
                                  {0.027f, 0},
                                  {0.027f, 0.11f},
                                  {0.0235f, 0.115f},
                                  {0.0235f, 0.25f},
                                  {0.0195f, 0.25f},
                                  {0.0195f, 0.2f},
                                  {0, 0.2f}},
                                 sides, breech));
    // A sleeve 0.0002 wider than the tube, so that it shows over the surface instead of sharing
    // it.
    if (level.index == 0) level.Add(kRubber, Turning({{0.0272f, 0.02f}, {0.0272f, 0.09f}}, sides, breech));
}

// Small parts for close views, called by AddGuardRifle on level 0 only. Whatever belongs to the
// magazine or the bolt goes onto the same part as these do, so that it moves with them; the rest
// stays with the gun.
void AddGuardFittings(Level& level, int sides, const RifleStyle& style) {
    const float rail_end = style.handguard_end - 0.007f;
    const Mesh vent = BevelledBox({0.212f, -0.0236f, 0.068f}, {0.236f, 0.0236f, 0.078f}, 0.003f);
    const Mesh selector = Box({-0.022f, 0.0195f, 0.046f}, {0.002f, 0.0225f, 0.052f});
    const Mesh bolt_catch = Box({0.088f, 0.0195f, 0.046f}, {0.098f, 0.0235f, 0.072f});
    const Mesh rib = Box({0.116f, -0.0132f, -0.035f}, {0.122f, 0.0132f, 0.005f});
    // The cast rounds down, so the last vent ends at least 0.019 short of the handguard's end.
    // With an end of 0.4, 0.18 / 0.035 is 5.14, which gives 5 vents, the last from 0.352 to 0.376.
    const int vents = static_cast<int>((style.handguard_end - 0.22f) / 0.035f);
    // The rail's count is rounded down in the same way: for an end of 0.4, (0.393 + 0.045) / 0.012
    // is 36.5, so 36.
    level.Add(kRubber, Row(vent, vents, 0.035f) + Rail(-0.045f, static_cast<int>((rail_end + 0.045f) / 0.012f), 0.1f) +
                           bolt_catch);
    level.Add(kIron, selector + Pin(-0.018f, 0.049f, 0.0215f, 0.005f) + Pin(-0.045f, 0.044f, 0.021f) +
                         Pin(0.175f, 0.046f, 0.021f) + Pin(0.05f, 0.044f, 0.0205f, 0.002f) +
                         AlongBore(style.handguard_end, style.handguard_end + 0.015f, 0.014f, sides));
    level.Add(kRubber, Row(rib, 3, 0.018f), kViewMagazine);
    // The top cartridge, tapering towards the muzzle. It lies just above the magazine's upper edge
    // at 0.03 and travels with it.
    level.Add(kAmber, Tube({0.108f, 0, 0.034f}, {0.16f, 0, 0.034f}, 0.005f, 0.003f, 8).Smooth(), kViewMagazine);
    // It stands 0.0008 out of the receiver's right side, since -y is to the right.
    level.Add(kIron, Box({0.06f, -0.0208f, 0.07f}, {0.13f, -0.01f, 0.087f}), kViewBolt);
    level.Add(kRubber, BevelledBox({-0.07f, -0.026f, 0.089f}, {-0.056f, 0.026f, 0.098f}, 0.003f), kViewBolt);
}

// A curved one, in three pieces from the top down.
Mesh BananaMagazine() {
    // Points of (x, z) down the rear and front edges. Both lists need the same length, one more
    // than the number of pieces.
    const Vec2 back[] = {{0.108f, 0.035f}, {0.106f, -0.02f}, {0.115f, -0.07f}, {0.136f, -0.115f}};
    const Vec2 front[] = {{0.166f, 0.035f}, {0.166f, -0.015f}, {0.174f, -0.058f}, {0.191f, -0.095f}};
    Mesh magazine;
    // Each piece goes down the back and up the front, and starts on the edge where the last one
    // ended, so no gap opens at the bends.
    for (int i = 0; i < 3; ++i) magazine += Plate(0.0125f, {back[i], back[i + 1], front[i + 1], front[i]});
    return magazine;
}

// The close-up parts of the raiders' rifle. The ribs and the groove reach 0.0006 beyond the
// surfaces they lie on, so that they show. The groove and the collar are placed by fixed numbers,
// not from style.handguard_end as the Guard's vents are.
void AddRaiderFittings(Level& level, int sides, const RifleStyle& style) {
    const Mesh rib = Box({-0.05f, -0.0176f, 0.094f}, {-0.045f, 0.0176f, 0.1066f});
    const Mesh selector = Box({-0.01f, -0.0205f, 0.066f}, {0.1f, -0.018f, 0.074f});
    const Mesh groove = Box({0.215f, -0.0226f, 0.056f}, {0.355f, 0.0226f, 0.06f});
    level.Add(kGunMetal, Row(rib, 5, 0.016f));
    level.Add(kIron, selector + Pin(0.03f, 0.042f, 0.019f) + Pin(0.075f, 0.042f, 0.019f) + Pin(0.185f, 0.05f, 0.019f) +
                         AlongBore(0.365f, 0.378f, 0.0145f, sides));
    level.Add(kLeather, groove);
    // Both pins fall within the muzzle piece that AddRaiderRifle adds: for a muzzle at 0.6 they
    // are at 0.565 and 0.579.
    level.Add(kRubber, Row(Pin(style.muzzle - 0.035f, kBore, 0.0142f, 0.004f), 2, 0.014f));
}

}  // namespace

// Adds detail in three steps: the outline, magazine, sight and launcher on every level, the
// smaller fittings on level 0, and the finest ones only if the number of sides also counts as a
// close-up. Anything that must be seen from afar belongs before the early return.
void AddGuardRifle(Level& level, int sides, const RifleStyle& style) {
    const float end = style.handguard_end;
    const Mesh upper = BevelledBox({-0.06f, -0.02f, 0.058f}, {0.19f, 0.02f, 0.1f}, 0.009f);
    // Its top at 0.062 overlaps the upper's bottom at 0.058, so no slit shows between them. The
    // plate is the well round the magazine's top.
    const Mesh lower = BevelledBox({-0.055f, -0.019f, 0.03f}, {0.185f, 0.019f, 0.062f}, 0.004f) +
                       Plate(0.0175f, {{0.18f, 0.035f}, {0.094f, 0.035f}, {0.096f, 0.002f}, {0.178f, 0.014f}});
    const Mesh handguard = BevelledBox({0.19f, -0.023f, 0.046f}, {end, 0.023f, 0.1f}, 0.013f);
    // The solid stock begins at the receiver. The other begins at -0.14, and the tube added below
    // from -0.2 to -0.06 bridges the gap.
    const Mesh stock =
        style.solid_stock
            ? Plate(0.018f, {{-0.06f, 0.098f}, {-0.29f, 0.098f}, {-0.29f, -0.03f}, {-0.06f, 0.045f}})
            : BevelledBox({-0.29f, -0.02f, 0.05f}, {-0.14f, 0.02f, 0.098f}, 0.011f) +
                  Plate(0.013f, {{-0.17f, 0.06f}, {-0.29f, 0.06f}, {-0.29f, -0.025f}, {-0.265f, -0.025f}});
    const Mesh magazine = Plate(0.012f, {{0.168f, 0.03f}, {0.102f, 0.03f}, {0.104f, -0.045f}, {0.171f, -0.035f}}) +
                          Plate(0.012f, {{0.171f, -0.035f}, {0.104f, -0.045f}, {0.126f, -0.125f}, {0.191f, -0.105f}});
    level.Add(kGunMetal,
              upper + lower + AlongBore(0.19f, style.muzzle, 0.009f, sides) + AlongBore(-0.2f, -0.06f, 0.015f, sides));
    level.Add(style.furniture, handguard + stock + Grip());
    level.Add(kGunMetal, magazine, kViewMagazine);
    style.scope ? AddScope(level, sides) : AddReflexSight(level, sides);
    if (style.launcher) AddGrenadeLauncher(level, sides);
    if (level.index > 0) return;

    // Drawn from x = 0 and moved to the handguard's end, so that it follows any style.
    const Mesh gas_block =
        Plate(0.008f, {{0.02f, 0.062f}, {0.045f, 0.062f}, {0.042f, 0.098f}, {0.023f, 0.098f}}).Moved({end, 0, 0});
    const Mesh butt_plate = Box({-0.302f, -0.021f, -0.028f}, {-0.29f, 0.021f, 0.1f});
    // The extra 0.002 puts this piece's end in front of the barrel's, as two discs in one plane
    // would flicker.
    level.Add(kRubber, AlongBore(style.muzzle - 0.05f, style.muzzle + 0.002f, 0.013f, sides) + butt_plate + gas_block +
                           Trigger());
    if (IsCloseUp(sides)) AddGuardFittings(level, sides, style);
}

// Works through the same three steps as AddGuardRifle, and uses the same parts for magazine and
// bolt.
void AddRaiderRifle(Level& level, int sides, const RifleStyle& style) {
    const float end = style.handguard_end;
    const Mesh receiver = BevelledBox({-0.06f, -0.018f, 0.03f}, {0.2f, 0.018f, 0.084f}, 0.003f);
    const Mesh cover = BevelledBox({-0.055f, -0.017f, 0.08f}, {0.15f, 0.017f, 0.106f}, 0.01f).Smooth();
    const Mesh lower_guard = BevelledBox({0.2f, -0.022f, 0.042f}, {end, 0.022f, 0.084f}, 0.01f);
    const Mesh upper_guard = BevelledBox({0.2f, -0.016f, 0.086f}, {end - 0.03f, 0.016f, 0.11f}, 0.009f);
    const Mesh stock = Plate(0.017f, {{-0.055f, 0.084f}, {-0.3f, 0.072f}, {-0.3f, -0.045f}, {-0.055f, 0.038f}});
    // It ends at end + 0.06, in the middle of the gas block, which is moved to run from end +
    // 0.045 to end + 0.075 and so hides the tube's open end.
    const Mesh gas_tube = AlongBore(0.15f, end + 0.06f, 0.0085f, sides).Moved({0, 0, 0.022f});
    const Mesh gas_block = Plate(0.008f, {{0.045f, 0.066f}, {0.075f, 0.066f}, {0.065f, 0.107f}, {0.05f, 0.107f}});
    level.Add(kGunMetal, receiver + cover + AlongBore(0.19f, style.muzzle, 0.009f, sides) + gas_tube);
    level.Add(style.furniture, lower_guard + upper_guard + stock + Grip());
    level.Add(kIron, BananaMagazine(), kViewMagazine);
    style.scope ? AddScope(level, sides) : AddReflexSight(level, sides);
    if (level.index > 0) return;

    const Mesh front_sight = Plate(0.006f, {{-0.1f, 0.07f}, {-0.07f, 0.07f}, {-0.08f, 0.118f}, {-0.088f, 0.118f}});
    const Mesh handle = Rod({{0.1f, -0.015f, 0.09f}, {0.1f, -0.042f, 0.09f}}, 0.0045f, 6).Smooth();
    level.Add(kGunMetal, gas_block.Moved({end, 0, 0}) + front_sight.Moved({style.muzzle, 0, 0}));
    // The handle sticks out on the right and goes onto the bolt's part, so that it moves when the
    // bolt does.
    level.Add(kIron, handle, kViewBolt);
    level.Add(kRubber, AlongBore(style.muzzle - 0.045f, style.muzzle + 0.002f, 0.0135f, sides) + Trigger() +
                           Box({-0.308f, -0.018f, -0.046f}, {-0.3f, 0.018f, 0.072f}));
    if (IsCloseUp(sides)) AddRaiderFittings(level, sides, style);
}

}  // namespace models
