// hud/draw.h
//
// The few shapes that all of the head-up display is drawn with, beside the lines of glib/shapes/shapes.h and the texts
// of glib/text/text_draw.h. Sprites count their colour double, so that kNeutralTint shows a picture as it is; the flat
// shapes take theirs as given. A picture that is not loaded draws nothing.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "core/types.h"
#include "glib/glib.h"
#include "glib/text/text_draw.h"
#include "hud/hud_texture.h"

// Colours

inline constexpr Argb kOpaque = 0xFF000000;

constexpr Argb hud_HalfBright(Argb color) { return kOpaque | (color >> 1 & 0x7F7F7F); }
constexpr Argb hud_WithAlpha(Argb color, uint32_t alpha) { return alpha << 24 | (color & 0xFFFFFF); }

// Light blue for team 1, red for team 2, and green for any other.
Argb hud_TeamColor(int team);

// Sprites, in virtual units

void hud_DrawSprite(const HudTexture& picture, Argb color, GPoint at, GSize size);
inline void hud_DrawSprite(const HudTexture& picture, Argb color, GPoint at) {
    hud_DrawSprite(picture, color, at, {picture.width, picture.height});
}
// Of a large picture: only these areas of it, in texels. Blending empty ones takes as long as the others.
void hud_DrawSpriteParts(const HudTexture& picture, std::span<const gfx::Rect> parts, Argb color, GPoint at);

// One that is kept on the screen turns orange when it has to be pushed back for that.
enum class KeepOnScreen : bool { kNo, kYes };
void hud_DrawSpriteCentered(const HudTexture& picture, Argb color, GPoint centre, GSize size, KeepOnScreen keep);

// A crosshair's picture is cut into four wedges and the dot between them.
enum class BracketPart { kTop, kBottom, kLeft, kRight, kCentre };
void hud_DrawBracketPart(const HudTexture& picture, BracketPart part, GPoint centre, GSize size, Argb color);

// With the game's bold font, opaque.
void hud_DrawTextAt(Argb color, std::string_view text, GPoint at, HudAlign align);

// In pixels

// A frame of HudMapIcons, opaque. `turns` is the share of a full turn, clockwise.
void hud_DrawSymbolRotated(Argb color, GPointF centre, float half_size, float turns, int frame);

// A square that shows the picture turned about its middle, less a border of a twentieth: the rings round the radar.
void hud_DrawTurnedPicture(const HudTexture& picture, Argb color, GPointF centre, float half_size, double radians);

// With kYes a shape is hidden by what is nearer, such as the mask that makes the radar round.
enum class DepthTest : bool { kNo, kYes };

// A red cross on white.
void hud_DrawBoxShape(const GRectF& area, uint8_t alpha, DepthTest depth = DepthTest::kNo);

struct ShapeColors {
    Argb fill, outline;
};
void hud_DrawQuad(const std::array<GPoint, 4>& corners, ShapeColors colors, DepthTest depth = DepthTest::kNo);
void hud_DrawTriangle(const std::array<GPoint, 3>& corners, ShapeColors colors, DepthTest depth = DepthTest::kNo);

// A framed bar that is filled to `fraction`, from its left end or outwards from its middle.
enum class BarGrows { kFromLeft, kFromMiddle };
void hud_DrawFillBar(const gfx::Rect& area, ShapeColors colors, float fraction, BarGrows grows = BarGrows::kFromLeft);
