// tools/hud/marks.cpp
#include <cmath>

#include "tools/game_files.h"
#include "tools/hud/hud_pictures.h"
#include "tools/hud/stencil.h"
#include "tools/screens/font_writer.h"

namespace {

constexpr float kRim = 0.55f;
constexpr Vec3 kNight = {6, 12, 20};

// The radar's edge, and the farthest that the game shows of a ring's picture.
constexpr int kRingSize = 256;
// Both are radii in a picture that reaches 128 from its middle. Letters, ticks and hit slices are
// placed from these two, so the 22 units between them are the room that the compass has.
constexpr float kRadarEdge = 92, kRingEdge = 114;

// The marks lie on rays from the middle, between the radii from and to. Callers leave 0 out of the
// directions for a sight that is open on that side.
Stencil Ticks(float from, float to, float width, std::initializer_list<float> directions = {0, 90, 180, 270}) {
    Stencil marks(64, 64);
    for (const float degrees : directions) marks.Stroke({Polar(degrees, from), Polar(degrees, to)}, width);
    return marks;
}

Stencil Corners() {
    Stencil bracket(64, 64);
    for (const float x : {-1.0f, 1.0f}) {
        // The signs mirror one elbow into four. For (1, 1) it runs from (11, 21) over (21, 21) to
        // (21, 11), so the brackets are the corners of a square 42 wide.
        for (const float y : {-1.0f, 1.0f}) bracket.Stroke({{x * 11, y * 21}, {x * 21, y * 21}, {x * 21, y * 11}}, 2);
    }
    return bracket;
}

void AddAimingMarks(GameFiles& game) {
    const std::pair<const char*, Stencil> marks[] = {
        {"cross01.tga", Ticks(6, 13, 1.6f).Disc({0, 0}, 1.1f)},
        {"cross02.tga", Ticks(6, 13, 1.6f, {90, 180, 270}).Disc({0, 0}, 1.1f)},
        {"cross03.tga", Ticks(6, 13, 1.6f)},
        {"dirguide.tga", Stencil(64, 64).Stroke({{-18, 0}, {-8, 0}, {0, -7}, {8, 0}, {18, 0}}, 2)},
        {"rockpip.tga", Ticks(12, 18, 1.6f, {90, 180, 270}).Ring({0, 0}, 10.5f, 12).Disc({0, 0}, 1.3f)},
        {"turrpip.tga", Stencil(64, 64).Ring({0, 0}, 6.5f, 8.2f)},
        {"gunpip.tga", Ticks(9, 20, 1.8f).Ring({0, 0}, 13.5f, 15).Disc({0, 0}, 1.4f)},
        {"comalck2.tga", Corners()},
        {"comlck2x.tga", Corners().Stroke({{-12, -12}, {12, 12}}, 2).Stroke({{-12, 12}, {12, -12}}, 2)},
    };
    for (const auto& [file, mark] : marks) game.packed[file] = EncodeTga(mark.Finish(kGrey, kRim));
}

// Each is drawn upright for one who looks that way.
const std::vector<Spot> kCompassLetters[] = {
    {{-5, 6}, {-5, -6}, {5, 6}, {5, -6}},
    {{4, -6}, {-4, -6}, {-4, 0}, {2, 0}, {-4, 0}, {-4, 6}, {4, 6}},
    {{4, -5}, {2, -6}, {-2, -6}, {-4, -4}, {-4, -2}, {4, 2}, {4, 4}, {2, 6}, {-2, 6}, {-4, 5}},
    {{-7, -6}, {-4, 6}, {0, -3}, {4, 6}, {7, -6}},
};

void AddCompassLetter(Stencil& ring, int quarter) {
    const Spot up = Polar(90.0f * quarter, 1);
    std::vector<Spot> points;
    for (const Spot at : kCompassLetters[quarter]) {
        // The letters have y downwards, so the top must get the larger radius. The middle is 103 +
        // 1 = 104: a top at -6 lies at 110 and a foot at 6 lies at 98, both inside the band.
        const float out = (kRadarEdge + kRingEdge) / 2 + 1 - at.y;
        // The letter's sideways axis is up turned by a quarter, (-up.y, up.x). With up = (0, -1),
        // the point (4, -6) goes to (4, -110).
        points.push_back({up.x * out - up.y * at.x, up.y * out + up.x * at.x});
    }
    // One line goes through the points in order, so a letter must be drawable without lifting the
    // pen; E goes back along its middle bar for that.
    ring.Stroke(points, 2.4f);
}

Picture CompassRing() {
    // Three stencils, because a tint colours a whole picture, and north, the other marks and the
    // band each have their own.
    Stencil marks(kRingSize, kRingSize), north(kRingSize, kRingSize), band(kRingSize, kRingSize);
    band.Ink(0.5f).Ring({0, 0}, kRadarEdge - 1, kRingEdge);
    marks.Ring({0, 0}, kRadarEdge - 1.5f, kRadarEdge + 1);
    for (int quarter = 1; quarter < 4; ++quarter) AddCompassLetter(marks, quarter);
    AddCompassLetter(north, 0);
    // Set after the edge and the letters, so that only the ticks are fainter.
    marks.Ink(0.75f);
    for (float degrees = 0; degrees < 360; degrees += 15) {
        // Measured from the radar's edge, as the ticks begin 2 units out: the long ones are 11
        // units and the short ones 5. Multiples of 15 are exact in a float, so comparing the
        // remainder with 0 is sound.
        const float length = std::fmod(degrees, 45.0f) == 0 ? 13 : 7;
        // The letters stand at the four quarters; that leaves 20 of the 24 steps for ticks.
        if (std::fmod(degrees, 90.0f) != 0)
            marks.Stroke({Polar(degrees, kRadarEdge + 2), Polar(degrees, kRadarEdge + length)}, 2);
    }
    return Over(Tinted(north.Finish(kWhite), {127, 92, 52}),
                Over(Tinted(marks.Finish(kWhite), {123, 119, 111}), Tinted(band.Finish(kWhite), kNight)));
}

Picture HitSlice(float from_degrees, float to_degrees) {
    Stencil slice(kRingSize, kRingSize);
    // Strokes side by side fill the slice. Half a degree at radius 113 is about 1 unit, less than
    // the width of 2.5, so no gaps show. The 1.5 degrees left free at both ends exceed half a
    // stroke, even at the inner radius of 84, where they make 2.2 units.
    for (float degrees = from_degrees + 1.5f; degrees <= to_degrees - 1.5f; degrees += 0.5f)
        slice.Stroke({Polar(degrees, kRadarEdge - 8), Polar(degrees, kRingEdge - 1)}, 2.5f);
    return slice.Finish(kWhite * 0.75f);
}

// They are added to the picture, and overlap their neighbours: light on black, and narrow.
Picture RangeDigits() {
    const auto typeface = OpenTypeface({"Liberation Mono", true}, 30);
    Picture strip(32, 320, 0xFF000000);
    // Ten cells of 32 fill the height of 320, and a digit's value gives its cell: 7 starts at y =
    // 224.
    for (int digit = 0; digit < 10; ++digit)
        Brush(strip, {250, 178, 104}, {16, 32.0f * digit}).Text(*typeface, std::to_string(digit), 0);
    return strip;
}

void AddObjectivePictures(GameFiles& game) {
    // The first corner is repeated at the end because Stroke draws an open line.
    const std::vector<Spot> diamond = {{0, -29}, {29, 0}, {0, 29}, {-29, 0}, {0, -29}};
    const std::vector<Spot> shield = {{0, -28},  {24, -22}, {24, 4},    {15, 20}, {0, 29},
                                      {-15, 20}, {-24, 4},  {-24, -22}, {0, -28}};
    game.packed["lfp_alf.tga"] = EncodeTga(Stencil(64, 64).Stroke(diamond, 3.5f).Finish(kWhite, kRim, 2));
    game.packed["lfp_dlf.tga"] = EncodeTga(Stencil(64, 64).Stroke(shield, 3.5f).Finish(kWhite, kRim, 2));

    // Plain, with the player in the zone, under attack, and ready to be taken.
    const std::vector<Spot> edge = {{-52, -44}, {56, -44}, {56, 44}, {-52, 44}, {-52, -44}};
    const Picture ground = Tinted(Stencil(128, 128).Ink(0.85f).Box(-52, -44, 56, 44).Finish(kWhite), kNight);
    const auto framed = [&](Vec3 color, float width) {
        return Over(Tinted(Stencil(128, 128).Stroke(edge, width).Finish(kWhite), color), ground);
    };
    const std::pair<const char*, Vec3> teams[] = {
        {"IM_LFP.tga", {128, 160, 255}}, {"R_LFP.tga", {255, 80, 80}}, {"N_LFP.tga", {120, 220, 130}}};
    for (const auto& [file, color] : teams) {
        // Only the first two frames carry the team's colour; the other two come out alike in the
        // three files.
        game.packed[file] = EncodeTga(Strip(
            {framed(color * 0.7f, 1.5f), framed(color, 4), framed({255, 230, 60}, 4), framed({246, 238, 222}, 3)}));
    }
}

// A key's cap, and a lamp.
void AddTipIcons(GameFiles& game) {
    constexpr Vec3 kBrass = {214, 168, 104};
    Stencil key(64, 64), lamp(64, 64);
    key.Stroke({{-20, -20}, {20, -20}, {20, 20}, {-20, 20}, {-20, -20}}, 4)
        .Stroke({{-8, 0}, {0, -9}, {8, 0}}, 4)
        .Stroke({{0, -8}, {0, 10}}, 4);
    // The bulb ends at y = -7 + 17 = 10 and the socket starts at 12, so the parts stay separate at
    // this size.
    lamp.Ring({0, -7}, 13, 17).Box(-7, 12, 7, 16).Box(-5, 19, 5, 23);
    game.packed["k_tip.tga"] = EncodeTga(Tinted(key.Finish(kWhite), kBrass));
    game.packed["g_tip.tga"] = EncodeTga(Tinted(lamp.Finish(kWhite), kBrass));
}

}  // namespace

void BuildHudMarks(GameFiles& game) {
    AddAimingMarks(game);
    AddObjectivePictures(game);
    game.packed["compring.tga"] = EncodeTga(CompassRing());
    game.packed["dmgslice.tga"] = EncodeTga(HitSlice(-15, 15));
    // The trimming applies at 0 too, so this slice runs from -13.5 to -1.5 degrees.
    game.packed["dmgslc_n.tga"] = EncodeTga(HitSlice(-15, 0));
    AddTipIcons(game);
    game.packed["BNumbers.tga"] = EncodeTga(RangeDigits());
}
