// tools/hud/map_symbols.cpp
//
// Seen from above, with up as ahead, within 14 units of the middle. They are drawn small: bold shapes, a dark rim.
#include "tools/game_files.h"
#include "tools/hud/hud_pictures.h"
#include "tools/hud/stencil.h"

namespace {

// Here r reaches to the corners, so the sides are nearer to the middle, at about 0.7 r. It draws
// with whatever ink is set, and returns the stencil for nesting: the waypoint fills 13, clears 8
// and fills 4, which leaves a frame and a core.
Stencil& Diamond(Stencil& s, float r) { return s.Polygon({{0, -r}, {r, 0}, {0, r}, {-r, 0}}); }
// This takes half the width of a bar, where Saltire takes the whole. Plus(s, 12, 4) gives bars of
// 24 x 8. With ink 0 set beforehand it cuts the cross out instead, as in the medical pack.
Stencil& Plus(Stencil& s, float r, float half_width) {
    return s.Box(-half_width, -r, half_width, r).Box(-r, -half_width, r, half_width);
}
// The ends lie at (r, r) and its mirror images, so an arm is 1.41 r long: with r = 8 it reaches
// 11.3 from the middle, within the limit of 14.
Stencil& Saltire(Stencil& s, float r, float width) {
    return s.Stroke({{-r, -r}, {r, r}}, width).Stroke({{-r, r}, {r, -r}}, width);
}
// A named function that returns nothing, to fit the table's type, as four frames in a row share
// it.
void Dot(Stencil& s) { s.Disc({0, 0}, 7); }

// In the order of their frames.
// clang-format off
void (*const kSymbols[])(Stencil&) = {
    [](Stencil& s) { s.Polygon({{0, -12}, {12, -2}, {9, -2}, {9, 10}, {-9, 10}, {-9, -2}, {-12, -2}}); },        // building
    [](Stencil& s) { Diamond(Diamond(Diamond(s, 13).Ink(0), 8).Ink(1), 4); },                                    // waypoint
    [](Stencil& s) { s.Stroke({{-7, -12}, {-7, 12}}, 3).Polygon({{-6, -13}, {13, -6}, {-6, 2}}); },              // flag
    [](Stencil& s) { s.Polygon({{0, -13}, {10, 11}, {0, 5}, {-10, 11}}); },                                      // soldier
    [](Stencil& s) { s.Disc({0, 5}, 7).Box(-2, -13, 2, 0); },                                                    // gun
    [](Stencil& s) { s.Disc({0, 0}, 13).Ink(0).Box(-6, -7, -3, 7).Box(3, -7, 6, 7).Box(-4, -1.5f, 4, 1.5f); },   // rearm point
    [](Stencil& s) { s.Ring({0, 0}, 10, 13).Polygon({{-4, -7}, {7, 0}, {-4, 7}}); },                             // flag bay
    [](Stencil& s) { s.Polygon({{0, -13}, {8, 11}, {-8, 11}}); },                                                // at the edge, and plainly pointing
    [](Stencil& s) { Saltire(s, 8, 4.5f); },                                                                     // the fallen
    [](Stencil& s) { s.Stroke({{-10, -12}, {-5, -7}, {-5, 7}, {-10, 12}}, 3).Stroke({{10, -12}, {5, -7}, {5, 7}, {10, 12}}, 3); },  // bridge
    [](Stencil& s) { s.Polygon({{-5, -13}, {5, -13}, {8, -9}, {8, 13}, {-8, 13}, {-8, -9}}).Ink(0).Box(-5, -6, 5, -2); },           // car
    [](Stencil& s) { s.Stroke({{0, -7}, {0, -1}}, 9).Stroke({{0, 0}, {0, 13}}, 3).Stroke({{-9, -12}, {9, 6}}, 2).Stroke({{9, -12}, {-9, 6}}, 2); },  // helicopter
    [](Stencil& s) { s.Box(-8, -1, 8, 12).Box(-5, -13, -1.5f, 0).Box(1.5f, -13, 5, 0); },                        // heavy gun
    [](Stencil& s) { s.Box(-12, -11, 12, 11).Ink(0).Stroke({{-6, 6}, {0, -6}, {6, 6}}, 3).Box(-3, 1, 3, 4); },   // armoury
    [](Stencil& s) { Plus(s, 12, 4); },                                                                          // needs a medic
    [](Stencil& s) { s.Polygon({{0, -14}, {7, -4}, {7, 13}, {-7, 13}, {-7, -4}}).Ink(0).Box(-3, 1, 3, 8); },     // boat
    [](Stencil& s) { Plus(s.Box(-10, -10, 10, 10).Ink(0), 7, 2); },                                              // medical pack
    [](Stencil& s) { for (const float x : {-7.0f, 0.0f, 7.0f}) s.Polygon({{x - 2.5f, 10}, {x - 2.5f, -4}, {x, -11}, {x + 2.5f, -4}, {x + 2.5f, 10}}); },  // ammunition
    [](Stencil& s) { s.Box(-9, -6, 9, 13).Box(-1.5f, -14, 1.5f, 0).Ink(0).Ring({0, 4}, 3.5f, 5.5f); },           // armour
    Dot, Dot, Dot, Dot,                                                                                          // spare
    [](Stencil& s) { s.Ring({0, 0}, 9.5f, 13).Disc({0, 0}, 3.5f).Box(-10, -1.5f, 10, 1.5f).Box(-1.5f, 0, 1.5f, 10); },  // wants a ride
    [](Stencil& s) { Diamond(s, 13).Ink(0).Box(-1.7f, -7, 1.7f, 2).Disc({0, 6}, 2); },                           // reported enemy
    [](Stencil& s) { s.Stroke({{0, -11}, {0, 11}}, 5).Stroke({{-7, -4}, {0, -6}, {7, -4}}, 3); },                // motorcycle
    [](Stencil& s) { s.Stroke({{0, -13}, {13, 0}, {0, 13}, {-13, 0}, {0, -13}}, 2.5f); },                        // attack
    [](Stencil& s) { s.Stroke({{0, -13}, {11, -10}, {11, 3}, {0, 13}, {-11, 3}, {-11, -10}, {0, -13}}, 2.5f); }, // defend
    [](Stencil& s) { s.Ring({0, 0}, 9, 12).Disc({0, 0}, 4); },                                                   // spotted
    [](Stencil& s) { s.Box(-7, -7, 7, 7); },                                                                     // a thing
};
// clang-format on
static_assert(std::size(kSymbols) == 30);

}  // namespace

// A symbol's place in kSymbols becomes its place in the strip: the building is frame 0 and the
// four dots are 19 to 22. A row put in or taken out shifts the frames after it. The assertion
// above notices a changed count, but not two rows that were swapped; a new symbol can take the
// place of a dot.
void BuildMapSymbols(GameFiles& game) {
    std::vector<Picture> frames;
    for (const auto cut : kSymbols) {
        // Each symbol gets a fresh stencil, because several cuts end with ink 0 and would leave
        // the next one drawing nothing. The scale of 0.95 brings a shape that reaches 14 units to
        // 13.3 of the 16 pixels, so there is room for the rim.
        Stencil symbol(32, 32, 0.95f);
        cut(symbol);
        // The rim is wider here than the 0.5 of the icons, for pictures that are shown small.
        frames.push_back(symbol.Finish(kWhite, 0.8f, 2));
    }
    game.packed["TSDicon.tga"] = EncodeTga(Strip(frames));
}
