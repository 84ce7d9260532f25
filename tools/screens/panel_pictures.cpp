// tools/screens/panel_pictures.cpp
#include <algorithm>
#include <cmath>

#include "tools/noise.h"
#include "tools/screens/brush.h"
#include "tools/screens/screens.h"

namespace {

constexpr int kCell = 32;
constexpr int kPanel = 3 * kCell;  // the nine cells of the frame make a whole small panel

constexpr Vec3 kGlass = {14, 22, 30};
constexpr Vec3 kBrass = {214, 168, 104};
constexpr float kGlassAlpha = 216;

// The game lays the fill from 16 and 24 pixels in, and the frame over it. The frame is clear there, or the glass would
// be twice as dark, but for one pixel that keeps the seam shut when the panel is scaled.
constexpr int kFillInsetX = 17, kFillInsetY = 25;

// How far a pixel lies within an edge and the cut corners of the small panel; negative outside it.
float Depth(float x, float y, float top) {
    const float across = std::min(x, kPanel - x) - 2, down = std::min(y - top, kPanel - 8 - y);
    return std::min({across, down, (across + down - 9) * 0.7071f});
}

Argb FramePixel(float depth) {
    const float rim = SmoothStep(3.5f, 2.5f, depth);
    return ToArgb(Mix(kGlass, kBrass, rim), Mix(kGlassAlpha, 255.0f, rim) * std::clamp(depth + 0.5f, 0.0f, 1.0f));
}

// The title row is the top row once more, with the edge raised into a tab that comes down again in the third cell.
Argb BorderPixel(int x, int y) {
    constexpr float kTop = 16;
    if (x >= kPanel) return y < kCell ? ToArgb(kGlass, kGlassAlpha) : 0;
    const bool title_row = y >= kPanel;
    if (title_row) y -= kPanel;

    const bool centre_cell = x / kCell == 1 && y / kCell == 1;
    const bool over_fill =
        x >= kFillInsetX && (title_row || x < kPanel - kFillInsetX) && y >= kFillInsetY && y < kPanel - kFillInsetY;
    if (over_fill) return ToArgb(kGlass, centre_cell ? kGlassAlpha : 0);
    if (!title_row) return FramePixel(Depth(x + 0.5f, y + 0.5f, kTop));

    const float top = std::clamp(x - 2.0f * kCell - 4, 0.0f, kTop);
    return FramePixel(Depth(std::min(x + 0.5f, kPanel / 2.0f), y + 0.5f, top));
}

// Multiplied over the frame and doubled, so middle grey changes nothing.
Picture BrushedMetal() {
    return Picture(64, 64).Paint([](int x, int y) {
        const float level = 128 + 9 * SmoothNoise(x / 16.0f, y, 7, 4) + 6 * (WhiteNoise(0, y, 8) - 0.5f);
        return ToArgb({level, level, level});
    });
}

// A sight's rings round a "1". It is added to the panel, so black is nothing.
Picture Monogram() {
    Picture picture(256, 256, 0xFF000000);
    Brush brush(picture, {58, 64, 70}, {128, 128});
    brush.Ring({0, 0}, 98, 106);
    brush.Ring({0, 0}, 74, 77);
    for (const Spot way : {Spot{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
        brush.Line({way.x * 84, way.y * 84}, {way.x * 122, way.y * 122}, 6);
    }
    brush.Polygon({{-6, -50}, {15, -50}, {15, 50}, {-8, 50}, {-8, -22}, {-28, -12}, {-28, -32}});
    return picture;
}

Picture Vignette() {
    constexpr int kSide = 128;
    return Picture(kSide, kSide).Paint([](int x, int y) {
        const float from_middle = std::hypot(x + 0.5f - kSide / 2, y + 0.5f - kSide / 2) / (kSide / 2);
        return ToArgb({255, 255, 255}, 255 * SmoothStep(0.45f, 1.3f, from_middle));
    });
}

// The mouse's pointer; its tip is the picture's corner.
Picture Pointer() {
    constexpr int kSide = 32;
    const auto shape = [](float edge_width) {
        constexpr Spot kTip = {2, 2}, kHeel = {2, 23}, kNotch = {8, 17}, kWing = {17, 17};
        Picture mask(kSide, kSide, 0xFF000000);
        Brush brush(mask, {255, 255, 255});
        brush.Polygon({kTip, kHeel, kNotch, kWing});
        if (edge_width == 0) return mask;
        for (const auto& [from, to] : {std::pair(kTip, kHeel), {kHeel, kNotch}, {kNotch, kWing}, {kWing, kTip}})
            brush.Line(from, to, edge_width);
        return mask;
    };
    const Picture fill = shape(0), edged = shape(3);
    return Picture(kSide, kSide).Paint([&](int x, int y) {
        return ToArgb(Mix(kGlass, kBrass, ToRgb(fill.At(x, y)).x / 255), ToRgb(edged.At(x, y)).x);
    });
}

}  // namespace

void BuildPanelPictures(GameFiles& game) {
    game.packed["border.tga"] = game.packed["border3.tga"] =
        EncodeTga(Picture(4 * kCell, 4 * kCell).Paint(BorderPixel));
    game.packed["boxtile.tga"] = EncodeTga(BrushedMetal());
    game.packed["monogram.tga"] = EncodeTga(Monogram());
    game.packed["newarow1.tga"] = EncodeTga(Pointer());
    game.packed["vignette.tga"] = EncodeTga(Vignette());
}
