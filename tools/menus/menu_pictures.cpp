// tools/menus/menu_pictures.cpp
#include <algorithm>
#include <cmath>

#include "tools/menus/menus.h"
#include "tools/menus/title_picture.h"
#include "tools/screens/brush.h"
#include "tools/screens/font_writer.h"
#include "tools/screens/scene.h"

namespace {

constexpr Vec3 kGlass = {18, 28, 38};
constexpr Vec3 kBrass = {214, 168, 104};
constexpr int kFrameHeight = 32;

Picture WideScene() {
    const Picture& scene = PaintScene();
    return Picture(scene.width, scene.width * 9 / 16).Paint([&](int x, int y) {
        return scene.At(x, y + kTitleSkippedRows);
    });
}

Picture Titled(Picture picture) {
    const float middle = picture.width * 0.5f;
    const auto large = OpenTypeface({"Liberation Sans Narrow", true}, 150);
    Brush shadow(picture, kSceneShadow, {middle + 4, 40});
    shadow.opacity = 0.45f;
    shadow.Text(*large, "IRONMERE", 24);
    Brush(picture, kSceneLettering, {middle, 36}).Text(*large, "IRONMERE", 24);
    Brush(picture, kSceneSunrise).Line({middle - 440, 202}, {middle + 440, 202}, 4);
    Brush(picture, kSceneLettering, {middle, 216}).Text(*OpenTypeface({"Liberation Sans", true}, 34), "GALESWORN", 16);
    return picture;
}

// The states of a button one below the other: as it is, disabled, under the pointer, pressed.
struct Look {
    Vec3 fill;
    float fill_alpha;
    Vec3 rim;
    float rim_alpha;
};

template <class Painter>
Bytes Frames(int width, int count, Painter paint) {
    return EncodeTga(Picture(width, count * kFrameHeight).Paint([&](int x, int y) {
        return paint(y / kFrameHeight, x + 0.5f, y % kFrameHeight + 0.5f);
    }));
}

float InFromEdge(float x, float y, int width) { return std::min({x, width - x, y, kFrameHeight - y}); }

Bytes Buttons() {
    constexpr Look kLooks[] = {{kGlass, 200, kBrass, 130},
                               {kGlass, 110, {90, 96, 100}, 70},
                               {{74, 62, 46}, 225, kBrass, 255},
                               {{120, 92, 56}, 240, {255, 226, 176}, 255}};
    constexpr int kWidth = 256;
    return Frames(kWidth, 4, [&](int state, float x, float y) {
        const Look& look = kLooks[state];
        const float rim = SmoothStep(1.6f, 0.9f, InFromEdge(x, y, kWidth));
        const Vec3 fill = Mix(look.fill, look.fill * 1.35f, 1 - y / kFrameHeight);
        return ToArgb(Mix(fill, look.rim, rim), Mix(look.fill_alpha, look.rim_alpha, rim));
    });
}

// A bar of light that fades out to the right.
Bytes Entries() {
    constexpr int kWidth = 256;
    return Frames(kWidth, 2, [&](int state, float x, float) {
        const float glow = SmoothStep(kWidth, 0, x) * (state == 1 ? 210 : 130);
        return x < 4 ? ToArgb({255, 214, 150}) : ToArgb(kBrass, glow);
    });
}

Bytes Tabs() {
    constexpr Look kLooks[] = {{kGlass, 120, kBrass, 0},
                               {kGlass, 60, kBrass, 0},
                               {{74, 62, 46}, 190, kBrass, 120},
                               {{30, 40, 50}, 235, kBrass, 255}};
    return Frames(256, 4, [&](int state, float, float y) {
        const Look& look = kLooks[state];
        const float line = SmoothStep(3.4f, 2.6f, y);
        return ToArgb(Mix(look.fill, look.rim, line),
                      Mix(look.fill_alpha, std::max(look.rim_alpha, look.fill_alpha), line));
    });
}

Picture Strokes(std::initializer_list<std::pair<Spot, Spot>> lines) {
    Picture mask(kFrameHeight, kFrameHeight, 0xFF000000);
    Brush brush(mask, {255, 255, 255});
    for (const auto& [from, to] : lines) brush.Line(from, to, 4.5f);
    return mask;
}

// One with the strokes in it, or without.
uint32_t BoxPixel(const Look& look, const Picture* strokes, float x, float y) {
    const float rim = SmoothStep(2.4f, 1.4f, InFromEdge(x, y, kFrameHeight));
    const float ticked = strokes ? ToRgb(strokes->At(x, y)).x / 255 : 0;
    const float bright = std::max(rim, ticked);
    return ToArgb(Mix(look.fill, ticked > rim ? Vec3{255, 214, 150} : look.rim, bright),
                  Mix(look.fill_alpha, look.rim_alpha, bright));
}

constexpr Look kBoxLooks[] = {{kGlass, 190, {174, 180, 184}, 160},
                              {kGlass, 90, {90, 96, 100}, 90},
                              {{44, 54, 64}, 220, kBrass, 255},
                              {kGlass, 220, kBrass, 255}};

Picture Tick() { return Strokes({{{7, 16}, {13.5f, 23}}, {{12, 23}, {25, 8}}}); }

Bytes CheckBoxes() {
    const Picture tick = Tick();
    return Frames(kFrameHeight, 4, [&](int state, float x, float y) {
        return BoxPixel(kBoxLooks[state], state == 3 ? &tick : nullptr, x, y);
    });
}

// For a cell of a table, which leaves it some air.
Bytes CellBox(const Look& look, const Picture* strokes) {
    constexpr float kAir = 4, kGrowth = kFrameHeight / (kFrameHeight - 2 * kAir);
    return Frames(kFrameHeight, 1, [&](int, float x, float y) {
        const float in_x = (x - kAir) * kGrowth, in_y = (y - kAir) * kGrowth;
        const bool inside = std::min({in_x, in_y, kFrameHeight - in_x, kFrameHeight - in_y}) > 0;
        return inside ? BoxPixel(look, strokes, in_x, in_y) : 0;
    });
}

constexpr Look kFieldLooks[] = {{{24, 36, 48}, 160, {174, 180, 184}, 110},
                                {{20, 28, 36}, 96, {90, 96, 100}, 60},
                                {{40, 56, 72}, 208, kBrass, 255},
                                {{52, 74, 94}, 240, kBrass, 255}};

// Fields that open, with an arrow at the right that points down.
Bytes Fields() {
    constexpr int kWidth = 256;
    Picture arrow(kWidth, kFrameHeight, 0xFF000000);
    Brush(arrow, {255, 255, 255}).Polygon({{kWidth - 20, 13}, {kWidth - 8, 13}, {kWidth - 14, 21}});
    return Frames(kWidth, 4, [&](int state, float x, float y) {
        const Look& look = kFieldLooks[state];
        const float bright = std::max(SmoothStep(1.6f, 0.9f, InFromEdge(x, y, kWidth)), ToRgb(arrow.At(x, y)).x / 255);
        return ToArgb(Mix(look.fill, look.rim, bright), Mix(look.fill_alpha, look.rim_alpha, bright));
    });
}

// An arrow to step by, on a dark ground: the field behind it may be filled with a colour. One step is 1 or -1.
Bytes StepArrow(float right, float down) {
    const auto corner = [&](float ahead, float beside) {
        return Spot{16 + ahead * right + beside * down, 16 + ahead * down + beside * right};
    };
    Picture arrow(kFrameHeight, kFrameHeight, 0xFF000000);
    Brush(arrow, {255, 255, 255}).Polygon({corner(7, 0), corner(-7, -8), corner(-7, 8)});
    return Frames(kFrameHeight, 4, [&](int state, float x, float y) {
        const Look& look = kFieldLooks[state];
        const float rim = 0.4f * SmoothStep(3.2f, 2.2f, InFromEdge(x, y, kFrameHeight));
        const float bright = std::max(rim, ToRgb(arrow.At(x, y)).x / 255);
        return ToArgb(Mix(look.fill, look.rim, bright), Mix(225, 255, bright));
    });
}

// What the pointer becomes while the game is busy.
Bytes Hourglass() {
    constexpr int kSide = 32;
    const auto shape = [](float grow) {
        Picture mask(kSide, kSide, 0xFF000000);
        Brush brush(mask, {255, 255, 255});
        brush.Polygon({{6 - grow, 4 - grow}, {24 + grow, 4 - grow}, {15 + grow, 15}, {15 - grow, 15}});
        brush.Polygon({{15 - grow, 15}, {15 + grow, 15}, {24 + grow, 26 + grow}, {6 - grow, 26 + grow}});
        return mask;
    };
    const Picture fill = shape(0.5f), edged = shape(2.5f);
    return EncodeTga(Picture(kSide, kSide).Paint([&](int x, int y) {
        return ToArgb(Mix(kGlass, kBrass, ToRgb(fill.At(x, y)).x / 255), ToRgb(edged.At(x, y)).x);
    }));
}

// Stands for a picture of a web page until that has arrived: a framed sun over a hill.
Bytes ArtToCome() {
    constexpr int kSide = 64;
    return EncodePng(Picture(kSide, kSide).Paint([](int x, int y) {
        const float in = std::min({x, y, kSide - 1 - x, kSide - 1 - y}) + 0.5f;
        const float sun = SmoothStep(9, 7.5f, std::hypot(x - 42.0f, y - 24.0f));
        const float hill = SmoothStep(-1, 1, y - 44 + 10 * std::cos((x - 22) * 0.09f));
        const float bright = std::max({SmoothStep(3, 2, in), 0.6f * sun, 0.35f * hill});
        return ToArgb(Mix(kGlass, kBrass, bright), 200);
    }));
}

}  // namespace

Picture PaintTitle() { return Titled(WideScene()); }

void BuildMenuPictures(GameFiles& game) {
    game.packed["mnutitle.pcx"] = EncodePcx(PaintTitle());
    game.packed["mnuback.pcx"] = EncodePcx(AtDusk(Halved(WideScene())));
    game.packed["mnubutn.tga"] = Buttons();
    game.packed["mnuntry.tga"] = Entries();
    game.packed["mnutab.tga"] = Tabs();
    game.packed["mnuchek.tga"] = CheckBoxes();
    const Picture tick = Tick(), cross = Strokes({{{9, 9}, {23, 23}}, {{23, 9}, {9, 23}}});
    game.packed["mnubox0.tga"] = CellBox(kBoxLooks[0], nullptr);
    game.packed["mnubox1.tga"] = CellBox(kBoxLooks[3], &tick);
    game.packed["mnudrop.tga"] = CellBox(kBoxLooks[0], &cross);
    game.packed["mnucomb.tga"] = Fields();
    game.packed["mnuprev.tga"] = StepArrow(-1, 0);
    game.packed["mnunext.tga"] = StepArrow(1, 0);
    game.packed["mnuup.tga"] = StepArrow(0, -1);
    game.packed["mnudown.tga"] = StepArrow(0, 1);
    game.packed["hourglas.tga"] = Hourglass();
    game.packed["temp_art.png"] = ArtToCome();
}

void BuildMenuFonts(GameFiles& game) {
    constexpr int kFiner = 2;
    struct Recipe {
        const char* file;
        const char* family;
        bool bold;
        int em;  // in page units
    };
    for (const Recipe& font : {Recipe{"menutext.fnt", "Liberation Sans Narrow", false, 14},
                               {"menubold.fnt", "Liberation Sans Narrow", true, 14},
                               {"menuhead.fnt", "Liberation Sans Narrow", true, 21}}) {
        GFontData data = PackTypeface(*OpenTypeface({font.family, font.bold}, font.em * kFiner));
        data.metrics.scale = 1.0f / kFiner;
        game.packed[font.file] = EncodeFont(data);
    }
}
