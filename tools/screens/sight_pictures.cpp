// tools/screens/sight_pictures.cpp
//
// The marks of the weapons' sights. They are drawn with an alpha test, so their edges are hard; and a wide screen
// stretches them, so all but the launcher's tube are made of straight lines.
#include <algorithm>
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

// The launcher's open frame, close before the eye, and the tube that it stands on. They are as dark as can be, for they
// look the same by night.
Argb FrameOnTube(float x, float y) {
    const float bar = std::abs(std::max(std::abs(x), std::abs(y)) - 108);
    if (bar < 9) return ToArgb(Vec3{34, 37, 40} * (1 - 0.07f * bar));

    // The tube runs on to the picture's middle, and has a thicker rim at its far end. A depth is a share of its length.
    constexpr float kTubeX = 82, kTubeY = 166, kRadius = 54, kRimRadius = 62, kRim = 0.78f, kNowhere = 2;
    const float length = x * x + y * y, towards = x * kTubeX + y * kTubeY;
    const auto depth_where_met = [&](float radius) {
        const float root = towards * towards - length * (kTubeX * kTubeX + kTubeY * kTubeY - radius * radius);
        return root < 0 || towards < 0 ? kNowhere : (towards - std::sqrt(root)) / length;
    };
    const float tube = depth_where_met(kRadius), depth = std::min(tube, std::max(depth_where_met(kRimRadius), kRim));
    if (depth > 1 || std::hypot(x * depth - kTubeX, y * depth - kTubeY) > kRimRadius + 0.5f) return 0;

    const bool is_stripe = depth > 0.62f && depth < 0.66f;
    const Vec3 color = depth < tube ? Vec3{26, 28, 29} : is_stripe ? Vec3{84, 65, 22} : Vec3{45, 49, 33};
    return ToArgb(color * (0.6f + 0.5f * (kTubeY - y * depth) / kRadius));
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
    game.packed["sightframe.tga"] = EncodeTga(Picture(512, 512).Paint(
        [](int x, int y) { return FrameOnTube(static_cast<float>(x) - 255.5f, static_cast<float>(y) - 255.5f); }));
    game.packed["leadscale.tga"] = Mark(512, 0x16181A, IsLeadScale);
    game.packed["chevron.tga"] = Mark(64, 0xFF9A2E, IsChevron);
}
