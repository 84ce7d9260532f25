// tools/models/faces.cpp
//
// Places are (u, v) in the picture, both from 0 to 1 with v downwards. "Left" is the picture's.
#include "tools/models/faces.h"

#include <cmath>
#include <sstream>

#include "tools/noise.h"
#include "tools/picture.h"

namespace models {
namespace {

constexpr float kWidth = 0.17f, kHeight = 0.18f, kTop = 0.77f;  // of the picture, in metres on the head

constexpr float kEyeAside = 0.185f, kEyeV = 0.34f;
constexpr Vec2 kEyeOpening = {0.078f, 0.03f};  // half its size
constexpr Vec2 kEyeCard = {0.11f, 0.07f};      // larger by as far as the eye travels
constexpr float kBrowV = 0.25f, kNoseV = 0.5f, kMouthV = 0.665f, kMouthAside = 0.13f;

constexpr std::string_view kEyePicture = "faceeye.tga", kEyeMask = "facemask.tga";

// The pictures

// 1 within an ellipse, 0 outside, with a soft rim of that share of it.
float Blot(float u, float v, Vec2 centre, Vec2 radii, float softness) {
    return SmoothStep(1, 1 - softness, std::hypot((u - centre.u) / radii.u, (v - centre.v) / radii.v));
}

// An almond; `aside` counts from the face's middle.
float EyeOpening(float aside, float v, float grown = 0) {
    const float along = (aside - kEyeAside) / (kEyeOpening.u + grown);
    return SmoothStep(0, 0.006f, (kEyeOpening.v + grown) * (1 - along * along) - std::abs(v - kEyeV));
}

// About its middle.
Vec3 Eyeball(float du, float dv) {
    const float r = std::hypot(du, dv);
    Vec3 color = Mix(ToRgb(0xDCD6CC), ToRgb(0x4A3C26), SmoothStep(0.036f, 0.031f, r));
    color = Mix(color, ToRgb(0x0C0A08), SmoothStep(0.017f, 0.013f, r));
    return Mix(color, ToRgb(0xF0F0F0), SmoothStep(0.008f, 0.003f, std::hypot(du + 0.01f, dv + 0.01f)));
}

struct Looks {
    Argb hair;
    float stubble;
    bool war_paint;
};

Vec3 Face(float u, float v, const Looks& looks) {
    const float aside = std::abs(u - 0.5f);
    const float inside = SmoothStep(0.49f, 0.38f, aside);  // the rim stays the plain skin of the rest of the head
    Vec3 color = ToRgb(kPalette[kSkin.swatch]) * (1 + 0.035f * inside * FractalNoise(u * 24, v * 24, 2, 141));
    const auto lay = [&](Argb tint, float share) { color = Mix(color, ToRgb(tint), share); };

    lay(0xC8826A, 0.35f * Blot(aside, v, {0.25f, 0.5f}, {0.15f, 0.12f}, 1));
    lay(0x8A6450, 0.55f * Blot(aside, v, {kEyeAside - 0.01f, kEyeV - 0.005f}, {0.14f, 0.085f}, 0.8f));
    lay(0x946A52, 0.45f * Blot(aside, v, {0.085f, kNoseV - 0.02f}, {0.04f, 0.07f}, 1));
    lay(0x50342A, 0.7f * Blot(aside, v, {0.042f, kNoseV + 0.02f}, {0.03f, 0.016f}, 0.7f));

    const float jaw = SmoothStep(0.53f, 0.64f, v + 0.15f * aside) * inside;
    lay(looks.hair,
        looks.stubble * jaw * (0.7f + 0.6f * WhiteNoise(static_cast<int>(u * 256), static_cast<int>(v * 256), 142)));
    if (looks.war_paint)
        lay(0x30343A, 0.7f * Blot(aside, v - 0.25f * (aside - 0.23f), {0.23f, 0.45f}, {0.13f, 0.026f}, 0.4f));

    lay(0xA0604E, 0.85f * Blot(aside, v, {0, kMouthV + 0.006f}, {kMouthAside, 0.04f}, 0.4f));
    lay(0x301614, Blot(aside, v, {0, kMouthV}, {kMouthAside + 0.01f, 0.011f}, 0.45f));

    const float arch = 1.6f * (aside - 0.21f) * (aside - 0.21f);
    lay(looks.hair, 0.95f * Blot(aside, v - arch, {0.195f, kBrowV - 0.005f}, {0.125f, 0.024f}, 0.45f));
    lay(0x38261E, 0.9f * EyeOpening(aside, v + 0.003f, 0.008f));
    return Mix(color, Eyeball(u - 0.5f - std::copysign(kEyeAside, u - 0.5f), v - kEyeV), EyeOpening(aside, v));
}

Bytes Painted(int size, auto pattern) {
    return EncodeTga(
        Picture(size, size).Paint([&](int x, int y) { return pattern((x + 0.5f) / size, (y + 0.5f) / size); }));
}

// The mesh: a grid whose lines run through what moves

constexpr float kColumns[] = {0, 0.18f, 0.29f, 0.37f, 0.44f, 0.5f, 0.56f, 0.63f, 0.71f, 0.82f, 1};
constexpr float kRows[] = {0,     0.12f, 0.22f, 0.275f, 0.3f, 0.42f, 0.56f, kMouthV - 0.004f, kMouthV + 0.004f,
                           0.73f, 0.9f,  1};
constexpr int kMiddleColumn = 5;

// What the vertices are called, by row and from the middle column outwards.
struct Feature {
    const char* name;
    int first_row, last_row, nearest, farthest;
};
constexpr Feature kFeatures[] = {
    {"brow_in", 2, 3, 1, 2}, {"brow_out", 2, 3, 3, 4}, {"cheek", 6, 6, 2, 3},
    {"lip", 7, 7, 0, 1},     {"jaw", 8, 9, 0, 1},      {"corner", 7, 9, 2, 2},
};

std::string NameOf(int row, int column) {
    const int out = std::abs(column - kMiddleColumn);
    for (const Feature& f : kFeatures) {
        if (row < f.first_row || row > f.last_row || out < f.nearest || out > f.farthest) continue;
        return f.nearest == 0 ? f.name : std::string(f.name) + (column < kMiddleColumn ? "_l" : "_r");
    }
    return "xxx";
}

// How far each of kFeatures moves on the right side, in hundredths: outwards, and down.
struct Expression {
    const char* name;
    Vec2 moves[std::size(kFeatures)];
    float left_side = 1;  // the share of that on the left
};
// clang-format off
constexpr Expression kExpressions[] = {
    //              inner brow   outer brow  cheek       lip        jaw        corner
    {"NORMAL",     {}},
    {"HAPPY",      {{0, -1},     {0, -1.5f}, {1, -2.5f}, {0, 0},    {0, 1.2f}, {3, -3.5f}}},
    {"SAD",        {{0, -3.5f},  {0, 1.5f},  {0, 1},     {0, -1},   {0, -1},   {0, 3}}},
    {"SMIRK",      {{0, -1},     {0, -3.5f}, {1, -2},    {},        {},        {2.5f, -3.5f}}, 0},
    {"ANGRY",      {{-2, 2.2f},  {0, -1.5f}, {0, -1},    {},        {},        {-1, 1.8f}}},
    {"SURPRISE",   {{0, -5},     {0, -4.5f}, {0, 1},     {0, -1},   {0, 6},    {-2, 2}}},
    {"DISGUST",    {{-1, 2},     {0, 1},     {0, -3},    {0, -2.5f}, {0, -1},  {0, 2}}},
    {"FEAR",       {{-1, -4.5f}, {0, -1},    {1, 0},     {},        {0, 3},    {3, 2.5f}}},
    {"AGGRESSIVE", {{-2, 2.2f},  {0, -1},    {1, -1},    {},        {},        {-0.5f, 1}}},
};
// clang-format on

void WriteMesh(std::ostream& out) {
    constexpr int kAcross = std::size(kColumns), kDown = std::size(kRows);
    out << "basemesh\n  vertices " << kAcross * kDown << '\n';
    for (int i = 0; i < kAcross * kDown; ++i) {
        out << "    vertex " << i << ' ' << kColumns[i % kAcross] << ' ' << kRows[i / kAcross] << ' '
            << NameOf(i / kAcross, i % kAcross) << '\n';
    }
    constexpr int kCells = (kAcross - 1) * (kDown - 1);
    out << "  endvertices\n  triangles " << 2 * kCells << '\n';
    for (int cell = 0; cell < kCells; ++cell) {
        const int first = cell + cell / (kAcross - 1), below = first + kAcross;
        const bool left = first % kAcross < kMiddleColumn;  // the diagonals mirror each other
        out << "    tri " << 2 * cell << ' ' << first << ' ' << first + 1 << ' ' << below + left << '\n'
            << "    tri " << 2 * cell + 1 << ' ' << first + !left << ' ' << below + 1 << ' ' << below << '\n';
    }
    out << "  endtriangles\nendbasemesh\n";
}

void WriteExpression(std::ostream& out, const Expression& expression) {
    std::ostringstream lines;
    int count = 0;
    const auto add = [&](const std::string& name, float du, float dv) {
        lines << "    parm " << count++ << ' ' << du / 100 << ' ' << dv / 100 << ' ' << name << '\n';
    };
    for (size_t i = 0; i < std::size(kFeatures); ++i) {
        const std::string name = kFeatures[i].name;
        const auto [outwards, down] = expression.moves[i];
        const bool has_sides = kFeatures[i].nearest > 0;
        add(has_sides ? name + "_r" : name, outwards, down);
        if (has_sides) add(name + "_l", -outwards * expression.left_side, down * expression.left_side);
    }
    out << "    gesture " << &expression - kExpressions << ' ' << expression.name << "\n    parameters " << count
        << '\n'
        << lines.str();
}

std::string FaceText(std::string_view picture) {
    std::ostringstream out;
    out << "basetexture " << picture << "\neyetexture " << kEyePicture << ' ' << kEyeMask << '\n';
    WriteMesh(out);
    out << "eyes\n  eyesize " << kEyeCard.u << ' ' << kEyeCard.v << "\n  eye1center " << 0.5f - kEyeAside << ' '
        << kEyeV << "\n  eye2center " << 0.5f + kEyeAside << ' ' << kEyeV << "\nendeyes\n";
    out << "gestures " << std::size(kExpressions) << '\n';
    for (const Expression& expression : kExpressions) WriteExpression(out, expression);
    return out.str() + "endgestures\n";
}

}  // namespace

Vec2 PlaceInFace(Vec3 point) { return {0.5f + point.y / kWidth, (kTop - point.z) / kHeight}; }

void AddFaceFile(GameFiles& game, const ModelPlan& plan) {
    for (const Piece& piece : plan.levels.at(0).pieces) {
        if (piece.paint.finish == Finish::kFace)
            game.packed[plan.name + ".grm"] = WithCrLf(FaceText(piece.paint.texture));
    }
}

void AddFacePictures(GameFiles& game) {
    const std::pair<Paint, Looks> faces[] = {{kGuardFace, {0x4A3624, 0.12f, false}},
                                             {kRaiderFace, {0x26201C, 0.45f, true}}};
    for (const auto& face : faces)
        game.packed[std::string(face.first.texture)] =
            Painted(256, [&](float u, float v) { return ToArgb(Face(u, v, face.second)); });

    game.packed[std::string(kEyePicture)] = Painted(
        64, [](float u, float v) { return ToArgb(Eyeball((2 * u - 1) * kEyeCard.u, (2 * v - 1) * kEyeCard.v)); });
    // Two pictures are multiplied and doubled, so grey leaves the eye as it is.
    game.packed[std::string(kEyeMask)] =
        Painted(256, [](float u, float v) { return ToArgb(ToRgb(0x808080), 255 * EyeOpening(std::abs(u - 0.5f), v)); });
}

}  // namespace models
