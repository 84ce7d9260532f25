// hud/map/grid.cpp
#include <algorithm>
#include <cmath>

#include "code/dcb.h"
#include "core/text/text.h"
#include "glib/materials/material_flags.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/map/map_symbols.h"
#include "hud/map/radar.h"
#include "session/screens/game_fonts.h"
#include "terrain/ground/map_view.h"

namespace {

constexpr int32_t kSquare = 300 * kFixOne;
constexpr int kMostSquares = 100;  // to each side
constexpr int kLetters = 26;
constexpr Argb kLineColor = 0xFFFF7F, kLabelColor = 0xFFFFFF7F;

// The south-west corner of square (A,0). Only x is half a square off, on purpose.
FixVec3 Origin() {
    const FixVec3 marker = hud_GoalMarkerObject ? hud_GoalMarkerObject->loc.pos : FixVec3{};
    return {marker.x / kSquare * kSquare + kSquare / 2, marker.y / kSquare * kSquare, 0};
}

int32_t RowOf(int32_t north) { return math_Trunc(std::ceil(static_cast<double>(north) / kSquare - 1)); }

}  // namespace

std::string hud_GridColumnLabel(int32_t offset) {
    const auto letter = [](int index) { return static_cast<char>('A' + index); };
    const int squares = offset / kSquare;
    // West of A lies ZZ, on purpose.
    if (offset < 0) return {letter((squares + 675) / kLetters), letter((squares + 675) % kLetters)};
    if (squares < kLetters) return {letter(squares)};
    return {letter(squares / kLetters - 1), letter(squares % kLetters)};
}

std::string hud_GridReference(FixVec3 position) {
    const FixVec3 offset = position - Origin();
    return text_Format("(%s,%d)", {hud_GridColumnLabel(offset.x), RowOf(offset.y)});
}

void hud_DrawMapGrid(const gfx::Rect& window, FixVec3 centre, uint8_t opacity) {
    const FontRef& font = GameFonts.title;
    const Argb color = hud_WithAlpha(kLineColor, opacity);
    const float step = math_FixToFloat(kSquare) / polytrn_MapView().scale;
    const int32_t height = font_CharHeight(font, '0');
    const int reach = math_Trunc(
        std::min<float>(std::max(window.right - window.left, window.bottom - window.top) / step / 2 + 2, kMostSquares));
    const int label_every = 1 + math_Trunc(1.5f * height / step);
    const auto [left, top] = ToFloat({window.left, window.top});
    const auto [right, bottom] = ToFloat({window.right, window.bottom});

    const FixVec3 origin = Origin(), offset = centre - origin;
    for (int i = -reach; i <= reach; ++i) {
        const FixVec3 corner = {(offset.x / kSquare + i) * kSquare, (offset.y / kSquare + i) * kSquare, 0};
        const GPointF at = hud_MapPoint(origin + corner);
        hud_DrawMapLine({at.x, top}, color, {at.x, bottom}, color, kMatNoDepth);
        hud_DrawMapLine({left, at.y}, color, {right, at.y}, color, kMatNoDepth);

        const FixVec3 inside = corner + FixVec3{kSquare / 2, kSquare / 2, 0};
        const GPointF middle = hud_MapPoint(origin + inside);
        if (corner.x / kSquare % label_every == 0 && middle.x > left + 2 * height)
            font_DrawCentreOpaque(font, {math_Trunc(middle.x), window.top + 2}, kLabelColor,
                                  hud_GridColumnLabel(inside.x));
        if (corner.y / kSquare % label_every == 0 && middle.y > top + height && middle.y < bottom - height)
            font_DrawLeftOpaque(font, {window.left + 4, math_Trunc(middle.y) - height / 2}, kLabelColor,
                                std::to_string(RowOf(inside.y)));
    }
    font_DrawRightOpaque(font, {window.right - 8, window.bottom - height - 4}, kLabelColor, hud_GridReference(centre));
}
