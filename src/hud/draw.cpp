// hud/draw.cpp
#include "hud/draw.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "glib/materials/material.h"
#include "hud/hud_colors.h"
#include "hud/hud_images.h"
#include "session/screens/game_fonts.h"

namespace {

constexpr float kSpriteDepth = 0.9f, kSymbolDepth = 0.001f;
constexpr uint32_t kShapeStates = kMatNoCull | kMatNoDepth;

GVertex2D Textured(GPointF at, Argb color, float u, float v) {
    return {.x = at.x, .y = at.y, .z = kSpriteDepth, .diffuse = color, .u0 = u, .v0 = v};
}

GVertex2D Flat(GPointF at, Argb color) {
    return {.x = at.x, .y = at.y, .z = kOverlayDepth, .diffuse = color, .specular = kSpecularNoFog};
}

GRectF ToRectF(const gfx::Rect& area) {
    const GPointF from = ToFloat({area.left, area.top}), to = ToFloat({area.right, area.bottom});
    return {from.x, from.y, to.x, to.y};
}

gfx::Rect Around(GPoint centre, GSize size) {
    return {centre.x - size.width / 2, centre.y - size.height / 2, centre.x + size.width / 2,
            centre.y + size.height / 2};
}

// Where a picture goes on the screen, and what of the texture is seen there.
struct Placing {
    GRectF to, from;

    bool IsEmpty() const { return to.right <= to.left || to.bottom <= to.top; }
};

// `inset` of the texture is left out at each edge; the far edges gain a pixel, as the last one is not drawn.
Placing Place(const gfx::Rect& area, GPointF inset) {
    const GRectF to = ToRectF(hud_ScaleRect(area));
    return {to, {inset.x, inset.y, 1 - inset.x + 1 / (to.right - to.left), 1 - inset.y + 1 / (to.bottom - to.top)}};
}

void DrawPicture(const HudTexture& picture, Argb color, const Placing& place) {
    if (!picture.material || place.IsEmpty()) return;
    const auto& [to, from] = place;
    const GVertex2D strip[] = {Textured({to.left, to.top}, color, from.left, from.top),
                               Textured({to.right, to.top}, color, from.right, from.top),
                               Textured({to.left, to.bottom}, color, from.left, from.bottom),
                               Textured({to.right, to.bottom}, color, from.right, from.bottom)};
    GLib::SelectMaterial(picture.material, kMatNoDepth | kMatClampStage0);  // else each edge shows the other one
    GLib::DrawPrimitive(gfx::Prim::TriangleStrip, strip);
}

// The share of a placing that shows the texture from low to high; the outermost parts keep its edges.
void CutAxis(float& to_low, float& to_high, float& from_low, float& from_high, float low, float high) {
    const float scale = (to_high - to_low) / (from_high - from_low), start = to_low - from_low * scale;
    if (low > 0) to_low = start + (from_low = low) * scale;
    if (high < 1) to_high = start + (from_high = high) * scale;
}

GPointF Inset(float texels, GSize size) {
    return {texels / std::max(size.width, 1), texels / std::max(size.height, 1)};
}

Placing PlaceSprite(const HudTexture& picture, GPoint at, GSize size) {
    return Place({at.x, at.y, at.x + size.width, at.y + size.height}, Inset(0.05f, {picture.width, picture.height}));
}

// False when it lay within 0 to `limit` already.
bool PushInside(int32_t& low, int32_t& high, int32_t limit) {
    const int32_t before = low, length = high - low;
    const bool leaves = low < 0 || high > limit;
    if (low < 0) low = 1;
    if (low + length > limit) low = limit - 1 - length;
    high += low - before;
    return leaves;
}

struct ColoredRect {
    GRectF area;
    Argb color;
};

void DrawThreeRects(GBuiltIn material, uint32_t states, const std::array<ColoredRect, 3>& rects) {
    constexpr uint16_t kIndices[] = {0, 1, 2, 1, 3, 2, 4, 5, 6, 5, 7, 6, 8, 9, 10, 9, 11, 10};
    std::array<GVertex2D, 12> vertices;
    for (size_t i = 0; i < vertices.size(); ++i) {
        const auto& [area, color] = rects[i / 4];
        vertices[i] = Flat({i & 1 ? area.right : area.left, i & 2 ? area.bottom : area.top}, color);
    }
    GLib::SelectMaterial(GLib::GetDefaultMaterial(material), states);
    GLib::DrawIndexedPrimitive(gfx::Prim::TriangleList, vertices, kIndices);
}

template <size_t N>
void DrawPolygon(const std::array<GPoint, N>& corners, ShapeColors colors, DepthTest depth) {
    std::array<GVertex2D, 3 * (N - 2)> fill;
    for (size_t i = 0; i < fill.size(); ++i) fill[i] = Flat(ToFloat(corners[i % 3 ? i / 3 + i % 3 : 0]), colors.fill);
    std::array<GVertex2D, N + 1> outline;
    for (size_t i = 0; i < outline.size(); ++i) outline[i] = Flat(ToFloat(corners[i % N]), colors.outline);

    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended),
                         depth == DepthTest::kYes ? kMatNoCull | kMatNoDepthWrite : kShapeStates);
    GLib::DrawPrimitive(gfx::Prim::TriangleList, fill);
    GLib::DrawPrimitive(gfx::Prim::LineStrip, outline);
}

// The corners of each part in strip order, from -1 to 1 across the picture.
constexpr float kTip = 0.1f;
constexpr GPointF kBracketParts[][5] = {
    {{-1, -1}, {-kTip, -kTip}, {0, -1}, {kTip, -kTip}, {1, -1}},
    {{-1, 1}, {-kTip, kTip}, {0, 1}, {kTip, kTip}, {1, 1}},
    {{-1, -1}, {-kTip, -kTip}, {-1, 0}, {-kTip, kTip}, {-1, 1}},
    {{1, -1}, {kTip, -kTip}, {1, 0}, {kTip, kTip}, {1, 1}},
    {{kTip, -kTip}, {-kTip, -kTip}, {kTip, kTip}, {-kTip, kTip}},
};

float Across(float share, int32_t low, int32_t high) {
    if (std::abs(share) == 1) return static_cast<float>(share < 0 ? low : high);
    return static_cast<float>((low + high) / 2) + share * static_cast<float>((high - low) / 2);
}

}  // namespace

Argb hud_TeamColor(int team) { return team == 1 ? kHudLightBlue : team == 2 ? kHudRed : kHudGreen; }

void hud_DrawSprite(const HudTexture& picture, Argb color, GPoint at, GSize size) {
    DrawPicture(picture, color, PlaceSprite(picture, at, size));
}

void hud_DrawSpriteParts(const HudTexture& picture, std::span<const gfx::Rect> parts, Argb color, GPoint at) {
    const auto width = static_cast<float>(picture.width), height = static_cast<float>(picture.height);
    for (const gfx::Rect& part : parts) {
        const GRectF texels = ToRectF(part);
        Placing place = PlaceSprite(picture, at, {picture.width, picture.height});
        auto& [to, from] = place;
        CutAxis(to.left, to.right, from.left, from.right, texels.left / width, texels.right / width);
        CutAxis(to.top, to.bottom, from.top, from.bottom, texels.top / height, texels.bottom / height);
        DrawPicture(picture, color, place);
    }
}

void hud_DrawSpriteCentered(const HudTexture& picture, Argb color, GPoint centre, GSize size, KeepOnScreen keep) {
    gfx::Rect area = Around(centre, size);
    if (keep == KeepOnScreen::kYes) {
        if (PushInside(area.left, area.right, kVirtualWidth)) color = kHudOrange;
        if (PushInside(area.top, area.bottom, kVirtualHeight)) color = kHudOrange;
    }
    DrawPicture(picture, color, Place(area, Inset(0.5f, size)));
}

void hud_DrawBracketPart(const HudTexture& picture, BracketPart part, GPoint centre, GSize size, Argb color) {
    if (!picture.material) return;
    const gfx::Rect area = hud_ScaleRect(Around(centre, size));
    std::array<GVertex2D, 5> strip;
    std::ranges::transform(kBracketParts[static_cast<size_t>(part)], strip.begin(), [&](GPointF corner) {
        return Textured({Across(corner.x, area.left, area.right), Across(corner.y, area.top, area.bottom)}, color,
                        (corner.x + 1) / 2, (corner.y + 1) / 2);
    });
    GLib::SelectMaterial(picture.material, kShapeStates);
    GLib::DrawPrimitive(gfx::Prim::TriangleStrip, std::span(strip).first(part == BracketPart::kCentre ? 4 : 5));
}

void hud_DrawTextAt(Argb color, std::string_view text, GPoint at, HudAlign align) {
    hud_DrawTextScaled(GameFonts.bold, at, color, text, align);
}

void hud_DrawSymbolRotated(Argb color, GPointF centre, float half_size, float turns, int frame) {
    const GImage* symbols = HudMapIcons.Get();
    if (!symbols) return;
    const float angle = turns * 2 * std::numbers::pi_v<float>;
    const float c = half_size * std::cos(angle), s = half_size * std::sin(angle);
    const auto [x, y] = centre;
    GLib::SetDrawDepth(kSymbolDepth);
    symbols->DrawTransformed(
        {{{x - c + s, y - s - c}, {x + c + s, y + s - c}, {x + c - s, y + c + s}, {x - c - s, y - s + c}}},
        color | kOpaque, frame);
}

void hud_DrawTurnedPicture(const HudTexture& picture, Argb color, GPointF centre, float half_size, double radians) {
    if (!picture.material) return;
    const auto c = static_cast<float>(0.45 * std::cos(radians)), s = static_cast<float>(0.45 * std::sin(radians));
    const auto corner = [&](float x, float y) {
        return Textured({centre.x + x * half_size, centre.y + y * half_size}, color, 0.5f + x * c - y * s,
                        0.5f + x * s + y * c);
    };
    const GVertex2D strip[] = {corner(-1, -1), corner(1, -1), corner(-1, 1), corner(1, 1)};
    GLib::SelectMaterial(picture.material, kMatNoDepth | kMatClampStage0);
    GLib::DrawPrimitive(gfx::Prim::TriangleStrip, strip);
}

void hud_DrawBoxShape(const GRectF& area, uint8_t alpha, DepthTest depth) {
    const float dx = (area.right - area.left) / 8, dy = (area.bottom - area.top) / 8;
    const float x = (area.left + area.right) / 2, y = (area.top + area.bottom) / 2;
    const Argb red = hud_WithAlpha(0xFF0000, alpha);
    DrawThreeRects(GBuiltIn::Blended, depth == DepthTest::kYes ? kMatNoCull : kShapeStates,
                   {{{area, hud_WithAlpha(kHudWhite, alpha)},
                     {{x - dx, area.top + dy, x + dx, area.bottom - dy}, red},
                     {{area.left + dx, y - dy, area.right - dx, y + dy}, red}}});
}

void hud_DrawQuad(const std::array<GPoint, 4>& corners, ShapeColors colors, DepthTest depth) {
    DrawPolygon(corners, colors, depth);
}

void hud_DrawTriangle(const std::array<GPoint, 3>& corners, ShapeColors colors, DepthTest depth) {
    DrawPolygon(corners, colors, depth);
}

void hud_DrawFillBar(const gfx::Rect& area, ShapeColors colors, float fraction, BarGrows grows) {
    const GRectF frame = ToRectF(area);
    const float length = (frame.right - frame.left - 4) * std::clamp(fraction, 0.0f, 1.0f);
    const float start = grows == BarGrows::kFromLeft ? frame.left + 2 : (frame.left + frame.right - length) / 2;
    DrawThreeRects(GBuiltIn::Solid, kShapeStates,
                   {{{frame, colors.outline},
                     {{frame.left + 1, frame.top + 1, frame.right - 1, frame.bottom - 1}, kOpaque},
                     {{start, frame.top + 2, start + length, frame.bottom - 2}, colors.fill}}});
}
