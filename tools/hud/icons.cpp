// tools/hud/icons.cpp
//
// All are flat silhouettes that face right. Stances stand on y = 60 and keep to the lower left of their picture;
// weapons and vehicles end at x = 62, in a picture of 128 x 64.
#include <cmath>
#include <string>

#include "tools/game_files.h"
#include "tools/hud/hud_pictures.h"
#include "tools/hud/stencil.h"

namespace {

constexpr float kRim = 0.5f;
// The first three are widths of strokes, but kHead is the radius of a disc: a head is 12 across, a
// little more than the trunk.
constexpr float kTrunk = 11, kLeg = 7, kArm = 5, kHead = 6;

using Cut = void (*)(Stencil&);

// A name and the function that draws it. The name lacks its prefix and extension, which
// BuildHudIcons adds. The lambdas in the tables capture nothing, or they would not convert to a
// Cut.
struct Icon {
    const char* name;
    Cut cut;
};

// Trunk, head, and a rifle at his shoulder.
Stencil& Rifleman(Stencil& s, Spot hip, Spot shoulder) {
    // Head, arm and rifle are placed from the shoulder, so a stance has to give two spots and its
    // own legs. The hip only sets the lower end of the trunk.
    const auto [x, y] = shoulder;
    s.Stroke({hip, shoulder}, kTrunk).Disc({x + 3, y - 12}, kHead);
    // The arm drops to the elbow and comes up again to the rifle. For "stand", with the shoulder
    // at (-38, 2), the elbow is at (-29, 11) and the rifle runs along y = 0 from x = -34 to -4.
    return s.Stroke({shoulder, {x + 9, y + 9}, {x + 19, y + 1}}, kArm).Stroke({{x + 4, y - 2}, {x + 34, y - 2}}, 3);
}

// clang-format off
const Icon kStances[] = {
    {"stand", [](Stencil& s) {
        // The legs end at y = 57 because half of kLeg is added below: 57 + 3.5 = 60.5, which puts
        // the soles on the common ground line.
        Rifleman(s, {-40, 22}, {-38, 2}).Stroke({{-41, 24}, {-44, 41}, {-50, 57}}, kLeg).Stroke({{-38, 24}, {-31, 40}, {-31, 57}}, kLeg);
    }},
    {"crouch", [](Stencil& s) {
        Rifleman(s, {-43, 42}, {-38, 24}).Stroke({{-43, 44}, {-39, 57}, {-53, 57}}, kLeg).Stroke({{-41, 43}, {-25, 42}, {-25, 57}}, kLeg);
    }},
    {"prone", [](Stencil& s) {
        // Lying down has a trunk and head of its own, since Rifleman sets the head 12 above the
        // shoulder. The legs still end near y = 57, to touch the same ground.
        s.Stroke({{-53, 57}, {-26, 56}}, kLeg).Stroke({{-26, 55}, {-8, 51}}, 10).Disc({3, 43}, kHead);
        s.Stroke({{-7, 52}, {0, 58}, {11, 53}}, kArm).Stroke({{0, 51}, {28, 51}}, 3);
    }},
    {"seated", [](Stencil& s) {
        s.Stroke({{-39, 42}, {-41, 20}}, kTrunk).Disc({-40, 7}, kHead).Stroke({{-38, 43}, {-20, 41}, {-15, 57}}, kLeg);
        s.Stroke({{-40, 21}, {-31, 30}, {-20, 27}}, kArm).Stroke({{-53, 16}, {-49, 53}, {-27, 53}}, 3);
    }},
    {"gunner", [](Stencil& s) {
        s.Stroke({{-45, 26}, {-41, 6}}, kTrunk).Disc({-38, -6}, kHead).Stroke({{-41, 7}, {-33, 15}, {-24, 12}}, kArm);
        s.Stroke({{-46, 28}, {-51, 57}}, kLeg).Stroke({{-43, 28}, {-37, 42}, {-38, 57}}, kLeg);
        // The gun's stand ends at y = 58, one lower than the feet, because its stroke is thinner:
        // 58 + 1.5 = 59.5.
        s.Box(-24, 6, -4, 15).Stroke({{-4, 10}, {18, 10}}, 3).Stroke({{-14, 15}, {-14, 42}}, 4).Stroke({{-25, 58}, {-14, 42}, {-3, 58}}, 3);
    }},
    {"harness", [](Stencil& s) {
        // The canopy is a disc whose lower part is rubbed out with ink 0. The disc reaches from y
        // = -20 to 36 and the box takes away y = 2 to 40, so a dome 22 high remains. Ink 1 has to
        // come back before the lines and the man are drawn, or they would rub out as well.
        s.Disc({-28, 8}, 28).Ink(0).Box(-60, 2, 4, 40).Ink(1);
        s.Stroke({{-54, 2}, {-28, 34}, {-2, 2}}, 1.5f).Stroke({{-28, 2}, {-28, 24}}, 1.5f);
        s.Disc({-28, 28}, 4).Stroke({{-28, 36}, {-28, 45}}, 7).Stroke({{-32, 58}, {-28, 45}, {-24, 58}}, 4);
    }},
    {"badge1", [](Stencil& s) { s.Polygon({{-54, 28}, {-26, 28}, {-26, 48}, {-40, 60}, {-54, 48}}); }},
    {"badge2", [](Stencil& s) { s.Polygon({{-40, 26}, {-24, 43}, {-40, 60}, {-56, 43}}); }},
};

// Stock, receiver and grip.
Stencil& LongGun(Stencil& s, float butt) {
    // Only the stock depends on butt; the receiver stays between x = -26 and 8, so callers can
    // join barrels, sights and magazines at fixed places. The stock's lower edge starts at butt +
    // 8, which has to stay left of -26: the longest one here, -58, gives -50, and the shortest,
    // -46, gives -38.
    s.Polygon({{butt, -3}, {-26, -3}, {-26, 4}, {butt + 8, 8}, {butt, 15}}).Box(-26, -5, 8, 5);
    return s.Polygon({{-22, 5}, {-14, 5}, {-18, 19}, {-26, 18}});
}

// The tube ends at x = 50 and leaves the last 12 units to the caller's muzzle or warhead. Its
// middle is at y = 1.5, halfway between -4 and 7, where the missile's tip is set.
Stencil& Tube(Stencil& s) {
    return s.Box(-40, -4, 50, 7).Polygon({{-52, -8}, {-40, -4}, {-40, 7}, {-52, 11}}).Box(2, 7, 8, 20).Box(22, 7, 27, 17);
}

// Each entry is drawn twice, as a picture of 128 x 64 and for the slot bar on a stencil only 32
// high, so a shape must suit both. Names may have 12 characters at most: the archive takes 19, and
// "hi_" and ".tga" use 7 of them.
const Icon kWeapons[] = {
    {"carbine", [](Stencil& s) {
        // The barrel is two boxes, thick to x = 38 and thin to 62. The carrying handle is a bar
        // above the receiver, and the small box from y = -8 to -4 overlaps both, so that it does
        // not float.
        LongGun(s, -46).Box(8, -4, 38, 4).Box(38, -2, 62, 1).Box(-18, -11, -4, -7).Box(-14, -8, -8, -4).Box(38, -9, 41, -2);
        s.Polygon({{-5, 5}, {4, 5}, {6, 14}, {10, 22}, {2, 25}, {-3, 15}});
    }},
    {"marksman", [](Stencil& s) {
        // The scope's underside is at y = -8 and the receiver's top at -5. The two mounts run from
        // -9 to -4, which overlaps both and leaves no slit.
        LongGun(s, -58).Box(8, -4, 28, 3).Box(28, -3, 62, 0).Box(-22, -13, 4, -8).Box(2, -15, 12, -7).Box(-16, -9, -12, -4).Box(-4, -9, 0, -4).Box(-6, 5, 4, 11);
    }},
    {"mgun", [](Stencil& s) {
        LongGun(s, -54).Box(-20, -8, 6, -4).Box(8, -5, 34, 4).Box(34, -3, 62, 1).Box(-8, 7, 10, 22).Stroke({{36, 22}, {42, 2}, {49, 22}}, 2);
    }},
    {"pistol", [](Stencil& s) {
        // Short weapons begin far to the right, here at x = 11, since the muzzle and not the
        // middle is what lines up across the set.
        s.Box(14, -8, 62, 1).Polygon({{16, 1}, {30, 1}, {25, 25}, {11, 25}}).Stroke({{40, 1}, {39, 9}, {28, 9}}, 2).Box(57, -10, 60, -8);
    }},
    {"raider", [](Stencil& s) {
        LongGun(s, -50).Box(8, -5, 34, 3).Box(34, -2, 62, 1).Box(50, -9, 53, -1).Box(-18, -10, 2, -5);
        s.Polygon({{-5, 5}, {4, 5}, {7, 14}, {13, 22}, {6, 27}, {-2, 17}});
    }},
    {"selfload", [](Stencil& s) {
        // Scope and mounts have the same numbers as in "marksman". The shorter stock, the thicker
        // barrel and a magazine down to y = 17 instead of 11 tell the two apart, so change them
        // with the other picture in view.
        LongGun(s, -54).Box(8, -4, 32, 4).Box(32, -2, 62, 1).Box(-22, -13, 4, -8).Box(2, -15, 12, -7).Box(-16, -9, -12, -4).Box(-4, -9, 0, -4).Box(-6, 5, 4, 17);
    }},
    {"shotgun", [](Stencil& s) { LongGun(s, -54).Box(8, -4, 62, -1).Box(8, 0, 50, 3).Box(18, -1, 38, 6); }},
    {"revolver", [](Stencil& s) {
        // The two grooves in the cylinder are cut last. A shape added after Ink(0) would be cut
        // out too, unless Ink(1) is set first.
        s.Box(30, -8, 62, -3).Box(30, -3, 48, 1).Box(12, -9, 32, 5).Polygon({{8, 0}, {22, 4}, {14, 26}, {2, 22}}).Stroke({{34, 5}, {32, 11}, {20, 11}}, 2).Polygon({{6, -10}, {12, -8}, {12, -2}}).Ink(0).Box(17, -6, 27, -5).Box(17, 0, 27, 1);
    }},
    {"raidlnch", [](Stencil& s) {
        // The warhead's tip lies at y = 1.5, the middle of a tube that spans -2 to 5. Its rear
        // edge runs from -1 to 4, just inside the tube, so the outline steps out without a gap.
        s.Box(-40, -2, 34, 5).Polygon({{-54, -7}, {-40, -2}, {-40, 5}, {-54, 10}}).Polygon({{34, -1}, {42, -8}, {48, -8}, {62, 1.5f}, {48, 11}, {42, 11}, {34, 4}}).Box(-18, -5, 6, 8).Box(8, 5, 13, 18).Box(22, 5, 27, 16);
    }},
    {"launcher", [](Stencil& s) { Tube(s).Box(50, -6, 62, 9).Box(12, -12, 15, -4); }},
    {"missile", [](Stencil& s) { Tube(s).Polygon({{50, -4}, {57, -2}, {62, 1.5f}, {57, 5}, {50, 7}}).Box(-4, -16, 20, -6); }},
    {"grenade", [](Stencil& s) {
        s.Stroke({{44, 6}, {44, 13}}, 24).Box(39, -14, 49, -4).Stroke({{48, -13}, {57, -7}, {60, 10}}, 3).Ring({33, -12}, 3.5f, 5.5f);
    }},
    {"knife", [](Stencil& s) { s.Stroke({{-8, 9}, {14, 9}}, 9).Box(16, 0, 20, 19).Polygon({{20, 4}, {48, 4}, {62, 6}, {50, 14}, {20, 14}}); }},
    {"stone", [](Stencil& s) { s.Polygon({{30, 12}, {36, 1}, {50, -2}, {61, 7}, {59, 20}, {42, 24}}); }},
    {"flare", [](Stencil& s) {
        s.Stroke({{20, 22}, {42, 4}}, 8);
        // The rays fan out around (45, 1), just past the end of the stick. With a direction of
        // length 1, each begins 7 units out and ends at 15, which keeps a gap between the flame's
        // centre and its rays.
        for (const float degrees : {-20.0f, 20.0f, 55.0f, 90.0f, 125.0f}) {
            const Spot way = Polar(degrees, 1);
            s.Stroke({{45 + 7 * way.x, 1 + 7 * way.y}, {45 + 15 * way.x, 1 + 15 * way.y}}, 2);
        }
    }},
    {"satchel", [](Stencil& s) { s.Box(16, -4, 60, 24).Stroke({{26, -4}, {30, -14}, {46, -14}, {50, -4}}, 3).Ink(0).Box(16, 5, 60, 7).Ink(1).Box(34, 3, 42, 11); }},
    {"detonator", [](Stencil& s) { s.Box(24, 2, 52, 25).Stroke({{38, 2}, {38, -14}}, 3).Stroke({{27, -15}, {49, -15}}, 4); }},
    {"claymore", [](Stencil& s) { s.Box(16, -10, 60, 12).Box(34, -15, 42, -10).Stroke({{19, 25}, {25, 12}, {31, 25}}, 2).Stroke({{45, 25}, {51, 12}, {57, 25}}, 2); }},
    {"mine", [](Stencil& s) { s.Polygon({{12, 20}, {16, 6}, {58, 6}, {62, 20}}).Box(28, -1, 46, 4); }},
    {"mortar", [](Stencil& s) { s.Stroke({{24, 20}, {52, -17}}, 8).Stroke({{43, -3}, {57, 24}}, 3).Box(12, 22, 36, 26); }},
    {"radio", [](Stencil& s) { s.Box(22, -2, 54, 25).Stroke({{28, -2}, {28, -22}}, 2.5f).Ink(0).Box(27, 3, 49, 10).Disc({31, 18}, 3).Disc({45, 18}, 3); }},
    {"medic", [](Stencil& s) { s.Box(16, -8, 60, 24).Stroke({{30, -8}, {31, -14}, {45, -14}, {46, -8}}, 3).Ink(0).Box(34, -3, 42, 19).Box(27, 4, 49, 12); }},
    {"mounted", [](Stencil& s) {
        s.Box(-30, -10, 10, 4).Box(10, -7, 32, 1).Box(32, -5, 62, -1).Stroke({{-30, -8}, {-37, -8}, {-37, 3}, {-30, 3}}, 2.5f).Box(-10, 4, -3, 25).Box(-20, 22, 7, 26);
    }},
};

// Clears an arch of radius 11 before it draws a tyre of radius 9, so a gap of 2 parts the wheel
// from the body. The hub within radius 3 stays empty. It must therefore come after the body, and
// it leaves ink 1 behind. As it returns the stencil, calls can be nested, the innermost being
// drawn first.
Stencil& Wheel(Stencil& s, float x) { return s.Ink(0).Disc({x, 17}, 11).Ink(1).Ring({x, 17}, 3, 9); }

const Icon kVehicles[] = {
    {"car", [](Stencil& s) {
        s.Polygon({{-20, -1}, {34, -1}, {60, 3}, {62, 16}, {-20, 16}}).Stroke({{-12, -1}, {-8, -16}, {22, -16}, {31, -1}}, 3);
        Wheel(Wheel(s, -4), 44);
    }},
    {"truck", [](Stencil& s) {
        // The window is the last thing cut from the cab. No Ink(1) is needed after it, because
        // Wheel sets its own ink.
        s.Box(-46, -6, 20, 14).Polygon({{23, -18}, {44, -18}, {50, -3}, {62, 0}, {62, 15}, {23, 15}}).Ink(0).Polygon({{29, -14}, {42, -14}, {46, -4}, {29, -4}});
        // The two rear wheels are 23 apart and their arches 22 across, so moving them closer would
        // make one arch bite into the other tyre.
        Wheel(Wheel(Wheel(s, -32), -9), 44);
    }},
    {"tank", [](Stencil& s) {
        s.Stroke({{-34, 17}, {34, 17}}, 17).Polygon({{-44, 6}, {-40, -1}, {34, -1}, {46, 6}}).Polygon({{-24, -3}, {-20, -15}, {8, -15}, {16, -3}}).Box(10, -11, 62, -7).Ink(0);
        // Five road wheels, at x = -32, -16, 0, 16 and 32. They are rings cut out of the solid
        // track, with the ink 0 set at the end of the line above; the steps are whole numbers, so
        // the last one is not lost to rounding.
        for (float x = -32; x <= 32; x += 16) s.Ring({x, 17}, 2, 5.5f);
    }},
    {"boat", [](Stencil& s) {
        s.Polygon({{-44, 7}, {30, 7}, {62, 1}, {46, 22}, {-42, 22}}).Polygon({{-12, 5}, {-12, -10}, {8, -10}, {17, 5}}).Stroke({{-6, -10}, {-9, -22}}, 2);
    }},
    {"heli", [](Stencil& s) {
        s.Stroke({{14, 4}, {34, 5}}, 24).Polygon({{-44, -3}, {8, -6}, {8, 8}, {-44, 1}}).Stroke({{-48, -13}, {-43, 0}}, 4).Box(16, -16, 21, -6);
        // The rotor and the skids need ink 1, so the window in the nose is cut at the very end.
        s.Stroke({{-24, -17}, {61, -17}}, 2.5f).Stroke({{2, 24}, {44, 24}, {48, 21}}, 2.5f).Box(12, 14, 15, 24).Box(32, 14, 35, 24).Ink(0).Polygon({{30, -3}, {39, -2}, {43, 5}, {30, 5}});
    }},
    {"bike", [](Stencil& s) {
        // Wheel is not used, since there is no body to clear and the tyres are thinner. The
        // numbers still agree with it: 14 + 12 = 26 is the same lowest point as 17 + 9, and 50 +
        // 12 = 62 is the common right end.
        s.Ring({4, 14}, 8, 12).Ring({50, 14}, 8, 12).Polygon({{2, -4}, {22, -2}, {30, -8}, {40, -6}, {32, 15}, {18, 15}}).Stroke({{50, 14}, {39, -14}, {33, -15}}, 3);
    }},
};

// From above, nose up, in 64 x 128.
const Icon kCrewPanels[] = {
    {"car", [](Stencil& s) { s.Stroke({{-16, -34}, {16, -34}, {22, -26}, {22, 60}, {-22, 60}, {-22, -26}, {-16, -34}}, 2).Stroke({{-22, -4}, {-14, -9}, {14, -9}, {22, -4}}, 1.5f); }},
    {"truck", [](Stencil& s) { s.Stroke({{-20, -62}, {20, -62}, {27, -52}, {27, 61}, {-27, 61}, {-27, -52}, {-20, -62}}, 2).Stroke({{-27, -6}, {27, -6}}, 1.5f); }},
    {"tank", [](Stencil& s) { s.Stroke({{-27, -34}, {27, -34}, {27, 60}, {-27, 60}, {-27, -34}}, 2).Ring({0, 24}, 22, 24).Stroke({{0, 1}, {0, -56}}, 3); }},
    {"boat", [](Stencil& s) { s.Stroke({{0, -60}, {15, -42}, {24, -12}, {24, 60}, {-24, 60}, {-24, -12}, {-15, -42}, {0, -60}}, 2); }},
    {"heli", [](Stencil& s) { s.Stroke({{-9, -52}, {9, -52}, {23, -34}, {23, 8}, {4, 24}, {2, 60}, {-2, 60}, {-4, 24}, {-23, 8}, {-23, -34}, {-9, -52}}, 2).Stroke({{-13, 52}, {13, 52}}, 2); }},
    {"bike", [](Stencil& s) { s.Stroke({{-10, -6}, {0, -16}, {10, -6}, {10, 48}, {0, 60}, {-10, 48}, {-10, -6}}, 2).Stroke({{-20, -10}, {0, -17}, {20, -10}}, 2).Stroke({{0, -16}, {0, -34}}, 5); }},
};

// In 32 x 32.
const Icon kSmallIcons[] = {
    {"chute", [](Stencil& s) { s.Disc({0, 0}, 13).Ink(0).Box(-16, -2, 16, 16).Ink(1).Stroke({{-12, -2}, {0, 13}, {12, -2}}, 1.4f).Stroke({{0, -2}, {0, 13}}, 1.4f); }},
    {"armor", [](Stencil& s) { s.Polygon({{-8, -13}, {-4, -13}, {0, -8}, {4, -13}, {8, -13}, {8, -4}, {12, -1}, {11, 13}, {-11, 13}, {-12, -1}, {-8, -4}}); }},
    {"H_flag", [](Stencil& s) { s.Stroke({{-10, -13}, {-10, 13}}, 2.5f).Polygon({{-8, -13}, {13, -6}, {-8, 2}}); }},
    {"H_docmnt", [](Stencil& s) { s.Polygon({{-10, -13}, {4, -13}, {10, -7}, {10, 13}, {-10, 13}}).Ink(0).Box(-6, -4, 6, -2).Box(-6, 1, 6, 3).Box(-6, 6, 2, 8); }},
};

// In 24 x 24: a mast, its waves, and that it has no contact.
const Icon kLineIcons[] = {
    {"neticon1", [](Stencil& s) { s.Stroke({{-6, 10}, {0, -4}, {6, 10}}, 2).Stroke({{-3, 4}, {3, 4}}, 1.5f).Disc({0, -6}, 3); }},
    {"neticon2", [](Stencil& s) { s.Ring({-12, -4}, 6, 8).Ring({-12, -4}, 11, 13).Ring({-12, -4}, 16, 18); }},
    {"neticon3", [](Stencil& s) { s.Stroke({{-7, -7}, {7, 7}}, 3.5f).Stroke({{-7, 7}, {7, -7}}, 3.5f); }},
};
// clang-format on

Picture Painted(Cut cut, Stencil stencil, float brightness = kWhite) {
    // The stencil is taken by value, so each picture starts from the blank one that the caller
    // made, and an ink left at 0 by one cut cannot reach the next.
    cut(stencil);
    return stencil.Finish(brightness, kRim);
}

// Of a weapon's pictures the game keeps only the alpha, so they can have no rim.
Picture Bare(Cut cut, Stencil stencil) {
    cut(stencil);
    return stencil.Finish(kWhite);
}

// A soft shade where the texts and icons stand, for them to be read against sand and sky.
Picture CornerShade() {
    // Each patch is an ellipse: its centre, its half axes, and how dark it is in the middle. A
    // centre may lie outside the picture; the one at y = -20 with a reach of 330 shades the top
    // edge and fades out at y = 310.
    constexpr struct {
        Spot centre, reach;
        float depth;
    } kPatches[] = {{{40, 760}, {340, 230}, 0.35f},
                    {{990, 740}, {330, 230}, 0.45f},
                    {{512, 775}, {330, 100}, 0.25f},
                    {{300, -20}, {1500, 330}, 0.3f},
                    {{1000, 250}, {260, 90}, 0.16f}};
    return Picture(1024, 768).Paint([&](int x, int y) {
        float shade = 0;
        for (const auto& [centre, reach, depth] : kPatches) {
            // The distance in units of the ellipse: 0 at its centre and 1 on its edge. For the
            // first patch, the point (210, 760) is 170 / 340 = 0.5 out.
            const float out = std::hypot((x - centre.x) / reach.x, (y - centre.y) / reach.y);
            // Each patch darkens only what light the earlier ones left, so overlaps stay below 1.
            // Two patches with full depths of 0.35 and 0.25 give 0.35 + 0.65 * 0.25 = 0.51, not
            // 0.6. A patch has its full depth up to 0.2 of the way out and nothing from the edge
            // on.
            shade += (1 - shade) * depth * (1 - SmoothStep(0.2f, 1, out));
        }
        return ToArgb({3, 6, 11}, shade * 255);
    });
}

// For the slot bar: at half the size, and moved to the middle.
Picture SlotPicture(Cut cut) {
    const Picture wide = Bare(cut, Stencil(128, 32, 0.6f));
    // The offset picks columns 54 to 117 of the 128, so the reading stays inside the wide picture.
    // A larger shift than 64 would run past its right side.
    return Picture(64, 32).Paint([&](int x, int y) { return wide.At(x + 54, y); });
}

}  // namespace

void BuildHudIcons(GameFiles& game) {
    const auto add = [&](const std::string& name, const Picture& picture) {
        // Assigning replaces an entry of the same name, which the two badges below rely on.
        game.packed[name + ".tga"] = EncodeTga(picture);
    };
    for (const auto& [name, cut] : kStances) add(name, Painted(cut, Stencil(128, 128)));
    // The loop above has already stored both badges without colour, so these two lines must follow
    // it to replace them. The indices 6 and 7 count the rows of kStances: a stance inserted before
    // the badges would be tinted in their place.
    add("badge1", Tinted(Painted(kStances[6].cut, Stencil(128, 128)), {64, 80, 127}));
    add("badge2", Tinted(Painted(kStances[7].cut, Stencil(128, 128)), {127, 40, 40}));
    for (const auto& [name, cut] : kSmallIcons) add(name, Painted(cut, Stencil(32, 32), kGrey));
    for (const auto& [name, cut] : kLineIcons) add(name, Painted(cut, Stencil(24, 24)));
    for (const auto& [name, cut] : kWeapons) {
        // Weapons and vehicles share the prefix "hi_", so a name used in both tables would lose
        // its weapon picture to the vehicle's.
        add(std::string("hi_") + name, Bare(cut, Stencil(128, 64)));
        add(std::string("hs_") + name, SlotPicture(cut));
    }
    for (const auto& [name, cut] : kVehicles) add(std::string("hi_") + name, Painted(cut, Stencil(128, 64)));
    for (const auto& [name, cut] : kCrewPanels) add(std::string("hc_") + name, Bare(cut, Stencil(64, 128)));
    add("hudshade", CornerShade());

    add("hr_round", Stencil(8, 16).Polygon({{-1.5f, 6}, {-1.5f, -3}, {0, -7}, {1.5f, -3}, {1.5f, 6}}).Finish(kWhite));
    add("hr_charge", Stencil(16, 16).Disc({0, 0}, 4.5f).Finish(kWhite));
    add("slotmore", Stencil(8, 8).Box(-3, -1, 3, 1).Box(-1, -3, 1, 3).Finish(kWhite));

    // The numbers are rows of kVehicles, counted from 0: car, boat and heli. They have to be
    // changed with the order of that table.
    const std::pair<const char*, int> logos[] = {{"LogoHumm", 0}, {"LogoBoat", 3}, {"LogoHelo", 4}};
    for (const auto& [name, vehicle] : logos) add(name, Painted(kVehicles[vehicle].cut, Stencil(128, 64, 0.9f)));
}
