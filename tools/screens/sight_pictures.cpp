// tools/screens/sight_pictures.cpp
//
// The marks of the weapons' sights. They are drawn with an alpha test, so their edges are hard; and a wide screen
// stretches them, so they are made of straight lines.
#include <cmath>

#include "tools/game_files.h"
#include "tools/picture.h"
#include "tools/screens/screens.h"

namespace {

// inside(x, y) is asked for each texel, counted from the middle; y runs down.
template <class Inside>
Bytes Mark(int size, Argb color, Inside inside) {
    const float middle = static_cast<float>(size - 1) / 2;
    return EncodeTga(Picture(size, size).Paint([&](int x, int y) {
        return inside(static_cast<float>(x) - middle, static_cast<float>(y) - middle) ? color | 0xFF000000 : color;
    }));
}

// Fine in the middle, with ticks to hold over and aside by, and heavy posts that lead the eye in.
bool IsCrossHair(float along, float across) {
    const float out = std::abs(along), off = std::abs(across);
    const bool is_tick = out > 8 && out < 200 && std::fmod(out + 1, 40.0f) < 2 && off < 6;
    return is_tick || (off < 1 && out > 5) || off < std::min((out - 210) / 6, 5.0f) || (out < 1 && off < 1);
}

// The launcher's open frame, close before the eye, on its stalk.
bool IsFrame(float x, float y) {
    const float out = std::max(std::abs(x), std::abs(y));
    return (out > 150 && out < 176) || (y > 150 && x > 60 + (y - 150) * 0.35f && x < 176 + (y - 150) * 0.7f);
}

// Rockets fly straight, so the ticks are for leading what moves.
bool IsLeadScale(float x, float y) {
    const float out = std::abs(x);
    return out > 30 && out < 150 && (std::abs(y) < 1 || (std::fmod(out, 30.0f) < 2 && std::abs(y) < 7));
}

// Its tip is the point of aim.
bool IsChevron(float x, float y) { return y > std::abs(x) - 1 && y < std::abs(x) + 9 && y < 28; }

}  // namespace

void BuildSightPictures(GameFiles& game) {
    game.packed["crosshairs.tga"] =
        Mark(1024, 0x060606, [](float x, float y) { return IsCrossHair(x, y) || IsCrossHair(y, x); });
    game.packed["sightframe.tga"] = Mark(512, 0x16181A, [](float x, float y) { return IsFrame(x * 1.5f, y * 1.5f); });
    game.packed["leadscale.tga"] = Mark(512, 0x16181A, IsLeadScale);
    game.packed["chevron.tga"] = Mark(64, 0xFF9A2E, IsChevron);
}
